#pragma once

// A plugin for yt-dlp, in Python. Some sites keep the pieces of a stream on hosts for pictures, and put a
// small one before each. ffmpeg would take the whole film for that picture.
inline constexpr char picture_plugin[] = R"(import os
import re

from yt_dlp.downloader.hls import HlsFD

pictures = (b'\x89PNG', b'\xff\xd8\xff', b'GIF8')
end_of_picture = re.compile(rb'IEND\xaeB`\x82|\xff\xd9|\0;')
packets = re.compile(rb'(?:G.{187}){5}', re.DOTALL)  # of MPEG-TS
read_piece = HlsFD._read_fragment


def read_without_picture(self, ctx):
    piece = read_piece(self, ctx)
    if not piece or not piece.startswith(pictures):
        return piece
    stream = packets.search(piece)
    if stream:
        return piece[stream.start():]
    end = end_of_picture.search(piece)
    rest = piece[end.end():] if end else b''
    if rest and len(rest) % 16 == 0:  # enciphered
        return rest
    os.remove(ctx['fragment_filename_sanitized'])
    self.report_error(f'There is no video in piece {ctx["fragment_index"]}, but a picture')


HlsFD._read_fragment = read_without_picture
)";
