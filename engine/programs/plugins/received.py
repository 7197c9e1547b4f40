# It lets yt-dlp read what a browser has received already: a site that is asked again may do again what the
# user did.

import email.message
import io
import json
import os
import urllib.parse
import urllib.response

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


def open_received(self, request):
    address = request if isinstance(request, str) else getattr(request, 'full_url', None) or request.url
    if getattr(request, 'data', None) is not None or plain(address) not in received:
        return ask_site(self, request)
    content_type, text = received[plain(address)]
    body = io.BytesIO(text)
    if Response:
        return Response(body, address, {'Content-Type': content_type})
    headers = email.message.Message()
    headers['Content-Type'] = content_type
    return urllib.response.addinfourl(body, headers, address, 200)


if received:
    YoutubeDL.urlopen = open_received
