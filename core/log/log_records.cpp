/*
 * Gathers what is to be stored of a log, and builds a log from records read back. A reader hands
 * over root, contexts and records, then calls build. That makes the root and its contexts first,
 * since events look their contexts up there, then what is stored inside the root, and last the
 * separate records, which find their group by its stored uid.
 */
#include "core/log/log_records.h"

#include <bit>
#include <cstring>

namespace {

struct StoredChrono {
    qint64 start;
    qint64 total;
    quint64 running;
};
// The struct is copied to and from the file byte by byte, so its size and byte order are part of
// the format.
static_assert(sizeof(StoredChrono) == 24 && std::endian::native == std::endian::little);

} // namespace

// `categories` is made from `events`, which works because `events` is declared first.
LogContent::LogContent(const TLogGroup &group) : events(select_all(group)), categories(categories_of(events))
{
    TLogContextDictionary all;
    for (const LogContextPtr &context : group.context_dictionary().contexts())
        all.add(context);
    for (const LogEventPtr &event : events)
        all.add(event->context);
    contexts = all.contexts();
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
    // Only the lower four of the last eight bytes decide whether it is running.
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
        // The later record takes the place of the earlier one, so the order of the list, and with
        // it that of the built log, stays.
        records_[*place] = record;
        return;
    }
    places_.insert(record.event.uid, records_.size());
    records_ += record;
}

std::shared_ptr<TLogGroup> LogRecords::build(const QString &name)
{
    if (!root_ || !root_->group)
        return {};
    TLogEvent title = event_of(*root_);
    title.texts = {{name}};
    const auto root = std::make_shared<TLogGroup>(root_->group->id, title);
    dictionary_ = &root->context_dictionary();
    for (const LogContextPtr &context : std::as_const(contexts_))
        dictionary_->add(context);
    fill(root, *root_);
    // Goes by the order of the records: a group must come before what belongs to it, or groups_
    // doesn't hold it yet and the event stays out.
    for (const LogRecord &record : std::as_const(records_)) {
        if (const std::shared_ptr<TLogGroup> parent = groups_.value(record.group_uid))
            put(record, *parent);
    }
    return root;
}

// Takes the context by uid, else by name, but the latter not for the root, whose dictionary
// doesn't exist yet.
TLogEvent LogRecords::event_of(const LogRecord &record)
{
    TLogEvent event = record.event;
    event.context = contexts_.value(record.context_uid);
    if (!event.context && dictionary_)
        event.context = dictionary_->find(record.context_name, true);
    // 0 counts as no uid. If 7 comes twice, the second gets the first spare number not yet given,
    // such as 1. A later record that has 1 stored is then renumbered in turn.
    while (event.uid == 0 || given_uids_.contains(event.uid))
        event.uid = ++spare_uid_;
    given_uids_.insert(event.uid);
    return event;
}

void LogRecords::put(const LogRecord &record, TLogGroup &parent)
{
    // Drops the record with its children, which also ends the mutual recursion of put and fill.
    if (parent.depth == deepest_group)
        return;
    if (record.group)
        fill(parent.new_group(record.group->id, event_of(record)), record);
    else
        parent.item_add(std::make_shared<TLogEvent>(event_of(record)));
}

void LogRecords::fill(const std::shared_ptr<TLogGroup> &group, const LogRecord &record)
{
    // Under the stored uid, not the one event_of may have given instead, because group_uid in
    // other records means the stored one.
    groups_.insert(record.event.uid, group);
    group->discard = record.group->discard;
    group->set_frame(record.group->frame);
    for (const LogRecord &child : record.children)
        put(child, *group);
}
