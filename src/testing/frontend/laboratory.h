#pragma once

#include "frontend/startup/state/mainwindow.h"
#include "records/channelstate.h"
#include "sample/laboratory.h"
#include "simulator/auxboard/auxboard.h"
#include "simulator/board/simulatedboard.h"
#include "testing/bench/procedure.h"
#include "testing/eventlog.h"
#include "testing/frontend/standin.h"

#include <list>

namespace test {

// Does the least that the main window's branches must do for tests to start, run and end.
class BareWindow : public frontend::MainWindowPort
{
public:
    void UpdateTimerVB() override;
    void CommTimer() override;
    void showStatus(const QString &text) override { statusTexts << text; }

    QStringList statusTexts;
};

// The sample installation in the test's private home, and the front end below its windows on the real engine.
// Change files first; then go as far as the test needs, each step includes those before it:
//     load()      reads the configuration into frontend::state()
//     bind()      hands it to the engine; exports can be called, nothing is polled
//     switchOn()  starts simulated boards and the main timer, and returns when every channel has answered;
//                 the test needs NETWORK
// A real main window takes the bare one's place with frontend::setMainWindow.
class Laboratory
{
public:
    // Eight channels with one range and no temperatures, unless told otherwise.
    explicit Laboratory(const sample::Laboratory &layout = {
                            .channels = 8, .fourRanges = false, .temperatures = false});
    ~Laboratory();
    Q_DISABLE_COPY_MOVE(Laboratory)

    // In System.ini.
    static void setKey(QStringView section, QStringView key, const QString &value);
    // NAME.000 in the procedure folder.
    static void putProcedure(const QString &name, const std::vector<Step> &steps,
                             const QString &description = {});

    void load();
    void bind();
    // `speed` is the boards' simulated seconds a second.
    void switchOn(double speed = 1);
    // The boards alone, for a test that starts the front end itself.
    void startBoards(double speed = 1);

    // The real main loop; false when the time ran out.
    static bool runUntil(const std::function<bool()> &condition,
                         std::chrono::milliseconds limit = std::chrono::seconds(30));
    static void runFor(std::chrono::milliseconds time);
    static bool reaches(int channel, records::ChannelState state);

    // Asks for the start of procedure NAME, as the start dialog does. The main loop carries it out.
    static void startTest(const std::vector<int> &channels, const QString &procedure,
                          const QString &testName = "Cell");

    static std::vector<Event> events() { return eventsIn(sample::sysPath); }
    static int countEvents(int type, int code) { return countEventsIn(sample::sysPath, type, code); }

    const sample::Laboratory layout;
    std::optional<Operator> user{std::in_place}; // reset it to get real boxes
    BareWindow window;
    std::vector<std::unique_ptr<simulator::SimulatedBoard>> boards;
    std::list<simulator::SimulatedAuxBoard> auxBoards;

private:
    bool m_loaded = false;
    bool m_bound = false;
};

} // namespace test
