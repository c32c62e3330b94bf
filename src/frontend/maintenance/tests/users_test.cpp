#include "frontend/maintenance/menu/checkout.h"
#include "frontend/maintenance/users/rights.h"
#include "frontend/maintenance/users/session.h"
#include "frontend/maintenance/users/setuserform.h"
#include "frontend/maintenance/users/usersfile.h"
#include "passwords/passwords.h"
#include "platform/files/files.h"
#include "testing/frontend/laboratory.h"
#include "testing/fulldisk.h"
#include "testing/windows/windows.h"

#include <QComboBox>

namespace {

using namespace frontend;
using platform::Button;
using records::flagOf;
using test::must;
using testing::ElementsAre;
using testing::IsEmpty;

const QString usersFile = sample::sysPath + "\\Perm.dat";
constexpr char channelDenied[] = "Invalid login or permission denied to one or more channels.";

QByteArray block(const QByteArray &name, const QByteArray &password, const QByteArray &channels,
                 std::initializer_list<int> rights)
{
    QByteArray flags(20, '\0');
    for (const int right : rights)
        flags[right] = 1;
    return name + '\0' + password + '\0' + channels + '\0' + flags + "NEXT";
}

QByteArray scrambled(QByteArray bytes, char constant = 0x5A)
{
    for (char &byte : bytes)
        byte ^= constant;
    return bytes;
}

// Protection on, log-off after 30 s, plain passwords.
const QByteArray twoUsers = QByteArray::fromHex("01 1e00") + block("admin", "Secret", "", {6, 9, 10})
                            + block("anna", "1234", "1-4", {0, 2, 3});

void willLogIn(const QString &name, const QString &password, const QString &button = "OKBtn")
{
    test::onceOpen("LoginForm", [=](QWidget &form) {
        test::child<QLineEdit>(form, "UserNameEdit").setText(name);
        test::type(form, "PasswordEdit", password);
        test::click(form, button);
    });
}

class Users : public testing::Test
{
protected:
    Users()
    {
        lab.setKey(u"Misc_Options", u"Enable_Password", "1");
        lab.bind();
    }

    static void load(const QByteArray &plain)
    {
        test::putFile(usersFile, scrambled(plain));
        LoadUserData();
    }

    test::Laboratory lab;
};

TEST_F(Users, AnOlderFileIsReadAndStoredWithHashes)
{
    load(twoUsers);
    must(StoreUserData(userData()));
    const UserData stored = userData();
    const QByteArray plain = scrambled(test::contentOf(usersFile));
    EXPECT_FALSE(plain.contains("Secret"));
    EXPECT_TRUE(plain.startsWith(QByteArray::fromHex("01 1e00") + "admin"));
    EXPECT_TRUE(plain.endsWith("1-4" + QByteArray::fromHex("00 01000101") + QByteArray(60, '\0') + "NEXT"));
    LoadUserData();
    EXPECT_EQ(userData(), stored);
    EXPECT_TRUE(passwords::verify(userData().Users.at(0).Password, "Secret"));
}

// Laboratories come with a users file of another program, whose constant may be any.
TEST_F(Users, AFileOfAnotherConstantIsReadToo)
{
    for (const int constant : {0x00, 0x33, 0xFF}) {
        test::putFile(usersFile, scrambled(twoUsers, char(constant)));
        LoadUserData();
        EXPECT_TRUE(userData().PasswordProtection);
        EXPECT_EQ(userData().AutoLogoffSeconds, 30);
        EXPECT_EQ(userData().Users.size(), 2u) << constant;
    }
}

TEST_F(Users, ADamagedFileGivesWhatItHasAndAnUnreadableOneAdmitsNobody)
{
    for (qsizetype size = 0; size <= twoUsers.size(); ++size) {
        load(twoUsers.first(size));
        EXPECT_EQ(userData().Users.size(), std::size_t((size >= 9) + (size >= 46))) << size;
    }
    load(QByteArray::fromHex("01 0000 4100 00 00") + QByteArray(300, '\1'));
    EXPECT_EQ(userData().Users.size(), 1u);

    must(platform::removeFile(usersFile));
    must(platform::makeFolders(usersFile));
    LoadUserData();
    willLogIn("admin", "Secret");
    EXPECT_FALSE(IsAllowed(Right::StartTests, 0));
    EXPECT_FALSE(AddFirstAdmin("intruder", "1234"));
    settings().Enable_Password = false;
    EXPECT_TRUE(IsAllowed(Right::StartTests, 0));
}

TEST_F(Users, AFailedStoreChangesNeitherListNorFile)
{
    load(twoUsers);
    const UserData before = userData();
    UserData changed = before;
    changed.PasswordProtection = false;
    {
        const test::FullDisk full(10);
        EXPECT_FALSE(StoreUserData(changed));
    }
    EXPECT_EQ(userData(), before);
    EXPECT_EQ(scrambled(test::contentOf(usersFile)), twoUsers);
}

TEST_F(Users, ASessionCoversItsChannelsUntilItExpires)
{
    load(twoUsers);
    willLogIn("anna", "1234");
    EXPECT_TRUE(IsAllowed(Right::StartTests, 0));
    session().LastActivityTime -= 20'000;
    EXPECT_TRUE(IsAllowed(Right::SuspendResumeReset, 3));
    session().LastActivityTime -= 20'000;
    EXPECT_TRUE(IsAllowed(Right::UseProcedureWorkbench, 7));
    EXPECT_THAT(lab.user->seen(), IsEmpty());

    willLogIn("anna", "1234");
    EXPECT_FALSE(IsAllowed(Right::StartTests, 4));
    willLogIn("anna", "1234");
    EXPECT_FALSE(IsAllowed(Right::ResetBoard));
    session().LastActivityTime -= 30'000;
    willLogIn("Anna", "1234");
    EXPECT_FALSE(IsAllowed(Right::StartTests, 0));
    willLogIn("anna", "12345");
    SessionLogIn();
    EXPECT_THAT(lab.user->seen(),
                ElementsAre(channelDenied, records::featureDenied, channelDenied, "Invalid login."));
}

TEST_F(Users, TheSilentChecksOfACommandGoByItsOwnLoginOnly)
{
    load(QByteArray(twoUsers).replace(1, 1, QByteArray(1, '\0'))); // log-off at once
    const auto sweep = [] {
        QString allowed;
        RightsOfCommand rights(Right::SuspendResumeReset);
        for (const int channel : {4, 0, 3, 5})
            allowed += rights.IsAllowed(channel) ? "y" : "n";
        return allowed;
    };
    willLogIn("anna", "1234");
    EXPECT_EQ(sweep(), "nyyn");
    willLogIn("anna", "1234", "CancelBtn");
    EXPECT_EQ(sweep(), "nnnn");

    test::onceOpen("LoginForm", [](QWidget &form) {
        test::lookAt(form);
        EXPECT_FALSE(IsAllowed(Right::StartTests, 0)); // no second window
        test::press(form, Qt::Key_Escape);
    });
    SessionLogIn();
}

TEST_F(Users, TheFirstAdministratorAddsAUserAndStaysAdministrator)
{
    LoadUserData();
    Checkout page;
    page.show();
    const auto answer = [&](const QString &name, const QString &password, const QString &again) {
        for (const QString &text : {QString(), name, password, again})
            lab.user->willAnswer(Button::Ok, text);
    };
    answer("boss", "Secret", "secret");
    test::click(page, "SetPWBtn");
    EXPECT_EQ(lab.user->seen().last(), "Passwords are not identical.");

    settings().ChannelNumberOffset = 100;
    answer(" boss ", "Secret", "Secret");
    willLogIn("boss", "Secret");
    test::onceOpen("SetUserForm", [&](QWidget &form) {
        for (const char *refused : {"abc", "boss"}) {
            const qsizetype messages = lab.user->seen().size();
            test::onceOpen("LoginForm", [&](QWidget &login) {
                test::child<QLineEdit>(login, "UserNameEdit").setText(refused);
                test::type(login, "PasswordEdit", "1234");
                test::click(login, "OKBtn");
            });
            test::click(form, "AddUserBtn");
            EXPECT_EQ(lab.user->seen().size(), messages + 1) << refused;
        }
        test::click(form, "AdminCheck");
        test::click(form, "SetUserBtn");
        test::click(form, "RemoveUserBtn");
        EXPECT_THAT(lab.user->seen().last().toStdString(),
                    testing::EndsWith("You cannot delete the last one."));

        lab.user->willAnswer(Button::Ok); // "AdminCheck" is still clear
        willLogIn("李娜", "1234");
        test::click(form, "AddUserBtn");
        test::type(form, "ChannelEdit", "101-104;107");
        test::click(form, "SetUserBtn");
        EXPECT_EQ(userData().Users[1].Channels, "all") << "it would be 101 to 104107";
        test::type(form, "ChannelEdit", "101-104");
        test::click(form, "StartCheck");
        test::click(form, "ChanSpecCheck");
        test::click(form, "SetUserBtn");
        test::lookAt(form);
        test::click(form, "CloseBtn");
    });
    test::click(page, "SetPWBtn");

    LoadUserData();
    ASSERT_EQ(userData().Users.size(), 2u);
    EXPECT_TRUE(userData().PasswordProtection);
    EXPECT_EQ(userData().Users[0].Rights, records::allRights);
    const UserRecord &added = userData().Users[1];
    EXPECT_EQ(added.UserName, "李娜");
    EXPECT_EQ(added.Rights,
              flagOf(Right::StartTests) | flagOf(Right::SetNotInUse) | flagOf(Right::EditChannelSpecs));
    EXPECT_EQ(added.Channels, "1-4");
    EXPECT_TRUE(passwords::verify(added.Password, "1234"));
}

TEST_F(Users, AChannelBelowTheFirstIsNone)
{
    settings().ChannelNumberOffset = 100;
    load(twoUsers);
    SetUserForm form;
    form.show();
    test::child<QComboBox>(form, "UserNameCombo").setCurrentText("anna");
    const QString before = userData().Users.at(1).Channels;
    test::type(form, "ChannelEdit", "1-3");
    test::click(form, "SetUserBtn");
    EXPECT_EQ(lab.user->seen().value(0), "\"1-3\" names no channel of this tester.");
    EXPECT_EQ(userData().Users.at(1).Channels, before);
}

TEST_F(Users, ARightThatWasTakenAwayIsNotForgottenWithoutAQuestion)
{
    load(twoUsers);
    SetUserForm form;
    form.show();
    auto &names = test::child<QComboBox>(form, "UserNameCombo");
    names.setCurrentText("anna");
    EXPECT_THAT(lab.user->seen(), IsEmpty());
    test::click(form, "StartCheck");
    for (const std::function<void()> &leave :
         {std::function([&] { test::click(form, "CloseBtn"); }), {[&] { names.setCurrentText("admin"); }}}) {
        lab.user->willAnswer(Button::Cancel);
        leave();
        EXPECT_TRUE(form.isVisible() && names.currentText() == "anna");
    }
    EXPECT_EQ(lab.user->seen().filter("Changes to user anna not saved.").size(), 2);
    test::click(form, "SetUserBtn");
    EXPECT_EQ(userData().Users.at(1).Rights & flagOf(Right::StartTests), 0u);
    const qsizetype asked = lab.user->seen().size();
    test::click(form, "CloseBtn");
    EXPECT_FALSE(form.isVisible());
    EXPECT_EQ(lab.user->seen().size(), asked);
}

TEST_F(Users, TheEngineWindowGetsTheRightsOfWhoeverOpenedIt)
{
    load(twoUsers);
    quint64 handed = 0;
    bool isOpen = false;
    const test::StandIn rights(dll::SetOperatorRights, [&](quint64 flags) { handed = flags; });
    const test::StandIn open(dll::SetupDLL, [&] { isOpen = true; });
    const test::StandIn visible(dll::SetupDLLVisible, [&] { return qint16(-isOpen); });
    Checkout page;
    page.show();

    willLogIn("anna", "1234");
    test::click(page, "DllConfigBtn");
    EXPECT_FALSE(isOpen);
    willLogIn("admin", "Secret");
    test::click(page, "DllConfigBtn");
    EXPECT_EQ(handed, 0b110'0100'0000u);
    EXPECT_FALSE(page.isEnabled());
    isOpen = false;
    EXPECT_TRUE(test::eventually([&] { return page.isEnabled(); }));
}

} // namespace
