# By itself yt-dlp reads a browser's cookies without the file beside their database, where an open Firefox has
# those of the last login. So it gets a copy that has them; the profile stays as it is. It would take those of
# all sites along, so we are asked for which hosts that may be.

import contextlib
import json
import os
import shutil
import tempfile

from yt_dlp import cookies

from .ask_program import ask_program

merge_jars = cookies._merge_cookie_jars
open_copy = cookies._open_database_copy
read_key = cookies._get_linux_keyring_password
sqlite3 = cookies.sqlite3  # None in a Python without it


for_any_page = set()  # those that their site has made "None"; of a file nobody can tell


def merge_and_mark(jars):
    """What the user has is told apart from what sites set during the run."""
    jar = merge_jars(jars)
    for cookie in jar:
        cookie.is_for_site_alone = (cookie.domain, cookie.path, cookie.name) not in for_any_page
    return jar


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


def drop_others(database, table, host):
    columns = [name.lower() for _, name, *_ in database.execute(f'PRAGMA table_info({table})')]
    if not columns:  # it is another browser's
        return
    cookie = f'{host}, {"samesite IS 2" if "samesite" in columns else 0}'  # 2 is "Strict"
    found = database.execute(f'SELECT DISTINCT {cookie} FROM {table}').fetchall()
    chosen = {tuple(chosen) for chosen in json.loads(ask_program('FETCHORA_COOKIES', found))}
    database.create_function('is_chosen', 2, lambda *cookie: cookie in chosen)
    with database:
        database.execute(f'DELETE FROM {table} WHERE NOT is_chosen({cookie})')
    if 'samesite' in columns:
        for_any_page.update(database.execute(f'SELECT {host}, path, name FROM {table} WHERE samesite = 0'))


def open_whole_copy(database, folder):
    copy = copy_whole(database, folder)
    with contextlib.closing(sqlite3.connect(copy)) as joined:
        drop_others(joined, 'moz_cookies', 'host')
        drop_others(joined, 'cookies', 'host_key')
        joined.execute('PRAGMA wal_checkpoint')
    return open_copy(copy, folder)


def read_key_if_possible(browser, keyring, logger):
    """The desktop's keyring may be locked or missing, and films for everybody come without cookies, too."""
    errors = []
    logger.error = errors.append  # yt-dlp would go on with an empty key, and send empty cookies
    try:
        key = read_key(browser, keyring, logger)
    except Exception as error:
        errors.append(error)
    if not errors:
        return key
    logger.warning(f'The key of the cookies can\'t be had: {errors[0]}')
    return None


cookies._merge_cookie_jars = merge_and_mark
cookies._open_database_copy = open_whole_copy
cookies._get_linux_keyring_password = read_key_if_possible
if cookies.secretstorage:  # by itself it asks the user to create a missing keyring
    cookies.secretstorage.get_default_collection = cookies.secretstorage.Collection
