#include "frontend/start/tests/desk.h"
#include "frontend/startup/config/systemini.h"
#include "frontend/startup/files/activefiles.h"
#include "platform/bytes.h"
#include "platform/files/paths.h"
#include "records/position.h"
#include "records/vocabulary.h"
#include "simulator/firing/firingcontroller.h"

#include <QComboBox>
#include <QDir>

#include <fcntl.h>
#include <unistd.h>

namespace {

using namespace frontend;
using namespace test;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr char noSupply[] = "Could not initialize communication with firing power supply.";

// A supply at the far end of a pseudo-terminal, which is linked as serial port 1.
class Firing : public Desk
{
protected:
    Firing()
    {
        ::unlockpt(m_line);
        QDir(platform::homeFolder()).mkpath("devices");
        QFile::link(::ptsname(m_line), platform::homeFolder() + "/devices/com1");
        m_timer.callOnTimeout([this] { listen(); });
        m_timer.start(2);
        settings().Special_GUI = records::OneFiringSupply;
        catchRequests();
    }
    ~Firing() override { unplug(); }

    void start(const QString &volts)
    {
        open();
        choose("QuickCheck.000");
        enter("FiringVEdit", volts);
        click("StartBtn");
    }

    void unplug() { ::close(std::exchange(m_line, -1)); }

    bool answers = true;
    QByteArrayList heard;
    std::map<QByteArray, std::function<void()>> after;

private:
    void listen()
    {
        for (char byte = 0; ::read(m_line, &byte, 1) == 1;) {
            if (byte != '\n') {
                m_command += byte;
                continue;
            }
            const QByteArray command = heard.emplace_back(std::exchange(m_command, {}));
            if (command.startsWith("DISP:TEXT '"))
                m_display = '"' + command.split('\'').at(1) + "\"\r\n";
            if (command == "DISP:TEXT?" && answers)
                std::ignore = ::write(m_line, m_display.data(), m_display.size());
            if (after.contains(command))
                after[command]();
        }
    }

    int m_line = ::posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
    QByteArray m_command, m_display;
    QTimer m_timer;
};

TEST_F(Firing, ASupplyThatAnswersIsSwitchedOnOnce)
{
    start("20");
    EXPECT_THAT(told(), ElementsAre("The firing voltage must be smaller than 20 Volts."));
    start("0.001");
    EXPECT_EQ(requests.size(), 1u);

    after["SYST:BEEP"] = [&] { Q_EMIT child<QPushButton>(dialog(), "StartBtn").clicked(); };
    after["DISP:TEXT?"] = [&] { openStartDialog(mainWindow, {}); };
    start("19,999");
    ASSERT_TRUE(eventually([&] { return heard.contains("OUTP ON"); }));
    EXPECT_EQ(heard.join('|'), "SYST:REM|*RST|SYST:BEEP|DISP:TEXT 'TREVIK ATE'|DISP:TEXT?|DISP:TEXT:CLE|"
                               "SYST:REM|*RST|VOLT:RANG HIGH|CURR:PROT MAX|APPL 19.999, MAX|OUTP ON");
    EXPECT_EQ(requests.size(), 2u);
    EXPECT_EQ(textOf("ProcEdit"), "QuickCheck.000") << "opened anew in the middle of the start";
    open();
    EXPECT_EQ(textOf("FiringVEdit"), "19.999");
}

TEST_F(Firing, ARefusedStartStepLeavesTheSupplyOff)
{
    settings().Advanced_Start_Screen = 2;
    lab.putProcedure("QuickCheck", {Step("  Do 1  "), rest(), endStep()});
    start("5");
    EXPECT_THAT(told(), ElementsAre("You can not start into a Do 1 step"));
    EXPECT_TRUE(requests.empty() && heard.isEmpty());
}

TEST_F(Firing, ASilentSupplyRefusesTheStart)
{
    answers = false;
    start("5");
    EXPECT_THAT(told(), ElementsAre(noSupply));
    EXPECT_TRUE(isStartDialogVisible() && requests.empty() && !heard.contains("OUTP ON"));
    EXPECT_FALSE(must(loadSystemIni()).readString(u"Misc_Options", u"PSVoltage") == u"5.000");
}

TEST_F(Firing, ASupplyThatDisappearsAfterTheProbeRefusesTheStart)
{
    after["DISP:TEXT:CLE"] = [&] { unplug(); };
    start("5");
    EXPECT_THAT(told(), ElementsAre(noSupply));
    EXPECT_THAT(requests, IsEmpty());
}

TEST_F(Firing, CancelDuringTheProbeLeavesTheSupplyOff)
{
    after["DISP:TEXT?"] = [&] { click("CancelBtn"); };
    start("5");
    EXPECT_TRUE(eventually([&] { return heard.contains("DISP:TEXT:CLE"); }));
    EXPECT_FALSE(isStartDialogVisible() || heard.contains("OUTP ON"));
    EXPECT_TRUE(requests.empty() && told().isEmpty());
}

TEST_F(Firing, WithTwoSuppliesTheFiringControlDecides)
{
    settings().Special_GUI = records::TwoFiringSupplies;
    int shownFor = -1, asked = 0;
    bool closed = true;
    std::function<void()> meanwhile = [] {};
    const StandIn show(dll::ShowFiringControlForm, [&](int channel) { shownFor = channel, meanwhile(); });
    const StandIn fire(dll::FiringStartTest, [&] { return records::wordBool(++asked > 3); });
    const StandIn cancel(dll::FiringStartCancel, [&] { return records::wordBool(closed); });
    open(3);
    choose("QuickCheck.000");
    EXPECT_FALSE(shows("CrateEdit") || shows("opSMR"));
    click("StartBtn");
    EXPECT_TRUE(isStartDialogVisible() && requests.empty());
    closed = false;
    click("StartBtn");
    EXPECT_EQ(requests.size(), 1u);
    EXPECT_EQ(shownFor, 3);

    // Also for "No firing - just start"
    meanwhile = [] { state().positions[5].Stat = records::ChannelState::Selected; };
    open(3);
    choose("QuickCheck.000");
    click("StartBtn");
    EXPECT_EQ(requests.size(), 1u);
    EXPECT_THAT(told(), ElementsAre("Another channel has been selected meanwhile. Nothing was started."));
}

class FiringRoad : public Desk
{
protected:
    FiringRoad()
    {
        settings().Special_GUI = records::TwoFiringSupplies;
        lab.putProcedure("Thermal", {rest().end("StepTime", " = ", "1:0:0", "002"), endStep()});
        lab.switchOn();
    }

    void startWithFiring(const std::function<void()> &meanwhile = [] {})
    {
        open(3);
        choose("Thermal.000");
        onceOpen("FiringControlForm", [=](QWidget &window) {
            EXPECT_TRUE(
                eventually([&] { return child(window, "StatusRow0").styleSheet().endsWith("lime"); }));
            child<QComboBox>(window, "PSCombo").setCurrentIndex(2);
            type(window, "VoltageEdit", "30");
            type(window, "ThresholdEdit", "5");
            test::click(window, "StartBtn");
            meanwhile();
        });
        click("StartBtn");
    }

    const simulator::FiringRig rig = must(simulator::FiringRig::start("boards0"));
};

TEST_F(FiringRoad, EndsWhenTheSelectionChangesOrTheEngineStartsNothing)
{
    catchRequests();
    startWithFiring([] { state().positions[4].Stat = records::ChannelState::Selected; });
    EXPECT_TRUE(requests.empty() && !dll::FiringControlVisible());

    state().positions[4].Stat = records::ChannelState::Available;
    startWithFiring();
    EXPECT_TRUE(requests.size() == 1 && !dll::FiringControlVisible());
}

TEST_F(FiringRoad, IsNotThatOfAJump)
{
    constexpr int channel = 3;
    lab.startTest({channel}, "Thermal");
    ASSERT_TRUE(lab.reaches(channel, records::ChannelState::Active));
    lab.setKey(u"Misc_Options", u"PSVoltage", "12.000");
    catchRequests();
    for (const int supplies : {records::OneFiringSupply, records::TwoFiringSupplies}) {
        settings().Special_GUI = qint16(supplies);
        requests.clear();
        openJump(channel);
        click("JumpBtn");
        EXPECT_EQ(std::pair(requests.size(), told().join(u'|')), std::pair(std::size_t(1), QString()));
    }
}

TEST_F(FiringRoad, LeadsFromTheStartDialogToThePulseInTheDataFile)
{
    startWithFiring();
    ASSERT_TRUE(
        lab.runUntil([] { return child(*openWindow("FiringControlForm"), "ActualTime").isVisible(); }));

    const QByteArray file = contentOf(LocateActiveFile(FindActiveFile(3)));
    const qint32 slot = platform::valueAt<qint32>(file, 181) - 1;
    EXPECT_EQ(platform::valueAt<quint16>(file, slot), 2);
    EXPECT_NEAR(platform::valueAt<float>(file, slot + 6), 15, 0.1);
    EXPECT_EQ(platform::valueAt<quint32>(file, slot + 10), 10'000u);
    EXPECT_THAT(told(), IsEmpty());
}

} // namespace
