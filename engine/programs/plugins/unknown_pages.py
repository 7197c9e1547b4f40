# On a page that it doesn't know, yt-dlp looks for players of sites that it does know. It would also take what a visitor
# has written there. Some pages name a film twice, by its address and by its id. And a members' page may show strangers
# nothing but a login, where no film will be found.

import os
import re

from yt_dlp.extractor.generic import GenericIE
from yt_dlp.utils import ExtractorError, unescapeHTML

find_films = GenericIE._extract_embeds
# Its tags, and its scripts and comments whole, or else a piece of text, which anybody may have written.
markup_or_text = re.compile(r'''(?is)(<!--.*?(?:-->|\Z)|<(script|noscript)\b.*?(?:</\2\b[^>]*>?|\Z)'''
                            r'''|<[a-z!/](?:[^=>]++|=\s*+(?:"[^"]*+"?|'[^']*+'?)?+)*+>?)|.[^<]*''')
# Without these signs, text names no film. Signs that no page has stand for them, as it may be a title.
hidden = {ord(sign): 0xFDD0 + number for number, sign in enumerate('/="\'<>&(')}
shown = {number: sign for sign, number in hidden.items()}
login_address = re.compile(r'[/.](?:wp-)?(?:log|sign)[-_]?(?:in|on)(?:[/.]|$)', re.IGNORECASE)
password = re.compile(r'''(?i)\btype=["']?password\b''')


def shows_only_login(address, page):
    if login_address.search(re.split('[?#]', address)[0]):
        return True
    around, has_password, others = '', False, 0  # the element around, and how long the other texts are
    for part in re.findall('<[^<>]*>?|[^<]+', page):
        tag = re.match(r'(?:<(/?\w+))?', part.lower())[1]
        if around:
            has_password |= around == 'form' and bool(password.search(part))
            around = around if tag != f'/{around}' else ''
        elif tag in ('head', 'header', 'nav', 'footer', 'script', 'style', 'noscript', 'template', 'form'):
            around = tag
        elif tag in ('iframe', 'video', 'object'):
            return False
        elif part[0] != '<':
            others += len(part.strip())
    return has_password and others < 300


def find_each_film_once(self, url, webpage, *, urlh=None, **kwargs):
    films = {}
    page = markup_or_text.sub(lambda part: part[1] or part[0].translate(hidden), webpage)
    for film in find_films(self, url, page, urlh=urlh, **kwargs):
        title = film.get('title') or ''
        if (as_written := title.translate(shown)) != title:
            film['title'] = unescapeHTML(as_written)
        site, address = film.get('ie_key'), film.get('url')
        film_id = site and address and self._downloader.get_info_extractor(site).get_temp_id(address)
        films.setdefault((site, film_id) if film_id else id(film), film)
    is_page = urlh and 'FETCHORA_RECEIVED' not in os.environ  # and no part of one, nor where a film has played
    if not films and is_page and shows_only_login(urlh.url, webpage):
        raise ExtractorError('The page asks strangers to log in', expected=True)
    return list(films.values())


GenericIE._extract_embeds = find_each_film_once
