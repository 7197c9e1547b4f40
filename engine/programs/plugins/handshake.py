# What Fetchora must know of a yt-dlp that has loaded all plugins. It goes into the file FETCHORA_ANSWER at the end
# of the run, when an old one has its extractors, too.

import json
import os
import sys

from yt_dlp.options import create_parser
from yt_dlp.version import __version__

from .known_sites import known_sites


def answer():
    with open(os.environ['FETCHORA_ANSWER'], 'w') as file:
        json.dump({
            'version': __version__,
            'options': list(create_parser()._long_opt),
            'files': [module.__file__ for name, module in sys.modules.items()
                      if name.split('.')[0] == 'yt_dlp' and getattr(module, '__file__', None)],
            'sites': known_sites(),
        }, file)
