# By itself yt-dlp has one login and one set of headers for all sites that a page leads to. So it is given
# none, and asks us for each site what is meant for that.

import functools
import http.client
import json
import os
import re
import socket
import ssl

import yt_dlp.postprocessor
from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.YoutubeDL import YoutubeDL

end_headers = http.client.HTTPConnection.endheaders
wrap_socket = ssl.SSLContext.wrap_socket
extract = InfoExtractor.extract
get_param = InfoExtractor.get_param
calc_headers = YoutubeDL._calc_headers


@functools.lru_cache(maxsize=None)
def secrets_for(address):
    with socket.socket(socket.AF_UNIX) as program:
        program.connect(os.environ['FETCHORA_SECRETS'])
        program.sendall(address.encode() + b'\n')
        return json.loads(program.makefile('rb').read())


def server_of(connection):
    target = connection._buffer[0].split()[1].decode()
    if target.startswith('http://'):  # the connection leads to a proxy
        return '/'.join(target.split('/')[:3])
    host, port = connection.host, connection.port
    if connection._tunnel_host:
        host, port = connection._tunnel_host, connection._tunnel_port
    scheme = 'https' if connection.default_port == 443 else 'http'
    return f'{scheme}://[{host}]:{port}' if ':' in host else f'{scheme}://{host}:{port}'


def without_page(line, server):
    """Of a page elsewhere a browser tells no more than the host."""
    page = re.match(rb'(?i)referer:\s*(https?)://(?:[^/?#]*@)?([^/?#]+)', line)
    if not page:
        return line
    origin = f'{page[1].decode()}://{page[2].decode()}'
    port = 443 if page[1] == b'https' else 80
    return line if server in (origin, f'{origin}:{port}') else f'Referer: {origin}/'.encode()


def end_headers_with_secrets(self, *args, **kwargs):
    server = server_of(self)
    secrets = secrets_for(server)
    if secrets['hides_pages']:
        self._buffer = [without_page(line, server) for line in self._buffer]
    given = {line.split(b':')[0].lower() for line in self._buffer}
    for name, value in secrets['headers'].items():
        if name.lower().encode() not in given:  # else the site's own extractor knows better
            self.putheader(name, value.encode())
    end_headers(self, *args, **kwargs)


def wrap_socket_with_certificate(self, *args, server_hostname=None, **kwargs):
    login = secrets_for(f'https://{server_hostname}')['login']
    if 'client_certificate' in login:  # a context shows it to every server that asks
        self = ssl.create_default_context()
        self.set_alpn_protocols(['http/1.1'])
        self.post_handshake_auth = True
        self.load_cert_chain(login['client_certificate'], login.get('client_certificate_key'),
                             login.get('client_certificate_password', ''))
    return wrap_socket(self, *args, server_hostname=server_hostname, **kwargs)


last_read = None, None  # the extractors' module, and the page


def extract_with_login(self, url):
    global last_read
    address = re.match(r'(?:\w+:)?(https?://.+)', url)
    if address:
        last_read = self.__module__, address[1]
    elif last_read[0] != self.__module__:  # an id, to which a page of another site has led
        last_read = self.__module__, None
    login = secrets_for(last_read[1])['login'] if last_read[1] else {}
    if login != getattr(self, 'site_login', login):
        self._ready = False  # it has logged in to another site
    self.site_login = login
    return extract(self, url)


def get_param_of_site(self, name, *args, **kwargs):
    login = getattr(self, 'site_login', {})
    return login[name] if name in login else get_param(self, name, *args, **kwargs)


# An old yt-dlp would send the cookies of a playlist's host with each piece. All have them in their jar, too.
def calc_headers_without_cookies(self, info_dict, *args, **kwargs):
    headers = calc_headers(self, info_dict, *args, **kwargs)
    if 'Cookie' not in (info_dict.get('http_headers') or {}):
        headers.pop('Cookie', None)
    return headers


http.client.HTTPConnection.endheaders = end_headers_with_secrets
ssl.SSLContext.wrap_socket = wrap_socket_with_certificate
InfoExtractor.extract = extract_with_login
InfoExtractor.get_param = get_param_of_site
if hasattr(YoutubeDL, '_calc_cookies'):
    YoutubeDL._calc_headers = calc_headers_without_cookies
# By this name an old one shows that it has loaded us.
yt_dlp.postprocessor.SiteSecretsPP = yt_dlp.postprocessor.PostProcessor
