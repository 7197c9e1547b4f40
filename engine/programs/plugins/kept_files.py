# By itself yt-dlp goes on with any file that is there, and the site may show another film under the same
# names by now. So before a plain file is used again, a few of its bytes are fetched once more. While the site
# answers nothing they prove nothing: then the run fails, and the next one asks again.
#
# And where a site tells no length, it takes any end of the connection for that of the file. So the site is asked
# whether it has more.
#
# In a run that downloads, FETCHORA_LENGTHS has the whole length of each format's file, as far as the site has
# told it.

import contextlib
import json
import os
import threading
import time

from yt_dlp.downloader.fragment import HttpQuietDownloader
from yt_dlp.downloader.http import HttpFD
from yt_dlp.utils import int_or_none, parse_http_range
from yt_dlp.YoutubeDL import YoutubeDL

from .networking import HTTPError, Request

telling_size = 10 << 10
most_tries = 5  # where the end stays unknown
answers = threading.local()  # the last one, as each piece of a stream has a thread
known_lengths = json.loads(os.environ.get('FETCHORA_LENGTHS', '{}'))
fetch = HttpFD.download
temp_name = HttpFD.temp_name
ask_site = YoutubeDL.urlopen
report_error = YoutubeDL.report_error
report_warning = YoutubeDL.report_warning
impersonate_target = getattr(HttpFD, '_get_impersonate_target', None)  # an older one passes for no browser


def ask(fd, info_dict, start=None):
    """The place that the site answers for, the bytes there, and the length of the whole file."""
    headers = {**(info_dict.get('http_headers') or {}), 'Accept-Encoding': 'identity'}
    if start is not None:
        headers['Range'] = f'bytes={start}-{start + telling_size - 1}'
    request = Request(info_dict['url'], info_dict.get('request_data'), headers)
    browser = impersonate_target and impersonate_target(fd, info_dict)
    if browser:
        request.extensions['impersonate'] = browser
    with contextlib.closing(ask_site(fd.ydl, request)) as answer:
        place, _, length = parse_http_range(answer.headers.get('Content-Range'))
        if place is None:
            place, length = 0, int_or_none(answer.headers.get('Content-Length'))
        sample = b''
        while len(sample) < telling_size and (block := answer.read(telling_size - len(sample))):
            sample += block
        return place, sample, length


def ask_for_range(fd, info_dict, start):
    """Nothing where the site may have no ranges."""
    try:
        return ask(fd, info_dict, start)
    except HTTPError as error:
        if error.status in (408, 425, 429) or error.status > 501:  # it is busy
            raise


def look(fd, info_dict, start):
    answer = ask_for_range(fd, info_dict, start)
    if answer:
        return answer
    # Only a site that gives the file, and then refuses the range once more, has none.
    beginning = ask(fd, info_dict)
    time.sleep(2)  # it may allow only so many connections
    return ask_for_range(fd, info_dict, start) or beginning


def is_web_page(start):
    start = start[:1000].lstrip().lower()
    return start.startswith((b'<!doctype html', b'{"')) or b'<html' in start


def can_go_on(fd, info_dict, path, is_part):
    size = os.path.getsize(path)
    if is_part and size <= 2 * telling_size:  # too little to tell
        return False
    time.sleep(max((info_dict.get('available_at') or 0) - time.time(), 0))  # some sites refuse haste
    start = max(size - telling_size, 0)
    place, sample, length = look(fd, info_dict, start)
    if is_web_page(sample):
        report_error(fd.ydl, 'The site has sent a web page in place of the media')
    known_length = known_lengths.get(info_dict['format_id']) if is_part else size
    if (is_part and place != start) or (known_length and length and length != known_length):
        return False
    with open(path, 'r+b') as file:
        file.seek(place)
        if not sample or file.read(len(sample)) != sample:
            return False
        if is_part and length in (None, size):  # yt-dlp would ask for what is behind the end
            file.truncate(start)
    return True


def ask_and_note(self, request):
    answers.last = ask_site(self, request)
    return answers.last


def has_told_end():
    """Whether the site did, of what has just come; what was there already has none to tell."""
    headers = answers.last.headers if answers.last else ['Content-Length']
    return 'Content-Length' in headers or 'Transfer-Encoding' in headers


def may_have_more(fd, info_dict, size):
    largest_to_repeat = 200 << 20  # what is larger is mostly a film, which tells its length itself
    start, end, _ = parse_http_range((info_dict.get('http_headers') or {}).get('Range'))
    if end:  # a piece may be a place in a file
        return size < end - start + 1
    start = max(size - telling_size + 1, 0)  # so the last byte asked for is the next one
    answer = ask_for_range(fd, info_dict, start)
    if not answer:  # some files are given once
        return False
    place, sample, length = answer
    if length or place == start > 0:
        return (length or place + len(sample)) > size
    return size < largest_to_repeat


def fetch_whole(fd, filename, info_dict, *args, **kwargs):
    """Where nothing tells its end, a file is whole when the site has no more, or when it has come twice alike."""
    part = temp_name(fd, filename)
    size = None
    for _ in range(most_tries):
        answers.last = None
        result = fetch(fd, filename, info_dict, *args, **kwargs)
        answers.told_end = has_told_end()
        if not result[0] or answers.told_end:
            return result
        os.replace(filename, part)  # should the run be cut off here
        earlier_size, size = size, os.path.getsize(part)
        if size == earlier_size or not may_have_more(fd, info_dict, size):
            os.replace(part, filename)
            return result
        if isinstance(fd, HttpQuietDownloader):  # whose end counts as that of one more piece
            fd = type(fd)(fd.ydl, fd.params)
    report_error(fd.ydl, 'The site breaks off in the middle of the file')
    return False, True


def fetch_same(self, filename, info_dict, *args, **kwargs):
    part = temp_name(self, filename)
    path = filename if os.path.isfile(filename) else part
    is_piece = isinstance(self, HttpQuietDownloader)  # which was looked at
    if not is_piece and os.path.isfile(path) and not can_go_on(self, info_dict, path, path == part):
        report_warning(self.ydl, 'What is there of the file is of no use now, so it begins anew.')
        os.remove(path)
    return fetch_whole(self, filename, info_dict, *args, **kwargs)


if 'FETCHORA_LENGTHS' in os.environ:
    HttpFD.download = fetch_same
    YoutubeDL.urlopen = ask_and_note
