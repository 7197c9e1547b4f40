/*
 * Stores a log as JSON objects written one behind another, each with a single member named after
 * its class, and reads such a row back. The saved group comes first, then events, contexts and
 * categories, tied together by uids. Loading cuts off one object at a time, turns it into a record
 * and builds the tree when the row ends. Dictionaries of contexts and categories are saved and
 * loaded with the same converters, as arrays within a larger object.
 */
#include "core/log/json_log.h"

#include "core/log/log_records.h"
#include "core/time/day_number.h"
#include "core/types/enum_names.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

// The type held decides first; for integers the kind then tells what the number means.
QJsonValue value_to_json(const TVarRec &argument)
{
    if (const auto *text = std::get_if<QString>(&argument.value))
        return *text;
    // The bytes are taken as UTF-8, and argument_from_json turns the text into UTF-8 again.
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
        // Held in ten-thousandths: 12345 becomes 1.2345.
        return double(number) / 10000;
    case TVarRecKind::Object:
    case TVarRecKind::Class:
    case TVarRecKind::Interface:
        return QJsonValue::Undefined; // leaves the member out
    default:
        return number;
    }
}

// The kind decides which type the value gets. The two have to fit, because varrec_write fetches
// the value by std::get, which throws on any other type.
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
        // An empty text has no first character and gives 0.
        argument.value = qint64(value.toString().isEmpty() ? 0 : value.toString().front().unicode());
        break;
    case TVarRecKind::Currency:
        // Rounded, since the product of a decimal fraction may fall just short of the whole
        // number.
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
        // Objects, classes and interfaces are stored without "v", so they come back as 0, as does
        // any value that isn't a number.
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

// Parent group and context are stored as uids, not nested. Members for a missing context, group,
// measurement or extra data are left out, and event_from_json then falls back to 0, empty or a
// default.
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
        {"opaque"_L1, qint64(event.opaque)},
        {"file_uri"_L1, event.file_uri},
    };
    if (event.context)
        json["context_uid"_L1] = qint64(event.context->uid);
    // Stored only where some time has elapsed, and as Base64 because the bytes are no text.
    if (event.chrono.Elapsed() > THRTimeStamp())
        json["chrono"_L1] = QString::fromLatin1(chrono_to_bytes(event.chrono).toBase64());
    if (!event.extra_data.isEmpty())
        json["extra_data"_L1] = QString::fromLatin1(event.extra_data.toBase64());
    if (const LogGroupPtr group = event.parent_group.lock())
        json["group_uid"_L1] = qint64(group->uid);
    return json;
}

// A missing member, or one of the wrong type, reads as 0 or empty and is no error. The uids of
// group and context stay in the record until the tree is built.
LogRecord event_from_json(const QJsonObject &json)
{
    LogRecord record;
    TLogEvent &event = record.event;
    event.uid = quint32(json["uid"_L1].toInteger());
    // Numbers outside the known kinds are moved to the nearest end: -1 becomes 0, anything too
    // high LK_UNDEFINED.
    event.kind = Tlog_kind(qBound(0, json["log_type"_L1].toInt(), int(LK_UNDEFINED)));
    event.when = from_day_number(json["when"_L1].toDouble());
    event.when_ticks.Ticks = json["when_ticks"_L1].toInteger();
    event.last_ticks.Ticks = json["last_ticks"_L1].toInteger();
    event.category = json["category"_L1].toString();
    event.repeat_count = quint32(json["repeat_count"_L1].toInteger());
    event.thread_id = quint64(json["thread_id"_L1].toInteger());
    event.opaque = quint64(json["opaque"_L1].toInteger());
    event.extra_data = QByteArray::fromBase64(json["extra_data"_L1].toString().toLatin1());
    event.file_uri = json["file_uri"_L1].toString();
    for (const QJsonValue &text : json["texts"_L1].toArray())
        event.texts.append(text_from_json(text.toObject()));
    const QByteArray chrono = json["chrono"_L1].toString().toLatin1();
    // Bytes that don't make up a measurement, or none at all, give a default one.
    event.chrono = chrono_from_bytes(QByteArray::fromBase64(chrono)).value_or(THRChrono());
    record.context_uid = quint32(json["context_uid"_L1].toInteger());
    // A context may also be given by name; event_to_json itself writes just the uid.
    record.context_name = json["context"_L1].toString();
    record.group_uid = quint32(json["group_uid"_L1].toInteger());
    return record;
}

// The group's events are not in here: save_json_log writes them as objects of their own. Discarded
// kinds are stored as text, where the binary form has bits.
QJsonObject group_to_json(const TLogGroup &group)
{
    const TLogGroup::Frame frame = group.frame();
    QJsonObject json = event_to_json(group);
    json["discard"_L1] = set_to_text(group.discard.load());
    json["group_id"_L1] = group.group_id();
    json["header"_L1] = frame.header;
    json["footer"_L1] = frame.footer;
    return json;
}

LogRecord group_from_json(const QJsonObject &json)
{
    LogRecord record = event_from_json(json);
    LogRecord::Group &group = record.group.emplace();
    group.id = json["group_id"_L1].toString();
    text_to_set(group.discard, json["discard"_L1].toString());
    group.frame = {json["header"_L1].toString(), json["footer"_L1].toString()};
    // Events may also lie nested inside their group, each with its class in "class". Nested groups
    // come back through this function, so the depth is free.
    for (const QJsonValue &value : json["events"_L1].toArray()) {
        const QJsonObject child = value.toObject();
        // Anything not named TLogEvent is read as a group, even where "class" is missing.
        const bool is_event = child["class"_L1] == "TLogEvent"_L1;
        record.children.push_back(is_event ? event_from_json(child) : group_from_json(child));
    }
    return record;
}

QJsonObject context_to_json(const TLogContext &context)
{
    QJsonArray opaques;
    // Signed in JSON, as with an event's opaque; context_from_json casts it back.
    for (quintptr opaque : context.opaques)
        opaques += qint64(opaque);
    QJsonArray threads;
    for (quint32 id : context.thread_ids)
        threads += qint64(id);
    return {{"uid"_L1, qint64(context.uid)}, {"category"_L1, context.category}, {"name"_L1, context.name},
            {"prefix"_L1, context.prefix},   {"opaques"_L1, opaques},           {"threads"_L1, threads}};
}

TLogContext context_from_json(const QJsonObject &json)
{
    TLogContext context{quint32(json["uid"_L1].toInteger()), json["category"_L1].toString(),
                        json["name"_L1].toString(), json["prefix"_L1].toString()};
    for (const QJsonValue &opaque : json["opaques"_L1].toArray())
        context.opaques += quintptr(opaque.toInteger());
    for (const QJsonValue &id : json["threads"_L1].toArray())
        context.thread_ids += quint32(id.toInteger());
    return context;
}

QJsonObject category_to_json(const TLogCategory &category)
{
    return {{"uid"_L1, qint64(category.uid)}, {"name"_L1, category.name}};
}

// The name of the first member decides what the object is. An empty object or a class without a
// branch, such as TLogCategory, adds nothing and doesn't stop the loading.
void take_object(const QJsonObject &json, LogRecords &records)
{
    const QString class_name = json.isEmpty() ? QString() : json.constBegin().key();
    const QJsonObject members = json[class_name].toObject();
    if (class_name == "TLogEvent"_L1)
        records.add(event_from_json(members));
    else if (class_name == "TLogGroup"_L1 && records.has_root())
        records.add(group_from_json(members));
    else if (class_name == "TLogGroup"_L1 || class_name == "TLogRoot"_L1)
        records.set_root(group_from_json(members));
    else if (class_name == "TLogContext"_L1)
        records.add_context(context_from_json(members));
}

} // namespace

bool begins_as_json_log(QByteArrayView start)
{
    // Blanks and line breaks are dropped before comparing, so an indented log is recognised too.
    return start.toByteArray().simplified().replace(' ', "").startsWith("{\"TLog");
}

QByteArray save_json_log(const TLogGroup &group)
{
    QByteArray log;
    const auto add = [&log](const QString &class_name, const QJsonObject &members) {
        log += QJsonDocument(QJsonObject{{class_name, members}}).toJson(QJsonDocument::Compact);
    };
    // Has to be the first object, as take_object makes the first group the root.
    add(group.depth == 0 ? u"TLogRoot"_s : u"TLogGroup"_s, group_to_json(group));
    const LogContent content(group);
    for (const LogEventPtr &event : content.events) {
        if (const auto *inner = dynamic_cast<const TLogGroup *>(event.get()))
            add(u"TLogGroup"_s, group_to_json(*inner));
        else
            add(u"TLogEvent"_s, event_to_json(*event));
    }
    for (const auto &context : content.contexts)
        add(u"TLogContext"_s, context_to_json(*context));
    for (const TLogCategory &category : content.categories)
        add(u"TLogCategory"_s, category_to_json(category));
    return log;
}

// Takes objects off the front until the data ends or something there is no object. What was read
// before that point still goes into the log.
std::shared_ptr<TLogGroup> load_json_log(QByteArrayView data, const QString &name, bool &is_whole)
{
    LogRecords records;
    while (!data.isEmpty()) {
        // The first try ends behind the object and tells where.
        QJsonParseError error;
        // Wraps the bytes without copying them, so it may not outlive data.
        QByteArray rest = QByteArray::fromRawData(data.data(), data.size());
        QJsonDocument json = QJsonDocument::fromJson(rest, &error);
        // Another object behind the first counts as garbage to the parser, and its offset is where
        // that one starts. For {"TLogRoot":{}}{"TLogEvent":{}} it is 15, and the second try parses
        // just those 15 bytes.
        if (error.error == QJsonParseError::GarbageAtEnd)
            json = QJsonDocument::fromJson(rest.first(error.offset));
        if (!json.isObject())
            break;
        take_object(json.object(), records);
        // No error means that this object was the last. Otherwise the rest begins at the offset,
        // which lies behind a whole object, so each round makes headway.
        data = error.error == QJsonParseError::NoError ? QByteArrayView() : data.sliced(error.offset);
    }
    // A broken object is still in data here and makes the log not whole; mere blanks don't.
    is_whole = data.trimmed().isEmpty();
    return records.build(name);
}

void save_to_json(const TLogContextDictionary &contexts, QJsonObject &json)
{
    QJsonArray members;
    for (const LogContextPtr &context : contexts.contexts())
        members += context_to_json(*context);
    // Sets this one member and leaves the others in json alone, so several dictionaries can share
    // an object.
    json["TLogContextDictionary"_L1] = members;
}

// Adds to the contexts already there and doesn't clear them first. Without the member nothing is
// added.
void load_from_json(TLogContextDictionary &contexts, const QJsonObject &json)
{
    for (const QJsonValue &member : json["TLogContextDictionary"_L1].toArray())
        contexts.add(std::make_shared<const TLogContext>(context_from_json(member.toObject())));
}

void save_to_json(const TLogCategoryDictionary &categories, QJsonObject &json)
{
    QJsonArray members;
    for (const TLogCategory &category : categories)
        members += category_to_json(category);
    json["TLogCategoryDictionary"_L1] = members;
}

void load_from_json(TLogCategoryDictionary &categories, const QJsonObject &json)
{
    for (const QJsonValue &member : json["TLogCategoryDictionary"_L1].toArray()) {
        const QString name = member["name"_L1].toString();
        // The name serves as the key and is also kept in the category itself, so both come from
        // the same member.
        categories.insert(name, {quint32(member["uid"_L1].toInteger()), name});
    }
}
