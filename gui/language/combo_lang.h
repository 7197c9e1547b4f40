#pragma once

#include "gui/controls/choice_box.h"

class QStandardItemModel;
class TLocaleItem;

// Another name by which a language can be typed.
struct Talias {
    QString str;
    Qt::CaseSensitivity options = Qt::CaseInsensitive;

    bool match(const QString &id) const { return id.compare(str, options) == 0; }
};

// One language in the picker's list.
struct TLangItem {
    QString id_main;
    QString display_name;
    QString hint = {}; // plain text
    QIcon flag = {};
    QIcon state = {}; // at the right end of its row
    bool enabled = true;
    QList<Talias> id_aliases = {};

    bool match(const QString &id, bool search_aliases = true) const;
    bool match_alias(const QString &id) const;
    bool add_alias(const QString &alias,
                   Qt::CaseSensitivity options = Qt::CaseInsensitive); // false for one that it has
    // Takes its flag, and its codes and names behind `prefix` as aliases.
    void set_locale(const TLocaleItem &locale, const QString &prefix = {});
};

enum class Eselectmethod {
    single,      // as in any combo box
    multiselect, // the selected rows
    checkbox     // the ticked rows
};

// Picks languages from a list with flags. Where there can be several, the list stays open meanwhile, and the
// field shows their ids and takes typed ones.
class TComboLang : public ChoiceBox {
    Q_OBJECT

public:
    explicit TComboLang(Eselectmethod method, QWidget *parent = nullptr);

    // An open list stays open, and where it is.
    void set_items(const QList<TLangItem> &items);
    const QList<TLangItem> &LangItems() const { return items_; }
    int IndexOfText(const QString &id, bool search_aliases = true) const;

    void set_select_method(Eselectmethod method); // from one way of choosing several to the other
    // Of the list's rows; with 0 they are as large as they need to be.
    void set_item_size(QSize size);

    // The ids of the chosen ones: "en fr".
    const QString &languages() const { return text_; }
    void set_languages(const QString &text);
    bool is_chosen(int index) const;
    void toggle(int index); // as the user would

    void showPopup() override;
    void hidePopup() override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

signals:
    void languages_changed(const QString &text); // by the user
    void OnPopup();
    void OnClosePopup();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    bool take_mouse(const QMouseEvent &event);
    bool take_key(int key);
    void choose_from(const QString &text);
    QString chosen_ids() const;
    void take_choice();
    void take_typed();
    void take_text(const QString &text);

    Eselectmethod method_;
    QStandardItemModel *const rows_;
    QList<TLangItem> items_;
    QSize item_size_{0, 0};
    QString text_;
    QString saved_text_; // for Escape: as the list was opened, or last clicked
    bool is_updating_ = false;
};
