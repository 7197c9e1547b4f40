# An older yt-dlp has no --progress-delta. It tells how far it is after every few kilobytes, which can take
# more of the processor than the download itself.

import time

from yt_dlp.downloader.common import FileDownloader

report = FileDownloader.report_progress
next_time = 0


def report_now_and_then(self, progress):
    global next_time
    if progress['status'] == 'downloading' and 'progress_delta' not in self.params:
        if time.monotonic() < next_time:
            return
        next_time = time.monotonic() + 0.1
    report(self, progress)


FileDownloader.report_progress = report_now_and_then
