# What an address stands for. Where it names a film and a list that has it, the user has chosen one of them. By
# itself yt-dlp would take "--no-playlist" as well for the first film alone of a page that has several.

import os
import re

from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.utils import ExtractorError

extract = InfoExtractor.extract
takes_list = InfoExtractor._yes_playlist


def films_of_post(entries):
    """Its photos stand among them, and would count as films that can't be read."""
    films = [entry for entry in entries if entry.get('formats') or entry.get('url')]
    if not films:
        raise ExtractorError('There is no video in this post', expected=True)
    return films


def extract_titles(self, url):
    url = re.sub(r'(/status/\d+)/photo/\d+', r'\1', url)  # X shows that of a post, which has its films, too
    self.asked_address, self.has_films = url, False
    page = extract(self, url)
    if not page or page.get('_type') != 'playlist':
        return page
    if self.ie_key() in ('Instagram', 'PinterestCollection'):
        page['entries'] = films_of_post(page['entries'])
    elif self.has_films:
        page['entries'] = list(page['entries'])
    films = page['entries']
    is_film = isinstance(films, list) and len(films) == 1 and (self.has_films or '_type' not in films[0])
    if is_film:  # else a list of other pages, which may grow
        page = {**page, '_type': 'video', **films[0]}
        del page['entries']
    return page


def takes_all_films(self, list_id, film_id, smuggled_data=None, **labels):
    has_choice = list_id != film_id and all(str(name) in self.asked_address for name in (list_id, film_id))
    if not has_choice:
        self.has_films = bool(list_id and film_id)
        smuggled_data = {'force_noplaylist': False, **(smuggled_data or {})}
    return takes_list(self, list_id, film_id, smuggled_data, **labels)


InfoExtractor.extract = extract_titles
if 'FETCHORA_WHOLE_PAGE' in os.environ:
    InfoExtractor._yes_playlist = takes_all_films
