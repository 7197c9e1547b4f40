# Of several files for one player, yt-dlp takes the last one for the best, which is mostly the smallest. It looks for
# heights only under some of the names that players have for them. Where the page doesn't tell them all, the largest of
# the files that any player takes is the best, and of equal ones the first, as browsers play that. Nor does it look for
# the <base href>, which browsers go by.

import concurrent.futures
import contextlib
import re
import urllib.parse

from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.utils import extract_attributes, int_or_none

from .networking import Request

read_media = InfoExtractor._parse_html5_media_entries
merge_subtitles = InfoExtractor._merge_subtitles
taken_everywhere = 'mp4', 'm4a', 'mp3', 'flac'
base = re.compile(r'(?is)<!--.*?(?:-->|\Z)|<script\b.*?(?:</script|\Z)|(<base\s[^<>]*>)')  # past comments and scripts
height = re.compile(r'''(<source\b[^<>]*?\s)(?:data-)?(?:size|quality|res|resolution|height)=["']?(\d{3,4})(?:p\d*)?\b["']?''')


def size_of(extractor, film):
    with contextlib.suppress(Exception):  # it may be one that only others can fetch, as "rtmp://..."
        # As players ask: many a signed address allows no HEAD.
        request = Request(film['url'], headers={**film['http_headers'], 'Range': 'bytes=0-0'})
        with contextlib.closing(extractor._downloader.urlopen(request)) as answer:
            size = answer.headers.get('Content-Range') or answer.headers.get('Content-Length') or ''
            return int_or_none(size.split('/')[-1])


def read_media_with_sizes(self, address, webpage, *args, **kwargs):
    named = [extract_attributes(tag).get('href') for tag in base.findall(webpage) if tag]
    base_url = urllib.parse.urljoin(address, next(filter(None, named), ''))
    players = {}  # one may be there twice, for telephones and for others
    for player in read_media(self, base_url, height.sub(r'\1res="\2"', webpage), *args, **kwargs):
        if base_url != address:
            for film in player['formats']:
                film['http_headers']['Referer'] = address  # as browsers do
        addresses = tuple(film['url'] for film in player['formats'])
        player['subtitles'] = merge_subtitles(players.get(addresses, player)['subtitles'], player['subtitles'])
        players[addresses] = player
    unknown, to_rank = [], []
    for player in players.values():
        films = player['formats']
        files = [film for film in films if not film.get('protocol')]  # which streams have
        if len(files) > 1 and not all(film.get('height') for film in files):
            unknown += files
            if files == films:  # a stream beside them mostly has the best picture, and tells its height
                to_rank.append(files)
    with concurrent.futures.ThreadPoolExecutor(6) as pool:  # as many as browsers open to a site
        for film, size in zip(unknown, pool.map(lambda film: size_of(self, film), unknown)):
            film['filesize_approx'] = size
    for files in to_rank:
        worst_first = sorted(reversed(files),
                             key=lambda film: (film['ext'] in taken_everywhere, film['filesize_approx'] or 0))
        for rank, film in enumerate(worst_first):
            film['quality'] = rank
    return list(players.values())


InfoExtractor._parse_html5_media_entries = read_media_with_sizes
