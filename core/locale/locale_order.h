#pragma once

class TLocaleItem;

// Orders for lists of locales, to sort with.

struct Tlocalesortid_comparer { // the order of every list that is shown
    bool operator()(const TLocaleItem *a, const TLocaleItem *b) const;
};

struct Tlocalelcid_comparer { // by Windows' identifier, then by name in the user's language
    bool operator()(const TLocaleItem *a, const TLocaleItem *b) const;
};

struct Tlocalecountry_comparer { // the countries with the most users first
    bool operator()(const TLocaleItem *a, const TLocaleItem *b) const;
};
