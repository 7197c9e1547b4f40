# Some sites keep the pieces of a stream on hosts for pictures, and put a small one before each. ffmpeg would
# take the whole film for that picture.

import os
import re

from yt_dlp.downloader.hls import HlsFD
from yt_dlp.YoutubeDL import YoutubeDL

ends_of_pictures = {b'\x89PNG': b'IEND\xaeB`\x82', b'\xff\xd8\xff': b'\xff\xd9', b'GIF8': b'\0;'}
boxes = (b'ftyp', b'styp', b'sidx', b'moof', b'moov')  # of MP4
packets = re.compile(rb'(?:G.{187}){5}', re.DOTALL)  # of MPEG-TS
read_piece = HlsFD._read_fragment
report_error = YoutubeDL.report_error


def read_without_picture(self, ctx):
    piece = read_piece(self, ctx)
    end = next((end for start, end in ends_of_pictures.items() if piece and piece.startswith(start)), None)
    if not end:
        return piece
    stream = packets.search(piece)
    if stream:
        return piece[stream.start():]
    rest = piece.partition(end)[2]
    if rest[4:8] in boxes or (rest and len(rest) % 16 == 0):  # or it is enciphered
        return rest
    os.remove(ctx['fragment_filename_sanitized'])
    report_error(self.ydl, f'There is no video in piece {ctx["fragment_index"]}, but a picture')


if 'FETCHORA_LENGTHS' in os.environ:  # the run downloads
    HlsFD._read_fragment = read_without_picture
