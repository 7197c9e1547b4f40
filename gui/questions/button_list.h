#pragma once

#include <QList>
#include <QObject>
#include <QPointer>
#include <QString>

#include <functional>
#include <optional>
#include <set>

// A property of a button: "modalresult" is the answer that it gives, "hint" its tool tip. Any other is one of
// the push button's own.
struct TObjProp {
    QString name;
    QString value;

    bool operator==(const TObjProp &) const = default;
};

struct TButtonRec {
    QString Caption;
    QString Action = {}; // a script, see action_script.h
    QList<TObjProp> props = {};
    std::function<void()> OnClick = {};
    QPointer<QObject> Obj = {}; // the control that shows it

    int ModalResult() const; // 0 for a button that leaves the question open
    QString GetScript() const;
};

using TButtonList = QList<TButtonRec>;

TButtonRec create_button(const QString &caption, int modal_result, const QString &hint = {},
                         const std::function<void()> &on_click = {});
// One of those in answer.h, with its caption.
TButtonRec standard_button(int modal_result, const QString &hint = {});
// The same, at the end of a list that has none with this answer yet.
void add_standard_button(TButtonList &buttons, int modal_result, const QString &hint = {});

std::optional<TButtonRec> GetButton(const TButtonList &buttons, int modal_result); // the first
std::set<int> GetButtonSet(const TButtonList &buttons); // their answers, of those from "Ok" to "Yes to all"
int GetMSWindowsButtonSet(const TButtonList &buttons);  // the style of a message box with just these

void SetDefault(TButtonList &buttons); // "Ok" alone
std::optional<TButtonRec> FindButton(const TButtonList &buttons, const QObject *control);
void ClearButtonObjects(TButtonList &buttons);
// Until a call is false; tells how many were made.
int ForEach(TButtonList &buttons, const std::function<bool(TButtonRec &)> &call);

// Buttons can be written as text: Ok<modalresult=1>,Cancel<modalresult=2 hint="Stop it">
// Throws std::invalid_argument for an unknown escape sequence.
TButtonList ParseButtons(QStringView script);
QString GetScript(const TButtonList &buttons); // loses the double quotes inside values
