# By itself yt-dlp calls the pieces of a stream "id.mp4.part-Frag7", after their place in the playlist, and
# another visit may find something else there. With the plugin that number is made of what the piece is, so a
# run finds the kept ones that it still needs, wherever they stand now. And it fetches one of them again, best
# one that had come by half, as a site may show another film under the same names. Those that the playlist
# doesn't name stay: once a session has run out, it may be that of a preview.

import collections
import functools
import glob
import hashlib
import itertools
import math
import os
import re
import urllib.parse

from yt_dlp.downloader.fragment import FragmentFD
from yt_dlp.downloader.ism import IsmFD
from yt_dlp.utils import RetryManager
from yt_dlp.YoutubeDL import YoutubeDL

from .kept_files import answers, is_web_page
from .networking import network_exceptions

join_pieces = FragmentFD.download_and_append_fragments
fetch_any = FragmentFD._download_fragment
report_retry = FragmentFD.report_retry
report_error = YoutubeDL.report_error
report_warning = YoutubeDL.report_warning
time_of_packet = re.compile(rb'(?s)\x00\x00\x01[\xbd-\xef]..[\x80-\x8f][\x80-\xff].([\x21-\x3f].{4})')
first_boxes = b'ftyp', b'styp', b'sidx', b'moof', b'moov', b'emsg', b'prft', b'free', b'mdat'


class Piece:
    def __init__(self, place, url, byte_range=None):
        address = urllib.parse.urlsplit(url)
        self.place, self.url, self.headers = place, url, {}
        if byte_range:
            self.headers['Range'] = f'bytes={byte_range["start"]}-{byte_range["end"] - 1}'
        # From its end, as another server of the same site may have more folders before it.
        self.path = tuple(enumerate([str(self.headers), *reversed(address.path.split('/')), address.netloc]))
        self.query = tuple(address.query.split('&'))


def usual_parts(addresses):
    count = collections.Counter(itertools.chain(*addresses))
    return {part for part, times in count.items() if times * 2 > len(addresses)}


def name_pieces(pieces):
    # What most addresses have in common tells none apart, and a signature there changes with each visit.
    usual_path = usual_parts([piece.path for piece in pieces])
    usual_query = usual_parts([piece.query for piece in pieces])
    names = {}
    for piece in pieces:
        piece.is_film = usual_path.issubset(piece.path)  # and no advertisement
        path = tuple(sorted(set(piece.path) - usual_path))
        whole = path + tuple(sorted(set(piece.query) - usual_query))
        names[piece.path, piece.query] = (piece.path[:2], path, whole) if piece.is_film else (whole,)

    # The shortest that no other has: the rest may be a signature of this piece alone.
    holders = collections.Counter(itertools.chain(*names.values()))
    times = collections.Counter()
    for piece in pieces:
        own = names[piece.path, piece.query]
        name = str(next((name for name in own if holders[name] == 1), own[-1]))
        times[name] += 1  # an advertisement may come again
        digest = hashlib.sha256(f'{name} {times[name]}'.encode()).hexdigest()
        piece.name = 10**17 + int(digest[:14], 16)


def holds_web_page(path):
    with open(path, 'rb') as file:
        return is_web_page(file.read(1000))


def uncounted(fd, ctx):
    return {**ctx, 'dl': type(ctx['dl'])(fd.ydl, ctx['dl'].params)}


def breaks_off(path):
    """In the middle of a packet of MPEG-TS, or of a box of MP4. An encrypted one may begin with anything."""
    with open(path, 'rb') as file:
        piece = file.read()
    if piece[:565:188] == b'GGGG':
        return len(piece) % 188 != 0
    if piece[4:8] not in first_boxes:
        return False
    end = 0
    while end < len(piece) and piece[end + 4:end + 8].isalpha():
        end += int.from_bytes(piece[end:end + 4], 'big') or len(piece)
    return end > len(piece)


def fetch_piece(fd, ctx, *args):
    answers.told_end = True
    if not fetch_any(fd, ctx, *args):
        return False
    if not answers.told_end:
        path = ctx['fragment_filename_sanitized']
        if breaks_off(path):
            os.remove(path)
            report_error(fd.ydl, 'The site breaks off in the middle of a piece')
            return False
        ctx['open'].add(ctx['fragment_index'])
    return True


def times_in(piece):
    """The seconds at which the pictures and sounds of MPEG-TS are due."""
    for time in time_of_packet.findall(piece):
        bits = int.from_bytes(time, 'big')
        yield ((bits >> 33 & 7) << 30 | (bits >> 17 & 0x7fff) << 15 | bits >> 1 & 0x7fff) / 90000


def measure_gap(ctx, piece, _):
    """A site may always break off at the same place. Then the next piece begins long after the end of this one."""
    longest_piece = 30  # what lies further away is another film, such as an advertisement
    times = sorted(times_in(piece)) if ctx['open'] else []  # else the site tells all ends, as it did before
    if times:
        gap = times[0] - ctx['end']
        if ctx['pause'] < gap < longest_piece:
            ctx['gaps'] += gap
        ctx['end'] = times[-1]
        ctx['pause'] = max([0.3, *(2 * (later - time) for time, later in zip(times, times[1:]))])
    return piece


def fetch_again(fd, ctx, info_dict, piece):
    apart = {**uncounted(fd, ctx), 'fragment_index': piece.name}
    headers = {**info_dict.get('http_headers', {}), **piece.headers}
    tell = functools.partial(report_retry, fd)
    for retry in RetryManager(fd.params.get('fragment_retries'), tell, frag_index=piece.place):
        try:
            fetch_piece(fd, apart, piece.url, info_dict, headers)
        except network_exceptions as error:
            retry.error = error


def begins_with(path, start_of):
    with open(path, 'rb') as file, open(start_of, 'rb') as other:
        start = other.read(1 << 20)
        return file.read(len(start)) == start


def find_witness(start, pieces):
    """Of the kept pieces that are still named the last one: whatever has come between them shifts that."""
    telling_size = 16 << 10  # of a half
    known = {str(piece.name): piece for piece in pieces}
    witnesses = []
    for path in glob.glob(glob.escape(start) + '*'):
        name, _, is_half = path[len(start):].partition('.')
        if holds_web_page(path):
            os.remove(path)
        elif name in known and (not is_half or os.path.getsize(path) >= telling_size):
            witnesses.append((known[name].is_film, bool(is_half), known[name].place, path, known[name]))
    has_whole = any(not is_half for _, is_half, *_ in witnesses)
    return max(witnesses)[-2:] if has_whole else (None, None)


def check_kept(fd, ctx, info_dict, pieces):
    start = ctx['tmpfilename'] + '-Frag'
    path, piece = find_witness(start, pieces)
    for half in glob.glob(glob.escape(start) + '*.*'):
        if half != path:
            os.remove(half)
    if not path:
        return

    fetched = start + str(piece.name)
    witness = fetched + '.witness'  # where the next run finds it, should this one be cut off
    os.replace(path, witness)
    fetch_again(fd, ctx, info_dict, piece)
    if holds_web_page(fetched):
        os.remove(fetched)
        report_error(fd.ydl, 'The site has sent a web page in place of the media')
    if not begins_with(fetched, witness):
        report_warning(fd.ydl, 'The site has something else now, so the download begins anew.')
        for other in set(glob.glob(glob.escape(start) + '*')) - {fetched, witness}:
            os.remove(other)
    os.remove(witness)


def begin(fd, ctx, info_dict, pieces):
    ctx.update(open=set(), end=math.inf, pause=0, gaps=0)
    name_pieces(pieces)
    check_kept(fd, ctx, info_dict, pieces)
    ctx['names'] = {piece.place: piece.name for piece in pieces}


def join_by_name(self, ctx, fragments, info_dict, **options):
    if ctx['total_frags'] and not ctx['live']:
        fragments = list(fragments)
        begin(self, ctx, info_dict, [Piece(f['frag_index'], f['url'], f.get('byte_range')) for f in fragments])
        options.setdefault('pack_func', functools.partial(measure_gap, ctx))
    is_joined = join_pieces(self, ctx, fragments, info_dict, **options)
    if ctx.get('gaps', 0) > 1:
        report_warning(self.ydl, f'The site never sends {ctx["gaps"]:.1f} seconds of this stream')
    return is_joined


def fetch_by_name(self, ctx, url, info_dict, *args):
    if isinstance(self, IsmFD) and 'names' not in ctx:
        begin(self, ctx, info_dict, [Piece(place, f['url']) for place, f in enumerate(info_dict['fragments'])])
    if 'names' not in ctx:
        return fetch_any(self, ctx, url, info_dict, *args)
    named = {**ctx, 'fragment_index': ctx['names'][ctx['fragment_index']]}
    is_fetched = fetch_piece(self, named, url, info_dict, *args)
    path = named.get('fragment_filename_sanitized')
    if is_fetched and path != f"{ctx['tmpfilename']}-Frag{named['fragment_index']}":
        report_error(self.ydl, 'This yt-dlp has other names for its pieces, so they could be mixed up')
    ctx['fragment_filename_sanitized'] = path
    return is_fetched


if 'FETCHORA_LENGTHS' in os.environ:  # the run downloads
    FragmentFD.download_and_append_fragments = join_by_name
    FragmentFD._download_fragment = fetch_by_name
