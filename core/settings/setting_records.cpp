/*
 * Turns the fields of a record into settings and carries values between the two. add_record makes
 * the descriptions, update_record fills a record from current values, and commit_record hands its
 * fields back. All call fields_of first, which throws before anything is changed.
 */
#include "core/settings/setting_records.h"

#include "core/settings/option_choices.h"

#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

const std::vector<FieldInfo> &fields_of(const TValue &record)
{
    if (record.is_empty() || !record.type()->is_record())
        throw std::invalid_argument("instance is not a record type");
    return record.type()->fields;
}

} // namespace

std::vector<SettingDescription> add_record(const QByteArray &field_prefix, const TValue &default_values,
                                           QStringList help_strings)
{
    std::vector<SettingDescription> settings;
    for (const FieldInfo &field : fields_of(default_values)) {
        const QByteArray key = field_prefix + QByteArray(field.name.data(), field.name.size());
        const TValue value(*field.type, field.in(default_values.data()));
        if (field.type->is_record()) {
            // The key is the new prefix, with nothing put between: prefix "a.", field "b" and its
            // field "c" give "a.bc". The help texts are not passed on.
            std::ranges::move(add_record(key, value), std::back_inserter(settings));
            continue;
        }
        const QList<TOptionChoice> choices = init_enum(*field.type);
        if (!choices.isEmpty() && !find_choice_by_value(choices, value))
            throw std::invalid_argument(
                u"Default value for Field %1:%2 = %3 is out of range"_s
                    .arg(field.name, QLatin1StringView(field.type->name), tvalue_to_text(value))
                    .toStdString());
        // The view in .key points into the buffer that key_text shares, so key_text must not be
        // changed later. An empty help text is not taken: it stays first, and later fields get
        // none either.
        settings.push_back({.key = QLatin1StringView(key),
                            .default_value = value,
                            .hint = help_strings.value(0).isEmpty() ? QString() : help_strings.takeFirst(),
                            .choices = choices,
                            .key_text = key});
    }
    return settings;
}

int update_record(const TAppSettings &settings, TValue &record)
{
    int count = 0;
    for (const FieldInfo &field : fields_of(record)) {
        // The bare field name is looked up, without the prefix of add_record. A setting of another
        // type is skipped, not converted.
        if (settings.has_setting(field.name) && settings.current_value(field.name).type() == field.type) {
            field.type->assign(field.in(record.data()), settings.current_value(field.name).data());
            ++count;
        }
    }
    return count;
}

int commit_record(TAppSettings &settings, const TValue &record)
{
    int count = 0;
    // Each field adds 0 or 1, and commit_value is called only for a setting that exists.
    for (const FieldInfo &field : fields_of(record))
        count += settings.has_setting(field.name) &&
                 settings.commit_value(field.name, TValue(*field.type, field.in(record.data())));
    return count;
}
