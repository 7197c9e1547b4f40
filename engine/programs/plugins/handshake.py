# What Fetchora must know of a yt-dlp that has loaded all plugins. It goes into the file FETCHORA_ANSWER at the end
# of the run, when an old one has its extractors, too.

import contextlib
import json
import os
import sys
import urllib.parse

from yt_dlp.extractor import gen_extractor_classes
from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.options import create_parser
from yt_dlp.version import __version__
from yt_dlp.YoutubeDL import YoutubeDL

get_cookies = InfoExtractor._get_cookies
open_address = YoutubeDL.urlopen


def extractors():
    return [extractor for extractor in gen_extractor_classes()
            if extractor.ie_key() != 'Generic']  # which takes any address


def known_sites():
    """The patterns of addresses that yt-dlp has extractors for."""
    for extractor in extractors():
        own = getattr(extractor, '_VALID_URL', None) or []
        yield from [own] if isinstance(own, str) else own


class Asked(BaseException):
    """What an extractor turns to. Nothing is sent."""


def ask_nobody(_, request, *args, **kwargs):
    raise Asked(request if isinstance(request, str) else getattr(request, 'full_url', None) or request.url)


def host_of(address):
    return urllib.parse.urlsplit(address).hostname or ''


def first_asked():
    """By the hosts in the examples that extractors come with, those that they ask first for them."""
    silent = type('Silent', (), dict.fromkeys(('debug', 'info', 'warning', 'error'), lambda *_, **__: None))
    ydl = YoutubeDL({'logger': silent})
    asked = {}
    for kind in extractors():
        with contextlib.suppress(Exception):  # as one of the user's own may raise
            extractor = ydl.get_info_extractor(kind.ie_key())
            for example in extractor.get_testcases(True):
                try:
                    extractor._real_initialize()
                    extractor._real_extract(example['url'])
                except Asked as first:
                    asked[host_of(example['url'])] = host_of(first.args[0])
                except Exception:  # it wants more than an address
                    pass
    return asked


def real_hosts():
    """A host of each site that is never asked itself, and the one that is: "youtu.be" is at "www.youtube.com"."""
    def site(host):  # nearly; Fetchora knows it better
        return host.split('.')[-2:]

    InfoExtractor._get_cookies = YoutubeDL.urlopen = ask_nobody
    asked = first_asked()
    InfoExtractor._get_cookies, YoutubeDL.urlopen = get_cookies, open_address
    with_pages = [site(host) for host in asked]
    are_asked = [site(first) for first in asked.values()]
    return {host: first for host, first in asked.items()
            if '.' in host and site(host) not in are_asked and site(first) in with_pages}


def answer():
    with open(os.environ['FETCHORA_ANSWER'], 'w') as file:
        json.dump({
            'version': __version__,
            'options': list(create_parser()._long_opt),
            'files': [module.__file__ for name, module in sys.modules.items()
                      if name.split('.')[0] == 'yt_dlp' and getattr(module, '__file__', None)],
            'sites': list(known_sites()),
            'real_hosts': real_hosts(),
        }, file)
