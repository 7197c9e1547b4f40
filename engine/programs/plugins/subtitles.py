# By itself yt-dlp looks for the subtitles of some sites only when it is to write them, and then the page fails with
# them. They are offered before anybody wants them. Some sites have a chat in their place, which takes minutes to read.

from yt_dlp.extractor.common import InfoExtractor

chats = 'Niconico', 'OpenRec'
if_written = InfoExtractor.extract_subtitles


def extract_subtitles(self, *args, **kwargs):
    if not self.get_param('dump_single_json') or self.ie_key().startswith(chats):
        return if_written(self, *args, **kwargs)
    try:
        return self._get_subtitles(*args, **kwargs)
    except Exception as error:
        self.report_warning(f'There are no subtitles: {error}')
        return {}


InfoExtractor.extract_subtitles = extract_subtitles
