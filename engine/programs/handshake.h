#pragma once

#include "engine/commands/engine_abilities.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QObject>

#include <functional>
#include <memory>

class TRunApp;

// Asks a yt-dlp for what we must know of it. It answers only once it has loaded all of our plugins, so the
// answer shows that it can be used.
class Handshake : public QObject {
public:
    // The last good answer is kept in the file `memory`, if that has a name, for as long as nothing changes.
    explicit Handshake(const QString &memory) : memory_(memory) {}

    // Without a version it can't be used.
    using Done = std::function<void(const QString &version, const QString &problem)>;
    void ask(const QString &program, const Done &done);

    // Whether the yt-dlp that has answered last has other files by now.
    bool has_changed() const;
    void tell(EngineAbilities &abilities) const;
    QJsonArray known_sites() const { return answer_[QStringLiteral("sites")].toArray(); } // for KnownSites

private:
    void run(const QString &program, PluginWay way, const Done &done);
    void keep(const QJsonObject &answer, const QString &program, PluginWay way);

    const QString memory_;
    QJsonObject answer_;
    std::shared_ptr<TRunApp> run_;
};
