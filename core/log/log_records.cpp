#include "core/log/log_records.h"

#include "core/log/log_search.h"

#include <QSet>

#include <bit>
#include <cstring>

namespace {

struct StoredChrono {
    qint64 start;
    qint64 total;
    quint64 running;
};
static_assert(sizeof(StoredChrono) == 24 && std::endian::native == std::endian::little);

} // namespace

LogContent::LogContent(const TLogGroup &root) : events(select_all(root))
{
    QSet<const TLogContext *> known_contexts;
    QSet<QString> known_categories;
    for (const LogEventPtr &event : events) {
        if (event->context && !known_contexts.contains(event->context.get())) {
            known_contexts.insert(event->context.get());
            contexts += event->context;
        }
        if (!event->category.isEmpty() && !known_categories.contains(event->category)) {
            known_categories.insert(event->category);
            categories += event->category;
        }
    }
}

QByteArray chrono_to_bytes(const THRChrono &chrono)
{
    const StoredChrono stored{chrono.start_time.Ticks, chrono.total_time.Ticks, chrono.running};
    return {reinterpret_cast<const char *>(&stored), sizeof stored};
}

std::optional<THRChrono> chrono_from_bytes(const QByteArray &bytes)
{
    StoredChrono stored;
    if (bytes.size() != sizeof stored)
        return std::nullopt;
    std::memcpy(&stored, bytes.data(), sizeof stored);
    return THRChrono{{stored.start}, {stored.total}, quint32(stored.running) != 0};
}

void LogRecords::add_context(const TLogContext &context)
{
    contexts_.insert(context.uid, std::make_shared<const TLogContext>(context));
}

void LogRecords::add(const LogRecord &record)
{
    const auto place = places_.constFind(record.event.uid);
    if (place != places_.cend()) {
        records_[*place] = record;
        return;
    }
    places_.insert(record.event.uid, records_.size());
    records_ += record;
}

std::shared_ptr<TLogGroup> LogRecords::build() const
{
    if (!root_)
        return {};
    const auto root = std::make_shared<TLogGroup>(root_->group_id.value_or(QString()), root_->event);
    QHash<quint32, std::shared_ptr<TLogGroup>> groups{{root->uid, root}};
    for (const LogRecord &record : records_) {
        const std::shared_ptr<TLogGroup> group = groups.value(record.group_uid);
        if (!group || group->depth == deepest_group)
            continue;
        TLogEvent event = record.event;
        event.context = contexts_.value(record.context_uid);
        if (record.group_id)
            groups.insert(event.uid, group->new_group(*record.group_id, event));
        else
            group->item_add(std::make_shared<TLogEvent>(event));
    }
    return root;
}
