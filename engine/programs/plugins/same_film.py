# Where a run reads the page anew, that may show another film by then. So we are asked before anything is
# fetched, and before what is there is spoilt.

import json
import os
import socket

from yt_dlp.YoutubeDL import YoutubeDL

process_info = YoutubeDL.process_info
report_error = YoutubeDL.report_error


def is_same(info_dict):
    page = {name: info_dict.get(name) for name in ('id', 'title', 'duration', 'extractor_key', 'is_live')}
    page['formats'] = [{name: stream.get(name) for name in ('format_id', 'url', 'manifest_url')}
                       for stream in info_dict.get('requested_formats') or [info_dict]]
    with socket.socket(socket.AF_UNIX) as program:
        program.connect(os.environ['FETCHORA_FILM'])
        program.sendall(json.dumps(page).encode() + b'\n')
        return program.makefile('rb').read() == b'same'


def process_same(self, info_dict):
    if info_dict.get('playlist') or is_same(info_dict):  # the only title of a list has names of its own
        return process_info(self, info_dict)
    report_error(self, 'The page shows something else now')


if 'FETCHORA_FILM' in os.environ:
    YoutubeDL.process_info = process_same
