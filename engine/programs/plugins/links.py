# On a site that yt-dlp knows, a post may link to any page, which yt-dlp would read, too. Who has radar on has only
# opened that post.

import os
import urllib.parse

from yt_dlp.utils import UnsupportedError
from yt_dlp.YoutubeDL import YoutubeDL

process_result = YoutubeDL.process_ie_result


def site_of(address):
    names = (urllib.parse.urlsplit(address).hostname or '').split('.')
    has_short_end = len(names) > 2 and len(names[-1]) == 2 and len(names[-2]) <= 3  # "co.uk"
    return names[-3 if has_short_end else -2:]


def follow_no_link(self, result, *args, **kwargs):
    leads_anywhere = result.get('_type', '').startswith('url') and result.get('ie_key') in (None, 'Generic')
    if leads_anywhere and result.get('extractor_key') not in (None, 'Generic') and \
            result['url'].startswith('http') and site_of(result['url']) != site_of(result['webpage_url']):
        raise UnsupportedError(result['url'])
    return process_result(self, result, *args, **kwargs)


if os.environ.get('FETCHORA_RADAR') == 'page':
    YoutubeDL.process_ie_result = follow_no_link
