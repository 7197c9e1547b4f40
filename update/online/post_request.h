#pragma once

#include "core/crypto/rsa.h"
#include "core/net/file_downloader.h"
#include "core/os/machine/exe_version.h"
#include "update/online/signed_answer.h"

#include <QTimer>

enum class ENetRequestStatus {
    NRS_READY,
    NRS_PENDING,
    NRS_NO_ANSWER,
    NRS_BAD_ANSWER, // one came, but was not accepted
    NRS_VALID_ANSWER
};

enum class ENetRequestCachePolicy { ncp_cache_or_net, ncp_net_or_cache, ncp_cache_only, ncp_net_only };

struct PostOptions {
    QUrl Url = {};
    QByteArray answer_key = {};     // PEM; the public half of the key that the service signs with
    bool OptionalSignature = false; // accepts an answer without one, but never one with a wrong one
    HttpHeaders headers = {{"User-Agent", "ZEM-SOFTWARE-CLIENT/1.0"}, {"Accept", "text/utf-8, */*"}};
    std::chrono::milliseconds ConnectionTimeout = std::chrono::seconds(15); // until the request is sent
    std::chrono::milliseconds ResponseTimeout = std::chrono::seconds(15);   // then, for the whole answer

    // With a name, answers are kept where the service allows it; it may bind them to that program.
    QString CacheBaseName = {};
    std::optional<TExeVersion> ExeVersion = {};
};

// Posts a form to a service, and accepts the answer if the service has signed it.
class TInternetPostRequest : public QObject {
    Q_OBJECT

public:
    // Dropped, it ends its exchange without a word.
    TInternetPostRequest(QNetworkAccessManager &network, const PostOptions &options);
    ~TInternetPostRequest() override;

    const PostOptions &options() const { return options_; }
    const TpostParams &PostParams() const { return params_; }

    // These throw std::logic_error while the request is pending.
    void set_options(const PostOptions &options);
    void AssignPostParams(const TpostParams &params);
    void SetPostParam(const QString &key, const QString &value, bool cache_key, EEncodingFormat encoding);
    void ClearPostParam(const QString &key);
    bool SetSignKey(const QString &file_name); // false, and no key, unless the file holds a private one
    void ClearSignKey();

    // Makes a request that has ended ready for another exchange. False while it is pending.
    bool init();
    // False unless it is ready. The end is told later, to `callback` too.
    using Callback = std::function<void(ENetRequestStatus)>;
    bool execute(ENetRequestCachePolicy policy, const Callback &callback = {});
    bool load_cached() { return execute(ENetRequestCachePolicy::ncp_cache_only); }
    void abort(); // it is ready again, and no end is told

    ENetRequestStatus Status() const { return status_; }
    int HttpStatusCode() const { return status_code_; } // HTTP's, or 600 when no server answered
    const QString &HttpStatusText() const { return status_text_; }
    ESignatureStatus SignatureStatus() const { return answer_.signature; }
    QDateTime ResponseTime() const { return answer_.time; }
    bool ResponseFronCache() const { return from_cache_; }
    bool CacheIsRotten() const { return is_rotten_; }

    // Of an answer that was refused there is only "raw_response".
    const TpostParams &response() const { return answer_.values; }
    // The same, but "error" also tells of an HTTP status other than 200.
    std::optional<QString> GetResponse(const QString &name) const;

    QString session_id() const; // "PHPSESSID=...", or empty
    void set_session_id(const QString &value) { session_ = value.toUtf8(); }

    QString BuildCachePath() const; // empty without a name
    bool DeleteCached() const;
    int ClearAllLocalCache() const; // how many files there were of that name, whatever the parameters

signals:
    void request_status_changed(ENetRequestStatus status);

private:
    void check_not_pending() const;
    void perform_request();
    void post();
    void take_reply();
    void drop_reply();
    bool accept(const QByteArray &text);
    bool load_cache_file();
    void end_exchange(ENetRequestStatus outcome);
    void finish(ENetRequestStatus outcome);

    QNetworkAccessManager &network_;
    PostOptions options_;
    TpostParams params_;
    TRSAKey sign_key_;
    QByteArray session_;

    ENetRequestStatus status_ = ENetRequestStatus::NRS_READY;
    ENetRequestCachePolicy policy_ = ENetRequestCachePolicy::ncp_net_only;
    Callback callback_;
    QTimer start_;
    QTimer timeout_;
    QPointer<QNetworkReply> reply_;

    int status_code_ = 0;
    QString status_text_;
    SignedAnswer answer_;
    bool from_cache_ = false;
    bool is_rotten_ = false;
};
