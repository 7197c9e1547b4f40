#pragma once

#include <QString>

#include <functional>

class QDropEvent;
class QMimeData;
class QObject;

// Never as a move, after which whoever the thing came from would delete it.
void accept_as_link(QDropEvent &drop, bool is_wanted);

// What is dropped to be downloaded: links, text, and files that hold a link. Other files are nothing for us.
bool may_be_address(const QMimeData &dropped);
void read_addresses(const QMimeData &dropped, QObject *receiver,
                    const std::function<void(const QString &text)> &take);
