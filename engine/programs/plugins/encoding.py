# By itself yt-dlp takes all up to the next quote for the name of a page's encoding, and pages that were made
# small have no quotes there.

import re

from yt_dlp.extractor.common import InfoExtractor

guess_encoding = InfoExtractor._guess_encoding_from_content


def guess_encoding_without_quotes(content_type, page):
    page = re.sub(rb'(<meta[^>]+charset=)([\w.:-]+)', rb'\1"\2"', page[:1024])
    return guess_encoding(content_type, page)


InfoExtractor._guess_encoding_from_content = staticmethod(guess_encoding_without_quotes)
