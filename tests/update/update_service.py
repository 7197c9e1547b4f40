"""Stands in for an update service: update_service.py FOLDER. Prints its address once it listens.

It makes its keys in the folder, the public one as "public.pem", and looks there at each request:

    answer      the lines to sign and send; {url}, {sha1:NAME} and {size:NAME} are filled in
    files/NAME  what is fetched as {url}/NAME, with the session's cookie only
    fault       how to misbehave, if it is there
    searches    gets a line of JSON for each search
"""

import base64
import hashlib
import http.server
import json
import pathlib
import re
import subprocess
import sys
import time
import urllib.parse

FOLDER = pathlib.Path(sys.argv[1])
SESSION = "PHPSESSID=s3cr3t"


def openssl(*arguments, data=b""):
    return subprocess.run(["openssl", *arguments], input=data, cwd=FOLDER, check=True, capture_output=True).stdout


def fault():
    path = FOLDER / "fault"
    return path.read_text() if path.exists() else ""


def fill_in(match):
    content = (FOLDER / "files" / match[2]).read_bytes()
    return hashlib.sha1(content).hexdigest().upper() if match[1] == "sha1" else str(len(content))


def signed_answer(url):
    lines = re.sub(r"\{(sha1|size):(.+?)\}", fill_in, (FOLDER / "answer").read_text()).replace("{url}", url)
    body = f"\n{lines}\nsignts={int(time.time())}\n".encode()
    key = "other.pem" if fault() == "other_key" else "key.pem"
    proof = b"signki=0\nsignd==?B64?=" + base64.b64encode(openssl("dgst", "-sha1", "-sign", key, data=body)) + b"\n"
    if fault() == "unsigned":
        proof = b""
    if fault() == "changed_byte":
        body = body.replace(b"signts=1", b"signts=2")
    if fault() == "line_behind":
        proof += b"pre_action=terminate\n"
    return b"noise\n-----BEGIN ZEM RESPONSE-----" + body + proof + b"------END ZEM RESPONSE------\n"


class Handler(http.server.BaseHTTPRequestHandler):
    def log_message(self, *_):
        pass

    def deliver(self, content, how):
        if how == "error_page":
            return self.send_error(503, explain="<b>Try later</b>")
        self.send_response(200)
        self.send_header("Set-Cookie", SESSION + "; path=/")
        if how == "changed":
            content = content[:-1] + bytes([content[-1] ^ 1])
        if how in ("longer", "endless"):
            content += b"more"
        if how not in ("no_length", "endless"):
            self.send_header("Content-Length", len(content))
        self.end_headers()
        half = len(content) // 2
        self.wfile.write(content[:half])
        while how == "stall" and fault().endswith("stall"):
            time.sleep(0.05)
        while how == "drip":
            self.wfile.write(b" ")
            time.sleep(0.3)
        if how != "cut":
            self.wfile.write(content[half:])
        while how == "endless":
            self.wfile.write(bytes(100_000))
            time.sleep(0.01)  # as Qt reads on as long as something is there, and couldn't be ended

    def do_POST(self):
        form = self.rfile.read(int(self.headers["Content-Length"])).decode()
        if self.path != "/secure/auto_update.php":
            return self.send_error(404)
        with open(FOLDER / "searches", "a") as searches:
            print(json.dumps(dict(urllib.parse.parse_qsl(form, keep_blank_values=True))), file=searches)
        self.deliver(signed_answer(self.server.url), fault())

    def do_GET(self):
        if self.headers["Cookie"] != SESSION:
            return self.send_error(403)
        how = fault().removeprefix("file_") if fault().startswith("file_") else ""
        self.deliver((FOLDER / "files" / self.path[1:]).read_bytes(), how)


class Server(http.server.ThreadingHTTPServer):
    def handle_error(self, *arguments):
        if not isinstance(sys.exc_info()[1], ConnectionError):  # clients do hang up on this one
            super().handle_error(*arguments)


openssl("genrsa", "-out", "key.pem", "2048")
openssl("genrsa", "-out", "other.pem", "1024")
openssl("rsa", "-in", "key.pem", "-pubout", "-out", "public.pem")
server = Server(("127.0.0.1", 0), Handler)
server.url = f"http://127.0.0.1:{server.server_port}"
print(server.url, flush=True)
server.serve_forever()
