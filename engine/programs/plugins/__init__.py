# By itself yt-dlp goes on without a plugin that it can't load, and nobody would notice. So this is the only one
# that it sees: it loads all others, or ends the run. What they are to do, they read in the environment.

import atexit
import importlib
import os
import pkgutil
import sys

for plugin in pkgutil.iter_modules(__path__):
    try:
        importlib.import_module(f'{__name__}.{plugin.name}')
    except Exception as error:
        sys.exit(f'ERROR: Fetchora can\'t use this yt-dlp: {plugin.name}.py: {error}')

if 'FETCHORA_ANSWER' in os.environ:
    from .handshake import answer
    atexit.register(answer)
