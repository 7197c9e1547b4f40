# Writes the addresses that yt-dlp has extractors for, one regular expression each, as C++.
import json

from yt_dlp.extractor import gen_extractor_classes

patterns = [getattr(extractor, '_VALID_URL', None) for extractor in gen_extractor_classes()
            if extractor.ie_key() != 'Generic']  # which takes any address
texts = json.dumps([pattern for pattern in patterns if pattern and isinstance(pattern, str)], indent=0)
print('extern const char extractor_patterns[];')
print('const char extractor_patterns[] = R"patterns(' + texts + ')patterns";')
