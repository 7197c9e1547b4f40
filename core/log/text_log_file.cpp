#include "core/log/text_log_file.h"

#include "core/os/machine/program_path.h"

#include <QDir>
#include <QFileInfo>

#include <utility>

using namespace Qt::StringLiterals;

namespace {

// Events gather for a moment, so that the thread need not be woken for each.
constexpr std::chrono::milliseconds gathering(20);

QString file_header(const QString &file_name, const QString &header_format, const LogLayout &layout)
{
    const LogTimeFormats formats = layout.format_settings();
    const QStringList lines{
        u"\uFEFF:zemlog_version=3"_s,
        u":std_log="_s + file_name,
        u":library=false"_s,
        u":app_name="_s + program_path(),
        u":app_version="_s + QStringLiteral(FETCHORA_VERSION),
        u":most_recent=last"_s,
        u":event_header="_s + header_format,
        u":LongDateFormat="_s + formats.long_date,
        u":ShortDateFormat="_s + formats.short_date,
        u":LongTimeFormat="_s + formats.long_time,
        u":ShortTimeFormat="_s + formats.short_time,
        u":status=started"_s,
        u":group_indent="_s + QString::number(layout.group_indent()),
    };
    return lines.join(u'\n') + u"\n\n"_s;
}

} // namespace

TextLogFile::TextLogFile(LogGroupPtr log, const QString &file_name, QStringConverter::Encoding encoding,
                         const QString &header_format)
    : log_(std::move(log)),
      header_format_(header_format),
      style_{header_format_, log_->layout().group_indent()},
      file_(file_name),
      encode_(encoding, QStringConverter::Flag::Stateless),
      header_(encode_(file_header(file_name, header_format, log_->layout()))),
      thread_(&TextLogFile::run, this)
{
    log_->register_observer(this);
}

void TextLogFile::shutdown(bool flush)
{
    if (!thread_.joinable())
        return;
    log_->unregister_observer(this);
    {
        const std::lock_guard lock(mutex_);
        stopped_ = true;
        if (!flush)
            queue_.clear();
    }
    wake_.notify_one();
    thread_.join();
}

void TextLogFile::set_ignored_kinds(Tlog_kinds kinds)
{
    const std::lock_guard lock(mutex_);
    ignored_kinds_ = kinds;
}

void TextLogFile::set_trigger_kinds(Tlog_kinds kinds)
{
    const std::lock_guard lock(mutex_);
    trigger_kinds_ = kinds;
}

void TextLogFile::added(const LogEventPtr &event)
{
    const std::lock_guard lock(mutex_);
    if (ignored_kinds_.contains(event->kind))
        return;
    const bool was_empty = queue_.empty();
    if (!was_empty && queue_.back()->uid == event->uid) // only its last form counts
        queue_.pop_back();
    queue_.push_back(event);
    const bool triggers = !triggered_ && (trigger_kinds_.empty() || trigger_kinds_.contains(event->kind));
    triggered_ |= triggers;
    if (triggers || was_empty)
        wake_.notify_one();
}

void TextLogFile::run()
{
    std::vector<LogEventPtr> events;
    for (bool stopped = false; !stopped;) {
        {
            std::unique_lock lock(mutex_);
            wake_.wait(lock, [this] { return stopped_ || (triggered_ && !queue_.empty()); });
            if (!triggered_)
                return;
            wake_.wait_for(lock, gathering, [this] { return stopped_; });
            events.swap(queue_);
            stopped = stopped_;
        }
        open();
        for (const LogEventPtr &event : events)
            write(event);
        dispatched_count_ += quint32(events.size());
        events.clear();
        flush();
    }
}

void TextLogFile::write(const LogEventPtr &event)
{
    const QByteArray block = encode_(print_line(*event, style_));
    if (const auto known = positions_.find(event->uid); known != positions_.end())
        return rewrite(*known, block);

    if (event->depth > 1) {
        const LogGroupPtr parent = event->parent_group.lock();
        if (parent && open_groups_.value(parent->depth - 1) != parent)
            write(parent);
    }
    const qint64 start = text_start_ + text_.size();
    text_ += block;
    if (const auto group = std::dynamic_pointer_cast<const TLogGroup>(event)) {
        open_groups_.resize(group->depth - 1);
        open_groups_ += group;
    } else {
        positions_.insert(event->uid, {start, start + block.size(), qHash(block)});
    }
}

void TextLogFile::rewrite(TLogEventFilePosition &position, const QByteArray &block)
{
    if (qHash(block) == position.hash) // as after a repeat, unless the header counts them
        return;
    // All that follows it is written once more.
    if (const qint64 missing = text_start_ - position.start_pos; missing > 0) {
        const QByteArray tail =
            file_.seek(file_offset_ + position.start_pos) ? file_.read(missing) : QByteArray();
        if (tail.size() != missing)
            return;
        text_.prepend(tail);
        text_start_ = position.start_pos;
    }
    const qint64 old_size = position.end_pos - position.start_pos;
    text_.replace(position.start_pos - text_start_, old_size, block);

    if (const qint64 growth = block.size() - old_size; growth != 0) {
        for (TLogEventFilePosition &other : positions_) {
            if (other.start_pos > position.start_pos) {
                other.start_pos += growth;
                other.end_pos += growth;
            }
        }
        position.end_pos += growth;
    }
    position.hash = qHash(block);
}

// Each time anew, since somebody else may have deleted it, or emptied it, or added to it. Then we go on at
// the end of what is there.
void TextLogFile::open()
{
    QDir().mkpath(QFileInfo(file_).path());
    if (!file_.open(QIODevice::ReadWrite | QIODevice::Unbuffered, QFile::ReadOwner | QFile::WriteOwner))
        return;
    const qint64 offset = file_.size() - text_start_;
    const bool is_changed = std::exchange(file_offset_, offset) != offset;
    const bool needs_header = file_.size() == 0 && !text_.startsWith(header_);
    if (is_changed || needs_header)
        positions_.clear();
    if (needs_header) {
        text_.prepend(header_);
        open_groups_.clear();
    }
}

void TextLogFile::flush()
{
    if (file_.isOpen() && file_.seek(file_offset_ + text_start_)) {
        const qint64 written = qMax(file_.write(text_), qint64(0));
        text_.remove(0, written);
        text_start_ += written;
        if (file_.size() > file_offset_ + text_start_) // an event has become shorter
            file_.resize(file_offset_ + text_start_);
    }

    // What is left is tried again with the next events.
    const bool failed = !text_.isEmpty();
    if (failed && !failed_)
        qWarning("The log can't be written to %s: %s", qUtf8Printable(file_.fileName()),
                 qUtf8Printable(file_.errorString()));
    failed_ = failed;
    file_.close();
}
