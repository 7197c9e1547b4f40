#include "core/crypto/cipher.h"
#include "tests/files.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <future>

using namespace Qt::StringLiterals;

namespace {

const TTwoFishCryptoEngine engine("password", "0123456789abcdef", "vector--");

} // namespace

// The texts come from a Python version over Botan's single-block Twofish.
TEST(Cipher, StoredTextsKeepTheirForm)
{
    EXPECT_EQ(engine.encrypt(u""), u"[cipher=🐟🐟]0fHsvC25vMDBTZ+b9y+KtA=="_s);
    const QString secret = u"Grüße, "_s.repeated(12);
    const QString text =
        u"[cipher=🐟🐟]ahXpJ2uMxzwsbLhu8+H8vv0LEzeQtnATixR0eSdAAGu1zK4JUKrT8tipW+bVLmAm8My6zBnsN+wR\r\n"
        "ZJMoPtxuV+g646dSkohO2Tai6BrpzyqM8qOcDMyzPDWadqn3/pOa+dI66RyMm0rDFs+B4SgFoQ=="_s;
    EXPECT_EQ(engine.encrypt(secret), text);
    EXPECT_EQ(engine.decrypt(text), secret);
    EXPECT_EQ(engine.decrypt(QString(text).remove(u"\r\n"_s)), secret);
}

TEST(Cipher, EverySecretComesBack)
{
    EXPECT_TRUE(engine.test());
    for (int length = 0; length < 1000; ++length) {
        const QString secret = QString(length, u'x');
        ASSERT_EQ(engine.decrypt(*engine.encrypt(secret)), secret) << length;
    }
    const QString byte_order_mark = u"\uFEFFsecret"_s;
    EXPECT_EQ(engine.decrypt(*engine.encrypt(byte_order_mark)), byte_order_mark);
}

TEST(Cipher, AnUnreadableTextGivesNoSecret)
{
    const QString text = *engine.encrypt(u"secret");
    EXPECT_EQ(engine.decrypt({}), QString());
    EXPECT_FALSE(engine.decrypt(u"secret"));
    EXPECT_EQ(engine.decrypt(u"[cipher=🐟🐟]"), QString());
    EXPECT_FALSE(engine.decrypt(text.chopped(4)));
    EXPECT_FALSE(TTwoFishCryptoEngine("passwore", "0123456789abcdef", "vector--").decrypt(text));
    EXPECT_FALSE(TTwoFishCryptoEngine::can_decrypt(u"[Cipher=🐟🐟]AAAA"));
}

TEST(CipherKey, IsMadeOnceForItsOwnerAlone)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"new/key"_s);
    const EngineResult first = create_twofish_engine(path);
    const EngineResult second = create_twofish_engine(path);
    ASSERT_TRUE(first.engine && second.engine) << first.error.toStdString();
    EXPECT_EQ(first.engine->encrypt(u"secret"), second.engine->encrypt(u"secret"));
    EXPECT_EQ(QFile::permissions(path) & ~(QFile::ReadUser | QFile::WriteUser),
              QFile::ReadOwner | QFile::WriteOwner);

    const EngineResult other = create_twofish_engine(folder.filePath(u"other"_s));
    EXPECT_NE(first.engine->encrypt(u"secret"), other.engine->encrypt(u"secret"));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 1);
}

TEST(CipherKey, ManyFirstStartsAtOnceAgreeOnOne)
{
    const QTemporaryDir folder;
    std::vector<std::future<QString>> texts;
    for (int start = 0; start < 8; ++start) {
        texts.push_back(std::async(std::launch::async, [path = folder.filePath(u"key"_s)] {
            return create_twofish_engine(path).engine.value().encrypt(u"secret").value();
        }));
    }
    const QString first = texts.front().get();
    for (auto text = texts.begin() + 1; text != texts.end(); ++text)
        EXPECT_EQ(text->get(), first);
}

TEST(CipherKey, WithoutAUsableFileThereIsNoEngine)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"key"_s);
    put(file, "short");
    for (const QString &path : {file, file + u"/below"_s, folder.path()}) {
        const EngineResult result = create_twofish_engine(path);
        EXPECT_FALSE(result.engine);
        EXPECT_TRUE(result.error.contains(path)) << result.error.toStdString();
    }
    EXPECT_EQ(content(file), "short");
}

TEST(Cipher, AnEmptyVectorIsNoZerosAndAnOverlongOneIsRefused)
{
    TTwoFishCryptoEngine without("password", "salt", "");
    EXPECT_NE(without.encrypt(u"x"),
              TTwoFishCryptoEngine("password", "salt", QByteArray(16, 0)).encrypt(u"x"));
    without.set_prefix({});
    EXPECT_EQ(without.encrypt(u"x").value().size(), 24);
    EXPECT_TRUE(without.test());
    EXPECT_FALSE(TTwoFishCryptoEngine("password", "salt", QByteArray(17, 'v')).encrypt(u"x"));
}
