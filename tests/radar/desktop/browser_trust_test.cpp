#include "radar/desktop/browser_trust.h"
#include "radar/desktop/root_certificate.h"
#include "tests/print.h"
#include "tests/radar/desktop/scratch_desktop.h"

namespace {

class BrowserTrust : public ScratchDesktop {
protected:
    void SetUp() override { ASSERT_TRUE(ensure_root_certificate(folder)); }

    // Whether a browser with that database would accept a host's certificate.
    bool accepts(const QString &database) const
    {
        const KeyedCertificate root = open_root_certificate(folder, root_key_password());
        write("host.pem", make_host_certificate("video.example", root).certificate_pem());
        return shell("rm -rf copy; cp -r '" + database.toUtf8() +
                     "' copy; certutil -d sql:copy -A -t ,, -n host -i host.pem;"
                     "certutil -d sql:copy -V -e -u V -n host || true")
            .contains("certificate is valid");
    }

    const QString folder = path("CA");
    const QString certificate = root_certificate_file(folder);
};

TEST_F(BrowserTrust, TheRootIsPrivateAndMadeAgainOnlyWhenUnusable)
{
    EXPECT_EQ(missing_root_file(folder), QString());
    EXPECT_EQ(shell("stat -c %a CA/Fetchora_Proxy.key .ZEM/Fetchora/6/proxy.secret"), "600\n600");
    EXPECT_TRUE(read("CA/Fetchora_Proxy.key").startsWith("-----BEGIN ENCRYPTED PRIVATE KEY"));
    EXPECT_FALSE(open_root_certificate(folder, "another"));
    EXPECT_FALSE(open_root_certificate(folder, {}));

    const QByteArray first = read("CA/Fetchora_Proxy.crt");
    EXPECT_TRUE(ensure_root_certificate(folder));
    EXPECT_EQ(read("CA/Fetchora_Proxy.crt"), first);

    QFile::remove(root_password_file());
    EXPECT_EQ(missing_root_file(folder), root_password_file());
    EXPECT_TRUE(ensure_root_certificate(folder));
    EXPECT_NE(read("CA/Fetchora_Proxy.crt"), first);
}

TEST_F(BrowserTrust, ChromiumsOlderFolderCountsOnlyWhereItExists)
{
    shell("mkdir .pki");
    EXPECT_FALSE(is_root_ca_installed(certificate));
    EXPECT_FALSE(QFile::exists(path(".local/share/pki"))); // looking changes nothing
    EXPECT_EQ(install_root_ca(certificate).trusting, QStringList{path(".local/share/pki/nssdb")});
    EXPECT_TRUE(accepts(path(".local/share/pki/nssdb")));
    EXPECT_FALSE(QFile::exists(path(".pki/nssdb")));

    shell("mkdir .pki/nssdb");
    EXPECT_FALSE(is_root_ca_installed(certificate));
    EXPECT_EQ(install_root_ca(certificate).trusting, QStringList{path(".pki/nssdb")});

    EXPECT_TRUE(remove_root_ca());
    EXPECT_FALSE(accepts(path(".pki/nssdb")));
    EXPECT_FALSE(accepts(path(".local/share/pki/nssdb")));
}

TEST_F(BrowserTrust, ReachesEachFirefoxProfileAndTellsOfOneWithAPassword)
{
    write(".mozilla/firefox/profiles.ini",
          "[Profile0]\nIsRelative=1\nPath=a b\n[Profile1]\nPath=unused\n[Profile2]\nPath=locked\n");
    write(".config/mozilla/firefox/profiles.ini", "[Profile0]\nIsRelative=0\nPath=" + path("far").toUtf8());
    shell("echo secret > password; mkdir far; certutil -d sql:far -N --empty-password; cd .mozilla/firefox;"
          "mkdir 'a b' unused locked; certutil -d 'sql:a b' -N --empty-password;"
          "certutil -d sql:locked -N -f ~/password");

    const RootTrust trust = install_root_ca(certificate);
    EXPECT_TRUE(trust.is_installed());
    EXPECT_EQ(trust.trusting,
              (QStringList{path(".local/share/pki/nssdb"), path(".mozilla/firefox/a b"), path("far")}));
    EXPECT_EQ(trust.refusing, QStringList{path(".mozilla/firefox/locked")});
    EXPECT_TRUE(accepts(path("far")));

    const QStringList known = certificate_databases();
    shell("mkdir new; certutil -d sql:new -N --empty-password; certutil -d sql:far -D -n 'Fetchora Proxy'");
    write(".config/mozilla/firefox/profiles.ini",
          "[Profile0]\nPath=" + path("far").toUtf8() + "\n[Profile1]\nPath=" + path("new").toUtf8());
    EXPECT_EQ(trust_in_new_databases(certificate, known).trusting, QStringList{path("new")});
    EXPECT_TRUE(accepts(path("new")));
    EXPECT_FALSE(accepts(path("far"))) << "its user has withdrawn the trust";
    EXPECT_EQ(trust_in_new_databases(certificate, certificate_databases()).trusting, QStringList());

    EXPECT_TRUE(remove_root_ca());
    EXPECT_EQ(root_trust(certificate).lacking.size(), 5);
}

TEST_F(BrowserTrust, ANewRootTakesThePlaceOfTheOld)
{
    install_root_ca(certificate);
    QFile::remove(root_key_file(folder));
    ASSERT_TRUE(ensure_root_certificate(folder));
    EXPECT_FALSE(is_root_ca_installed(certificate));

    EXPECT_TRUE(install_root_ca(certificate).is_installed());
    EXPECT_TRUE(accepts(path(".local/share/pki/nssdb")));
    EXPECT_EQ(shell("certutil -d sql:.local/share/pki/nssdb -L").count("Fetchora Proxy"), 1);
}

} // namespace
