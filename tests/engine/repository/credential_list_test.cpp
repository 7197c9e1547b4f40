#include "engine/repository/credential_list.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TCredential credential(const QString &name, const QString &pattern)
{
    TCredential credential;
    credential.friendly_name = name;
    credential.match_string = pattern;
    credential.credential_type = ECredentialType::ct_username_password;
    return credential;
}

TEST(CredentialList, AnAddressGetsTheFirstThatFits)
{
    CredentialList list;
    list.set_cookie_from_browser(u"firefox"_s);
    EXPECT_TRUE(list.add_credential(credential(u"broken"_s, u"("_s), false));
    EXPECT_TRUE(list.add_credential(credential(u"one"_s, u"example\\.com"_s), false));
    EXPECT_TRUE(list.add_credential(credential(u"two"_s, u"example"_s), false));

    const auto match = list.match_credential(u"https://example.com/a"_s);
    EXPECT_TRUE(match.is_users_own);
    EXPECT_EQ(match.credential.friendly_name, u"one"_s);

    const auto other = list.match_credential(u"https://elsewhere.org/"_s);
    EXPECT_FALSE(other.is_users_own);
    EXPECT_EQ(other.credential.cookies_browser, u"firefox"_s);
    const TCredential own = credential(u"own"_s, {});
    EXPECT_EQ(list.match_credential(u"https://elsewhere.org/"_s, {}, own).credential.friendly_name, u"own"_s);
}

TEST(CredentialList, WhatTheUserHasTypedNeedsNoSafeServer)
{
    CredentialList list;
    list.add_credential(credential(u"home"_s, u"nas.local"_s), false);
    const auto finds = [&](const QString &address, const QString &typed) {
        return list.match_credential(address, typed).is_users_own;
    };
    const QString film = u"http://nas.local:8080/film"_s;
    EXPECT_TRUE(finds(film, u"http://nas.local:8080/"_s));
    EXPECT_FALSE(finds(film, u"http://nas.local/"_s));
    EXPECT_FALSE(finds(film, {})) << "a page has led there";
}

TEST(CredentialList, ANameStandsForOneCredential)
{
    CredentialList list;
    list.add_credential(credential(u"one"_s, u"a"_s), false);
    EXPECT_FALSE(list.add_credential(credential(u"one"_s, u"b"_s), false));
    EXPECT_EQ(list.credential_handlers().first().credential.match_string, u"a"_s);
    EXPECT_TRUE(list.add_credential(credential(u"one"_s, u"b"_s), true));
    EXPECT_EQ(list.credential_handlers().first().credential.match_string, u"b"_s);
    EXPECT_EQ(list.credential_handlers().size(), 1);
}

} // namespace
