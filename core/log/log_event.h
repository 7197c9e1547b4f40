#pragma once

#include "core/log/log_context.h"
#include "core/log/log_kind.h"
#include "core/log/log_layout.h"
#include "core/text/argument.h"
#include "core/time/chronometer.h"

#include <QDateTime>
#include <QStringList>
#include <QVarLengthArray>

#include <cerrno>
#include <exception>
#include <memory>
#include <utility>

struct TLogEvent;
class TLogGroup;

// What is in a log is shared by all threads and never changes.
using LogEventPtr = std::shared_ptr<const TLogEvent>;
using LogGroupPtr = std::shared_ptr<const TLogGroup>;

// One text of an event. The format and its arguments stay with it, so that it can be shown in any language.
struct TLogTextFormatEntry {
    TLogTextFormatEntry() = default;
    TLogTextFormatEntry(const QString &text_format, const TVarRecArray &arguments = {},
                        ECheckValue symbol = ECheckValue::cv_nothing);

    QString format;
    TVarRecArray params; // without any, the format is the text
    ECheckValue checked = ECheckValue::cv_nothing;
    QString text; // in English

    QString translated_text() const;
};
using LogTexts = QVarLengthArray<TLogTextFormatEntry, 1>; // most events have one

// One entry of a log. It is written in full and then logged:
//
//     TLogEvent event(LK_ERROR, u"download error: unexpected file size"_s);
//     event.AddLogText(u"expected: %d bytes"_s, expected);
//     log_.AddLog(event);
struct TLogEvent {
    TLogEvent() = default;
    template <class... Arguments>
    explicit TLogEvent(Tlog_kind log_type, const QString &format, Arguments &&...arguments) : kind(log_type)
    {
        AddLogText(format, std::forward<Arguments>(arguments)...);
    }
    virtual ~TLogEvent() = default;
    TLogEvent(const TLogEvent &) = default;
    TLogEvent(TLogEvent &&) = default;
    TLogEvent &operator=(const TLogEvent &) = default;
    TLogEvent &operator=(TLogEvent &&) = default;

    quint32 uid = 0; // given by the log
    Tlog_kind kind = LK_UNDEFINED;
    quint32 repeat_count = 0; // how often the same was logged again
    QDateTime when = QDateTime::currentDateTimeUtc();
    THRTimeStamp when_ticks = THRTimeStamp::Now();
    THRTimeStamp last_ticks = when_ticks; // of the last text or repetition
    quint64 thread_id = current_thread_id();
    QString category;
    QString file_uri; // a file that tells more
    LogContextPtr context;
    std::weak_ptr<const TLogGroup> parent_group; // set by the log, like the next
    int depth = 0;                               // 1 for what stands in the root itself
    LogTexts texts;
    THRChrono chrono; // for whoever times what the event tells of
    // The caller's own, which binary and JSON logs keep as they are. So they are no place for secrets.
    quint64 opaque = 0;
    QByteArray extra_data;

    // The formats are those of core/text/format.h.
    template <class... Arguments>
    TLogEvent &AddLogText(const QString &format, Arguments &&...arguments)
    {
        return AddLogText(ECheckValue::cv_nothing, format, std::forward<Arguments>(arguments)...);
    }
    template <class... Arguments>
    TLogEvent &AddLogText(ECheckValue check, const QString &format, Arguments &&...arguments)
    {
        texts.append({format, {TVarRec(std::forward<Arguments>(arguments))...}, check});
        last_ticks = THRTimeStamp::Now();
        return *this;
    }
    TLogEvent &AddLogTextArray(const QString &title, const QStringList &list,
                               const QString &list_prefix = {});
    TLogEvent &add_exception(const std::exception &error, const QString &text = {});
    TLogEvent &add_oserror(int error = errno);

    // The texts with their symbols, cut at line breaks.
    QStringList text_list(bool translated = false) const;
    QString text() const { return text_list().join(u'\n'); }

    QDateTime last_when() const;
    const LogLayout &layout() const { return layout_ ? *layout_ : LogLayout::standard(); } // that of its log

    // Empty but for a group.
    virtual QList<LogEventPtr> child_list() const { return {}; }

private:
    friend class TLogGroup;
    std::shared_ptr<LogLayout> layout_;
};
