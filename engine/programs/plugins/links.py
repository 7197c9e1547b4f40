# On a site that yt-dlp knows, a post may link to any page, which yt-dlp would read, too. Who has radar on has only
# opened that post.

import os
import re
import urllib.parse

from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.utils import UnsupportedError
from yt_dlp.YoutubeDL import YoutubeDL

process_result = YoutubeDL.process_ie_result
read_json = InfoExtractor._download_json


def is_opened(address, page):  # with that page, as a player's has its song's; or it is an id, like "nrk:7"
    return address in urllib.parse.unquote(page) or re.match(r'(?!https?:)\w+:(?!//)', address, re.IGNORECASE)


def follow_no_link(self, result, *args, **kwargs):
    leads_anywhere = result.get('_type', '').startswith('url') and result.get('ie_key') in (None, 'Generic')
    is_from_site = result.get('extractor_key') not in (None, 'Generic')  # a list's entries aren't followed
    if leads_anywhere and is_from_site and not is_opened(result['url'], result['webpage_url']):
        raise UnsupportedError(result['url'])
    return process_result(self, result, *args, **kwargs)


def read_without_card(self, *args, **kwargs):
    post = read_json(self, *args, **kwargs)
    if self.ie_key() == 'Patreon':  # which would try the link on a post's card by itself
        post['data']['attributes'].pop('embed', None)
    return post


if 'FETCHORA_RADAR' in os.environ:
    YoutubeDL.process_ie_result = follow_no_link
    InfoExtractor._download_json = read_without_card
