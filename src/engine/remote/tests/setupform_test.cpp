#include "engine/api/remote.h"
#include "engine/remote/server/log.h"
#include "platform/files/files.h"
#include "testing/bench/remotetester.h"
#include "testing/windows/windows.h"

#include <QCheckBox>
#include <QListWidget>
#include <QSpinBox>

using namespace test;
using platform::Button;

namespace {

struct SetupForm : testing::Test, RemoteTester {
    SetupForm() : RemoteTester({.channels = 512}) {}

    void open()
    {
        TvkNetSetup();
        window = openWindow("TTvkNetSetupForm");
        ASSERT_TRUE(window && TvkNetSetupVisible() == -1);
    }

    // Gives the last thing that the operator was told.
    QString click(const QString &name, const QStringList &entries = {})
    {
        for (const QString &entry : entries)
            user.willAnswer(Button::Ok, entry);
        test::click(*window, name);
        platform::processPendingEvents();
        return user.seen().value(user.seen().size() - 1);
    }

    QListWidget &list(const QString &name) { return child<QListWidget>(*window, name); }
    bool isChecked(const QString &name) { return child<QCheckBox>(*window, name).isChecked(); }

    QWidget *window = nullptr;
    const QString file = sysPath + "\\TvkNetSettings.ini";
};

TEST_F(SetupForm, GivesTwoUsersTheirChannels)
{
    openRemoteControl();
    open();
    EXPECT_EQ(click("AddUserBtn", {"Ann"}),
              "The entered user ID contains invalid characters or is too short.");
    EXPECT_EQ(click("AddUserBtn", {"Anna", "sécret"}),
              "The entered password contains invalid characters or is too short.");
    click("AddUserBtn", {"Anna", "secret"});
    EXPECT_EQ(click("AddUserBtn", {"ANNA", "other"}), "User ID already exists.");
    lookAt(*window, "Narrow");
    EXPECT_EQ(click("TvkNetLockChanByUserCB", {"qwpltrzn"}), "Password is incorrect.");
    EXPECT_FALSE(isChecked("TvkNetLockChanByUserCB") || isChecked("UseProtectionCB"));
    EXPECT_EQ(click("TvkNetLockChanByUserCB", {"QWPLTRZN"}),
              "Add User, or click existing User to set up Channels.");

    list("UserAsnFAChkLB").item(511)->setCheckState(Qt::Checked);
    for (const int channel : {1, 511})
        list("UserAsnROChkLB").item(channel)->setCheckState(Qt::Checked);
    EXPECT_EQ(click("SetAsnChnsBtn"), "Channel assignments exclusive to Anna set. Save upon form Close.");
    click("AddUserBtn", {"Bert", "secret"});
    for (const int channel : {1, 2, 3})
        list("UserAsnFAChkLB").item(channel)->setSelected(true);
    list("UserAsnFAChkLB").item(2)->setCheckState(Qt::Checked);
    click("SetAsnChnsBtn");
    lookAt(*window, "Wide");

    RemoteClient anna;
    ASSERT_TRUE(anna.logIn("anna", "secret"));
    for (const quint16 channel : {1, 511})
        anna.ask(Packet(6, 1, channel));
    EXPECT_EQ(std::pair(int(stateOf(1)), int(stateOf(511))), std::pair(0, 1));
    list("UserLB").setCurrentRow(0);
    click("ChangePWBtn", {"other"});
    EXPECT_EQ(anna.ask(Packet(1, 1)).at<quint16>(2), 0xFFFF);
    EXPECT_TRUE(anna.logIn("anna", "other"));

    child<QSpinBox>(*window, "TimeOutSE").setValue(1464);
    click("LogTvkNetCB");
    click("OKBtn");
    EXPECT_EQ(TvkNetSetupVisible(), 0);
    EXPECT_TRUE(engine::remote::isLogging());
    for (const char *line :
         {"LockChannelByUser=1", "TimeOut=1464", "Full_Access_Chans=511\r\n0-based_Read_Only_Chans=1\r",
          "Full_Access_Chans=1, 2, 3\r"})
        EXPECT_TRUE(contentOf(file).contains(line)) << line;
}

TEST_F(SetupForm, AsksWhetherNewUsersHaveToLogIn)
{
    openRemoteControl();
    open();
    click("AddUserBtn", {"Anna", "secret"});
    user.willAnswer(Button::Yes);
    click("OKBtn");
    EXPECT_EQ(RemoteClient().ask(Packet(1, 1)).at<quint16>(2), 0xFFFF);
    EXPECT_TRUE(contentOf(file).contains("UseAuthentication=1"));
    const qsizetype asked = user.seen().size();
    open();
    click("OKBtn");
    EXPECT_EQ(user.seen().size(), asked);
}

TEST_F(SetupForm, OnlyTheAdministratorEndsTheLocking)
{
    addUser("Anna", "");
    openRemoteControl();
    open();
    EXPECT_EQ(click("UseProtectionCB", {"guess"}), "Password is incorrect.");
    EXPECT_TRUE(isChecked("TvkNetLockChanByUserCB") && isChecked("UseProtectionCB"));
    user.willAnswer(Button::No);
    click("SetAsnChnsBtn", {"QWPLTRZN"});
    EXPECT_FALSE(isChecked("TvkNetLockChanByUserCB") || isChecked("UseProtectionCB")
                 || list("UserAsnFAChkLB").isVisible());
    EXPECT_EQ(RemoteClient().ask(Packet(1, 1)).length(), 26);
}

TEST_F(SetupForm, TheFileOfARemovedUserStaysUntilTheClose)
{
    addUser("Anna", "0");
    openRemoteControl();
    open();
    click("RemoveUserBtn");
    EXPECT_FALSE(RemoteClient().logIn("anna", "secret"));
    EXPECT_TRUE(platform::fileExists(file));
    window->close();
    EXPECT_FALSE(platform::fileExists(file));
    EXPECT_EQ(RemoteClient().ask(Packet(1, 1)).length(), 26);
}

} // namespace
