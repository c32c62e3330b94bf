#include "testing/frontend/laboratory.h"

#include "frontend/startup/config/systemsetup.h"
#include "frontend/startup/engine/binding.h"
#include "frontend/startup/engine/callbacks.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/remote/shelllink.h"
#include "frontend/startup/state/channelcells.h"
#include "platform/files/inifile.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/devices/type18chamber.h"
#include "records/position.h"
#include "records/positionext.h"
#include "testing/patience.h"

#include <QDir>

namespace test {

using namespace frontend;

void BareWindow::UpdateTimerVB()
{
    dll::UpdateStat();
    if (state().StartMsgPending)
        dll::NewSentStartMsg();
}

void BareWindow::CommTimer()
{
    dll::ManageDataFiles();
}

Laboratory::Laboratory(const sample::Laboratory &layout) : layout(layout)
{
    must(sample::layOut(layout));
    state() = {};
    mainLoop() = {};
    setMainWindow(&window);
    must(dll::attach());
    RegisterEngineCallbacks();
}

Laboratory::~Laboratory()
{
    setMainWindow(nullptr);
    if (dll::attached) {
        stopPolling();
        dll::MainTimerEnabled(0);
        dll::CloseLAN();
        dll::detach();
    }
    CloseShellMem();
    QDir::setCurrent(QDir::rootPath());
}

void Laboratory::setKey(QStringView section, QStringView key, const QString &value)
{
    const QString path = sample::sysPath + "\\System.ini";
    platform::IniFile ini = must(platform::IniFile::load(path));
    ini.writeString(section, key, value);
    putFile(path, ini.toBytes());
}

void Laboratory::putProcedure(const QString &name, const std::vector<Step> &steps, const QString &description)
{
    test::putProcedure(sample::rootPath + "\\Procedur\\" + name + ".000", description, steps);
}

void Laboratory::load()
{
    if (!std::exchange(m_loaded, true))
        must(InitSystemSetup());
}

void Laboratory::bind()
{
    load();
    if (std::exchange(m_bound, true))
        return;
    OpenShellMem(channelCount());
    if (openNetworkAdapter() == NetworkOutcome::Failed)
        throw std::runtime_error("The network adapter did not open.");
    bindEngine();
    dll::LoadPosXX();
    dll::InitChanStatDLL();
    state().GridReady = state().StartupComplete = true;
    UpdateMsGrd(allChannels);
}

void Laboratory::startBoards(double speed)
{
    const int positions = simulator::positionsPerBoard(layout.systemType);
    const bool isWide = positions > 8;
    const double tickSeconds = !isWide ? 0.01 : layout.systemType == 3 ? 0.05 : 0.5;
    for (int number = 0; number < layout.controllerBoards(); ++number) {
        boards.push_back(must(simulator::SimulatedBoard::start({
            .number = number,
            .channels = isWide ? std::min(positions, layout.channels - number * positions) : positions,
            .hardware = {.tickSeconds = tickSeconds,
                         .fourRanges = layout.fourRanges,
                         .systemType = layout.systemType},
            .speed = speed,
        })));
    }
    for (int number = layout.controllerBoards(); std::ssize(auxBoards) < layout.auxBoards(); ++number)
        auxBoards.emplace_back(simulator::thermocoupleBoard(number),
                               must(simulator::openBoardWire(number, {})));
}

void Laboratory::switchOn(double speed)
{
    startBoards(speed);
    bind();
    enterMainLoop();
    dll::VBInitComplete();
    const auto hasAnswered = [](const records::VBchInfoType &status) { return status.voltage != 0; };
    if (!runUntil([&] { return std::ranges::all_of(state().status, hasAnswered); }))
        throw std::runtime_error("Not every channel has answered.");
}

bool Laboratory::runUntil(const std::function<bool()> &condition, std::chrono::milliseconds limit)
{
    Patience patience(limit);
    bool holds = false;
    runMainLoop([&] { return (holds = condition()) || patience.isOver(); });
    return holds || condition();
}

void Laboratory::runFor(std::chrono::milliseconds time)
{
    runUntil([] { return false; }, time);
}

bool Laboratory::reaches(int channel, records::ChannelState state)
{
    return runUntil([&] { return stateOf(channel) == state; });
}

void Laboratory::startTest(const std::vector<int> &channels, const QString &procedure,
                           const QString &testName)
{
    for (const int channel : channels)
        state().positions[channel].Stat = ChannelState::Selected;
    StartTest({.TName = testName, .PName = procedure + ".000"});
}

} // namespace test
