#pragma once

#include "core/localisation/catalogue.h"
#include "core/localisation/translation_list.h"

#include <QNetworkAccessManager>
#include <QThreadPool>
#include <QUrl>

struct TJSONRequest;

// Where translations come from. What is empty is not asked.
struct TranslationPlaces {
    QString local_path = {};
    QUrl service = {};
    QString resource_name = {}; // the resource of that name and "_list" lists the others
    QString flag_cache = {};
};

enum class ETranslationParserState {
    tps_idle,
    tps_working,
    tps_success_nochange,
    tps_success_changed,
    tps_error
};

// Knows which translations there are, and loads them. It lives on the main thread; files and answers are
// read on a worker.
class TTranslationParser : public QObject {
    Q_OBJECT

public:
    TTranslationParser(TranslatedSoftware software, TranslationPlaces places);

    const TranslatedSoftware &software() const { return software_; }
    const QString &soft_name() const { return software_.soft_name; }
    const TranslationPlaces &places() const { return places_; }

    const TranslationList &list() const { return list_; }
    const TranslationList::Entries &availables() const { return list_.entries(); }
    // What the list has for a key or a code; or else, where there is a service, an entry that asks it for
    // the key's channel.
    TranslationList::Found find_or_prepare_online(const QString &lang_id) const;

    bool update_lang_flag(const QString &flag_id, const QString &svg)
    {
        return list_.update_lang_flag(flag_id, svg);
    }

    // One at a time: false while another one is working. The local folder's old INI files are converted.
    bool start_list_op(ETranslationSource source, const QString &channel = {});
    ETranslationSource operation() const { return operation_; }
    ETranslationParserState state() const { return state_; }

    // Of several loads the last one counts, and one that fails changes nothing. A public translation from
    // the service is saved in the folder.
    void start_load_op(const TTranslationAvailable &entry);
    void start_channel_op(const TTranslationAvailable &entry); // from the service's editor
    // Loads a file as a later revision of the current translation, and saves that.
    void start_update_op(const QString &path, qint64 revision, const std::function<void(bool success)> &done);
    void cancel_loads() { ++last_load_; }
    void unload(); // back to the program's own texts

    const TranslationPtr &current() const { return current_; } // null for the program's own texts

signals:
    void list_op_done();
    void translation_loaded(); // current() is another one
    void load_failed();

private:
    using Listing = std::function<std::optional<TranslationList::Entries>()>;
    using Loading = std::function<std::optional<TTranslation>()>;
    using AnswerReader = std::optional<TTranslation> (*)(const TranslatedSoftware &,
                                                         const TTranslationAvailable &, const QJsonObject &);

    void list_on_worker(const Listing &listing);
    void fetch(const TJSONRequest &request, const TTranslationAvailable &entry, AnswerReader read);
    void load_on_worker(const TTranslationAvailable &entry, const Loading &loading, bool saves,
                        const std::function<void(bool)> &done = {});
    void take_loaded(TTranslationAvailable entry, const TranslationPtr &translation, bool is_saved);
    QNetworkAccessManager &network();

    const TranslatedSoftware software_;
    const TranslationPlaces places_;
    TranslationList list_;
    ETranslationSource operation_ = ETranslationSource::txsrc_resource;
    ETranslationParserState state_ = ETranslationParserState::tps_idle;
    TranslationPtr current_;
    TTranslationAvailable current_entry_;
    int last_load_ = 0;
    std::optional<QNetworkAccessManager> network_; // made when it is needed: most starts don't
    QThreadPool worker_; // one thread, so nothing reads a pair that is being written
};
