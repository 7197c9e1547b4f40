#pragma once

#include "core/locale/unit_words.h"
#include "core/types/enum_set.h"

#include <QString>

#include <boost/describe/enum.hpp>

#include <functional>
#include <memory>

class TGPStorage;

BOOST_DEFINE_ENUM_CLASS(ELocaleflag, lf_supported, lf_installed, lf_user_default, lf_system_default,
                        lf_flag_available, lf_flag_loaded, lf_updated, lf_dialect_not_found)
using ELocaleFlags = EnumSet<ELocaleflag>;

enum class EDisplayLang { displaylang_user, displaylang_locale, displaylang_english };

// ICU's identifier for one of Windows; empty where it has none.
QString locale_for_lcid(int lcid);

// What a language and its country are called in one language.
struct LocaleNames {
    QString language;
    QString country;

    QString display() const; // "French (Canada)"
};

class TLocaleItem;
// All that a code says, in that language: "Chinese (Traditional)", "English (Canada)".
QString locale_name(const QString &lang_code, const TLocaleItem &in_language);

// One language, mostly with a country.
class TLocaleItem {
public:
    // The identifier is ICU's ("fr_CA", "zh_Hans_CN"); without one it follows from Windows'. With
    // neither this is the undefined locale.
    explicit TLocaleItem(const QString &platform_langid, int windows_lcid = 0,
                         const QString &user_locale = QStringLiteral("en_US"));

    const QString &platform_langid() const { return platform_langid_; }
    QString language_code() const; // "fr-CA", "zh_Hans-CN": names translation files and goes to services
    int windows_lcid() const { return windows_lcid_; }
    const QString &iso639_1_lang_code() const { return iso639_1_; } // three letters where there are no two
    const QString &iso639_2_lang_code() const { return iso639_2_; }
    const QString &iso3166_country_code() const { return iso3166_; } // of the main country when none is named

    bool user_default() const { return user_default_; }
    bool system_default() const { return user_default_; } // a session has one locale
    ELocaleFlags flags() const;
    bool have_lcid() const { return primary_language() != 0; }
    bool lang_only() const { return platform_langid_.size() < 4; }
    bool lcid_match(int lcid, bool exact) const;
    // Whether the text is its code, or a name of its language or country.
    bool string_match(const QString &text) const;
    int sort_id() const { return sort_id_; } // lists of locales are in this order, then by windows_lcid

    // Names in English, in the user's language and in its own.
    const QString &lang_eng() const { return english_.language; }
    const QString &lang_usr() const { return user_.language; }
    const QString &lang_loc() const { return own_.language; }
    const QString &country_eng() const { return english_.country; }
    const QString &country_usr() const { return user_.country; }
    const QString &country_loc() const { return own_.country; }
    QString display_eng() const { return english_.display(); }
    QString display_usr() const { return user_.display(); }
    QString display_loc() const { return own_.display(); }
    QString display(EDisplayLang language) const;

    // Thousands of people who speak it as their first and as a later language; counted for its main locale
    // only.
    int locutor_native() const;
    int locutor_second() const;

    // The pictures that stand for it.
    QString country_flag_id() const
    {
        return country_flag_id_.isEmpty() ? language_code() : country_flag_id_;
    }
    const QString &lang_flag_id() const { return lang_flag_id_; }
    void set_flags_id(const QString &country_id, const QString &lang_id); // empty ones change nothing
    // What the converter makes of the country's code in small letters; empty without one.
    QString country_emoji(const std::function<QString(const QString &country)> &converter = {}) const;

    // Day 0 is Sunday, month 0 is January.
    QString day_name_long(uint day) const;
    QString day_name_short(uint day) const;
    QString month_name_long(uint month) const;
    QString month_name_short(uint month) const;

    const TLocaleDataStrings &words() const { return *words_; }
    QString duration_symbol(EDurationType type) const
    {
        return TLocaleDataStrings::word(words_->durations_short, int(type));
    }
    QString duration_word(EDurationType type, bool plural) const;
    QString build_size_string(quint64 size, bool is_bit) const;  // "1.50MB"
    QString build_speed_string(quint64 size, bool is_bit) const; // "1.50MB/s"
    QString build_duration_string(double seconds) const;         // "1h 5m"

    TGPStorage &instances() const { return *instances_; }

private:
    int primary_language() const { return windows_lcid_ & 0x3FF; }

    QString platform_langid_;
    int windows_lcid_;
    QString iso639_1_;
    QString iso639_2_;
    QString iso3166_;
    bool user_default_;
    int sort_id_;
    LocaleNames english_;
    LocaleNames user_;
    LocaleNames own_;
    QString country_flag_id_;
    QString lang_flag_id_;
    const TLocaleDataStrings *words_;
    std::shared_ptr<TGPStorage> instances_; // copies are the same locale
};
