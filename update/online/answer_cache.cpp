#include "update/online/answer_cache.h"

#include "core/paths/path_search.h"

#include <QtNumeric>

#include <limits>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 clock_tolerance = 3600;
constexpr qint64 fresh_by_default = 3 * 365 * 86'400;

std::optional<qint64> validity_end(const TpostParams &answer, qint64 signed_at)
{
    if (answer.HaveParam(u"local_validity"_s))
        return answer.number(u"local_validity"_s);
    if (!answer.HaveParam(u"local_duration"_s))
        return std::numeric_limits<qint64>::max();
    const std::optional<qint64> duration = answer.number(u"local_duration"_s);
    qint64 end = 0;
    return duration && !qAddOverflow(signed_at, *duration, &end) ? std::optional(end) : std::nullopt;
}

bool is_made_for(const TpostParams &answer, const CacheReader &reader)
{
    const auto &program = reader.program;
    if (const auto hash = answer.ReadStrParam(u"local_hash"_s))
        if (!program || hash->toLatin1() != program->hash_bytes.toHex())
            return false;
    if (const auto version = answer.ReadStrParam(u"local_version"_s))
        if (!program || *version != program->version)
            return false;
    const auto machine = answer.ReadStrParam(u"local_target"_s);
    bool is_number = false;
    return !machine || (machine->toULongLong(&is_number, 16) == reader.machine_id && is_number);
}

} // namespace

CacheVerdict judge_cached(const TpostParams &answer, const CacheReader &reader)
{
    const std::optional<qint64> signed_at = answer.number(u"signts"_s);
    if (!signed_at || answer.value(u"local"_s) != "allow"_L1)
        return CacheVerdict::not_allowed;
    const auto is_over = [&](std::optional<qint64> end) {
        return !end || *end < qMax(*signed_at, reader.now);
    };
    if (*signed_at > reader.now + clock_tolerance || is_over(validity_end(answer, *signed_at)) ||
        !is_made_for(answer, reader))
        return CacheVerdict::void_copy;
    const bool is_rotten = answer.HaveParam(u"local_fresh"_s) ? is_over(answer.number(u"local_fresh"_s))
                                                              : *signed_at < reader.now - fresh_by_default;
    return is_rotten ? CacheVerdict::rotten : CacheVerdict::fresh;
}

QString online_path(const QString &file_name)
{
    return TPath::Combine(Tknown_folder::KF_USER_APPDATA, QString("ZEM/Online/"_L1 + file_name));
}
