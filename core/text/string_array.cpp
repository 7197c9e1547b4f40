/*
 * Searches a list from the front and stops at the first hit. string_in_array rests on
 * string_index_in_array, while index_of_name uses Qt's comparison, which also folds the case of
 * letters outside ASCII.
 */
#include "core/text/string_array.h"

#include "core/text/primitives/fast_runtime.h"

qsizetype string_index_in_array(QStringView text, const QStringList &list,
                                Qt::CaseSensitivity case_sensitivity)
{
    if (text.isEmpty())
        return -1;
    const auto compare = case_sensitivity == Qt::CaseSensitive ? str_comp_w : str_icomp_w;
    for (qsizetype index = 0; index < list.size(); ++index) {
        if (compare(text, list[index]) == 0)
            return index;
    }
    return -1;
}

bool string_in_array(QStringView text, const QStringList &list, Qt::CaseSensitivity case_sensitivity)
{
    return string_index_in_array(text, list, case_sensitivity) >= 0;
}

qsizetype index_of_name(QStringView name, const QStringList &names, bool exact)
{
    for (qsizetype index = 0; index < names.size(); ++index) {
        // Every name contains the empty one, so without `exact` an empty name gives index 0 in a
        // list that has items.
        if (exact ? names[index].compare(name, Qt::CaseInsensitive) == 0
                  : names[index].contains(name, Qt::CaseInsensitive))
            return index;
    }
    return -1;
}
