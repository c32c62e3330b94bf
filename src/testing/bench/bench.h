#pragma once

#include "engine/api/enginelibrary.h"
#include "simulator/auxboard/auxboard.h"
#include "simulator/board/simulatedboard.h"
#include "simulator/eda/edaboard.h"
#include "simulator/smartbattery/smartbatteryboard.h"
#include "testing/bench/frontend.h"
#include "testing/eventlog.h"
#include "testing/support.h"

#include <list>

namespace test {

// A tester on the bench: a system folder in the test's private home, a front end's arrays and callbacks, an
// operator, and an attached engine. Change arrays and files first, then call initialize().
class Bench : public FrontEndArrays
{
public:
    static inline const QString rootPath = "C:\\Trevik";
    static inline const QString sysPath = rootPath + "\\System\\Lab1";

    static constexpr const char *adapter = "tester0"; // the tester's end of the raw Ethernet cable

    enum class Transport { Udp, Ethernet };

    using Event = test::Event;

    // With the library TvkTest32, bound by name as a program does it.
    explicit Bench(const TesterSetup &setup = {});
    // With engine::linkedApi(), for tests that reach into the engine.
    explicit Bench(const engine::Api &api, const TesterSetup &setup = {});
    ~Bench();

    // Switches on the next board, built as the arrays say; over UDP it is entered in IPBrd.cfg.
    // The test needs NETWORK.
    simulator::SimulatedBoard &addBoard(Transport transport = Transport::Udp, double speed = 1);
    // The same for the other kinds; `index` counts the boards of the kind.
    simulator::SimulatedAuxBoard &addAuxBoard(int index = 0, Transport transport = Transport::Udp);
    simulator::SimulatedSmartBatteryBoard &addSmartBatteryBoard(int index = 0,
                                                                Transport transport = Transport::Udp);

    // The one that the configuration has; it stands behind the channel boards.
    simulator::SimulatedEdaBoard &addEdaBoard(Transport transport = Transport::Udp);

    void initialize();

    // In place of the engine a new one, and what a front end has when its program starts.
    void startProgramAnew();

    // Calls the engine until each channel that waits for its start has had its turn.
    void sendStartMessages();

    std::vector<Event> events() const { return eventsIn(sysPath); }
    int countEvents(int type, int code) const { return countEventsIn(sysPath, type, code); }

    Operator user;
    std::function<void()> onMainTimer;
    QStringList statusTexts;
    std::vector<int> redrawnChannels;
    std::vector<std::unique_ptr<simulator::SimulatedBoard>> simulatedBoards;
    std::unique_ptr<engine::EngineLibrary> engine;

private:
    void registerCallbacks();
    QString connect(int board, Transport transport); // returns the board's adapter

    const std::optional<engine::Api> m_linked; // nothing with the library
    std::list<simulator::SimulatedAuxBoard> m_auxBoards;
    std::list<simulator::SimulatedEdaBoard> m_edaBoards;
    std::list<simulator::SimulatedSmartBatteryBoard> m_smartBatteryBoards;
};

} // namespace test
