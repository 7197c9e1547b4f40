# By itself yt-dlp reads a browser's cookies without the file beside their database, where an open Firefox has
# those of the last login. So it gets a copy that has them all; the profile stays as it is.

import contextlib
import os
import shutil
import tempfile

from yt_dlp import cookies

open_copy = cookies._open_database_copy
sqlite3 = cookies.sqlite3  # None in a Python without it


def last_change(database):
    return [os.path.exists(file) and os.stat(file).st_mtime_ns for file in (database, database + '-wal')]


def copy_whole(database, folder):
    for _ in range(10):  # the browser may be writing
        before = last_change(database)
        copy = os.path.join(tempfile.mkdtemp(dir=folder), 'cookies')
        shutil.copy(database, copy)
        with contextlib.suppress(FileNotFoundError):
            shutil.copy(database + '-wal', copy + '-wal')
        if last_change(database) == before:
            break
    return copy


def open_whole_copy(database, folder):
    copy = copy_whole(database, folder)
    with contextlib.closing(sqlite3.connect(copy)) as joined:
        joined.execute('PRAGMA wal_checkpoint')
    return open_copy(copy, folder)


cookies._open_database_copy = open_whole_copy
