# A line of a playlist ends at \r or \n, but for yt-dlp at other signs, too. So what a visitor has written there, as the
# name of a sound or the title of a piece, could name an address.

import re

from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.YoutubeDL import YoutubeDL

from . import received  # noqa: F401  (what it hands out is read, too)

other_ends = re.compile('\v|\f|\x1c|\x1d|\x1e|\x85|\u2028|\u2029')
encoded_ends = re.compile(other_ends.pattern.encode())
parse = InfoExtractor._parse_m3u8_formats_and_subtitles
ask = YoutubeDL.urlopen


def parse_lines(self, playlist, *args, **kwargs):  # which may come in another encoding
    return parse(self, other_ends.sub(' ', playlist), *args, **kwargs)


def open_lines(self, request):
    answer = ask(self, request)
    read = answer.read

    def read_lines(*size):
        text = read(*size)
        return text if size or b'#EXTM3U' not in text[:16] else encoded_ends.sub(b' ', text)
    answer.read = read_lines
    return answer


InfoExtractor._parse_m3u8_formats_and_subtitles = parse_lines
YoutubeDL.urlopen = open_lines
