#pragma once

#include <QWidget>

#include <functional>

class QToolButton;
class TComboLang;
class TTranslationEngine;

// Chooses the language of the program among the translations that there are, and looks for more of them.
class LanguageChoice : public QWidget {
public:
    LanguageChoice(const std::function<void(const QString &lang_id)> &changed,
                   const std::function<void(const QString &hint)> &describe);

    void set_value(const QString &lang_id);
    // Until then there is only the program's own language.
    void follow(TTranslationEngine &languages, const std::function<QString()> &translator_id);
    void point_at_refresh();

private:
    void fill();
    QString list_report(const QString &translator_id) const;

    TComboLang *const picker_;
    QToolButton *const refresh_;
    TTranslationEngine *languages_ = nullptr;
};
