# It lets yt-dlp read what a browser has received already: a site that is asked again may do again what the
# user did.

import email.message
import io
import json
import os
import re
import urllib.parse
import urllib.response

from yt_dlp.extractor.generic import GenericIE
from yt_dlp.utils import UnsupportedError
from yt_dlp.YoutubeDL import YoutubeDL

from .networking import Response


def plain(address):  # as yt-dlp asks for it, also without an empty query
    page = urllib.parse.urlparse(address.partition('#')[0]).geturl()
    return urllib.parse.quote(page, "%/;:@&=+$,!~*'()?#[]")


received = {}
if 'FETCHORA_RECEIVED' in os.environ:
    with open(os.environ['FETCHORA_RECEIVED'], 'rb') as file:
        for address, content_type, size in json.loads(file.readline()):
            received[plain(address)] = content_type, file.read(size)
ask_site = YoutubeDL.urlopen
ask_for_page = GenericIE._request_webpage
extract_embeds = GenericIE._extract_embeds


def address_of(request):
    return request if isinstance(request, str) else getattr(request, 'full_url', None) or request.url


def open_received(self, request):
    address = address_of(request)
    if getattr(request, 'data', None) is not None or plain(address) not in received:
        return ask_site(self, request)
    content_type, text = received[plain(address)]
    body = io.BytesIO(text)
    if Response:
        return Response(body, address, {'Content-Type': content_type})
    headers = email.message.Message()
    headers['Content-Type'] = content_type
    return urllib.response.addinfourl(body, headers, address, 200)


# Nobody has asked for the film of that page yet, and whoever comments there may name any address, just as a
# player's script would. So what only a text names isn't asked for, and only markup and scripts are searched.
is_page = None  # that is read, and no stream


def ask_for_page_alone(self, request, video_id, note=None, errnote=None, fatal=True, *args, **kwargs):
    global is_page
    if is_page and plain(address_of(request)) not in received:
        if fatal:
            raise UnsupportedError(address_of(request))
        return False
    response = ask_for_page(self, request, video_id, note, errnote, fatal, *args, **kwargs)
    if is_page is None and response:
        is_page = 'html' in (response.headers.get('Content-Type') or '')
    return response


def without_text(page):
    is_kept = False  # as in a script, and in the title
    for part in re.findall('<[^<>]*>?|[^<]+', page):
        if re.match('</?(script|title)', part, re.IGNORECASE):
            is_kept = part[1] != '/'
        if part[0] == '<' or is_kept:
            yield part


def extract_embeds_of_site(self, url, page, *args, **kwargs):
    return extract_embeds(self, url, ''.join(without_text(page)), *args, **kwargs)


if received:
    YoutubeDL.urlopen = open_received
    GenericIE._request_webpage = ask_for_page_alone
    GenericIE._extract_embeds = extract_embeds_of_site
