/*
 * Checks hashing and comparison on their own, then the stored setting through a real ini file. The
 * expected key for a known password, salt and count ties the format to standard PBKDF2, so
 * existing entries stay readable.
 */
#include "passwords/passwords.h"

#include "testing/support.h"

using namespace passwords;
using testing::HasSubstr;
using testing::Not;

namespace {

TEST(Passwords, AreSaltedAndComparedExactlyWhileThePollingGoesOn)
{
    int polls = 0;
    // Counts the calls made while a hash is being computed. It refers to a local variable, so it
    // is taken away again at the end.
    platform::setWhileAsking([&] { ++polls; });
    const QString stored = hash("Sécret");
    EXPECT_NE(stored, hash("Sécret"));
    EXPECT_TRUE(verify(stored, "Sécret"));
    EXPECT_FALSE(verify(stored, "sécret"));
    // Typing the stored text itself must not open anything.
    EXPECT_FALSE(verify(stored, stored));
    EXPECT_GT(polls, 0);
    platform::setWhileAsking({});
}

TEST(Passwords, AreStandardPbkdf2AndADamagedOneAdmitsNobody)
{
    // "password" and "salt", two rounds.
    EXPECT_TRUE(verify("$pbkdf2-sha256$2$c2FsdA==$rk0Mla9rRtMtCt/5KPBt0CowP47zwlHf1uLYWpVHTEM=", "password"));
    // These lack fields, have an empty key, a count of 0, or a count above the limit of 2,000,000.
    for (const char *rest : {"", "2$c2FsdA==", "2$c2FsdA==$", "0$$", "2000000000$c2FsdA==$rk0M"})
        EXPECT_FALSE(verify(QString("$pbkdf2-sha256$") + rest, "password")) << rest;
}

TEST(Passwords, TheServicePasswordIsASettingThatNeverStaysPlain)
{
    const QString ini = test::putFile("C:\\System.ini", "[Other]\r\nKey=1\r\n");
    EXPECT_TRUE(test::must(matchesSetting(ini, customerService, "QWPLTRZN")));
    EXPECT_FALSE(test::must(matchesSetting(ini, customerService, "qwpltrzn")));
    EXPECT_THAT(test::contentOf(ini).toStdString(), HasSubstr("CustomerService=$pbkdf2"));

    test::putFile(ini, "[Passwords]\r\nCustomerService=OURSONLY\r\n");
    // A wrong password also makes the plain entry a hash, as the next line shows.
    EXPECT_FALSE(test::must(matchesSetting(ini, customerService, "QWPLTRZN")));
    EXPECT_THAT(test::contentOf(ini).toStdString(), Not(HasSubstr("OURSONLY")));
    EXPECT_TRUE(test::must(matchesSetting(ini, customerService, "OURSONLY")));
}

} // namespace
