#include "core/log/json_log.h"

#include "core/log/log_records.h"
#include "core/log/log_session.h"
#include "core/time/day_number.h"
#include "core/types/enum_names.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

QJsonValue value_to_json(const TVarRec &argument)
{
    if (const auto *text = std::get_if<QString>(&argument.value))
        return *text;
    if (const auto *bytes = std::get_if<QByteArray>(&argument.value))
        return QString::fromUtf8(*bytes);
    if (const auto *number = std::get_if<long double>(&argument.value))
        return double(*number);

    const qint64 number = std::get<qint64>(argument.value);
    switch (argument.kind) {
    case TVarRecKind::Boolean:
        return number != 0;
    case TVarRecKind::AnsiChar:
    case TVarRecKind::WideChar:
        return QString(QChar(char16_t(number)));
    case TVarRecKind::Currency:
        return double(number) / 10000;
    default:
        return number;
    }
}

TVarRec argument_from_json(const QJsonObject &json)
{
    const QJsonValue value = json["v"_L1];
    TVarRec argument;
    argument.kind = TVarRecKind(json["t"_L1].toInt());
    switch (argument.kind) {
    case TVarRecKind::Boolean:
        argument.value = qint64(value.toBool());
        break;
    case TVarRecKind::Extended:
        argument.value = (long double)(value.toDouble());
        break;
    case TVarRecKind::AnsiChar:
    case TVarRecKind::WideChar:
        argument.value = qint64(value.toString().isEmpty() ? 0 : value.toString().front().unicode());
        break;
    case TVarRecKind::Currency:
        argument.value = qint64(qRound64(value.toDouble() * 10000));
        break;
    case TVarRecKind::ShortString:
    case TVarRecKind::PAnsiChar:
    case TVarRecKind::AnsiString:
        argument.value = value.toString().toUtf8();
        break;
    case TVarRecKind::PWideChar:
    case TVarRecKind::Variant:
    case TVarRecKind::WideString:
    case TVarRecKind::UnicodeString:
        argument.value = value.toString();
        break;
    default:
        argument.value = qint64(value.toInteger());
    }
    return argument;
}

QJsonObject text_to_json(const TLogTextFormatEntry &entry)
{
    QJsonArray arguments;
    for (const TVarRec &argument : entry.params)
        arguments += QJsonObject{{"t"_L1, int(argument.kind)}, {"v"_L1, value_to_json(argument)}};
    return {{"fmt"_L1, entry.format}, {"a"_L1, arguments}, {"c"_L1, int(entry.checked)}};
}

TLogTextFormatEntry text_from_json(const QJsonObject &json)
{
    TVarRecArray params;
    for (const QJsonValue &argument : json["a"_L1].toArray())
        params += argument_from_json(argument.toObject());
    return {json["fmt"_L1].toString(), params, ECheckValue(json["c"_L1].toInt())};
}

QJsonObject event_to_json(const TLogEvent &event)
{
    QJsonArray texts;
    for (const TLogTextFormatEntry &entry : event.texts)
        texts += text_to_json(entry);
    QJsonObject json{
        {"uid"_L1, qint64(event.uid)},
        {"log_type"_L1, int(event.kind)},
        {"when"_L1, to_day_number(event.when)},
        {"when_ticks"_L1, event.when_ticks.Ticks},
        {"last_ticks"_L1, event.last_ticks.Ticks},
        {"category"_L1, event.category},
        {"texts"_L1, texts},
        {"repeat_count"_L1, qint64(event.repeat_count)},
        {"thread_id"_L1, qint64(event.thread_id)},
        {"file_uri"_L1, event.file_uri},
    };
    if (event.context)
        json["context_uid"_L1] = qint64(event.context->uid);
    if (event.chrono.Elapsed() > THRTimeStamp())
        json["chrono"_L1] = QString::fromLatin1(chrono_to_bytes(event.chrono).toBase64());
    if (const LogGroupPtr group = event.parent_group.lock())
        json["group_uid"_L1] = qint64(group->uid);
    return json;
}

LogRecord event_from_json(const QJsonObject &json)
{
    LogRecord record;
    TLogEvent &event = record.event;
    event.uid = quint32(json["uid"_L1].toInteger());
    event.kind = Tlog_kind(qBound(0, json["log_type"_L1].toInt(), int(LK_UNDEFINED)));
    event.when = from_day_number(json["when"_L1].toDouble());
    event.when_ticks.Ticks = json["when_ticks"_L1].toInteger();
    event.last_ticks.Ticks = json["last_ticks"_L1].toInteger();
    event.category = json["category"_L1].toString();
    event.repeat_count = quint32(json["repeat_count"_L1].toInteger());
    event.thread_id = quint64(json["thread_id"_L1].toInteger());
    event.file_uri = json["file_uri"_L1].toString();
    for (const QJsonValue &text : json["texts"_L1].toArray())
        event.texts.append(text_from_json(text.toObject()));
    const QByteArray chrono = json["chrono"_L1].toString().toLatin1();
    event.chrono = chrono_from_bytes(QByteArray::fromBase64(chrono)).value_or(THRChrono());
    record.context_uid = quint32(json["context_uid"_L1].toInteger());
    record.group_uid = quint32(json["group_uid"_L1].toInteger());
    return record;
}

QJsonObject group_to_json(const TLogGroup &group)
{
    const bool is_root = group.depth == 0;
    QJsonObject json = event_to_json(group);
    json["discard"_L1] = set_to_text(group.discard.load());
    json["group_id"_L1] = group.group_id();
    json["header"_L1] = is_root ? session_start_text.toString() : QString();
    json["footer"_L1] = is_root ? session_stop_text.toString() : QString();
    return json;
}

LogRecord group_from_json(const QJsonObject &json)
{
    LogRecord record = event_from_json(json);
    record.group_id = json["group_id"_L1].toString();
    return record;
}

void take_object(const QJsonObject &json, LogRecords &records)
{
    const QString class_name = json.isEmpty() ? QString() : json.constBegin().key();
    const QJsonObject members = json[class_name].toObject();
    if (class_name == "TLogEvent"_L1)
        records.add(event_from_json(members));
    else if (class_name == "TLogGroup"_L1)
        records.add(group_from_json(members));
    else if (class_name == "TLogRoot"_L1)
        records.set_root(group_from_json(members));
    else if (class_name == "TLogContext"_L1)
        records.add_context({quint32(members["uid"_L1].toInteger()), members["category"_L1].toString(),
                             members["name"_L1].toString(), members["prefix"_L1].toString()});
}

} // namespace

QByteArray save_json_log(const TLogGroup &root)
{
    QByteArray log;
    const auto add = [&log](const QString &class_name, const QJsonObject &members) {
        log += QJsonDocument(QJsonObject{{class_name, members}}).toJson(QJsonDocument::Compact);
    };
    add(u"TLogRoot"_s, group_to_json(root));
    const LogContent content(root);
    for (const LogEventPtr &event : content.events) {
        if (const auto *group = dynamic_cast<const TLogGroup *>(event.get()))
            add(u"TLogGroup"_s, group_to_json(*group));
        else
            add(u"TLogEvent"_s, event_to_json(*event));
    }
    for (const auto &context : content.contexts)
        add(u"TLogContext"_s, {{"uid"_L1, qint64(context->uid)},
                               {"category"_L1, context->category},
                               {"name"_L1, context->name},
                               {"prefix"_L1, context->prefix}});
    return log;
}

std::shared_ptr<TLogGroup> load_json_log(QByteArrayView data)
{
    LogRecords records;
    while (!data.isEmpty()) {
        // The first try ends behind the object and tells where.
        QJsonParseError error;
        QByteArray rest = QByteArray::fromRawData(data.data(), data.size());
        QJsonDocument json = QJsonDocument::fromJson(rest, &error);
        if (error.error == QJsonParseError::GarbageAtEnd)
            json = QJsonDocument::fromJson(rest.first(error.offset));
        if (!json.isObject())
            break;
        take_object(json.object(), records);
        data = error.error == QJsonParseError::NoError ? QByteArrayView() : data.sliced(error.offset);
    }
    return records.build();
}
