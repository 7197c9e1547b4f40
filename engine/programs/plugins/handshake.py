# What Fetchora must know of a yt-dlp that has loaded all plugins. It goes into the file FETCHORA_ANSWER at the end
# of the run, when an old one has its extractors, too.

import json
import os
import sys

from yt_dlp.extractor import gen_extractor_classes
from yt_dlp.options import create_parser
from yt_dlp.version import __version__


def known_sites():
    """The patterns of addresses that yt-dlp has extractors for."""
    for extractor in gen_extractor_classes():
        if extractor.ie_key() != 'Generic':  # which takes any address
            own = getattr(extractor, '_VALID_URL', None) or []
            yield from [own] if isinstance(own, str) else own


def answer():
    with open(os.environ['FETCHORA_ANSWER'], 'w') as file:
        json.dump({
            'version': __version__,
            'options': list(create_parser()._long_opt),
            'files': [module.__file__ for name, module in sys.modules.items()
                      if name.split('.')[0] == 'yt_dlp' and getattr(module, '__file__', None)],
            'sites': list(known_sites()),
        }, file)
