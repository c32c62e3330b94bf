/*
 * Sets up a complete tester for window tests, with simulated boards and a meter, and offers
 * helpers that operate its windows and read back what they show, store and send. The constructor
 * prepares settings and files, and open() then starts the hardware before the engine, because the
 * engine has to find it. Windows are looked up by name each time. The helpers that depend on
 * progress wait with eventually(), so tests need no delays of their own.
 */
#pragma once

#include "engine/base/state/arrays.h"
#include "engine/base/timing/sequence.h"
#include "engine/library/linkedengine.h"
#include "platform/bytes.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/rights.h"
#include "simulator/meter/meter.h"
#include "testing/bench/tester.h"
#include "testing/windows/lists.h"

#include <QAction>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTableView>

namespace test {

using records::ChannelState;

// A technician with every right at a tester whose pauses pass quickly. Change the arrays, then call open().
class Workshop : public Tester
{
public:
    static constexpr double shuntOhms = 0.01;

    explicit Workshop(const TesterSetup &setup = {}) : Tester(engine::linkedApi(), setup)
    {
        settings.MaxPingRate = 0;
        putFile(sysPath + "\\System.ini",
                "[System_Settings]\nCombined_Channels=1\n[Passwords]\nVerificationSuffix=AB123\n");
    }

    void open(double boardSpeed = 1)
    {
        for (std::size_t index = 0; index < boards.size(); ++index)
            addBoard(Transport::Udp, boardSpeed);
        // The meter's leads go to the first board, so this needs the boards added above and at
        // least one entry in the array.
        meter =
            must(simulator::SimulatedMeter::start(simulator::leadsTo({simulatedBoards[0].get()}, shuntOhms)));
        switchOn();
        engine::base::setPace(25);
        // A voltage other than 0 shows that status has arrived from the hardware. If it never
        // does, ASSERT leaves only open(), and the test goes on without rights or a channel
        // window.
        ASSERT_TRUE(eventually([this] { return status[1].voltage != 0; }));
        engine->SetOperatorRights(records::allRights);
        engine->CheckChanDLL();
    }

    static QWidget &window(const char *name)
    {
        // Throws instead of asserting, since a reference must be returned and there is no window
        // to refer to.
        if (!eventually([=] { return openWindow(name); }))
            throw std::runtime_error(std::string(name) + " does not open");
        return *openWindow(name);
    }
    static QWidget &check() { return window("TCheckChanForm"); }
    static QWidget &calibration() { return window("TZiraziVuzForm"); }

    static QString text(const QWidget &form, const char *name) { return child<QLineEdit>(form, name).text(); }
    // Rows count from 1, below the titles.
    static QString cell(const QWidget &form, const char *grid, int row, int column)
    {
        return child<QTableView>(form, grid).model()->index(row - 1, column).data().toString();
    }

    static void select(int number)
    {
        type(check(), "ChanSpinEdit", QString::number(number));
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
        // Sent directly, so the Return key has been handled when this call comes back.
        QCoreApplication::sendEvent(&child(check(), "ChanSpinEdit"), &enter);
    }

    void enterPassword()
    {
        // The answer is queued first, because the trigger below brings up the question.
        user.willAnswer(platform::Button::Ok, "quorvin58");
        child(check(), "rgControlMode").actions().first()->trigger();
    }

    QWidget &openCalibration()
    {
        enterPassword();
        click(check(), "rgControlMode7");
        EXPECT_TRUE(comesToRest()); // what ran by hand
        click(check(), "mnuStart");
        return calibration();
    }

    // The next message, whenever it comes.
    QString told(const std::function<void()> &cause = [] {})
    {
        // Counted before the cause runs, so a message that appears during cause() is also noticed.
        // If none comes in time the result is a null string; if several came, it is the latest.
        const qsizetype before = user.seen().size();
        cause();
        return eventually([&] { return user.seen().size() > before; }) ? user.seen().last() : QString();
    }

    // The last message of the run that the form's button starts.
    QString run(
        QWidget &form, const std::function<void()> &meanwhile = [] {}, const char *button = "StartBtn")
    {
        click(form, button);
        meanwhile();
        // The button is disabled while the run lasts, so its return marks the end. The run must
        // leave a message, or last() would give an older one.
        EXPECT_TRUE(eventually([&] { return child(form, button).isEnabled(); }));
        return user.seen().last();
    }

    template<typename Use>
    auto withChannel(int position, Use use)
    {
        // The result is returned by value, so nothing refers to the channel after with() has
        // ended.
        return simulatedBoards[0]->with(
            [&](simulator::Board &board) { return use(board.channel(position)); });
    }
    double trueAmperes(int position = 0)
    {
        return withChannel(position, std::mem_fn(&simulator::Channel::amperes));
    }
    void applyVoltage(double volts)
    {
        // Both ends are set alike, so that the cell's charge does not move the voltage.
        withChannel(0, [=](simulator::Channel &channel) {
            channel.cell.emptyVoltage = channel.cell.fullVoltage = volts;
        });
    }
    int heard(int command)
    {
        return simulatedBoards[0]->with(
            [=](simulator::Board &board) { return board.heard(quint8(command)); });
    }

    bool comesToRest(int channel = 0)
    {
        // Only the end of the maintenance is waited for; the state and the board's RF1 are then
        // checked once.
        return eventually([&] { return !engine::base::isUnderMaintenance(channel); })
               && stateOf(channel) == ChannelState::Available && simulatedBoards[0]->status(channel).RF1 == 0;
    }

    void startLongTest(int channel)
    {
        // One hour of charging with a report every tenth of a second, so the step outlasts a test
        // and still gives data at once.
        start({charge("1").end("StepTime", " = ", "1:0:0").report("StepTime", "0:0:0.1"), endStep()},
              {channel});
    }

    // In the file's record they are not aligned, so nothing could refer to their fields.
    struct Sides {
        alignas(8) records::CdParm chg;
        alignas(8) records::CdParm dis;
    };

    static Sides stored(int channel)
    {
        // The file is a plain array of records, so channel 0 starts at byte 0 and channel 2 at
        // twice the record's size.
        const auto parm = platform::valueAt<records::ChParm>(contentOf(sysPath + "\\chData.cfg"),
                                                             channel * qsizetype(sizeof(records::ChParm)));
        return {parm.chg, parm.dis};
    }

    std::unique_ptr<simulator::SimulatedMeter> meter;
};

} // namespace test
