#pragma once

#include <QString>
#include <QUrl>

// The services that whoever hands Fetchora out may run for it. What is empty is off: nothing is requested
// there, and nothing in the window leads there.
struct Services {
    // Each service's own path is still to be appended; see service_url.
    QUrl update;
    QUrl report;
    QUrl translations;
    QUrl flags;

    QByteArray answer_key;   // PEM; the public key that the update service's answers are signed for
    QString translation_key; // a GUID in braces; signs translated texts that hold links

    QUrl support_page;
    QUrl forum_page;
    QUrl tutorials_page;
    QUrl guide_page;
    QUrl history_page;
    QUrl facebook_page;
    QUrl youtube_page;
    QUrl twitter_page;
    QUrl reddit_page;
    QUrl discord_page;
    QUrl translator_page;
};

// "services.json" beside the program, and so trusted as far as the program itself.
QString services_path();

// A missing file turns everything off in silence; what is damaged or not safe is off and logged.
Services read_services(const QString &path);

// https, or http that doesn't leave this machine.
bool is_safe_address(const QUrl &address);

// `path` below a service's address, which may have a path of its own. Empty for a service that is off.
QUrl service_url(const QUrl &service, const QString &path);
