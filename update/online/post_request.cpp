#include "update/online/post_request.h"

#include "core/files/directory.h"
#include "core/files/file_content.h"
#include "core/os/machine/machine_id.h"
#include "update/online/answer_cache.h"

#include <QFile>
#include <QNetworkCookie>

#include <algorithm>
#include <stdexcept>
#include <utility>

using namespace Qt::StringLiterals;
using enum ENetRequestStatus;
using enum ENetRequestCachePolicy;

namespace {

constexpr int no_answer = 600;
constexpr qint64 longest_answer = 4 << 20;
constexpr char session_cookie[] = "PHPSESSID";

} // namespace

TInternetPostRequest::TInternetPostRequest(QNetworkAccessManager &network, const PostOptions &options)
    : network_(network), options_(options)
{
    start_.setSingleShot(true);
    connect(&start_, &QTimer::timeout, this, &TInternetPostRequest::perform_request);
    timeout_.setSingleShot(true);
    connect(&timeout_, &QTimer::timeout, this, [this] {
        status_code_ = no_answer;
        status_text_ = u"Connection timed out"_s;
        end_exchange(NRS_NO_ANSWER);
    });
}

TInternetPostRequest::~TInternetPostRequest()
{
    drop_reply();
}

void TInternetPostRequest::check_not_pending() const
{
    if (status_ == NRS_PENDING)
        throw std::logic_error("This operation is not allowed when the request is pending");
}

void TInternetPostRequest::set_options(const PostOptions &options)
{
    check_not_pending();
    options_ = options;
}

void TInternetPostRequest::AssignPostParams(const TpostParams &params)
{
    check_not_pending();
    params_ = params;
}

void TInternetPostRequest::SetPostParam(const QString &key, const QString &value, bool cache_key,
                                        EEncodingFormat encoding)
{
    check_not_pending();
    params_.AddOrSetParam(TPostParam::from_text(key, value, cache_key, encoding));
}

void TInternetPostRequest::ClearPostParam(const QString &key)
{
    check_not_pending();
    params_.RemoveParam(key);
}

bool TInternetPostRequest::SetSignKey(const QString &file_name)
{
    check_not_pending();
    if (!sign_key_.LoadFromFile(file_name) || !sign_key_.have_private_key())
        sign_key_.clear();
    return sign_key_.have_private_key();
}

void TInternetPostRequest::ClearSignKey()
{
    check_not_pending();
    sign_key_.clear();
}

bool TInternetPostRequest::init()
{
    if (status_ == NRS_PENDING)
        return false;
    status_ = NRS_READY;
    answer_ = {};
    return true;
}

bool TInternetPostRequest::execute(ENetRequestCachePolicy policy, const Callback &callback)
{
    if (status_ != NRS_READY)
        return false;
    status_ = NRS_PENDING;
    policy_ = policy;
    callback_ = callback;
    status_code_ = 0;
    status_text_.clear();
    from_cache_ = is_rotten_ = false;
    start_.start();
    emit request_status_changed(status_);
    return true;
}

void TInternetPostRequest::abort()
{
    start_.stop();
    drop_reply();
    status_ = NRS_READY;
    answer_ = {};
}

void TInternetPostRequest::perform_request()
{
    const bool is_cached = (policy_ == ncp_cache_or_net || policy_ == ncp_cache_only) && load_cache_file();
    if (policy_ == ncp_cache_only || (is_cached && !is_rotten_))
        return finish(is_cached ? NRS_VALID_ANSWER : NRS_NO_ANSWER);
    answer_ = {};
    from_cache_ = false;
    post();
}

// Qt checks the server's certificate, and speaks no TLS older than 1.2.
void TInternetPostRequest::post()
{
    QNetworkRequest request(options_.Url);
    for (const auto &[name, value] : std::as_const(options_.headers))
        request.setRawHeader(name, value);
    request.setRawHeader("Content-Type", "application/x-www-form-urlencoded; charset=utf-8");
    // The session is ours to keep, and goes to no other host.
    request.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    if (!session_.isEmpty())
        request.setRawHeader("Cookie", session_id().toUtf8());

    reply_ = network_.post(request, params_.Encode(sign_key_));
    timeout_.start(options_.ConnectionTimeout);
    connect(
        reply_, &QNetworkReply::requestSent, this, [this] { timeout_.start(options_.ResponseTimeout); },
        Qt::SingleShotConnection);
    connect(reply_, &QNetworkReply::finished, this, &TInternetPostRequest::take_reply);
    connect(reply_, &QNetworkReply::readyRead, this, [this] {
        if (reply_->bytesAvailable() <= longest_answer)
            return;
        status_code_ = no_answer;
        status_text_ = u"The answer is too long"_s;
        end_exchange(NRS_BAD_ANSWER);
    });
}

void TInternetPostRequest::drop_reply()
{
    timeout_.stop();
    if (!reply_)
        return;
    reply_->disconnect(this);
    reply_->deleteLater();
    reply_.clear();
}

void TInternetPostRequest::take_reply()
{
    status_code_ = reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    status_text_ = reply_->attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
    if (status_code_ == 0 || (status_code_ == 200 && reply_->error() != QNetworkReply::NoError)) {
        status_code_ = no_answer;
        status_text_ = reply_->errorString();
        return end_exchange(NRS_NO_ANSWER);
    }
    if (status_code_ != 200)
        return end_exchange(NRS_BAD_ANSWER);

    const auto cookies = reply_->header(QNetworkRequest::SetCookieHeader).value<QList<QNetworkCookie>>();
    if (const auto cookie = std::ranges::find(cookies, QByteArray(session_cookie), &QNetworkCookie::name);
        cookie != cookies.end())
        session_ = cookie->value();
    if (!accept(reply_->readAll()))
        return end_exchange(NRS_BAD_ANSWER);

    is_rotten_ = false;
    if (!options_.CacheBaseName.isEmpty() && response().value(u"local"_s) == "allow"_L1)
        TFile::WriteBytes(BuildCachePath(), answer_.body);
    else
        DeleteCached();
    end_exchange(NRS_VALID_ANSWER);
}

bool TInternetPostRequest::accept(const QByteArray &text)
{
    TRSAKey key;
    key.Load(options_.answer_key);
    const std::optional<SignedAnswer> answer = read_signed_answer(text, key);
    answer_ = answer.value_or(SignedAnswer());
    if (!answer)
        return false;
    if (answer_.signature == ESignatureStatus::SS_SIGNED ||
        (answer_.signature == ESignatureStatus::SS_UNSIGNED && options_.OptionalSignature))
        return true;
    answer_ = {.signature = answer->signature};
    answer_.values.AddOrSetParam({"raw_response", text});
    return false;
}

// A copy that is of no use leaves the answer as it was.
bool TInternetPostRequest::load_cache_file()
{
    const SignedAnswer before = answer_;
    const std::optional<QByteArray> text = TFile::ReadBytes(BuildCachePath(), longest_answer);
    CacheVerdict verdict = CacheVerdict::not_allowed;
    if (text && accept(*text))
        verdict = judge_cached(response(),
                               {QDateTime::currentSecsSinceEpoch(), options_.ExeVersion, get_machine_id()});
    if (verdict == CacheVerdict::void_copy)
        DeleteCached();
    is_rotten_ = verdict == CacheVerdict::rotten;
    from_cache_ = is_rotten_ || verdict == CacheVerdict::fresh;
    if (!from_cache_)
        answer_ = before;
    return from_cache_;
}

void TInternetPostRequest::end_exchange(ENetRequestStatus outcome)
{
    drop_reply();
    const bool may_fall_back = policy_ == ncp_net_or_cache || is_rotten_;
    finish(outcome != NRS_VALID_ANSWER && may_fall_back && load_cache_file() ? NRS_VALID_ANSWER : outcome);
}

void TInternetPostRequest::finish(ENetRequestStatus outcome)
{
    status_ = outcome;
    if (const Callback callback = std::exchange(callback_, nullptr))
        callback(outcome);
    emit request_status_changed(outcome);
}

std::optional<QString> TInternetPostRequest::GetResponse(const QString &name) const
{
    if (name == "error"_L1 && status_code_ != 200 && !response().HaveParam(name))
        return u"HTTP Status %1: %2"_s.arg(status_code_).arg(status_text_);
    return response().ReadStrParam(name);
}

QString TInternetPostRequest::session_id() const
{
    return session_.isEmpty() ? QString() : QString::fromUtf8(QByteArray(session_cookie) + '=' + session_);
}

QString TInternetPostRequest::BuildCachePath() const
{
    if (options_.CacheBaseName.isEmpty())
        return {};
    const quint32 hash = params_.KVHash();
    return online_path(options_.CacheBaseName + (hash == 0 ? QString() : QString::asprintf("_%08X", hash)));
}

bool TInternetPostRequest::DeleteCached() const
{
    return !options_.CacheBaseName.isEmpty() && QFile::remove(BuildCachePath());
}

int TInternetPostRequest::ClearAllLocalCache() const
{
    check_not_pending();
    if (options_.CacheBaseName.isEmpty())
        return 0;
    int count = 0;
    for (const QString &file : TDirectory::GetFiles(online_path({}), QString(options_.CacheBaseName + u'*')))
        count += QFile::remove(file);
    return count;
}
