# What the others need of yt-dlp's networking. An older yt-dlp has that elsewhere.

import sys

try:
    import yt_dlp.networking
except ImportError:
    from urllib.error import HTTPError

    from yt_dlp.utils import network_exceptions
    from yt_dlp.utils import sanitized_Request as Request

    Response = None
else:
    from yt_dlp.networking import Request, Response
    from yt_dlp.networking.exceptions import HTTPError, network_exceptions

if requests := sys.modules.get('requests.utils'):  # where yt-dlp has that module
    requests.unquote_unreserved = str  # it would ask for "%2D" as "-"
