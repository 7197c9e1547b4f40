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
rewrite = FFmpegPostProcessor.run_ffmpeg

users_language = os.environ.get('FETCHORA_LANGUAGE', '').split()  # in two and three letters
sound_line = re.compile(r'(?m)^#EXT-X-MEDIA:(?=.*\bTYPE=AUDIO\b).*')
own_sound = re.compile(r'(?m)^#EXT-X-MEDIA:(?=.*\bTYPE=AUDIO\b)(?!.*\bURI=).*\n')  # the picture's stream has it
quality_note = re.compile(r', (low|high)$')  # which yt-dlp adds to a name where there are several groups
of_other_sound = -10  # as yt-dlp has it
main_programme = '6'  # among the purposes of a sound, as broadcasters number them
for_winding = '{*}EssentialProperty[@schemeIdUri="http://dashif.org/guidelines/trickmode"]'
longest_advertisement = 120  # seconds
longest_advertising = 300  # all before a short film
telling = 'ext', 'vcodec', 'acodec', 'width', 'height', 'asr', 'language', 'language_preference', 'has_drm'
noticed = 'width', 'height', 'dynamic_range', 'language'  # by whoever watches
other_names = {'avc3': 'avc1', 'hev1': 'hvc1', 'vp09': 'vp9'}  # of the same codec
thumbnails = True, True  # as a kind: neither a picture nor a sound


def first_heard(languages):
    """The place of the one that players begin with where none is the main one: the user's, or else the first."""
    return next((place for place, language in enumerate(languages)
                 if re.split('[-_]', (language or '').lower())[0] in users_language), 0)


def read_playlist(self, m3u8_doc, *args, **kwargs):
    told = [parse_m3u8_attributes(line.strip()) for line in sound_line.findall(m3u8_doc)]
    if not told:
        return parse_playlist(self, m3u8_doc, *args, **kwargs)
    first = told[first_heard([sound.get('LANGUAGE') for sound in told])]
    names = [sound.get('NAME') for sound in told if sound.get('DEFAULT') == 'YES'] or [first.get('NAME')]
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


def values(elements, name):
    return [mark.get('value', '') for element in elements for mark in element.findall(f'{{*}}{name}')]


def rank_sound(adaptation_set):
    purposes = values([adaptation_set], 'Accessibility')
    if purposes and main_programme not in purposes:  # it describes the picture, say
        return 0
    roles = values([adaptation_set], 'Role')
    return 2 if 'main' in roles else 0 if roles else 1


def rank_picture(elements):
    """Players show none for winding, and one with a signer or from another side only to whoever asks for it."""
    if any(element.get('maxPlayoutRate') or element.get('codingDependency') == 'false' or
           element.find(for_winding) is not None for element in elements):
        return 0
    roles = values(elements, 'Role')
    is_signed = 'sign' in roles + values(elements, 'Accessibility')
    return 1 if is_signed or (roles and 'main' not in roles) else 2


def all_but_the_first(ranked):
    first = max((place for place, _ in ranked), default=0)
    return [track for place, track in ranked if place < first]


def read_period(ie, manifest, period, *args, **kwargs):
    formats, pictures, sounds, subtitles = [], [], [], collections.defaultdict(list)
    for adaptation_set in period.findall('{*}AdaptationSet'):
        for representation in adaptation_set.findall('{*}Representation'):
            alone = with_only(manifest, with_only(period, with_only(adaptation_set, representation)))
            tracks, texts = read_tracks(ie, alone, *args, **kwargs)
            formats += tracks
            elements = adaptation_set, representation
            for track in tracks:
                channels = values(elements, 'AudioChannelConfiguration')
                track['channels'] = next(filter(str.isdigit, channels), None)
                if track.get('vcodec') == 'none':
                    sounds.append((rank_sound(adaptation_set), track))
                elif track.get('vcodec'):
                    pictures.append((rank_picture(elements), track))
            for language, files in texts.items():
                subtitles[language] += files
    for track in all_but_the_first(sounds):
        track['language_preference'] = of_other_sound
    for track in all_but_the_first(pictures):  # nobody could tell them from the film by their size
        formats.remove(track)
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
        asset = period.find('{*}AssetIdentifier')
        yield {'id': period.get('id', f'period-{index}'), 'length': length,
               'asset': None if asset is None else (asset.get('schemeIdUri'), asset.get('value')),
               'is_live': mpd_doc.get('type') == 'dynamic', **tracks}


def kind(track):
    """Whether it is a picture, a sound, or both in one."""
    return track.get('vcodec') == 'none', track.get('acodec') == 'none'


def look(track):
    return tuple(str(track.get(name)) for name in telling)


def best_size(period):
    return max(((track.get('width') or 0, track.get('height') or 0)
                for track in period['formats'] if kind(track) != thumbnails), default=(0, 0))


def decoder(track):
    """What players need for it. With the same one a picture may change its level, profile and size."""
    picture = (track.get('vcodec') or '').split('.')[0]
    return track.get('ext'), other_names.get(picture, picture), track.get('acodec'), track.get('has_drm')


def difference(track, other, names):
    """0 if there is none, 1 if a track doesn't tell, else 2."""
    pairs = [(track.get(name), other.get(name)) for name in names]
    return max(0 if a == b else 1 if None in (a, b) else 2 for a, b in pairs)


def distance(track, other):
    return (difference(track, other, noticed), difference(track, other, ['language_preference']),
            abs((track.get('tbr') or 0) - (other.get('tbr') or 0)), track['format_id'] != other['format_id'])


def can_follow(track, other):
    return decoder(track) == decoder(other) and difference(track, other, ['asr', 'channels']) < 2


def go_on(film, period):
    """The film's tracks, each with what is most like it in that period. Of each kind only those stay that change
    least, so that a film which lacks a language or a size for a while doesn't come in two."""
    longer = collections.defaultdict(list)
    for parts in film:
        following = [track for track in period['formats'] if all(can_follow(part, track) for part in parts)]
        if following:
            parts = [*parts, min(following, key=lambda track: distance(parts[0], track))]
            longer[kind(parts[0])].append((difference(parts[0], parts[-1], noticed), parts))
    changes = {name: min(change for change, _ in tracks) for name, tracks in longer.items()}
    return changes, [parts for name, tracks in longer.items() for change, parts in tracks if change == changes[name]]


def join_tracks(lengths, own, *tracks):
    """Several periods may be places in one file, which then comes once and whole."""
    names = 'url', 'protocol', 'fragments', 'fragment_base_url'
    parts = {}
    for length, track in zip(lengths, tracks):
        part = {name: track.get(name) for name in names}
        parts[str(part)] = {**part, 'length': 0 if str(part) in parts else length}
    return {**own, 'filesize': None, 'periods': [*parts.values()]} if len(parts) > 1 else own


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


def find_main(periods):
    """The longest, as several advertisements may last longer than a short film. But a long film may come in periods
    that are shorter than an advertisement."""
    lengths = collections.Counter()
    for period in periods:
        lengths[period['looks']] += period['length'] or math.inf

    def weight(period):
        together = lengths[period['looks']]
        return together if together > longest_advertising else 0, period['length'] or math.inf
    return max(periods, key=weight)


def is_of_film(period, main, changes):
    """Whether that period is no advertisement, by how the film's tracks would change there. The shorter it is, the
    more it has to be like the film."""
    needed = set(map(kind, main['formats'])) - {thumbnails}
    if not needed <= changes.keys():
        return False
    if period['length'] > longest_advertisement:
        return True
    if period['asset'] and main['asset']:
        return period['asset'] == main['asset']
    if period['length'] > main['length'] / 2:
        if best_size(period) == best_size(main):
            return all(changes[name] < 2 for name in needed)
        return needed <= {kind(track) for track in main['formats'] if look(track) in period['looks']}
    return period['looks'] == main['looks']


def begin_with_one_language(formats):
    sounds = [track for track in formats if track.get('vcodec') == 'none' and not track.get('language_preference')]
    languages = [track.get('language') for track in sounds]
    for track in sounds:
        if track.get('language') != languages[first_heard(languages)]:
            track['language_preference'] = of_other_sound
    return formats


def join_periods(self, periods):
    periods = [period for period in periods if period['formats']]
    if not periods:
        return [], {}
    for period in periods:
        period['looks'] = tuple(sorted(map(look, period['formats'])))
    main = find_main(periods)
    if main['is_live']:
        film = [period for period in periods if period['looks'] == main['looks']]
        return begin_with_one_language(film[-1]['formats']), join_subtitles(film)
    film, tracks = [], [[track] for track in main['formats']]
    for period in periods:
        changes, longer = go_on(tracks, period)
        if period is main or is_of_film(period, main, changes):
            film.append(period)
            tracks = longer
    lengths = [period['length'] for period in film]
    formats = [join_tracks(lengths, *parts) for parts in tracks]
    return begin_with_one_language(formats), join_subtitles(film)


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
    ffmpeg = FFmpegPostProcessor(self)
    streams = []
    if (info.get('vcodec') or '').startswith(('hvc1', 'hev1')):  # of these it would keep only the first one's header
        streams = [f'{file}.ts' for file in files]
        for file, stream in zip(files, streams):
            rewrite(ffmpeg, file, stream, ['-c', 'copy', '-f', 'mpegts'])
    join_files(ffmpeg, streams or files, joined, lengths)
    for stream in streams:
        os.remove(stream)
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
