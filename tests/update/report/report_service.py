"""A stand-in for the service that offers the report tool: report_service.py FOLDER BEHAVIOUR

It prints its port, and leaves the fields of the last request in FOLDER/asked, one a line. The tool that it
offers writes "new" and its arguments into ~/ran.
"""

import email.parser
import email.policy
import hashlib
import http.server
import io
import json
import pathlib
import sys
import tarfile

folder, behaviour = pathlib.Path(sys.argv[1]), sys.argv[2]


def pack():
    files = {"ZEMReport.app/ZEMReport": b'#!/bin/sh\nprintf "%s\\n" new "$@" >"$HOME/ran"\n'}
    if behaviour == "no_program":
        files = {"ZEMReport.app/README": b"Nothing to run"}
    if behaviour == "hostile":
        files["../../escaped"] = b""
    packed = io.BytesIO()
    with tarfile.open(fileobj=packed, mode="w:bz2") as tar:
        for name, content in files.items():
            entry = tarfile.TarInfo(name)
            entry.size, entry.mode = len(content), 0o755
            tar.addfile(entry, io.BytesIO(content))
    return packed.getvalue()[:-20] if behaviour == "broken_archive" else packed.getvalue()


archive = pack()


class Service(http.server.BaseHTTPRequestHandler):
    def do_POST(self):
        head = f"Content-Type: {self.headers['Content-Type']}\r\n\r\n".encode()
        body = self.rfile.read(int(self.headers["Content-Length"]))
        form = email.parser.BytesParser(policy=email.policy.HTTP).parsebytes(head + body)
        lines = [f"{self.path} {self.headers['User-Agent']}"]
        for part in form.iter_parts():
            name = part.get_param("name", header="Content-Disposition")
            lines.append(f"{name}={part.get_payload(decode=True).decode()}")
        (folder / "asked").write_text("\n".join(lines) + "\n")

        host = "plain.invalid" if behaviour == "plain_link" else f"127.0.0.1:{self.server.server_port}"
        digest = {"wrong_hash": "0" * 40, "no_hash": ""}.get(behaviour, hashlib.sha1(archive).hexdigest())
        answer = {"success": behaviour != "refusal", "need_update": behaviour != "current", "info": "Closed"}
        if behaviour != "no_latest":
            answer["latest"] = {"link": f"http://{host}/tool", "version": "3.1", "size": len(archive), "hash": digest}
        self.send(b"<h1>Sorry</h1>" if behaviour == "error_page" else json.dumps(answer).encode())

    def do_GET(self):
        if behaviour != "stall":
            return self.send(archive)
        self.send(archive, stop_at=50)
        self.rfile.read()  # until the client gives up

    def send(self, body, stop_at=None):
        self.send_response(200)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body[:stop_at])

    def log_message(self, *arguments):
        pass


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Service)
print(server.server_port, flush=True)
server.serve_forever()
