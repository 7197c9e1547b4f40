"""Serves the present folder over HTTPS at PORT with the certificate NAME.pem, as a site that guards its stream does.

Prints a line once it is ready, and one for each request. Whatever asks for "act.php" gets what follows it, or "Done.".
An address that ends with "once" serves once, and "/go/NAME" leads to that file, each time with another signature.
"""

import http.server
import os
import ssl
import sys
import time


served = set()


class Handler(http.server.SimpleHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def is_member(self):
        return "ticket=sesame" in self.headers.get("Cookie", "")

    def do_GET(self):
        is_from_page = self.is_member() and self.headers.get("Referer", "").endswith(".html")
        if self.path.startswith("/act.php/"):
            name = self.path.split("?")[0].removeprefix("/act.php/")
            text = open(name, "rb").read() if os.path.exists(name) else b"Done."
            self.send_response(200)
            self.send_header("Content-Type", "text/html")
            self.send_header("Content-Length", str(len(text)))
            self.end_headers()
            self.wfile.write(text)
        elif self.path.startswith("/go/"):
            self.send_response(302)
            self.send_header("Location", f"{self.path.removeprefix('/go')}?sig={time.time_ns()}")
            self.send_header("Content-Length", "0")
            self.end_headers()
        elif self.path in served:
            self.send_error(403)
        elif self.path.endswith(".html") or is_from_page:
            if self.path.endswith("once"):
                served.add(self.path)
            super().do_GET()
        else:
            self.send_error(403)

    def end_headers(self):
        if self.path.endswith(".html"):
            self.send_header("Set-Cookie", "ticket=sesame; HttpOnly")
        super().end_headers()

    def log_request(self, code="-", size="-"):
        sender = "member" if self.is_member() else "stranger"
        print(f"{self.path} {int(code)} {sender}\n", end="", flush=True)  # at once, as others write too


certificate, port = sys.argv[1:]
server = http.server.ThreadingHTTPServer(("127.0.0.1", int(port)), Handler)
tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
tls.load_cert_chain(certificate + ".pem", certificate + ".key")
server.socket = tls.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
print("Ready", flush=True)
server.serve_forever()
