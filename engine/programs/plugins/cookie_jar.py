# With --cookies yt-dlp would leave its cookies in a file, too, but some extractors take that for a login.

import os

from yt_dlp.YoutubeDL import YoutubeDL

end = YoutubeDL.__exit__


def end_with_cookies(self, *args):
    if 'cookiejar' in vars(self):  # else there was no need of any
        self.cookiejar.save(os.environ['FETCHORA_COOKIE_JAR'], ignore_discard=True, ignore_expires=True)
    end(self, *args)


if 'FETCHORA_COOKIE_JAR' in os.environ:
    YoutubeDL.__exit__ = end_with_cookies
