#include "core/log/text_log_file.h"

#include "core/log/program_path.h"

#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

// Events gather for a moment, so that the thread need not be woken for each.
constexpr std::chrono::milliseconds gathering(20);

QString file_header(const QString &file_name, const LogLayout &layout)
{
    const LogTimeFormats formats = layout.format_settings();
    const QStringList lines{
        u"\uFEFF:zemlog_version=3"_s,
        u":std_log="_s + file_name,
        u":library=false"_s,
        u":app_name="_s + program_path(),
        u":app_version="_s + QStringLiteral(FETCHORA_VERSION),
        u":most_recent=last"_s,
        u":event_header="_s + text_log_style.header.toString(),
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

TextLogFile::TextLogFile(LogGroupPtr log, const QString &file_name, QStringConverter::Encoding encoding)
    : log_(std::move(log)),
      style_{text_log_style.header, log_->layout().group_indent()},
      file_(file_name),
      encode_(encoding, QStringConverter::Flag::Stateless),
      text_(encode_(file_header(file_name, log_->layout()))),
      thread_(&TextLogFile::run, this)
{
    log_->register_observer(this);
}

TextLogFile::~TextLogFile()
{
    log_->unregister_observer(this);
    {
        const std::lock_guard lock(mutex_);
        stopped_ = true;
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
    queue_.push_back(event);
    const bool triggers = !triggered_ && (trigger_kinds_.empty() || trigger_kinds_.contains(event->kind));
    triggered_ |= triggers;
    if (triggers || queue_.size() == 1)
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
        for (const LogEventPtr &event : events)
            write(event);
        dispatched_count_ += quint32(events.size());
        events.clear();
        flush();
    }
}

void TextLogFile::write(const LogEventPtr &event)
{
    if (event->depth > 1) {
        const LogGroupPtr parent = event->parent_group.lock();
        if (parent && open_groups_.value(parent->depth - 1) != parent)
            write(parent);
    }
    text_ += QByteArray(encode_(print_line(*event, style_)));
    if (const auto group = std::dynamic_pointer_cast<const TLogGroup>(event)) {
        open_groups_.resize(group->depth - 1);
        open_groups_ += group;
    }
}

void TextLogFile::flush()
{
    if (!file_.isOpen()) {
        QDir().mkpath(QFileInfo(file_).path());
        file_.open(QIODevice::Append | QIODevice::Unbuffered, QFile::ReadOwner | QFile::WriteOwner);
    }
    const qint64 written = file_.isOpen() ? file_.write(text_) : 0;
    text_.remove(0, qMax(written, qint64(0)));

    // What is left is tried again with the next events.
    const bool failed = !text_.isEmpty();
    if (failed && !failed_)
        qWarning("The log can't be written to %s: %s", qUtf8Printable(file_.fileName()),
                 qUtf8Printable(file_.errorString()));
    failed_ = failed;
}
