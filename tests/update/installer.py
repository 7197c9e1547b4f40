#!/usr/bin/env python3
"""Stands in for zem_install_engine. It does install, and misbehaves as $HOME/installer_fault says.

Each request becomes a line in $HOME/installer_requests.
"""

import hashlib
import io
import os
import pathlib
import socket
import stat
import struct
import sys
import time
import urllib.request

HOME = pathlib.Path.home()
FAULT = (HOME / "installer_fault").read_text() if (HOME / "installer_fault").exists() else ""
GET_VERSION, INSTALL, GET_OPERATION, ACTION, SHUTDOWN = 1, 7, 11, 12, 13
PENDING, SUCCESS, UNKNOWN_OPERATION = 0, 1, 6
RAW, INTEGER, ENUMERATION, RECORD, INT64, LIST, TEXT = 0, 1, 3, 14, 16, 17, 18


def read_number(stream):
    first = stream.read(1)[0]
    length = 9 - first.bit_length()
    return int.from_bytes(bytes([first]) + stream.read(length - 1), "big") & ((1 << 7 * length) - 1)


def read_list(stream, fields=None):
    element, _ = stream.read(2)
    read_number(stream)
    count = read_number(stream)
    if element == INTEGER:
        return stream.read(count)
    fields = fields or read_number(stream)
    return [read_fields(stream, fields) for _ in range(count)]


def read_field(stream):
    kind = stream.read(1)[0]
    if kind == LIST:
        stream.read(4)
        return read_list(stream)
    if kind == TEXT:
        stream.read(1)
        return stream.read(read_number(stream)).decode()
    value = stream.read(read_number(stream))
    return value if kind == RAW else int.from_bytes(value, "little")


def read_fields(stream, count):
    return [read_field(stream) for _ in range(count)]


def read_block(stream):
    """The number of fields, and the content."""
    magic, fields, _, digest, length = struct.unpack("<4sH6s16sI", stream.read(32))
    content = stream.read(length)
    assert magic == b"RECH" and hashlib.md5(content).digest() == digest
    return fields, io.BytesIO(content)


def number(value):
    return (value | 1 << 28).to_bytes(4, "big")


def sized(data):
    return number(len(data)) + data


def text(value):
    return b"\1" + sized(value.encode())


# A field is its kind, the kind of its elements, its size where that is fixed, and its bytes.
def plain(kind, size, value=0):
    return kind, 0, size, sized(int(value).to_bytes(size, "little"))


def string(value=""):
    return TEXT, 0, 0, text(value)


def listed(element, count, items):
    managed = 0 if element == INTEGER else 0x80
    content = bytes([element | managed, 1]) + number(1) + number(count) + items
    return LIST, element, 0, struct.pack("<I", len(content)) + content


def lookup3(key, seed):
    """Bob Jenkins' hash, for 12 bytes at most."""
    words = [(0xDEADBEEF + len(key) + seed + word) % 2**32 for word in struct.unpack("<3I", key.ljust(12, b"\0"))]
    for step, turn in enumerate((14, 11, 25, 16, 4, 14, 24)):
        other = words[(step + 1) % 3]
        words[(step + 2) % 3] = ((words[(step + 2) % 3] ^ other) - (other << turn | other >> 32 - turn)) % 2**32
    return words[2]


def block(*fields):
    shapes = [(RECORD, 0, 0, len(fields))]
    shapes += [shapes[0] if kind == RAW else (kind, element, size, 0) for kind, element, size, _ in fields]
    signature = 0
    for shape in shapes:
        signature = lookup3(struct.pack("<BBii", *shape), signature)
    content = b"".join(bytes([kind]) + value for kind, _, _, value in fields)
    head = struct.pack("<4sHBB", b"RECH", len(fields), 1, 1) + struct.pack(">I", signature)
    return head + hashlib.md5(content).digest() + struct.pack("<I", len(content)) + content


def message(response, infos="", blob=b""):
    return block((RAW, 0, 0, sized(b"ZEMINSTM")), plain(ENUMERATION, 1), plain(ENUMERATION, 1, response),
                 string(infos), listed(RECORD, 0, number(2)), listed(INTEGER, len(blob), blob))


def operation(error, position, end, cancelled, completed):
    texts = [string("op-1"), string("Install"), string(), string(), listed(TEXT, 1, text("as root"))]
    numbers = [plain(INT64, 8), plain(INTEGER, 4, error), *(plain(INT64, 8, value) for value in (0, position, end))]
    chronometer = RECORD, 0, 24, b"\0" + sized(bytes(24))
    flags = [plain(ENUMERATION, 1, flag) for flag in (False, True, True, False, completed)]
    return block(*texts, listed(RECORD, 0, number(2)), *numbers, chronometer,
                 plain(ENUMERATION, 4, 0xFFFFFFFF * cancelled), *flags, listed(RECORD, 0, number(7)))


class Installation:
    def __init__(self, blob):
        fields, content = read_block(io.BytesIO(blob))
        self.components = read_list(content, fields)
        self.steps = 0
        self.cancelled = False

    def install(self):
        session = self.components[0][1]
        for _, _, _, _, _, sha1, link, _, _, target, *_ in self.components[1:]:
            content = urllib.request.urlopen(urllib.request.Request(link, headers={"Cookie": session})).read()
            assert hashlib.sha1(content).hexdigest() == sha1.lower()
            pathlib.Path(target).write_bytes(content)

    def state(self):
        self.steps = min(self.steps + 1, 2 if FAULT == "slow" else 4)
        if self.steps == 4:
            self.install()
        return operation(125 * self.cancelled, self.steps, 4, self.cancelled, self.cancelled or self.steps == 4)


def serve(connection):
    global installation
    stream = connection.makefile("rb")
    while stream.peek(1):
        fields, content = read_block(stream)
        magic, command, _, infos, params, blob = read_fields(content, fields)
        assert magic == b"ZEMINSTM"
        with open(HOME / "installer_requests", "a") as requests:
            print(command, *(f"{key}={value}" for key, value in params), file=requests)

        reply = message(SUCCESS)
        if command == SHUTDOWN or (command == GET_OPERATION and FAULT == "dies"):
            sys.exit()
        elif command == GET_VERSION:
            reply = message(SUCCESS, blob=struct.pack("<II", 0, 1 if FAULT == "old" else 2))
        elif command == INSTALL:
            installation = Installation(blob)
            reply = message(PENDING, "op-1")
            reply = reply[:-1] + b"?" if FAULT == "damaged" else reply
        elif command in (GET_OPERATION, ACTION) and infos != "op-1":
            reply = message(UNKNOWN_OPERATION)
        elif command == GET_OPERATION:
            reply = message(SUCCESS, blob=installation.state())
        elif command == ACTION:
            installation.cancelled = params == [["action", "cancel"]]
        connection.sendall(reply[:20])  # as the system may deliver it
        time.sleep(0.01)
        connection.sendall(reply[20:])


name, option, folder = sys.argv[1:]
assert option == "-sock_path" and stat.S_IMODE(os.stat(folder).st_mode) == 0o700
installation = None
server = socket.socket(socket.AF_UNIX)
server.settimeout(60)
server.bind(f"{folder}/{name}.sock")
server.listen()
while True:
    try:
        serve(server.accept()[0])
    except ConnectionError:
        pass
