# The addresses that yt-dlp has extractors for, as `KnownSites` reads them.

import collections
import itertools

from yt_dlp.extractor import gen_extractor_classes

try:
    from re import _parser as syntax
except ImportError:  # before Python 3.11
    import sre_parse as syntax

CLUE_LENGTH = 4  # as in known_sites.cpp
frequency = collections.Counter()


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


def known_sites():
    patterns = []
    for extractor in gen_extractor_classes():
        if extractor.ie_key() != 'Generic':  # which takes any address
            own = getattr(extractor, '_VALID_URL', None) or []
            patterns += [own] if isinstance(own, str) else own
    frequency.update(piece for pattern in patterns for piece in pieces(pattern.replace('\\', '')))
    return [[pattern, sorted(rarest_clues(syntax.parse(pattern)))] for pattern in patterns]
