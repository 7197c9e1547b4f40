# By itself yt-dlp looks into what a site has sent without the options that ffmpeg gets for it, and ffprobe would
# open the files that a text there names.

from yt_dlp.postprocessor.ffmpeg import FFmpegPostProcessor

look = FFmpegPostProcessor.get_metadata_object
options = FFmpegPostProcessor._configuration_args
codec_by_ffmpeg = FFmpegPostProcessor.get_audio_codec


def look_with_options(self, path, opts=()):
    return look(self, path, [*opts, *options(self, 'ffmpeg', ['_i'])])


def get_audio_codec(self, path):
    if self.probe_basename != 'ffprobe':
        return codec_by_ffmpeg(self, path)
    try:
        streams = self.get_metadata_object(path).get('streams', [])
    except (OSError, ValueError):
        return None
    return next((stream.get('codec_name') for stream in streams if stream.get('codec_type') == 'audio'), None)


FFmpegPostProcessor.get_metadata_object = look_with_options
FFmpegPostProcessor.get_audio_codec = get_audio_codec
