# On a page that yt-dlp doesn't know, it looks for the players of sites that it does know. Some pages name a film
# twice, by its address and by its id. And a members' page may show strangers nothing but a form to log in.

import re

from yt_dlp.extractor.generic import GenericIE
from yt_dlp.utils import ExtractorError, clean_html

find_films = GenericIE._extract_embeds
login_address = re.compile(r'[/.](?:wp-)?(?:log|sign)[-_]?(?:in|on)(?:[/.]|$)', re.IGNORECASE)
frame = re.compile(r'(?is)<(head|header|nav|footer|script|style|noscript|template)\b.*?</\1\s*>')
form = re.compile(r'(?is)<form\b.*?</form\s*>')


def wants_login(address, page):
    if login_address.search(re.split('[?#]', address)[0]):
        return True
    page = frame.sub('', page)
    has_password = any(re.search(r'''(?i)\btype=["']?password\b''', text) for text in form.findall(page))
    others = form.sub('', page)
    return has_password and len(clean_html(others)) < 300 and not re.search(r'(?i)<(?:iframe|video|object)\b', others)


def find_each_film_once(self, url, webpage, *, urlh=None, **kwargs):
    films = {}
    for film in find_films(self, url, webpage, urlh=urlh, **kwargs):
        site, address = film.get('ie_key'), film.get('url')
        film_id = site and address and self._downloader.get_info_extractor(site).get_temp_id(address)
        films.setdefault((site, film_id) if film_id else id(film), film)
    if not films and urlh and wants_login(urlh.url, webpage):  # else it is a part of a page
        raise ExtractorError('The page asks strangers to log in', expected=True)
    return list(films.values())


GenericIE._extract_embeds = find_each_film_once
