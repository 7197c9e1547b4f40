#include "update/bundle/search_request.h"

#include "core/locale/international.h"
#include "core/os/machine/binary.h"
#include "core/os/machine/machine_facts.h"
#include "core/types/enum_names.h"

#include <QFuture>

using namespace Qt::StringLiterals;

namespace {

using Fields = QList<std::pair<QString, QString>>;

// In the order of EUpdateCheckFlavor.
constexpr QStringView questions[] = {u"have_update", u"have_lang", u"have_engine", u"have_version"};
static_assert(std::size(questions) == enum_size<EUpdateCheckFlavor>);

std::function<ProgramFacts()> survey(const TBinary *program)
{
    if (!program || !program->available())
        return [] { return ProgramFacts(); };
    return [version = program->version(), hash = program->SHA1hash()] {
        return ProgramFacts{version, hash.result()};
    };
}

Fields locale_fields()
{
    const TLocaleItem &locale = get_international().user_default(); // the system has none of its own
    return {{u"LocaleID"_s, locale.language_code()},
            {u"usr_locale"_s, locale.country_eng()},
            {u"sys_locale"_s, locale.country_eng()}};
}

Fields program_fields(const Installed &installed)
{
    const TExeVersion &program = installed.program;
    return {{u"ProductID"_s, QString::number(program.product_id)},
            {u"FileVersion"_s, program.version},
            {u"ExeHash"_s, QString::fromLatin1(program.hash_bytes.toHex())},
            {u"Target"_s, ETargetPlatformHelper::ToString(program.target)},
            {u"ydlp_v"_s, installed.download_engine.version},
            {u"ydlp_h"_s, installed.download_engine.hash},
            {u"ffm6_v"_s, installed.conversion_engine.version},
            {u"ffm6_h"_s, installed.conversion_engine.hash},
            {u"tarn_v"_s, installed.proxy.version},
            {u"tarn_h"_s, installed.proxy.hash}};
}

Fields translation_fields(const TranslationFacts &facts)
{
    const Fields any_language{{u"translation_soft"_s, facts.soft_name}, {u"translation_lang"_s, u"all"_s}};
    const Fields count{{u"translation_count"_s, QString::number(facts.count)}};
    if (!facts.current)
        return any_language + count;
    const TranslationFacts::Current &current = *facts.current;
    if (!current.is_public)
        return current.has_public_copy ? Fields() : any_language;
    return count + Fields{{u"translation_soft"_s, current.soft_name},
                          {u"translation_rev"_s, QString::number(current.revision)},
                          {u"translation_date"_s, QString::number(current.date.toSecsSinceEpoch())},
                          {u"translation_lang"_s, current.lang_code},
                          {u"translation_chan"_s, current.channel}};
}

} // namespace

std::function<Installed()> survey(const InstalledPrograms &programs)
{
    return [download = survey(programs.download_engine), conversion = survey(programs.conversion_engine),
            proxy = survey(programs.proxy)] {
        return Installed{get_exe_version(), download(), conversion(), proxy()};
    };
}

QStringList version_names(TVersionSet versions)
{
    return set_member_names(type_info<TVersionStatus>(), versions.bits()).replaceInStrings(u"version_", u"");
}

TpostParams search_parameters(const Search &search, const Installed &installed)
{
    Fields fields = machine_facts() + locale_fields() + program_fields(installed);
    fields.append({u"t"_s, questions[int(search.flavor)].toString()});
    fields.append({u"target_directory"_s, search.target_directory});
    if (!search.version_map.empty())
        fields.append({u"search"_s, version_names(search.version_map).join(u',')});
    if (search.translation)
        fields += translation_fields(*search.translation);

    TpostParams params;
    for (const auto &[key, value] : fields)
        params.AddOrSetParam(TPostParam::from_text(key, value, true, EEncodingFormat::EF_URL));
    params.AddOrSetParam(TPostParam::from_text(u"rr_version"_s, u"1"_s, false, EEncodingFormat::EF_URL));
    return params;
}
