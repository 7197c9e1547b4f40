#include "engine/repository/credential_list.h"

#include "core/net/origin.h"

#include <algorithm>

CredentialList::Match CredentialList::match_credential(const QString &address, const QString &typed,
                                                       const TCredential &otherwise) const
{
    using enum ECredentialType;
    const bool is_meant = is_same_server(origin_of(address), origin_of(typed));
    const auto fits = [&](const TCredentialHandler &handler) {
        if (address.isEmpty())
            return handler.is_for_any_site();
        return is_meant ? handler.matches(address) : handler.may_follow(address);
    };
    for (const TCredentialHandler &handler : handlers_)
        if (fits(handler))
            return {handler.credential, true};

    Match match{otherwise};
    TCredential &credential = match.credential;
    const bool has_browser = !credential.cookies_browser.isEmpty();
    if (!default_browser_.isEmpty() &&
        (credential.credential_type == ct_noauth ||
         (credential.credential_type == ct_cookies_from_browser && !has_browser))) {
        credential.credential_type = ct_cookies_from_browser;
        credential.cookies_browser = default_browser_;
    }
    return match;
}

bool CredentialList::add_credential(const TCredential &credential, bool update_existing)
{
    const auto known =
        std::ranges::find(handlers_, credential.friendly_name,
                          [](const TCredentialHandler &handler) { return handler.credential.friendly_name; });
    TCredentialHandler handler(credential);
    if (known == handlers_.end()) {
        handler.index = int(handlers_.size());
        handlers_ += handler;
        return true;
    }
    handler.index = known->index;
    if (update_existing)
        *known = handler;
    return update_existing;
}

bool CredentialList::update_credential_handler(const TCredentialHandler &handler)
{
    if (handler.is_new)
        return add_credential(handler.credential, false);
    if (handler.index < 0 || handler.index >= handlers_.size())
        return false;
    handlers_[handler.index] = handler;
    return true;
}
