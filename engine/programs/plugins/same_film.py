# Where a run reads the page anew, that may show another film by then. So we are asked before anything is
# fetched, and before what is there is spoilt.

import os

from yt_dlp.utils import DownloadCancelled
from yt_dlp.YoutubeDL import YoutubeDL

from .ask_program import ask_program

process_info = YoutubeDL.process_info
report_error = YoutubeDL.report_error


def is_same(info_dict, has_own_title):
    page = {name: info_dict.get(name) for name in ('id', 'title', 'duration', 'extractor_key', 'is_live')}
    page['formats'] = [{name: stream.get(name) for name in ('format_id', 'url', 'manifest_url')}
                       for stream in info_dict.get('requested_formats') or [info_dict]]
    page['has_own_title'] = has_own_title
    return ask_program('FETCHORA_FILM', page) == b'same'


has_found = False


def process_same(self, info_dict):
    """The page may have several films by now, which all have its title and a number."""
    global has_found
    count = (info_dict.get('playlist') and info_dict.get('n_entries')) or 0
    # The only title of a list has names of its own.
    if not has_found and (count == 1 or is_same(info_dict, has_own_title=count == 0)):
        has_found = True
        process_info(self, info_dict)
        if count > 1:  # another one that can't be had would fail the run
            self.params['break_per_url'] = True  # so that this is a success
            raise DownloadCancelled('The other films of the page are not wanted')
        return
    if not has_found and (info_dict.get('playlist_index') or 0) >= count:
        report_error(self, 'The page shows something else now')


if 'FETCHORA_FILM' in os.environ:
    YoutubeDL.process_info = process_same
