#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

#include <concepts>
#include <variant>

// One argument of a format text, owned: log entries keep and store them. The numbers stand in stored files.
enum class TVarRecKind : quint8 {
    Integer,
    Boolean,
    AnsiChar,
    Extended,
    ShortString,
    Pointer,
    PAnsiChar,
    Object,
    Class,
    WideChar,
    PWideChar,
    AnsiString,
    Currency,
    Variant,
    Interface,
    WideString,
    Int64,
    UnicodeString
};

struct TVarRec {
    TVarRecKind kind = TVarRecKind::Integer;
    // Numbers, characters and addresses; floats; byte strings; texts.
    std::variant<qint64, long double, QByteArray, QString> value;

    TVarRec() = default;
    template <std::integral T>
    TVarRec(T number) : kind(kind_of<T>), value(qint64(number))
    {
    }
    template <std::floating_point T>
    TVarRec(T number) : kind(TVarRecKind::Extended), value((long double)(number))
    {
    }
    TVarRec(QChar character) : kind(TVarRecKind::WideChar), value(qint64(character.unicode())) {}
    TVarRec(QString text) : kind(TVarRecKind::UnicodeString), value(std::move(text)) {}
    TVarRec(QByteArray bytes) : kind(TVarRecKind::AnsiString), value(std::move(bytes)) {}

private:
    template <class T>
    static constexpr TVarRecKind kind_of = std::same_as<T, bool> ? TVarRecKind::Boolean
                                           : sizeof(T) <= 4      ? TVarRecKind::Integer
                                                                 : TVarRecKind::Int64;
};

using TVarRecArray = QList<TVarRec>;

// What an argument is and holds, in one line for diagnostics: Int64 = 5
QString varrec_to_text(const TVarRec &argument);
