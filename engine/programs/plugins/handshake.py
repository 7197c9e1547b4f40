# What Fetchora must know of a yt-dlp that has loaded all plugins. It goes into the file FETCHORA_ANSWER at the end
# of the run, when an old one has its extractors, too.

import json
import os
import sys

from yt_dlp.extractor import gen_extractor_classes
from yt_dlp.options import create_parser
from yt_dlp.version import __version__


# These search the whole text of a page, where a visitor may have named a film, or ask the server that a post's author
# names. There radar goes by what the browser plays alone.
misled = {
    'APA', 'BTVPlus', 'Bluesky', 'CBSNewsEmbed', 'Canal1', 'Chaturbate', 'Cracked', 'Crtvg', 'CtsNews',
    'Freespeech', 'Funker530', 'Generic', 'Heise', 'KickStarter', 'LifeEmbed', 'Meipai', 'MovingImage',
    'NBCOlympics', 'NDR', 'RbgTum', 'Slutload', 'StarTV', 'ViMPPlaylist', 'VidLii', 'XHamster'}


def known_sites():
    """The patterns of the addresses that radar leaves to yt-dlp's extractors."""
    for extractor in gen_extractor_classes():
        if extractor.working() and extractor.ie_key() not in misled:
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
