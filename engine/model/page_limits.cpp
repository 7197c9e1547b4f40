/*
 * Copies a JSON object and shortens what is too long in it. within_limits hands each member with
 * its name to cut, which goes back to within_limits for objects inside, so nested texts are
 * reached too. The name decides whether a text is shortened, kept whole or dropped.
 */
#include "engine/model/page_limits.h"

#include <QJsonArray>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_text = 10'000;
constexpr qsizetype longest_address = 64 << 10; // but for those that hold a file
constexpr qsizetype most_formats = 500;         // each picture may go with each sound

bool is_needed_whole(const QString &member)
{
    constexpr QLatin1StringView others[] = {"data"_L1, "downloader_options"_L1, "fragments"_L1,
                                            "http_headers"_L1, "thumbnail"_L1};
    return member.contains("url"_L1) || std::ranges::count(others, member) > 0;
}

QJsonValue cut(const QJsonValue &value, const QString &member)
{
    // Part of an address leads nowhere, so one above 65,536 characters becomes null, while its key
    // stays.
    if (const QString text = value.toString();
        member.contains("url"_L1) && text.size() > longest_address && !text.startsWith("data:"_L1))
        return {};
    if (is_needed_whole(member))
        return value;
    if (value.isString())
        return value.toString().left(longest_text);
    if (value.isArray()) {
        const QJsonArray all = value.toArray();
        QJsonArray elements;
        // Of 620 formats the first 120 are skipped.
        qsizetype index = member == "formats"_L1 ? std::max<qsizetype>(all.size() - most_formats, 0) : 0;
        // Elements have no name, so a text among them is cut at longest_text whatever it holds.
        for (; index < all.size(); ++index) // the best formats come last
            elements += cut(all.at(index), {});
        return elements;
    }
    return value.isObject() ? within_limits(value.toObject()) : value;
}

} // namespace

QJsonObject within_limits(const QJsonObject &document)
{
    QJsonObject shorter;
    for (auto member = document.begin(); member != document.end(); ++member)
        shorter.insert(member.key(), cut(member.value(), member.key()));
    return shorter;
}
