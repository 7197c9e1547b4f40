#pragma once

// A plugin for yt-dlp, in Python. By itself yt-dlp sends a server's login only with an address that holds it:
// it forgets it for the next playlist, and older ones tell it to whatever host a redirection leads to.
inline constexpr char login_plugin[] = R"(import http.client
import os
import urllib.parse

with open(os.environ['FETCHORA_LOGIN']) as file:
    login, *servers = file.read().splitlines()
begin_request = http.client.HTTPConnection.putrequest


def begin_with_login(self, method, url, *args, **kwargs):
    begin_request(self, method, url, *args, **kwargs)
    scheme = 'https' if self.default_port == 443 else 'http'
    host, port = self.host, self.port
    if self._tunnel_host:
        host, port = self._tunnel_host, self._tunnel_port
    elif url.startswith('http://'):  # the connection leads to a proxy
        address = urllib.parse.urlsplit(url)
        host, port = address.hostname, address.port or 80
    if f'{scheme}://{host.lower()}:{port}' in servers:
        self.putheader('Authorization', login)


http.client.HTTPConnection.putrequest = begin_with_login
)";
