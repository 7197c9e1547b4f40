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
    """Of the same site, which yt-dlp knows."""
    hosts = [(urllib.parse.urlsplit(place).hostname or '').split('.')[-2:] for place in (address, page)]
    sites = (site for name, site in self._downloader._ies.items() if name != 'Generic')
    return hosts[0] == hosts[1] and any(site.suitable(address) for site in sites)


def is_link(self, result, page):
    if not (result and result.get('_type', '').startswith('url')):
        return False
    address, site = result['url'], result.get('ie_key')
    is_id = re.match(r'(?!https?:)\w+:(?!//)', address, re.IGNORECASE)  # like "nrk:7"
    if site or is_id:
        return site == 'Generic'
    is_opened = address in urllib.parse.unquote(page)  # with that page, as a player's has its song's
    is_other_post = self.suitable(address) and not is_opened
    return is_other_post or not is_known_page(self, address, page)


def extract_without_links(self, url):
    page = extract(self, url)
    if self.ie_key() == 'Generic':
        return page
    if is_link(self, page, url):
        raise UnsupportedError(page['url'])
    entries = page and page.get('entries')
    if entries is not None:
        page['entries'] = (entry for entry in entries if not is_link(self, entry, url))
    if isinstance(entries, list):
        page['entries'] = list(page['entries'])
        if entries and not page['entries']:
            raise UnsupportedError(url)
    return page


def read_without_card(self, *args, **kwargs):
    post = read_json(self, *args, **kwargs)
    if post and self.ie_key() == 'Patreon':  # which would try the link on a post's card by itself
        post['data']['attributes'].pop('embed', None)
    return post


if 'FETCHORA_RADAR' in os.environ:
    InfoExtractor.extract = extract_without_links
    InfoExtractor._download_json = read_without_card
