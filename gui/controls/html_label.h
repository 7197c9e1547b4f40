#pragma once

#include <QLabel>
#include <QPointer>

class TCSSDictionary;

// Shows a text with markup in the colours of the theme. Texts from outside have to pass html_encode first.
//
// Web addresses open in the browser. The buttons of a text become links, and linkActivated tells of them:
// <button modalresult="6"> is "answer:6", <button onclick="close_browser"> is "call:close_browser".
class TCSSLookupHtLabel : public QLabel {
    Q_OBJECT
    Q_PROPERTY(QString html READ html WRITE set_html)

public:
    explicit TCSSLookupHtLabel(const QString &html = {}, QWidget *parent = nullptr);

    const QString &html() const { return given_html_; }
    void set_html(const QString &html);
    void set_css_dictionary(TCSSDictionary *dictionary); // without one, the theme gives the style sheet

protected:
    void changeEvent(QEvent *event) override;

private:
    void refresh();

    QPointer<TCSSDictionary> dictionary_;
    QString given_html_;
    QString html_;
};
