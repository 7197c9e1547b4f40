# A film in several languages tells which one players begin with, and may come in several periods of DASH. By
# itself yt-dlp ranks all languages alike. Of the periods it takes one for the whole, or the picture of one with
# the sound of another, or it joins them though their times begin anew.

import collections
import contextlib
import math
import os
import re
from xml.etree.ElementTree import Element

from yt_dlp.extractor.common import InfoExtractor
from yt_dlp.postprocessor.ffmpeg import FFmpegPostProcessor
from yt_dlp.utils import parse_duration, parse_m3u8_attributes, prepend_extension
from yt_dlp.YoutubeDL import YoutubeDL

knows_periods = hasattr(InfoExtractor, '_merge_mpd_periods')  # a current one
parse = InfoExtractor._parse_mpd_periods if knows_periods else InfoExtractor._parse_mpd_formats_and_subtitles
parse_playlist = InfoExtractor._parse_m3u8_formats_and_subtitles
fetch = YoutubeDL.dl
join_files = FFmpegPostProcessor.concat_files

default_sound = re.compile(
    r'(?m)^#EXT-X-MEDIA:(?=.*\bTYPE=AUDIO\b)(?=.*\bDEFAULT=YES\b).*\bNAME="([^"]*)"')
own_sound = re.compile(r'(?m)^#EXT-X-MEDIA:(?=.*\bTYPE=AUDIO\b)(?!.*\bURI=).*\n')  # the picture's stream has it
quality_note = re.compile(r', (low|high)$')  # which yt-dlp adds to a name where there are several groups
of_other_sound = -10  # as yt-dlp has it
main_programme = '6'  # among the purposes of a sound, as broadcasters number them
longest_advertisement = 120  # seconds
telling = 'ext', 'vcodec', 'acodec', 'width', 'height', 'asr', 'language', 'language_preference', 'has_drm'


def read_playlist(self, m3u8_doc, *args, **kwargs):
    names = default_sound.findall(m3u8_doc)
    if not names:
        return parse_playlist(self, m3u8_doc, *args, **kwargs)
    own = own_sound.findall(m3u8_doc)
    rest = own_sound.sub('', m3u8_doc)
    formats, subtitles = parse_playlist(self, rest, *args, **kwargs)
    sounds = [track for track in formats if track.get('vcodec') == 'none']
    if own:  # of a group yt-dlp takes notice only if it comes first, and then of no other
        sound = parse_m3u8_attributes(own[0].strip())
        for track, silent in zip(parse_playlist(self, ''.join(own) + rest, *args, **kwargs)[0], list(formats)):
            if track.get('acodec') != silent.get('acodec'):
                track.update(format_id=f'{track["format_id"]}-{sound.get("NAME")}', format_note=sound.get('NAME'),
                             language=sound.get('LANGUAGE'))
                formats.append(track)
                sounds.append(track)
    for track in sounds:
        if quality_note.sub('', track.get('format_note') or '') not in names:
            track['language_preference'] = of_other_sound
    return formats, subtitles


def with_only(parent, child):
    """The element with that child in place of all of its kind."""
    copy = Element(parent.tag, parent.attrib)
    copy.extend([*(other for other in parent if other.tag != child.tag), child])
    return copy


def read_tracks(ie, manifest, *args, **kwargs):
    if not knows_periods:
        return parse(ie, manifest, *args, **kwargs)
    for period in parse(ie, manifest, *args, **kwargs):
        return period['formats'], period['subtitles']
    return [], {}


def rank(adaptation_set):
    purposes = [mark.get('value') for mark in adaptation_set.findall('{*}Accessibility')]
    if purposes and main_programme not in purposes:  # it describes the picture, say
        return 0
    roles = [role.get('value') for role in adaptation_set.findall('{*}Role')]
    return 2 if 'main' in roles else 0 if roles else 1


def read_period(ie, manifest, period, *args, **kwargs):
    formats, subtitles, sounds = [], collections.defaultdict(list), []
    for adaptation_set in period.findall('{*}AdaptationSet'):
        alone = with_only(manifest, with_only(period, adaptation_set))
        tracks, texts = read_tracks(ie, alone, *args, **kwargs)
        formats += tracks
        sounds += [(rank(adaptation_set), track) for track in tracks if track.get('vcodec') == 'none']
        for language, files in texts.items():
            subtitles[language] += files
    best = max((place for place, _ in sounds), default=0)
    for track in (track for place, track in sounds if place < best):
        track['language_preference'] = of_other_sound
    return {'formats': formats, 'subtitles': subtitles}


def read_periods(self, mpd_doc, *args, **kwargs):
    periods = mpd_doc.findall('{*}Period')
    ends = [parse_duration(period.get('start')) for period in periods[1:]]
    ends.append(parse_duration(mpd_doc.get('mediaPresentationDuration')))
    numbers = collections.Counter()
    end = 0
    for index, period in enumerate(periods):
        start = parse_duration(period.get('start')) or end
        length = parse_duration(period.get('duration')) or max((ends[index] or 0) - start, 0)  # 0 is unknown
        end = start + length
        if length:  # by which yt-dlp counts the pieces
            period.set('duration', f'PT{length:.6f}S')
        tracks = read_period(self, mpd_doc, period, *args, **kwargs)
        for track in tracks['formats']:
            track['manifest_stream_number'] = numbers[track['url']]
            numbers[track['url']] += 1
        yield {'id': period.get('id', f'period-{index}'), 'length': length,
               'is_live': mpd_doc.get('type') == 'dynamic', **tracks}


def look(track):
    return tuple(str(track.get(name)) for name in telling)


def looks(period):
    return collections.Counter(map(look, period['formats']))


def kinds(tracks):
    """Whether there are pictures, sounds, or both in one."""
    return {(vcodec == 'none', acodec == 'none') for _, vcodec, acodec, *_ in tracks}


def choose(tracks, period):
    """The period's own of these. It may list them in another order than the next one."""
    own = collections.defaultdict(list)
    for track in sorted(period['formats'], key=lambda track: track.get('tbr') or 0, reverse=True):
        own[look(track)].append(track)
    return [track for name, count in sorted(tracks.items()) for track in own[name][:count]]


def join_tracks(lengths, tracks):
    """Several periods may be places in one file, which then comes once and whole."""
    names = 'url', 'protocol', 'fragments', 'fragment_base_url'
    parts = {}
    for length, track in zip(lengths, tracks):
        part = {name: track.get(name) for name in names}
        parts[str(part)] = {**part, 'length': 0 if str(part) in parts else length}
    return {**tracks[0], 'filesize': None, 'periods': [*parts.values()]} if len(parts) > 1 else tracks[0]


def join_subtitles(periods):
    """One file may serve all periods. Any other can only be told of, as its times begin with its own period."""
    subtitles = collections.defaultdict(list)
    for language, files in (text for period in periods for text in period['subtitles'].items()):
        subtitles[language] += files
    for files in subtitles.values():
        uses = collections.Counter(file['url'] for file in files)
        for file in files:
            if uses[file['url']] < len(periods):
                file['ext'] = f'{file["ext"]}-part'
    return subtitles


def choose_film(periods):
    """Periods that look alike are one film, and so is a long one that only lacks a track. It comes with those that
    all have. Others are mostly advertisements."""
    films = collections.defaultdict(list)
    for period in periods:
        films[frozenset(looks(period).items())].append(period)
    film = max(films.values(), key=lambda parts: sum(part['length'] or math.inf for part in parts))
    tracks = whole = looks(film[0])
    if film[0]['is_live']:
        return film, tracks
    long = min(longest_advertisement, max(part['length'] for part in film) / 2)
    film = []
    for period in periods:
        common = tracks & looks(period)
        is_long = period['length'] > long
        if looks(period) == whole or (is_long and kinds(common) == kinds(whole)):
            film.append(period)
            tracks = common
    return film, tracks


def join_periods(self, periods):
    periods = [period for period in periods if period['formats']]
    if not periods:
        return [], {}
    film, tracks = choose_film(periods)
    subtitles = join_subtitles(film)
    if film[0]['is_live']:
        return film[-1]['formats'], subtitles
    lengths = [period['length'] for period in film]
    return [join_tracks(lengths, parts) for parts in zip(*(choose(tracks, period) for period in film))], subtitles


def fetch_periods(self, name, info, *args, **kwargs):
    periods = info.get('periods')
    if not periods:
        return fetch(self, name, info, *args, **kwargs)
    files = []
    for number, period in enumerate(periods):
        files.append(f'{name}.part-Frag{10**17 + number}')  # it is kept as the pieces of a stream are
        if period['fragments']:  # which are joined anew
            for ending in ('', '.part', '.ytdl'):
                with contextlib.suppress(FileNotFoundError):
                    os.remove(files[-1] + ending)
        part = {**info, **period, 'format_id': f'{info["format_id"]} {number}', 'periods': None}
        if not fetch(self, files[-1], part, *args, **kwargs)[0]:
            return False, True
    joined = prepend_extension(name, 'joined')
    lengths = [{'duration': period['length']} if period['length'] else {} for period in periods]
    join_files(FFmpegPostProcessor(self), files, joined, lengths)
    os.replace(joined, name)
    return True, True


InfoExtractor._parse_m3u8_formats_and_subtitles = read_playlist
if knows_periods:
    InfoExtractor._parse_mpd_periods = read_periods
    InfoExtractor._merge_mpd_periods = join_periods
else:
    InfoExtractor._parse_mpd_formats_and_subtitles = \
        lambda self, *args, **kwargs: join_periods(self, read_periods(self, *args, **kwargs))
YoutubeDL.dl = fetch_periods
