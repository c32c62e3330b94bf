#include "frontend/status/tests/desk.h"

#include "frontend/maintenance/users/rights.h"
#include "frontend/maintenance/users/usersfile.h"
#include "frontend/start/dialogs.h"
#include "testing/windows/scan.h"

#include <QCheckBox>

namespace {

using namespace frontend;
using namespace test;
using records::flagOf;
using testing::ElementsAre;
using testing::IsEmpty;
using enum records::ChannelState;

const QString denied = "Invalid login or permission denied to one or more channels.";
const QString fifthRefused = "You are not allowed to start channel  105. Start aborted.";

// Anna may work on the first four channels, shown as 101 to 104. No session lasts: every command asks.
class Rights : public testing::Test
{
protected:
    Rights()
    {
        lab.setKey(u"Misc_Options", u"Enable_Password", "1");
        lab.setKey(u"System_Settings", u"ChannelNumberOffset", "100");
        lab.bind();
        giveAnna(records::allRights);
        desk.emplace();
    }
    ~Rights() override { SessionLogOut(); }

    static void giveAnna(records::RightFlags rights)
    {
        UserData data = userData();
        if (!data.find("anna"))
            data.Users = {{"admin", "Secret", "all", records::allRights}, {"anna", "1234", "1-4"}};
        data.PasswordProtection = true;
        data.find("anna")->Rights = rights;
        must(StoreUserData(data));
    }

    // Returns the channels that the engine was told to act on.
    std::vector<int> asAnna(const std::function<void()> &command, const QString &button = "OKBtn")
    {
        const auto wasAsked = std::make_shared<bool>();
        onceOpen("LoginForm", [=](QWidget &form) {
            *wasAsked = true;
            type(form, "UserNameEdit", "anna");
            type(form, "PasswordEdit", "1234");
            click(form, button);
        });
        command();
        EXPECT_TRUE(*wasAsked);
        return std::exchange(actedOn, {});
    }
    std::function<void()> choosing(const QString &item)
    {
        return [=, this] { click(desk->window, item); };
    }
    QWidget &startDialog() { return child(desk->window, "Initialize2"); }
    void chooseFirstProcedure()
    {
        QTableView &list = child<QTableView>(startDialog(), "ProcGrid");
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {},
                          list.visualRect(list.model()->index(0, 0)).center());
    }

    Laboratory lab;
    std::optional<Desk> desk;
    std::vector<int> actedOn;
    const std::function<void(int)> note = [this](int channel) { actedOn.push_back(channel); };
};

TEST_F(Rights, ACommandNeedsItsRightAndItsChannel)
{
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { note(channel); });
    const StandIn resume(dll::ResumePosDLL, [&](int channel, int) { note(channel); });
    const StandIn reset(dll::ResetChan, note);
    const StandIn force(dll::ChForceStepDLL, note);
    const StandIn question(dll::MsgBoxWithBarcodeShowModal, [](const char *, const char *) { return 1; });
    struct Case {
        const char *item;
        ChannelState state;
        Right right;
    };
    for (const Case &c :
         {Case{"mnuSusp", Active, Right::SuspendResumeReset},
          Case{"mnuResu", Suspended, Right::SuspendResumeReset},
          Case{"mnuResetCh", Active, Right::SuspendResumeReset},
          Case{"mnuClCh", Completed, Right::ArchiveTests}, Case{"mnuForceStep", Active, Right::ForceStep}}) {
        SCOPED_TRACE(c.item);
        setStates({{3, c.state}, {4, c.state}});
        giveAnna(~flagOf(c.right));
        desk->showDetails(104);
        EXPECT_THAT(asAnna(choosing(c.item)), IsEmpty());
        giveAnna(flagOf(c.right));
        desk->showDetails(105);
        EXPECT_THAT(asAnna(choosing(c.item)), IsEmpty());
        desk->showDetails(104);
        EXPECT_THAT(asAnna(choosing(c.item)), ElementsAre(3));
    }
    EXPECT_EQ(lab.user->seen(), QStringList(10, denied));

    giveAnna(~flagOf(Right::UseProcedureWorkbench));
    asAnna(choosing("mnuProcedureEditor"));
    asAnna(choosing("mnuEditWaveform"));
    EXPECT_EQ(lab.user->seen(), QStringList(12, denied));
}

TEST_F(Rights, ALoginForcesNoStepBehindTheOneThatWasAskedAbout)
{
    const StandIn force(dll::ChForceStepDLL, note);
    setStates({{3, Active}});
    desk->showDetails(104);
    const auto commandAsTheStepEnds = [this] {
        QTimer::singleShot(0, [] { ++state().status[3].Step; });
        click(desk->window, "mnuForceStep");
    };
    EXPECT_THAT(asAnna(commandAsTheStepEnds), IsEmpty());
}

TEST_F(Rights, ASweepAsksOnceAndKeepsToTheUsersChannels)
{
    const StandIn reset(dll::ResetChan, note);
    const auto resetAll = [&] { desk->window.main_menu(Command::ResetAll); };
    setStates({{1, Completed}, {3, Completed}, {4, Completed}});
    EXPECT_THAT(asAnna(choosing("mnuClAll")), ElementsAre(1, 3));
    EXPECT_THAT(asAnna(resetAll), ElementsAre(0, 1, 2, 3));
    EXPECT_THAT(asAnna(resetAll, "CancelBtn"), IsEmpty());
    EXPECT_FALSE(lab.user->seen().contains(denied));
}

TEST_F(Rights, AStartCoversEveryChannelHoweverItGotIntoIt)
{
    const StandIn start(dll::StartTestDLL, [&](const auto *request) { note(request->subChNr); });
    const auto pressStart = [&] { click(startDialog(), "StartBtn"); };
    for (records::VBchInfoType &status : state().status)
        status.voltage = 40'000;

    setStates({{3, Selected}, {4, Selected}});
    asAnna(choosing("mnuProced"));
    EXPECT_EQ(lab.user->seen().last(), fifthRefused);
    setStates({{4, Active}});
    desk->showDetails(105);
    asAnna(choosing("mnuJump"));
    EXPECT_FALSE(isStartDialogVisible());

    setStates({{4, Available}});
    desk->window.selectTab(MainStatus::Normal);
    asAnna(choosing("mnuProced"));
    ASSERT_TRUE(isStartDialogVisible());
    chooseFirstProcedure();
    setStates({{4, Selected}});
    EXPECT_THAT(asAnna(pressStart), IsEmpty());
    EXPECT_EQ(lab.user->seen().last(), fifthRefused);
    setStates({{4, Suspended}});
    pressStart(); // without a second login
    EXPECT_THAT(std::exchange(actedOn, {}), ElementsAre(-1));

    setStates({{3, Suspended}});
    for (const int channel : {4, 3}) {
        desk->showDetails(shownNumber(channel));
        click(desk->window, "mnuProced");
        chooseFirstProcedure();
        child<QCheckBox>(startDialog(), "opSMR").setChecked(true);
        EXPECT_EQ(asAnna(pressStart), channel == 3 ? std::vector{3} : std::vector<int>());
        startDialog().hide();
    }
}

TEST_F(Rights, AStartGoesByWhoeverIsThereWhenItIsPressed)
{
    const StandIn start(dll::StartTestDLL, [&](const auto *request) { note(request->subChNr); });
    const auto pressStart = [&] { click(startDialog(), "StartBtn"); };
    setStates({{3, Selected}});
    asAnna(choosing("mnuProced"));
    chooseFirstProcedure();
    SessionLogOut();
    EXPECT_THAT(asAnna(pressStart, "CancelBtn"), IsEmpty());
    EXPECT_THAT(asAnna(pressStart), ElementsAre(-1));
}

// Whoever scans stands at the cells.
TEST_F(Rights, AScannedSuspendWaitsBehindAnotherLoginAndNamesTheCellThatGoesOn)
{
    const StandIn stop(dll::ChStopDLL, [&](int channel, int, int) { note(channel); });
    const StandIn goOn(dll::GoesOnUnlessStopped, [](int) { return true; });
    setStates({{2, Active}, {3, Completed}});
    for (const char *button : {"CancelBtn", "OKBtn"}) {
        onceOpen("LoginForm", [&](QWidget &other) {
            child(other, "UserNameEdit").setFocus();
            test::scan(other, "00000103.CHANNELSUSPEND.CMD\r");
            processEventsFor(std::chrono::milliseconds(300));
            EXPECT_EQ(child<QLineEdit>(other, "UserNameEdit").text(), "");
            click(other, "CancelBtn");
        });
        click(desk->window, "mnuClAll");
        const qsizetype messages = lab.user->seen().size();
        EXPECT_EQ(asAnna([&] { processEventsFor(std::chrono::milliseconds(500)); }, button),
                  button == QByteArray("OKBtn") ? std::vector{2} : std::vector<int>());
        EXPECT_EQ(lab.user->seen().size() - messages, button == QByteArray("OKBtn") ? 0 : 1);
    }
    EXPECT_TRUE(lab.user->seen().filter("Channel 103 goes on.").size() == 1);
}

TEST_F(Rights, AStartFileCoversOnlyTheUsersChannels)
{
    engine::StartCheck mayStart = nullptr;
    const StandIn hand(dll::SetMayStartCallBack, [&](engine::StartCheck check) { mayStart = check; });
    const StandIn show(dll::ShowFileStartForm, [] {});
    click(desk->window, "mnuStartFile");
    const std::array channels{3, 4};
    for (const auto &[count, expected] : {std::pair(2, false), std::pair(1, true)}) {
        bool allowed = !expected;
        asAnna([&] { allowed = mayStart(channels.data(), count); });
        EXPECT_EQ(allowed, expected);
    }
    EXPECT_THAT(lab.user->seen(), ElementsAre(fifthRefused));
}

} // namespace
