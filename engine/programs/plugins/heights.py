# Of several files for one player, yt-dlp takes the last one for the best, which is mostly the smallest. It looks for
# heights only under some of the names that players have for them. Where the page tells none, the largest MP4 file is the
# best one, as any player takes it, and of equal ones the first, as browsers play that.

import concurrent.futures
import contextlib
import re

from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.utils import int_or_none

from .networking import Request

read_media = InfoExtractor._parse_html5_media_entries
height = re.compile(r'''(<source\b[^<>]*?\s)(?:data-)?(?:size|quality|res|resolution|height)=["']?(\d{3,4})(?:p\d*)?\b["']?''')


def size_of(extractor, film):
    with contextlib.suppress(Exception):  # it may be one that only others can fetch, as "rtmp://..."
        request = Request(film['url'], headers=film['http_headers'], method='HEAD')
        with contextlib.closing(extractor._downloader.urlopen(request)) as answer:
            return int_or_none(answer.headers.get('Content-Length'))


def read_media_with_sizes(self, base_url, webpage, *args, **kwargs):
    players = read_media(self, base_url, height.sub(r'\1res="\2"', webpage), *args, **kwargs)
    unknown = []
    for player in players:
        films = player['formats']
        is_told = any(film.get('height') or film.get('protocol') for film in films)  # which a playlist has
        if len(films) > 1 and not is_told:
            unknown += films
            for place, film in enumerate(films):
                film['source_preference'] = -place
                film['quality'] = int(film.get('ext') == 'mp4')
    with concurrent.futures.ThreadPoolExecutor(6) as pool:  # as many as browsers open to a site
        for film, size in zip(unknown, pool.map(lambda film: size_of(self, film), unknown)):
            film['filesize_approx'] = size
    return players


InfoExtractor._parse_html5_media_entries = read_media_with_sizes
