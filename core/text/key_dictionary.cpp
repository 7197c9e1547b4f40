#include "core/text/key_dictionary.h"

#include "core/text/primitives/fast_runtime.h"

#include <algorithm>

namespace {

// The same for both cases of a letter.
std::size_t slot_of(QChar unit)
{
    return unit.cell() | 0x20;
}

} // namespace

int TKvDictionnary::compare(QStringView a, QStringView b) const
{
    return case_sensitivity_ == Qt::CaseSensitive ? str_comp_w(a, b) : str_icomp_w(a, b);
}

QList<Tkeyval>::const_iterator TKvDictionnary::first_behind(QStringView text) const
{
    return std::partition_point(keys_.begin(), keys_.end(),
                                [&](const Tkeyval &entry) { return compare(entry.key, text) <= 0; });
}

qsizetype TKvDictionnary::add_keyval(const QString &key, const std::optional<QString> &value)
{
    if (const Tkeyval *known = find_key(key))
        return known->index;
    if (!key.isEmpty())
        first_units_.set(slot_of(key.front()));
    return keys_.insert(first_behind(key), {keys_.size(), key, value})->index;
}

const Tkeyval *TKvDictionnary::find_key(QStringView key) const
{
    const auto behind = first_behind(key);
    return behind != keys_.begin() && compare(behind[-1].key, key) == 0 ? &behind[-1] : nullptr;
}

const Tkeyval *TKvDictionnary::find_repl(QStringView text) const
{
    if (text.isEmpty() || !first_units_.test(slot_of(text.front())))
        return nullptr;
    // The keys that begin the text are sorted before it, the longest nearest, among those that begin alike.
    for (auto entry = first_behind(text); entry != keys_.begin();) {
        const QStringView key = (--entry)->key;
        if (compare(key.left(1), text.left(1)) != 0)
            break;
        if (compare(key, text.left(key.size())) == 0)
            return &*entry;
    }
    return nullptr;
}

QString TKvDictionnary::replace_in(QStringView text, const TValueGetter &getter) const
{
    QString result;
    result.reserve(text.size());
    while (!text.isEmpty()) {
        const Tkeyval *found = find_repl(text);
        if (found)
            result += found->establish_value(getter);
        else
            result += text.front();
        text = text.sliced(found ? found->key.size() : 1);
    }
    return result;
}
