#include "engine/model/credential_handler.h"

using namespace Qt::StringLiterals;

namespace {

// Whether a match in an address names the host, which stands between these places. "site.com" is also found
// in "notsite.com", "site.com.evil.example" and "evil.example/site.com".
bool names_host(const QRegularExpressionMatch &match, const QString &address, qsizetype host,
                qsizetype host_end)
{
    const qsizetype begin = match.capturedStart();
    const qsizetype end = match.capturedEnd();
    if (end <= host)
        return true; // "https://" is for every host
    const bool begins_a_name =
        begin <= host || (begin < host_end && (address[begin - 1] == u'.' || address[begin] == u'.'));
    // "site" is for site.com and site.org.
    const bool is_word =
        !match.capturedView().contains(u'.') && address.lastIndexOf(u'.', host_end - 1) == end;
    return begins_a_name && (end >= host_end || is_word);
}

} // namespace

TCredentialHandler::TCredentialHandler(const TCredential &from) : credential(from)
{
    update_regex(credential.match_string);
}

bool TCredentialHandler::update_regex(const QString &pattern)
{
    // "www.site.com" is not for www-site.com, as it would be with dots for any sign.
    static const QRegularExpression plain_host(uR"(^(\w+://)?[\w.-]+/?$)"_s);
    const QString wanted =
        plain_host.match(pattern).hasMatch() ? QRegularExpression::escape(pattern) : pattern;
    // An empty match is none, and no pattern may keep the program busy.
    regex = QRegularExpression(u"(*NOTEMPTY)(*LIMIT_MATCH=1000000)"_s + wanted,
                               QRegularExpression::DotMatchesEverythingOption);
    error_text = regex.isValid() ? QString() : regex.errorString();
    return regex.isValid();
}

bool TCredentialHandler::matches(const QString &address) const
{
    static const QRegularExpression parts(uR"(^([\w+.-]+://)?(?:[^/?#]*@)?([^/?#:]*)(.*))"_s,
                                          QRegularExpression::DotMatchesEverythingOption);
    if (!regex_is_valid())
        return false;
    const QRegularExpressionMatch found = parts.match(address);
    const QString scheme = found.captured(1);
    const QString host = found.captured(2);
    const QString rest = found.captured(3);
    const auto matches_host = [&](const QString &text) {
        for (const QRegularExpressionMatch &match : regex.globalMatch(text))
            if (names_host(match, text, scheme.size(), scheme.size() + host.size()))
                return true;
        return false;
    };
    // ".*site.com" also finds that name behind the host of another site, whatever host that is.
    return matches_host(scheme + host + u'/') ||
           (matches_host(scheme + host + rest) && !regex.match(scheme + u'x' + rest).hasMatch());
}
