#include "engine/model/credential_handler.h"

using namespace Qt::StringLiterals;

TCredentialHandler::TCredentialHandler(const TCredential &from) : credential(from)
{
    update_regex(credential.match_string);
}

bool TCredentialHandler::update_regex(const QString &pattern)
{
    // An empty match is none, and no pattern may keep the program busy.
    regex = QRegularExpression(u"(*NOTEMPTY)(*LIMIT_MATCH=1000000)"_s + pattern,
                               QRegularExpression::DotMatchesEverythingOption);
    error_text = regex.isValid() ? QString() : regex.errorString();
    return regex.isValid();
}

bool TCredentialHandler::matches(const QString &address) const
{
    return regex_is_valid() && regex.match(address).hasMatch();
}
