# Some players have a page name the height of each picture as a "size", where yt-dlp doesn't look. It would take the
# last one for the best, which is mostly the smallest.

import re

from yt_dlp.extractor.common import InfoExtractor

read_media = InfoExtractor._parse_html5_media_entries
size = re.compile(r'''(<source\b[^>]*?\s)size(=["']?\d{3,4}\b)''')


def read_media_with_heights(self, base_url, webpage, *args, **kwargs):
    return read_media(self, base_url, size.sub(r'\1res\2', webpage), *args, **kwargs)


InfoExtractor._parse_html5_media_entries = read_media_with_heights
