# A line of a playlist ends at \r or \n, but for yt-dlp at other signs, too. So what a visitor has written there, as the
# name of a sound or the title of a piece, could name an address.

import contextlib
import re

from yt_dlp.downloader.hls import HlsFD
from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.YoutubeDL import YoutubeDL

other_ends = re.compile('[\v\f\x1c-\x1e\x85\u2028\u2029]')
parse = InfoExtractor._parse_m3u8_formats_and_subtitles
download = HlsFD.real_download
takes_playlist = 'hls_media_playlist_data' in YoutubeDL._format_fields  # an older one asks for it itself


def parse_lines(self, playlist, *args, **kwargs):
    return parse(self, other_ends.sub(' ', playlist), *args, **kwargs)


def download_lines(self, filename, info_dict):
    playlist, place = info_dict.get('hls_media_playlist_data'), info_dict['url']
    if not playlist:
        with contextlib.closing(self.ydl.urlopen(self._prepare_url(info_dict, place))) as answer:
            playlist, place = answer.read().decode(errors='ignore'), answer.url
    lines = other_ends.sub(' ', playlist)
    return download(self, filename, {**info_dict, 'url': place, 'hls_media_playlist_data': lines})


InfoExtractor._parse_m3u8_formats_and_subtitles = parse_lines
if takes_playlist:
    HlsFD.real_download = download_lines
