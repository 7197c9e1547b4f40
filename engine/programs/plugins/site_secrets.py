# By itself yt-dlp has one login and one set of headers for all sites that a page leads to. So it is given
# none, and asks us for each site what is meant for that.

import contextlib
import functools
import http.client
import http.cookiejar
import json
import re
import socket
import ssl
import sys
import threading
import urllib.parse
import urllib.request

from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.utils import ExtractorError
from yt_dlp.YoutubeDL import YoutubeDL

from .ask_program import ask_program

accepts_domain = http.cookiejar.DefaultCookiePolicy.return_ok_domain
connect_socket = socket.socket.connect
end_headers = http.client.HTTPConnection.endheaders
get_response = http.client.HTTPConnection.getresponse
put_header = http.client.HTTPConnection.putheader
set_cookie = http.cookiejar.CookieJar.set_cookie
wrap_socket = ssl.SSLContext.wrap_socket
extract = InfoExtractor.extract
get_param = InfoExtractor.get_param
unready = InfoExtractor._ready
match_address = InfoExtractor._match_valid_url.__func__
calc_headers = YoutubeDL._calc_headers


@functools.lru_cache(maxsize=None)
def secrets_for(address, *servers):  # to which its name has led, if that is known
    return json.loads(ask_program('FETCHORA_SECRETS', [address, servers]))


@functools.lru_cache(maxsize=None)
def shown_referer(line, asked):
    return ask_program('FETCHORA_REFERER', [line.decode('latin-1'), asked])


def take_page(page):
    """What we read in its address. Whoever is asked now may want a login, so that is noted, too."""
    return json.loads(ask_program('FETCHORA_PAGE', [page]))


def peer_of(sock):
    """The server's own address and port, or an empty address where a proxy finds it."""
    if not sock:
        return ()
    has_proxy = urllib.request.getproxies().keys() & {'http', 'https', 'all'}  # others are for other programs
    return ('',) if has_proxy else sock.getpeername()[:2]


def check_way(address, sock):
    """Refuses what leads from a page of the Internet into the home network, before anything is sent there."""
    if not secrets_for(address, *peer_of(sock)[:1])['may_ask']:
        raise OSError('A page of the Internet may not lead into the home network')


connecting = threading.local()


@contextlib.contextmanager
def connecting_to(server):
    """By HTTP. TLS itself asks by the host alone, and a socket by its address."""
    connecting.to = server
    try:
        yield
    finally:
        connecting.to = None


def server(scheme, host, port=None):
    host = f'[{host}]' if ':' in host else urllib.parse.quote(host, safe='')
    return f'{scheme}://{host}:{port}' if port else f'{scheme}://{host}'


def server_of(connection):
    target = connection._buffer[0].split()[1].decode()
    if not target.startswith('/'):  # the connection leads to a proxy, which also speaks FTP for us
        return 'http://' + target.split('/')[2]
    scheme = 'https' if connection.default_port == 443 else 'http'
    if connection._tunnel_host:
        return server(scheme, connection._tunnel_host, connection._tunnel_port)
    return server(scheme, connection.host, connection.port)


def as_browsers_write(value):
    """By itself Python sends no letters beyond Latin, and one wrong byte for others of a cookie."""
    def write(cookie):
        try:
            cookie.encode('latin-1').decode()  # as it reads those that a site has just set
            return cookie.encode('latin-1')
        except UnicodeError:
            return cookie.encode()

    return b';'.join(map(write, value.split(';')))


def put_any_header(self, name, *values):
    put_header(self, name, *(as_browsers_write(value) if isinstance(value, str) else value for value in values))


def end_headers_with_secrets(self, *args, **kwargs):
    asked = server_of(self)
    target = self._buffer[0].split()[1].decode()
    self.page = asked + target if target.startswith('/') else target
    secrets = secrets_for(asked)
    self._buffer = [shown_referer(line, asked) if line.lower().startswith(b'referer:') else line
                    for line in self._buffer]
    given = {line.split(b':')[0].lower() for line in self._buffer}
    for name, value in secrets['headers'].items():
        if name.lower().encode() not in given:  # else the site's own extractor knows better
            self.putheader(name, value.encode())
    with connecting_to(asked):
        if secrets['is_guarded']:
            if secrets['may_ask'] and not self.sock:
                self.connect()
            check_way(asked, self.sock)
        end_headers(self, *args, **kwargs)


is_led = False  # by a page's own address, which may be a short one for another


def get_response_that_tells_who_refuses(self, *args, **kwargs):
    """Only where a server asks for it does a login go as HTTP itself has it; yt-dlp repeats the reason to us."""
    global is_led
    response = get_response(self, *args, **kwargs)
    wants_basic = response.status == 401 and 'basic' in response.getheader('WWW-Authenticate', '').lower()
    if wants_basic:
        response.reason = 'Basic authentication'
    if wants_basic or (is_led and response.status in (401, 403)):
        take_page(self.page)
    is_led = is_led and 300 <= response.status < 400
    return response


def by_name(connect):
    def connect_by_name(self):
        with connecting_to(server('https', self._tunnel_host or self.host, self._tunnel_port or self.port)):
            connect(self)
    return connect_by_name


def connect_in_sight(self, address):
    """Who speaks no HTTP, but FTP for example, has told nobody whom it asks. Its server's own address does."""
    if self.family in (socket.AF_INET, socket.AF_INET6) and not getattr(connecting, 'to', None):
        check_way(server('https', address[0]), None)
    return connect_socket(self, address)


def wrap_socket_with_certificate(self, sock, *args, server_hostname=None, **kwargs):
    host = server_hostname or ''
    port = peer_of(sock)[1:]
    known = getattr(connecting, 'to', None) or ''
    if not known.startswith(server('https', host) + ':'):  # a proxy may speak TLS itself
        known = port and server('https', host, *port)
    asked = known or server('https', host)
    secrets = secrets_for(asked)
    if secrets['is_guarded']:
        check_way(asked, sock)
    login = secrets['login']
    if known and 'client_certificate' in login:  # a context shows it to every server that asks
        self = ssl.create_default_context()
        self.verify_flags &= ~ssl.VERIFY_X509_STRICT  # like yt-dlp's own, or many a small authority's sites fail
        self.set_alpn_protocols(['http/1.1'])
        self.post_handshake_auth = True
        self.load_cert_chain(login['client_certificate'], login.get('client_certificate_key'),
                             login.get('client_certificate_password', ''))
    return wrap_socket(self, sock, *args, server_hostname=server_hostname, **kwargs)


def is_site_of(extractor, url, page):
    """Whether it was chosen for the host: it knows that by name, or reads it in the address."""
    if re.search(r'(?i)/(\.|%2e){1,2}([/;?#]|$)', url):  # this ends at another page than it seems to
        return False
    kind = type(extractor)
    if not match_address(kind, page['elsewhere']):
        return True
    read = match_address(kind, url)
    return bool(read and {page['server'], page['host']} & {*read.groups()})


def home_of(module):
    """A page of the site that its extractors are for. Each comes with examples, some of which are no address."""
    kinds = [kind for kind in vars(sys.modules[module]).values()
             if getattr(kind, '__module__', '') == module and hasattr(kind, 'get_testcases')]
    examples = (example['url'] for kind in kinds for example in kind.get_testcases(True))
    return next(filter(re.compile('https?:').match, examples), '')


last_read = None, ''  # the extractors' module, and the page whose login it may use
asking_sites = None  # for which the present extractor speaks


def extract_with_login(self, url):
    global asking_sites, is_led, last_read
    if page := take_page(url):
        if not page['address']:
            raise ExtractorError('This address could be read in two ways, so nothing was asked for', expected=True)
        last_read = self.__module__, page['address'] if is_site_of(self, url, page) else ''
        is_led = not last_read[1]  # else the site's own extractor may ask others first
        is_users = asking_sites is None  # and no other page has led there
        pages = [page['address']] if last_read[1] or is_users else []
        if last_read[1]:  # the site may have its forms under another name
            pages.append(home_of(self.__module__))
        asking_sites = {secrets_for(address)['site'] for address in pages}
    elif last_read[0] != self.__module__:  # an id, to which a page of another site has led
        last_read = self.__module__, ''
        asking_sites = {secrets_for(home_of(self.__module__))['site']}
    login = secrets_for(last_read[1])['login']
    if login != getattr(self, 'site_login', login):
        self._ready = unready  # it has logged in to another site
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


def is_strangers_post(request):
    """What a page makes a browser send to another site, beyond a link."""
    method = request.get_method() if hasattr(request, 'get_method') else request._r.method  # of the module "requests"
    asked = server('https', http.cookiejar.request_host(request))
    return method not in ('GET', 'HEAD') and secrets_for(asked)['site'] not in (asking_sites or ())


def set_cookie_like_former(self, cookie):
    """One that a site renews during the run is no freer than the user's own was."""
    former = self._cookies.get(cookie.domain, {}).get(cookie.path, {}).get(cookie.name)
    if getattr(former, 'is_for_site_alone', False):
        rest = {name.lower(): value for name, value in cookie._rest.items()}
        cookie.is_for_site_alone = (rest.get('samesite') or '').lower() != 'none'
    set_cookie(self, cookie)


# By itself Python gives a host's own cookies to all hosts below it, too.
def accepts_domain_as_browsers_do(self, cookie, request):
    if getattr(cookie, 'is_for_site_alone', False) and is_strangers_post(request):
        return False
    if not cookie.domain.startswith('.'):
        return cookie.domain in http.cookiejar.eff_request_host(request)  # "nas" is "nas.local" there, too
    return accepts_domain(self, cookie, request)


http.cookiejar.CookieJar.set_cookie = set_cookie_like_former
http.cookiejar.DefaultCookiePolicy.return_ok_domain = accepts_domain_as_browsers_do
http.client.HTTPConnection.endheaders = end_headers_with_secrets
http.client.HTTPConnection.getresponse = get_response_that_tells_who_refuses
http.client.HTTPConnection.putheader = put_any_header
http.client.HTTPSConnection.connect = by_name(http.client.HTTPSConnection.connect)
if urllib3 := sys.modules.get('urllib3.connection'):  # where yt-dlp has the module "requests"
    urllib3.HTTPSConnection.connect = by_name(urllib3.HTTPSConnection.connect)
socket.socket.connect = connect_in_sight
ssl.SSLContext.wrap_socket = wrap_socket_with_certificate
InfoExtractor.extract = extract_with_login
InfoExtractor.get_param = get_param_of_site
if hasattr(YoutubeDL, '_calc_cookies'):
    YoutubeDL._calc_headers = calc_headers_without_cookies
