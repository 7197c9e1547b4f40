#pragma once

#include <QIODevice>
#include <QList>
#include <QMap>
#include <QVariant>

#include <concepts>
#include <optional>
#include <vector>

// Reads binary property lists ("bplist00").

enum class ECFObjectType {
    cfot_null,
    cfot_bool,
    cfot_fill,
    cfot_int,
    cfot_real,
    cfot_date,
    cfot_data,
    cfot_astr,
    cfot_ustr,
    cfot_uid,
    cfot_array,
    cfot_set,
    cfot_dict
};

class TBinaryPlist;

struct CFObject {
    ECFObjectType type;
    QByteArrayView payload; // in the list's own memory
    int reference_size;

    // bool, quint64, double, QDateTime, QByteArray, QString or QUuid; invalid for the other types and for
    // what these can't hold.
    QVariant value() const;
    // The indexes of the objects in an array or a set; in a dictionary, of all keys and then of all values.
    QList<quint64> references() const;
    // An array shows the references, [ref:1,ref:2], or with its list the texts of what they lead to. A
    // dictionary has no text.
    std::optional<QString> as_string(const TBinaryPlist *list = nullptr) const;

    // The low bytes of an integer. Raises EReadError for another object, and with `size_check` for an integer
    // that is stored in more bytes than T has.
    template <std::integral T>
    T as_int(bool size_check = true) const
    {
        return T(low_bytes(sizeof(T), std::is_signed_v<T>, size_check));
    }

private:
    quint64 low_bytes(int width, bool is_signed, bool size_check) const;
};

class TBinaryPlist {
public:
    // Nothing where the file is no such list. A damaged one raises EReadError, with the reason.
    static std::optional<TBinaryPlist> LoadFromFile(const QString &filename);
    static std::optional<TBinaryPlist> LoadFromStream(QIODevice &stream);

    const std::vector<CFObject> &objects() const { return objects_; }
    // Null where there is none.
    const CFObject *GetObjectByRef(quint64 reference) const;
    const CFObject *GetFirstDict() const;

    QList<const CFObject *> items(const CFObject &array) const; // null for a reference that leads nowhere
    QMap<QString, const CFObject *> content(const CFObject &dictionary) const;
    // From the first dictionary, in the order of the file, that has the key.
    std::optional<QString> GetDictValue(QStringView key) const;

private:
    QByteArray content_;
    std::vector<CFObject> objects_;
};
