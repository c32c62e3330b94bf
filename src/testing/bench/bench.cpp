#include "testing/bench/bench.h"

#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/uithread.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/positionext.h"

namespace test {
namespace {

// The engine's callbacks carry no context.
Bench *current = nullptr;

void installSystem()
{
    putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    must(platform::makeFolders(Bench::rootPath + "\\Procedur"));
    for (const char *folder : {"\\Active\\TestPro", "\\Archive", "\\LogFiles"})
        must(platform::makeFolders(Bench::sysPath + folder));
}

} // namespace

Bench::Bench(const TesterSetup &setup) : FrontEndArrays(setup)
{
    installSystem();
    engine = must(engine::EngineLibrary::open());
    registerCallbacks();
}

Bench::Bench(const engine::Api &api, const TesterSetup &setup) : FrontEndArrays(setup), m_linked(api)
{
    installSystem();
    engine = std::make_unique<engine::EngineLibrary>(api);
    registerCallbacks();
}

Bench::~Bench()
{
    engine.reset();
    current = nullptr;
}

void Bench::registerCallbacks()
{
    current = this;
    engine->SetMainTimerVBCallBack([] {
        if (current->onMainTimer)
            current->onMainTimer();
    });
    engine->SetDoEventsCallBack(platform::processPendingEvents);
    engine->SetDispTextCallBack(
        [](const char16_t *text) { current->statusTexts << QString::fromUtf16(text); });
    engine->SetUpdateMsGrdCallBack([](qint32 channel) { current->redrawnChannels.push_back(channel); });
    engine->SetClearAdvancedStartDataCallBack([] { current->advancedStart = {.Range = 4}; });
}

QString Bench::connect(int board, Transport transport)
{
    if (transport == Transport::Ethernet)
        return "boards0";
    const QString path = sysPath + "\\IPBrd.cfg";
    platform::IniFile ini = must(platform::IniFile::load(path));
    ini.writeBool(u"Enabled", QString::asprintf("Brd_%02d", board), true);
    must(ini.save(path));
    return {};
}

simulator::SimulatedBoard &Bench::addBoard(Transport transport, double speed)
{
    const int number = int(simulatedBoards.size());
    const records::TVBBrdTypeStruct &board = boards.at(number);
    const records::TVBChParm &channel = chParms.at(board.FirstChanOnBrd);
    const records::TVBExtParam &external = extParams.at(board.FirstChanOnBrd);
    const int positions = simulator::positionsPerBoard(settings.SystemType);
    const bool isWide = positions > 8;
    const int channels =
        isWide ? std::min(positions, int(chParms.size()) - board.FirstChanOnBrd) : board.activeChan + 1;
    return *simulatedBoards.emplace_back(must(simulator::SimulatedBoard::start({
        .number = number,
        .channels = channels,
        .hardware = {.fullCurrent = channel.chg.Imax,
                     .fullDischarge = channel.dis.Imax,
                     .chargerCurrent = external.ECCmax,
                     .loadCurrent = external.ELCmax,
                     .minVoltage = channel.minV,
                     .maxVoltage = channel.maxV,
                     .tickSeconds = isWide ? std::nearbyint(positions * board.minorTic / 1e4) / 100
                                           : channels * board.minorTic / 1e6,
                     .fourRanges = board.brdType != 0 && board.brdType != 4,
                     .systemType = settings.SystemType},
        .speed = speed,
        .adapter = connect(number, transport),
    })));
}

simulator::SimulatedAuxBoard &Bench::addAuxBoard(int index, Transport transport)
{
    const int number = settings.Channel_Controller_Boards + index;
    return m_auxBoards.emplace_back(std::make_unique<simulator::AuxBoard>(number),
                                    must(simulator::openBoardWire(number, connect(number, transport))));
}

simulator::SimulatedSmartBatteryBoard &Bench::addSmartBatteryBoard(int index, Transport transport)
{
    const int number = settings.Channel_Controller_Boards + settings.Auxiliary_Input_Boards + index;
    const int generation = 1 + (index >= settings.Smart_Battery_Boards)
                           + (index >= settings.Smart_Battery_Boards + settings.SMB2_Boards);
    return m_smartBatteryBoards.emplace_back(
        std::make_unique<simulator::SmartBatteryBoard>(number, generation),
        must(simulator::openBoardWire(number, connect(number, transport))));
}

simulator::SimulatedEdaBoard &Bench::addEdaBoard(Transport transport)
{
    const int place = settings.Channel_Controller_Boards + settings.Auxiliary_Input_Boards;
    settings.EDA_Boards = 1;
    return m_edaBoards.emplace_back(std::make_unique<simulator::EdaBoard>(),
                                    must(simulator::openBoardWire(place, connect(place, transport))));
}

void Bench::initialize()
{
    const QByteArray root = rootPath.toLatin1();
    const QByteArray system = sysPath.toLatin1();
    const char *texts[] = {"Lab1", root.constData(), system.constData()};
    const records::SharedArrayTable arrays = table();
    engine->InitializeVars(&texts[0], &texts[1], &texts[2], &settings, &arrays);
}

void Bench::startProgramAnew()
{
    engine.reset();
    std::ranges::fill(positions, records::VBPositionData{});
    std::ranges::fill(positionExts, records::VBPositionDataExt{});
    std::ranges::fill(status, records::VBchInfoType{});
    startPending = 0;
    downloadBoard = -1;
    engine =
        m_linked ? std::make_unique<engine::EngineLibrary>(*m_linked) : must(engine::EngineLibrary::open());
    registerCallbacks();
}

void Bench::sendStartMessages()
{
    auto waiting =
        std::ranges::count(positions, records::ChannelState::Start, &records::VBPositionData::Stat);
    do
        engine->NewSentStartMsg();
    while (--waiting > 0);
}

} // namespace test
