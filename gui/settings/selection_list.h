#pragma once

#include "core/settings/setting_description.h"

#include <QListWidget>

#include <functional>

// A choice by the text of its value. Some settings want a number with it, of which 0 means no limit, and keep
// what isn't chosen too.
struct TSettingIdNumber {
    QString id = {};
    int number = 0;
    bool enabled = true;

    bool operator==(const TSettingIdNumber &) const = default;
};
BOOST_DESCRIBE_STRUCT(TSettingIdNumber, (), (id, number, enabled))

// Two lists: what there is to choose from, and what is chosen, in an order that counts. Items go from one to
// the other by the buttons between them or by dragging.
class SelectionList : public QWidget {
public:
    using Entries = QList<TSettingIdNumber>;
    using Describe = std::function<void(const QString &hint)>; // of the chosen item that the user is at

    SelectionList(const QList<TOptionChoice> &choices, bool has_numbers,
                  const std::function<void(const Entries &)> &changed, const Describe &describe);

    void set_entries(const Entries &entries);

private:
    void add_item(const TOptionChoice &choice, const TSettingIdNumber &entry);
    void give_flags();
    void set_number(QListWidgetItem *item, int number) const;
    void move_chosen(int distance);
    void change_number(int difference);
    Entries entries() const;
    void take_change();

    const QList<TOptionChoice> choices_;
    const bool has_numbers_;
    const std::function<void(const Entries &)> changed_;
    Entries entries_; // as `changed_` knows them
    QListWidget *const available_;
    QListWidget *const selected_;
};
