#!/usr/bin/python3
"""Tries the plugins in the Python of the first yt-dlp on the PATH."""

import ast
import collections
import http.client
import http.cookiejar
import io
import multiprocessing
import os
import pathlib
import pkgutil
import re
import shutil
import ssl
import subprocess
import sys
import tempfile
import types
import unittest
import urllib.parse
import urllib.request
import urllib.response
from unittest import mock
from xml.etree import ElementTree

plugins = pathlib.Path(__file__).parents[3] / 'engine/programs/plugins'
yt_dlp_library = pathlib.Path(shutil.which('yt-dlp')).resolve().parent.parent / 'lib'
sys.path[:0] = str(yt_dlp_library), str(plugins.parent)
sys.dont_write_bytecode = True

from plugins import manifests, site_secrets, titles  # noqa: E402
from yt_dlp.extractor.common import InfoExtractor  # noqa: E402
from yt_dlp.version import __version__ as yt_dlp_version  # noqa: E402
from yt_dlp.YoutubeDL import YoutubeDL  # noqa: E402

# Where these are missing, a plugin does the same in another way.
needless = {'_merge_mpd_periods', '_parse_mpd_formats_and_subtitles'}


def names_in(plugin):
    """All that the plugin takes from yt-dlp: where that stands, and its name."""
    nodes = list(ast.walk(ast.parse(plugin.read_text())))
    imported = {}
    for node in nodes:
        if isinstance(node, ast.ImportFrom) and (node.module or '').startswith('yt_dlp'):
            imported |= {alias.name: (node.module, alias.name) for alias in node.names}
    yield from imported.values()
    for node in nodes:
        if isinstance(node, ast.Attribute):
            owner = getattr(node.value, 'func', node.value)  # of something that it makes, too
            if getattr(owner, 'id', None) in imported:
                yield ':'.join(imported[owner.id]), node.attr
            elif ast.unparse(owner).startswith('yt_dlp.'):
                yield ast.unparse(owner), node.attr


def load_without(place, name):
    """What the plugins say to a yt-dlp that lacks the name; nothing where it never had one."""
    try:
        place = pkgutil.resolve_name(place)
        owner = next(base for base in getattr(place, '__mro__', [place]) if name in vars(base))
    except (AttributeError, ImportError, StopIteration):
        return None
    delattr(owner, name)
    for module in [module for module in sys.modules if module.split('.')[0] == 'plugins']:
        del sys.modules[module]
    if f'{owner.__name__}.{name}' in sys.modules:
        sys.modules[f'{owner.__name__}.{name}'] = None
    try:
        import plugins  # noqa: F401
    except SystemExit as end:
        return str(end)
    return 'nothing'


class NamesTest(unittest.TestCase):
    def test_a_yt_dlp_that_lacks_one_is_refused(self):
        needed = set(plugins.glob('*.py')) - {plugins / 'player_scripts.py'}  # which only saves time
        names = sorted({name for plugin in needed for name in names_in(plugin)})
        with multiprocessing.get_context('fork').Pool(maxtasksperchild=1) as processes:
            answers = processes.starmap(load_without, names, chunksize=1)
        self.assertTrue(any(answers))
        for (place, name), answer in zip(names, answers):
            if answer and name not in needless:
                with self.subTest(place=place, name=name):
                    self.assertRegex(answer, f"can't use this yt-dlp: .*{name}")


@unittest.skipUnless(shutil.which('boxed-qjs'), 'needs what ./run fetches')
class SiteScriptsTest(unittest.TestCase):
    def run_script(self, script):
        with tempfile.NamedTemporaryFile('w') as file:
            file.write(script)
            file.flush()
            return subprocess.run(['boxed-qjs', '--script', file.name], capture_output=True, text=True).stdout

    def test_reach_no_file_and_no_program(self):
        modules = 'std', 'os', 'qjs:std', 'qjs:os', __file__
        script = ''.join(f'import("{module}").then(() => console.log("{module}"), () => 0);' for module in modules)
        names = 'std', 'os', 'bjson', 'Worker', 'loadScript', '__loadScript', 'require', 'process', 'fetch'
        script += f'console.log({list(names)}.filter(name => name in globalThis).join() + "nothing")'
        self.assertEqual(self.run_script(script), 'nothing\n')

    @unittest.skipIf(yt_dlp_version < '2025.11', 'an older yt-dlp has no use for them')
    def test_of_old_players_are_not_kept(self):
        with tempfile.TemporaryDirectory() as folder, YoutubeDL({'cachedir': folder}) as ydl:
            for name in 'lib', *(f'player:{number}' for number in range(20)):
                ydl.cache.store('scripts', name, 'text')
            self.assertEqual(len(os.listdir(f'{folder}/scripts')), 9)
            self.assertTrue(ydl.cache.load('scripts', 'lib'))


class Connection:
    """Takes what is sent."""

    def __init__(self, server=''):
        self.sent = b''
        self.server = server

    def getpeername(self):
        return self.server, 80

    def sendall(self, data):
        self.sent += data


class SecretsTest(unittest.TestCase):
    """Each server is to get the secrets that are for it."""

    def setUp(self):
        def secrets_for(address):
            site = '.'.join((urllib.parse.urlsplit(address).hostname or '').split('.')[-2:])
            return {'headers': {'For': address}, 'login': {'username': address}, 'is_guarded': False, 'site': site}

        def take_page(url):  # of the few ways in which they are written here
            self.pages.append(url)
            if page := re.match(r'(.*?https?://)(([^/?#:]*)[^/?#]*)(.*)', url):
                return {'address': url[url.index('http'):], 'server': page[2], 'host': page[3],
                        'elsewhere': f'{page[1]}site.invalid{page[4]}'}

        self.pages = []
        for name, stand_in in (('secrets_for', secrets_for), ('take_page', take_page),
                               ('shown_referer', lambda line, asked: b'Referer: ' + asked.encode())):
            patch = mock.patch.object(site_secrets, name, stand_in)
            patch.start()
            self.addCleanup(patch.stop)

    def sent(self, connection, target='/'):
        connection.sock = Connection()
        connection.request('GET', target, headers={'Referer': 'page'})
        lines = connection.sock.sent.decode().splitlines()
        return dict(line.split(': ') for line in lines if ': ' in line)

    def test_cookies_keep_all_letters(self):
        for cookie in 'a=é', 'a=Ж', 'a=Ж'.encode().decode('latin-1'):  # from a file, and as a site has set it
            connection = http.client.HTTPSConnection('site.com')
            connection.sock = Connection()
            connection.request('GET', '/', headers={'Cookie': cookie})
            self.assertIn(f'Cookie: a={"é" if "é" in cookie else "Ж"}'.encode(), connection.sock.sent)

    def test_a_proxy_passes_on_what_is_for_the_site(self):
        tunnel = http.client.HTTPSConnection('proxy', 3128)
        tunnel.set_tunnel('site.com', 443)
        sent = self.sent(tunnel)
        self.assertEqual((sent['For'], sent['Referer']), ('https://site.com:443', 'https://site.com:443'))
        plain = http.client.HTTPConnection('proxy', 3128)
        self.assertEqual(self.sent(plain, 'http://site.com/film')['For'], 'http://site.com')

    def test_an_extractor_logs_in_to_each_site(self):
        class ManySitesIE(InfoExtractor):
            _VALID_URL = r'https://(?P<host>[^/]+)/'
            _NETRC_MACHINE = 'many'

            def _perform_login(self, username, password):
                self.user = username

            def _real_extract(self, url):
                return {'user': self.user}

        with YoutubeDL({'quiet': True, 'no_warnings': True}) as ydl:
            extractor = ManySitesIE(ydl)
            for page in 'https://one.com/', 'https://two.com/':
                self.assertEqual(extractor.extract(page)['user'], page)
        self.assertEqual(self.pages, ['https://one.com/', 'https://two.com/'], 'either may refuse')

    def test_an_extractor_of_another_site_gets_no_login(self):
        def login_for(pattern, page):
            kind = type('SiteIE', (InfoExtractor,), {
                '_VALID_URL': pattern, '_real_extract': lambda self, url: {'user': self.get_param('username')}})
            with YoutubeDL({'quiet': True, 'no_warnings': True}) as ydl:
                return kind(ydl).extract(page)['user']

        known = r'https?://(?:.+[./])?known\.com/'
        for pattern, page, login in (
            (known, 'https://www.known.com/film', 'https://www.known.com/film'),
            (known, 'https://site.com/known.com/film', ''),
            (known, 'https://site.com?.known.com/film', ''),
            (r'known:(?P<id>.+)', 'known:https://site.com/film', ''),
            (r'any:https://(?P<host>[^/:]+)', 'any:https://site.com:8443/film', 'https://site.com:8443/film'),
            (r'any:https://(?P<host>[^/:]+)', 'any:https://site.com/film/%2E./act?do=delete', ''),
        ):
            with self.subTest(page=page):
                self.assertEqual(login_for(pattern, page), login)

    def test_a_stranger_sends_no_form_with_the_users_cookies(self):
        def is_sent(pages, asked, method='POST'):
            """Whether the last page's extractor sends them there."""
            jar = http.cookiejar.CookieJar()
            for is_known in True, False:  # the site renews it
                cookie = http.cookiejar.Cookie(0, 'id', '1', None, False, '.bank.com', True, True, '/', True, False,
                                               None, False, None, None, {'SameSite': 'Lax'})
                cookie.is_for_site_alone = is_known
                jar.set_cookie(cookie)
            request = urllib.request.Request(asked, method=method)
            site_secrets.asking_sites = None
            for page in pages:
                with YoutubeDL({'quiet': True, 'no_warnings': True}) as ydl:
                    next(kind for kind in kinds if kind.suitable(page))(ydl).extract(page)
            jar.add_cookie_header(request)
            return request.has_header('Cookie')

        kinds = []
        for name, pattern, example in (('bank', r'https://www\.banks?\.com/film|bank:7', 'https://www.bank.com/film'),
                                       ('player', r'player:(?P<id>.+)', 'https://player.com/'),
                                       ('any', r'https://[^/]+/', 'https://site.com/')):
            kinds.append(type(f'{name}IE', (InfoExtractor,), {
                '_VALID_URL': pattern, '_TESTS': [{'url': f'{name}:7'}, {'url': example}], '__module__': name,
                '_real_extract': lambda self, url: {}}))
            patch = mock.patch.dict(sys.modules, {name: types.SimpleNamespace(kind=kinds[-1])})
            patch.start()
            self.addCleanup(patch.stop)
        bank, stranger = 'https://www.bank.com/', 'https://evil.com/'
        for pages, is_expected in (
            ([bank], True),
            ([bank, 'player:https://api.bank.com/act'], False),
            ([stranger], False),
            ([stranger, bank], False),
            ([bank, stranger, bank], False),
            ([stranger, bank + 'film'], True),  # which its own extractor reads
            ([stranger, 'bank:7'], True),
            ([stranger, 'https://www.banks.com/film'], True),  # another name of that site
        ):
            with self.subTest(pages=pages):
                self.assertEqual(is_sent(pages, 'https://api.bank.com/act'), is_expected)
                self.assertTrue(is_sent(pages, 'https://api.bank.com/act', 'GET'), 'like a link')

    def test_cookies_go_where_a_browser_sends_them(self):
        def cookie(domain):  # as those of a browser are read, however they were set
            return http.cookiejar.Cookie(0, 'id', '1', None, False, domain, True, domain[0] == '.', '/', True,
                                         False, None, False, None, None, {})

        for domain, host, is_sent in (('site.com', 'site.com', True), ('site.com', 'pages.site.com', False),
                                      ('.site.com', 'pages.site.com', True), ('.site.com', 'site.com', True),
                                      ('nas', 'nas', True), ('nas', 'other', False)):
            with self.subTest(domain=domain, host=host):
                jar = http.cookiejar.CookieJar()
                jar.set_cookie(cookie(domain))
                request = urllib.request.Request(f'https://{host}/')
                jar.add_cookie_header(request)
                self.assertEqual(request.has_header('Cookie'), is_sent)


class ChoiceTest(unittest.TestCase):
    """What yt-dlp takes by itself is what a player would show."""

    def setUp(self):
        self.ydl = YoutubeDL({'quiet': True, 'no_warnings': True, 'simulate': True, 'format': 'bv*+ba/b'})
        self.extractor = InfoExtractor(self.ydl)

    def taken(self, formats):
        page = {'id': 'film', 'title': 'Film', 'formats': formats, 'extractor': 'any', 'extractor_key': 'Any'}
        return self.ydl.process_video_result(page, download=False)

    def test_the_best_picture_of_a_page_that_names_heights_as_players_want_it(self):
        for sizes in (('size="720"', 'size="360"'), ("size='360'", 'size=720'), ('res=720 size=720', 'label="360p"'),
                      ('data-quality="720p60"', 'data-quality="360p"'), ('data-res=720', 'data-res=360')):
            page = ''.join(f'<source src="{number}.mp4" type="video/mp4" {size}>'
                           for number, size in enumerate(sizes))
            media = self.extractor._parse_html5_media_entries('https://site.com/', f'<video>{page}</video>', 'film')
            with self.subTest(sizes=sizes):
                self.assertEqual(self.taken(media[0]['formats'])['height'], 720)

    def test_a_film_with_the_subtitles_of_all_its_players_and_from_where_browsers_get_it(self):
        for base, place in (('', 'a/'), ('<base target=_top><BASE HREF="/b/">', 'b/'),
                            ("<!-- <base href=/c/> --><base href='//cdn.com/my films/'>", '//cdn.com/my films/')):
            players = ''.join(f'<video src=film.mp4><track src={name}.vtt srclang={name}></video>' for name in 'de')
            media = self.extractor._parse_html5_media_entries('https://site.com/a/page', base + players, 'film')
            with self.subTest(base=base):
                self.assertEqual(len(media), 1)
                self.assertEqual(list(media[0]['subtitles']), ['d', 'e'])
                self.assertEqual(media[0]['formats'][0]['url'],
                                 urllib.parse.urljoin('https://site.com/', f'{place}film.mp4'))
                self.assertEqual(media[0]['formats'][0]['http_headers']['Referer'], 'https://site.com/a/page')

    def test_the_largest_mp4_file_of_a_page_that_does_not_name_all_heights_or_else_the_first(self):
        lengths = {}

        def tell_length(request):
            length = lengths[request.full_url if hasattr(request, 'full_url') else request.url]
            return mock.Mock(headers={'Content-Range': f'bytes 0-0/{length}'} if length else {})

        self.ydl.urlopen = tell_length
        player = ('<video><source src="1.mp4"><source src="2.mp4" label="360p"><source src="3.mp4"><source src="4.ogv">'
                  '<source src="rtmp://a/b"></video>')
        lengths['https://site.com/4.ogv'] = 9
        for told, taken in ((1, 3, 2), '2'), ((3, 2, 1), '1'), ((1, 2, 2), '2'), ((None, None, None), '1'):
            lengths.update({f'https://site.com/{number}.mp4': length for number, length in enumerate(told, 1)})
            media = self.extractor._parse_html5_media_entries('https://site.com/', player * 2, 'film')
            with self.subTest(told=told):
                self.assertEqual(len(media), 1)
                self.assertEqual(self.taken(media[0]['formats'])['url'], f'https://site.com/{taken}.mp4')
        lengths.update({'https://site.com/5.mp3': 1, 'https://site.com/6.ogg': 2, 'https://site.com/7.flac': 2})
        for other, taken in ('6.ogg', 'mp3'), ('7.flac', 'flac'):
            song = self.extractor._parse_html5_media_entries(
                'https://site.com/', f'<audio><source src="5.mp3"><source src="{other}"></audio>', 'song')
            self.assertEqual(self.taken(song[0]['formats'])['ext'], taken)

    def test_of_several_languages_without_a_main_one_the_users_or_else_the_first(self):
        def from_playlist(*languages):
            sounds = ''.join(f'#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="{language}",LANGUAGE="{language}",'
                             f'URI="{language}.m3u8"\n' for language in languages)
            return self.extractor._parse_m3u8_formats_and_subtitles(
                f'#EXTM3U\n{sounds}#EXT-X-STREAM-INF:BANDWIDTH=900000,CODECS="avc1.42c01e,mp4a.40.2",AUDIO="a"\n'
                'film.m3u8\n', 'https://site.com/film.m3u8')[0]

        def from_manifest(*languages):
            tracks = ''.join(f'<AdaptationSet mimeType="{kind}/mp4" lang="{language}"><Representation id="{language}"'
                             f' codecs="{codec}" bandwidth="{rate}"><BaseURL>{language}.mp4</BaseURL>'
                             '</Representation></AdaptationSet>'
                             for rate, (kind, language, codec) in enumerate(
                                 [('video', 'und', 'avc1.42c01e'),
                                  *(('audio', language, 'mp4a.40.2') for language in languages)], 64000))
            return self.extractor._parse_mpd_formats_and_subtitles(
                ElementTree.fromstring('<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" type="static" '
                                       f'mediaPresentationDuration="PT6S"><Period>{tracks}</Period></MPD>'),
                mpd_base_url='https://site.com', mpd_url='https://site.com/film.mpd')[0]

        for read in from_playlist, from_manifest:
            for user, languages, heard in (
                ('en eng', ('de', 'ar', 'fr'), 'de'),
                ('en eng', ('fr', 'de', 'en-GB', 'en'), 'en-GB'),
                ('fr fra', ('de', 'fra', 'it'), 'fra'),
            ):
                with self.subTest(read=read.__name__, languages=languages), \
                        mock.patch.object(manifests, 'users_language', user.split()):
                    self.assertEqual(self.taken(read(*languages))['requested_formats'][1]['language'], heard)


class SubtitlesTest(unittest.TestCase):
    """They are offered where there are some, and no page fails with them."""

    def found(self, name, get_subtitles, **params):
        kind = type(name + 'IE', (InfoExtractor,), {'_get_subtitles': lambda self, video: get_subtitles(video)})
        return kind(YoutubeDL({'quiet': True, 'no_warnings': True, **params})).extract_subtitles('film')

    def test_of_a_page(self):
        def some(video):
            return {'de': [{'url': f'https://site.com/{video}.vtt'}]}

        self.assertIn('de', self.found('Any', some, dump_single_json=True))
        self.assertEqual(self.found('Any', lambda video: {}['utterances'], dump_single_json=True), {})
        self.assertEqual(self.found('Any', some), {}, 'a download has no use for them')
        self.assertEqual(self.found('OpenRecMovie', some, dump_single_json=True), {}, 'it is a chat')


class TitlesTest(unittest.TestCase):
    """What an address stands for, to somebody who prefers films to lists."""

    def read(self, address, *ids, films=2, site='Any', **smuggled):
        def read_page(self, url):
            if not self._yes_playlist(*ids, smuggled):
                return {'id': 'first'}
            photos = [{'id': 'photo', 'formats': []}] * (site == 'Instagram')
            kinds = {'formats': [{}]}, {'url': 'https://site/film.mp4'}
            return self.playlist_result([{'id': number, **kinds[number]} for number in range(films)] + photos)

        kind = type(f'{site}IE', (InfoExtractor,), {'_VALID_URL': '.*', '_real_extract': read_page})
        with YoutubeDL({'quiet': True, 'noplaylist': True}) as ydl, \
                mock.patch.object(InfoExtractor, '_yes_playlist', titles.takes_all_films), \
                mock.patch.object(titles, 'extract', kind._real_extract):
            page = kind(ydl).extract(address)
        return [entry['id'] for entry in page.get('entries', [page])]

    def test_only_where_it_names_a_film_and_its_list_is_there_a_choice(self):
        for address, ids, found in (
            ('https://site/watch?v=ann&list=all', ('all', 'ann'), ['first']),
            ('https://site/post/1/video/2', ('1', '2'), ['first']),
            ('https://site/film-in-parts', ('film-in-parts', 'film-in-parts'), [0, 1]),
            ('https://site/series', ('series', 'episode'), [0, 1]),
            ('https://site/post/1', ('channel-1', '1'), [0, 1]),
            ('https://site/list', ('list', None), [0, 1]),
            ('https://site/film', (None, 'film'), ['first']),
        ):
            with self.subTest(address=address):
                self.assertEqual(self.read(address, *ids), found)
        self.assertEqual(self.read('https://site/film', 'series', 'film', force_noplaylist=True), ['first'])

    def test_a_photo_of_a_post_stands_for_the_post(self):
        with mock.patch.object(titles, 'extract', lambda _, url: {'id': url}):
            page = titles.extract_titles(mock.Mock(), 'https://x.com/ann/status/1/photo/2')
        self.assertEqual(page['id'], 'https://x.com/ann/status/1')

    def test_a_page_with_one_film_is_that_film(self):
        self.assertEqual(self.read('https://site/series', 'series', 'episode', films=1), [0])
        for films, found in (2, [0, 1]), (1, [0]):  # and a photo
            self.assertEqual(self.read('https://site/post', 'post', None, films=films, site='Instagram'), found)
        with self.assertRaisesRegex(Exception, 'no video'):
            self.read('https://site/post', 'post', None, films=0, site='Instagram')


class UnknownPageTest(unittest.TestCase):
    """What yt-dlp finds on the page of a site that it doesn't know."""

    def films(self, page, address):
        answer = urllib.response.addinfourl(io.BytesIO(), {}, address)
        with YoutubeDL({'quiet': True, 'no_warnings': True}) as ydl:
            return ydl.get_info_extractor('Generic')._extract_embeds(
                address, page, urlh=answer, info_dict=collections.defaultdict(str))

    def found(self, page, address='https://school.test/lesson'):
        return [film['url'] for film in self.films(page, address)]

    def test_counts_each_film_once_whatever_names_it(self):
        def player(film):
            return (f'<script src="https://fast.wistia.com/embed/medias/{film}.jsonp"></script>'
                    f'<div class="wistia_embed wistia_async_{film}"></div>')

        self.assertEqual(self.found(player('colours001') + player('squares001')),
                         [f'https://fast.wistia.com/embed/medias/{film}' for film in ('colours001', 'squares001')])

    def test_is_what_the_site_has_written_there(self):
        named = 'file: "https://school.test/film.mp4"'
        self.assertEqual(self.found(f'<p>{named}</p><script>play({{{named}}})</script>'),
                         ['https://school.test/film.mp4'])
        self.assertEqual(self.found(f'<script></script><p title="a > b">{named}</p>'), [])
        for text in 'file=https://school.test/act.php/x.m3u8?do=delete', 'videojs(a); a.src({src: `act.m3u8`});':
            self.assertEqual(self.found(f'<title>{text}</title>'), [])

    def test_keeps_its_title(self):
        written, shown = 'Tom&#39;s "film" &amp;lt;1/2&amp;gt;', 'Tom\'s "film" &lt;1/2&gt;'
        script = ('<script src="https://school.test/kt_player.js?v=5.1.1"></script>'
                  '<script>var flashvars = {video_id: "1", license_code: "", preview_url: "/1.jpg", '
                  'video_url: "https://school.test/get_file/1.mp4"}</script>')
        for page in (f'<title lang=en>\n{written}\n</title><video src=1.mp4></video>',
                     f'<title lang=en>Films</title><h1>{written}</h1>{script}'):
            self.assertIn(shown, self.films(page, 'https://school.test/lesson')[0]['title'])

    def test_wants_a_login_if_it_shows_nothing_else(self):
        form = '<form action="/in"><input name="user"><input type="password"><a href="/new">Forgotten?</a></form>'
        text = '<p>The film is about the lines that everybody knows.</p>' * 10
        for page, address, is_login in (
            (f'<h1>Welcome back</h1>{form}<script>{text}</script><footer>{text}</footer>', 'https://a/film', True),
            ('<div id="app"></div>', 'https://a/login?next=/film', True),
            ('<div id="app"></div>', 'https://a/users/sign_in', True),
            ('<div id="app"></div>', 'https://a/how-to-login', False),
            (f'<header>{form}</header><h1>Film</h1><div id="player"></div>', 'https://a/film', False),
            (f'{form}{text}', 'https://a/film', False),
            (f'{form}<iframe src="https://player/1"></iframe>', 'https://a/film', False),
            ('<form><input name="search"></form>', 'https://a/film', False),
        ):
            with self.subTest(page=page[:60], address=address):
                if is_login:
                    self.assertRaisesRegex(Exception, 'log in', self.found, page, address)
                else:
                    self.assertEqual(self.found(page, address), [])


class HomeNetworkTest(unittest.TestCase):
    """Its servers get nothing, by whatever name or way they are reached."""

    def test_is_asked_for_no_page_of_the_internet(self):
        def secrets_for(address, *servers):
            return {'headers': {}, 'login': {}, 'is_guarded': True,
                    'may_ask': '//nas' not in address and '//10.' not in address and '10.0.0.1' not in servers}

        def ask(kind, host, server, site=''):
            connection = kind(host)
            connection.sock = Connection(server)
            if kind is http.client.HTTPSConnection:
                ssl.create_default_context().wrap_socket(connection.sock, server_hostname=host)
            connection.request('GET', f'{site}/act')
            return connection.sock.sent

        plain, safe = http.client.HTTPConnection, http.client.HTTPSConnection
        proxy = {'http_proxy': 'http://10.0.0.1:3128'}
        with mock.patch.object(site_secrets, 'secrets_for', secrets_for):
            for *way, proxies, is_asked in (
                (plain, 'site.com', '93.184.216.34', {}, True),
                (plain, 'nas', '93.184.216.34', {}, False),
                (plain, 'site.com', '10.0.0.1', {}, False),
                (safe, 'site.com', '10.0.0.1', {}, False),
                (plain, '10.0.0.1', '10.0.0.1', 'http://site.com', proxy, True),
                (plain, '10.0.0.1', '10.0.0.1', 'http://nas', proxy, False),
                (plain, '10.0.0.1', '10.0.0.1', 'ftp://nas', proxy, False),
            ):
                with self.subTest(way=way), mock.patch.dict(os.environ, proxies, clear=True):
                    if is_asked:
                        self.assertIn(b'/act', ask(*way))
                    else:
                        self.assertRaisesRegex(OSError, 'home network', ask, *way)
            with self.assertRaisesRegex(OSError, 'home network'):
                urllib.request.urlopen('ftp://10.0.0.1/film.mp4')


if __name__ == '__main__':
    unittest.main()
