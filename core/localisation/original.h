#pragma once

#include "core/localisation/text_flags.h"

#include <QJsonObject>
#include <QSizeF>
#include <QStringList>

#include <optional>

// A line ends with LF or CR LF. Empty lines stay, but a break at the end begins no further one.
QStringList split_lines(QString text);

// The numbers stand in the originals file.
enum class ESourceReference { lss_unspecified, lss_component, lss_stylebook, lss_code };
QString AsString(ESourceReference source);

// One place where a text is used.
struct TOriginalReference {
    ESourceReference source = ESourceReference::lss_unspecified;
    QString own_key = {};
    QString unit_name = {}; // the file, without its folder
    QString comp_path = {}; // "window.panel.button", or "line,column" in source code
    QString prop_name = {};
    QSizeF size = {0, 0};
    QStringList infos = {}; // comments for the translator
    qint64 revision = 0;
    QString soft_id = {};
    int line = 0;
    int column = 0;

    static TOriginalReference CreateFromSourceCode(const QString &path, int line, int column,
                                                   qint64 revision);
    static std::optional<TOriginalReference> load_json(const QJsonObject &json);
    QJsonObject build_json(bool all_infos) const;

    QString key() const;
    QString component_name() const;
    bool Same(const TOriginalReference &other) const;
};

// A text of the program as its authors wrote it.
struct TOriginalItem {
    QString id; // by which translations name it: string_hash(), unless a comment gave it another one
    QStringList lines;
    ETranslationFlags flags = {};
    qint64 revision = 0;
    QList<TOriginalReference> references = {};

    static TOriginalItem CreateFromText(const QString &text, ETranslationFlags flags, qint64 revision);
    // Nothing where a flag is unknown.
    static std::optional<TOriginalItem> CreateFromJSON(const QJsonObject &json);
    QJsonObject build_json(bool all_infos) const;

    QString string_hash() const;
    bool custom_id() const { return id != string_hash(); }
    QString as_string() const { return lines.join(u'\n'); }
    bool is_array() const { return flags.contains(ETranslationFlag::tf_array); }
    int string_count() const { return is_array() ? int(lines.size()) : 1; }

    // False where it takes the place of one for the same use.
    bool add_reference(const TOriginalReference &reference);
};

// The texts of a JSON array.
QStringList json_texts(const QJsonValue &array);
