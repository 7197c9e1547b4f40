"""Serves the present folder over HTTPS with the certificate NAME.pem, as a site that guards its stream does.

Prints its port, then a line for each request.
"""

import http.server
import ssl
import sys


class Handler(http.server.SimpleHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def do_GET(self):
        is_from_page = "ticket=sesame" in self.headers.get("Cookie", "") and self.headers.get(
            "Referer", ""
        ).endswith(".html")
        if self.path.endswith(".html") or is_from_page:
            super().do_GET()
        else:
            self.send_error(403)

    def end_headers(self):
        if self.path.endswith(".html"):
            self.send_header("Set-Cookie", "ticket=sesame; HttpOnly")
        super().end_headers()

    def log_request(self, code="-", size="-"):
        print(self.path, int(code), flush=True)


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
tls.load_cert_chain(sys.argv[1] + ".pem", sys.argv[1] + ".key")
server.socket = tls.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
print(server.server_port, flush=True)
server.serve_forever()
