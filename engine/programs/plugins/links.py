# On a site that yt-dlp knows, a post may link to any page, which yt-dlp would read, too. Who has radar on has only
# opened that post.

import os
import re
import urllib.parse

from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.utils import UnsupportedError

extract = InfoExtractor.extract
read_json = InfoExtractor._download_json


def is_known_page(self, address, page):
    """That yt-dlp reads by what it knows of that site."""
    sites = (site for name, site in self._downloader._ies.items() if name != 'Generic')
    is_there = urllib.parse.urlsplit(address).netloc == urllib.parse.urlsplit(page).netloc
    return is_there and any(site.suitable(address) for site in sites)


def is_link(self, result, page):
    if not (result and result.get('_type', '').startswith('url')):
        return False
    if result.get('ie_key'):
        return result['ie_key'] == 'Generic'
    address = result['url']
    is_opened = address in urllib.parse.unquote(page)  # with that page, as a player's has its song's
    is_id = re.match(r'(?!https?:)\w+:(?!//)', address, re.IGNORECASE)  # like "nrk:7"
    return not (is_opened or is_id or is_known_page(self, address, page))


def extract_without_links(self, url):
    page = extract(self, url)
    if self.ie_key() == 'Generic':
        return page
    if is_link(self, page, url):
        raise UnsupportedError(page['url'])
    if page and isinstance(page.get('entries'), list):
        page['entries'] = [entry for entry in page['entries'] if not is_link(self, entry, url)]
    return page


def read_without_card(self, *args, **kwargs):
    post = read_json(self, *args, **kwargs)
    if post and self.ie_key() == 'Patreon':  # which would try the link on a post's card by itself
        post['data']['attributes'].pop('embed', None)
    return post


if 'FETCHORA_RADAR' in os.environ:
    InfoExtractor.extract = extract_without_links
    InfoExtractor._download_json = read_without_card
