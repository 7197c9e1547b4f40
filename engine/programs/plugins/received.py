# It lets yt-dlp read what a browser has received already: a site that is asked again may do again what the
# user did.

import email.message
import io
import json
import os
import re
import urllib.parse
import urllib.response

from yt_dlp.extractor.common import InfoExtractor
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
ask = InfoExtractor._request_webpage
playlist = re.compile(r'(?i)\.(?:m3u8|mpd)(?:\?|$)')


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


reads_any_page = False  # of a site that yt-dlp doesn't know, where it searches all that is written


def ask_for_no_named_playlist(self, request, video_id, note=None, errnote=None, fatal=True, *args, **kwargs):
    """Whoever comments on a page may name any address there. The one that plays, the browser has asked for."""
    global reads_any_page
    address = plain(address_of(request))
    takes_any_address = reads_any_page and self.ie_key() in ('Generic', 'HTML5MediaEmbed')
    if takes_any_address and address not in received and playlist.search(address):
        if fatal:
            raise UnsupportedError(address)
        return False
    response = ask(self, request, video_id, note, errnote, fatal, *args, **kwargs)
    if response and self.ie_key() == 'Generic' and self.get_param('dump_single_json'):  # and no download yet
        reads_any_page |= 'html' in (response.headers.get('Content-Type') or '')
    return response


if received:
    YoutubeDL.urlopen = open_received
    InfoExtractor._request_webpage = ask_for_no_named_playlist
