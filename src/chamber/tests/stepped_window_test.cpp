/*
 * Drives the configuration windows of types 64 and 63 through the controller's menu, against
 * simulated chambers. Each test starts a bench, moves its controller into the form and then works
 * inside the callback that `configure` runs once the window is open. An Operator holds the answers
 * to message boxes, so an answer has to be queued before the click that brings up its box. What
 * was saved is checked in the settings file after the window has closed.
 */
#include "chamber/core/stepped/desk.h"
#include "chamber/tests/bench/bench.h"
#include "chamber/windows/controllerform.h"
#include "platform/files/files.h"
#include "simulator/chamber/portchamber.h"
#include "simulator/chamber/textchamber.h"
#include "testing/windows/windows.h"
#include "widgets/program.h"
#include "widgets/views/chart.h"

#include <QTabWidget>

using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const QString restart =
    "Please restart TvkTest32 and EVController software to enable/reflect recent settings!";

// By the menu, as the operator does; `use` has to close it.
void configure(chamber::TTrevikEVcontrollerForm &form, const QString &name,
               std::function<void(QWidget &)> use)
{
    // Has to be in place before the click, which is what opens the window.
    onceOpen(name, std::move(use));
    click(form, "Config1");
}

void turnTo(QWidget &window, int page)
{
    child<QTabWidget>(window, "TabHost").setCurrentIndex(page);
}

bool holds(QWidget &window, const QString &memo, const QString &text)
{
    // Polls, because the memo fills from traffic that goes on while the window is open.
    return eventually([&] { return child<QPlainTextEdit>(window, memo).toPlainText().contains(text); });
}

} // namespace

TEST(Type64Form, SetsChambersUpAndShowsWhatTheyDo)
{
    widgets::applyLook();
    const auto first = must(simulator::SerialChamber<simulator::PortChamber>::start(3));
    const auto second = must(simulator::SerialChamber<simulator::PortChamber>::start(7));
    // Sections count from 0 and chambers from 1: [Chamber_000] with port 3 is chamber 1, and
    // [Chamber_001] with port 7 is chamber 2.
    ChamberBench bench({.type = 64,
                        .settings = "[General_Settings]\nMaxChambers=2\n[Chamber_000]\nActive=1\nPort=3\n"
                                    "[Chamber_001]\nActive=1\nPort=7\n"});
    bench.set(1, 45, 60);
    bench.set(2, -20);
    ASSERT_TRUE(bench.reaches(1, 45) && bench.reaches(2, -20));
    const QString settings = bench.systemFolder + "\\EVType64.ini";
    // From here on bench.controller is empty, and the controller is reached through the form. The
    // bench still provides the folder and has to outlive the form's use of it.
    chamber::TTrevikEVcontrollerForm form(std::move(bench.controller));

    configure(form, "Type64Form", [&](QWidget &window) {
        click(window, "AddBtn");
        // The added chamber is the third. Port 7 already belongs to the second, so the grid lists
        // both beside COM7 and saving has to fail.
        type(window, "PortEdit", "7");
        const auto &ports = *child<QTableView>(window, "Grid").model();
        const QModelIndexList shared = ports.match(ports.index(0, 0), Qt::DisplayRole, "COM7");
        EXPECT_EQ(shared.value(0).siblingAtColumn(1).data(), "Chambers [2, 3]");
        lookAt(window);
        Operator someone;
        someone.willAnswer(platform::Button::Ok);
        const QByteArray before = contentOf(settings);
        click(window, "SEBtn");
        EXPECT_THAT(someone.seen(),
                    ElementsAre("Channel 2 & 3 has Port: 7\nChannel 3 & 2 has Port: 7\n"
                                "Please configure non-zero & unique ports for all chambers."));
        // A refused save leaves the file as it was, byte for byte.
        EXPECT_EQ(contentOf(settings), before);

        turnTo(window, 1);
        // The brackets hold chamber and port: C1-3 is chamber 1 on port 3, C2-7 is chamber 2 on
        // port 7.
        EXPECT_TRUE(holds(window, "Memo", "read[All: [C1-3], Data: T= 45.00, H= "));
        EXPECT_TRUE(holds(window, "Memo", "sent[Dst: [C2-7], Data: 01:03:00:0C:00:01:"));
        lookAt(window, "Activities");
        // A page of the log takes 1000 lines. One more than that is enough to get the first page
        // written, whatever traffic was logged before.
        for (int line = 0; line < 1001; ++line)
            form.controller().host().memory<chamber::stepped::Desk>()->log("full");
        const QString page = bench.systemFolder + "\\EVType64Debug\\debug-001.log";
        EXPECT_TRUE(eventually([&] { return platform::fileExists(page); }));
        EXPECT_EQ(contentOf(page).count('\n'), 1000);
        turnTo(window, 2);
        // The chart gathers its points over time, so more than three of them also show that it
        // keeps being fed.
        EXPECT_TRUE(eventually([&] { return child<widgets::Chart>(window, "Chart2").pointCount(1) > 3; }));
        EXPECT_EQ(child<QLabel>(window, "Temperature1").text(), "Temperature: 45.00 | 45.00");
        EXPECT_EQ(child<QLabel>(window, "Humidity2").text(), "Humidity: 40.00");
        lookAt(window, "Charts");

        turnTo(window, 0);
        // The edits still concern the third chamber, and port 8 ends the clash that blocked the
        // first attempt.
        type(window, "PortEdit", "8");
        type(window, "SoSEdit", "-12.5");
        click(window, "SPBox");
        someone.willAnswer(platform::Button::Ok);
        click(window, "SEBtn");
        EXPECT_EQ(someone.seen().last(), restart);
    });
    // Chamber 3 is stored under 002, with the port from the second attempt.
    EXPECT_THAT(contentOf(settings).toStdString(), HasSubstr("[Chamber_002]\r\nActive=1\r\nPort=8\r\n"));

    configure(form, "Type64Form", [&](QWidget &window) {
        EXPECT_EQ(child<QLineEdit>(window, "CEdit").text(), "3");
        // Typing a number here selects that chamber, so the -12.5 below comes from what was saved
        // for the third one.
        type(window, "CHEdit", "3");
        EXPECT_EQ(child<QLineEdit>(window, "SoSEdit").text(), "-12.5");
        const Operator nobody; // it is saved as it was
        click(window, "SEBtn");
    });
}

TEST(Type63Form, SetsChambersUpAndListensOnlyWhenAsked)
{
    widgets::applyLook();
    const auto chamber = ChamberBench::onTcp<simulator::TextChamber>(1, 5000, 63);
    chamber->with([](auto &peer) { peer.unit.climate.setRunning(true); });
    ChamberBench bench({.type = 63,
                        .settings = "[General_Settings]\nMaxChambers=1\n"
                                    "[Chamber_000]\nActive=1\nAddress=192.168.127.101\n"});
    // Taken while the bench is still whole; the file is read again after the window has closed.
    const QString settings = bench.systemFolder + "\\EVType63.ini";
    ASSERT_TRUE(bench.read(1));
    chamber::TTrevikEVcontrollerForm form(std::move(bench.controller));
    configure(form, "Type63Form", [&](QWidget &window) {
        turnTo(window, 1);
        // Nothing is listened to until this box is ticked, so the line expected below can only
        // come after it.
        click(window, "DebugBox");
        EXPECT_TRUE(holds(window, "Memo", "recv[Src: [C1-192.168.127.101], Data: 22.0, Len: 6]"));
        EXPECT_EQ(child<QComboBox>(window, "LvlCombo").currentText(), "Low");
        lookAt(window, "Activities63");
        click(window, "SaveBtn");
        EXPECT_EQ(platform::findFiles(bench.systemFolder, "DebugOut-*.txt").size(), 1);

        turnTo(window, 0);
        click(window, "AddBtn");
        // The spaces around the name are there to be dropped: the file must hold "chamber-two"
        // without them.
        type(window, "AddrEdit", " chamber-two ");
        lookAt(window);
        // Has two decimal points and so is no number. It is entered for the added chamber and is
        // only refused on saving, after the first chamber has been selected and removed.
        type(window, "SoSEdit", "0.025.5");
        type(window, "CHEdit", "1");
        click(window, "RemBtn");
        Operator someone;
        someone.willAnswer(platform::Button::Ok);
        click(window, "SEBtn");
        EXPECT_THAT(someone.seen(), ElementsAre("The start set point must be a number."));
        // Now goes to the chamber that is left, so the file has 25.5 together with the address
        // chamber-two.
        type(window, "SoSEdit", "25.5");
        someone.willAnswer(platform::Button::Ok);
        click(window, "SEBtn");
        EXPECT_EQ(someone.seen().last(), restart);
    });
    EXPECT_THAT(contentOf(settings).toStdString(),
                HasSubstr("Address=chamber-two\r\nInterval=500\r\nSetOnStart=0\r\nTempOnStart=25.5\r\n"));
}
