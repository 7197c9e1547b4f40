# Writes the addresses that yt-dlp has extractors for as C++. Each entry is a regular expression and its clues:
# short texts in lower case, of which every address that matches holds at least one.
import collections
import itertools
import json
from re import _parser as syntax

from yt_dlp.extractor import gen_extractor_classes

CLUE_LENGTH = 4  # as in known_sites.cpp


def pieces(text):
    return [text[start:start + CLUE_LENGTH].lower() for start in range(len(text) - CLUE_LENGTH + 1)]


def choices(sequence):
    """Each set of clues that would do for this sequence."""
    for kind, run in itertools.groupby(sequence, key=lambda element: element[0]):
        values = [value for _, value in run]
        if kind is syntax.LITERAL:
            yield from ({piece} for piece in pieces(''.join(map(chr, values))) if piece.isascii())
        elif kind is syntax.SUBPATTERN:
            for *_, inner in values:
                yield from choices(inner)
        elif kind is syntax.BRANCH:
            for _, branches in values:
                if all(each := [rarest_clues(branch) for branch in branches]):
                    yield set().union(*each)


def rarest_clues(sequence):
    return min(choices(sequence), key=lambda clues: sum(frequency[clue] + 1 for clue in clues), default=set())


patterns = [getattr(extractor, '_VALID_URL', None) for extractor in gen_extractor_classes()
            if extractor.ie_key() != 'Generic']  # which takes any address
patterns = [pattern for pattern in patterns if pattern and isinstance(pattern, str)]
frequency = collections.Counter(piece for pattern in patterns for piece in pieces(pattern.replace('\\', '')))
entries = [{'pattern': pattern, 'clues': sorted(rarest_clues(syntax.parse(pattern))) or ['']}
           for pattern in patterns]
print('extern const char extractor_patterns[];')
print('const char extractor_patterns[] = R"patterns(' + json.dumps(entries, indent=0) + ')patterns";')
