# By itself yt-dlp works through YouTube's player script anew for each film, which takes QuickJS several seconds. It
# can keep the result, but has that off as it never clears old ones away.

import contextlib
import glob
import os

with contextlib.suppress(ImportError, AttributeError):  # an older yt-dlp has no use for the script
    from yt_dlp.cache import Cache
    from yt_dlp.extractor.youtube.jsc._builtin.ejs import EJSBaseJCP

    store, folder_of = Cache.store, Cache._get_root_dir

    def store_newest(self, section, key, *args, **kwargs):
        store(self, section, key, *args, **kwargs)
        if key.startswith('player:'):
            with contextlib.suppress(OSError):  # another run may clear away, too
                kept = glob.glob(os.path.join(glob.escape(folder_of(self)), section, 'player*'))
                for old in sorted(kept, key=os.path.getmtime)[:-8]:
                    os.remove(old)

    Cache.store = store_newest
    EJSBaseJCP._ENABLE_PREPROCESSED_PLAYER_CACHE = True
