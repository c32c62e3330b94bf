#include "testing/bench/frontend.h"

#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionext.h"
#include "simulator/board/board.h"

namespace test {
namespace {

using namespace records;

using simulator::positionsPerBoard;

// clang-format off

TSystemRecord defaultSettings(const TesterSetup &setup)
{
    const int perBoard = positionsPerBoard(setup.systemType);
    return {.SystemType = i16(setup.systemType),
            .ChannelsPerGroup = 128,
            .Max_Channels = i16(setup.channels),
            .Channel_Controller_Boards = i16((setup.channels + perBoard - 1) / perBoard),
            .Auxiliary_Input_Boards = i16(setup.auxBoards),
            .Smart_Battery_Timeout = 350,
            .AutoPulseRules = wordTrue,
            .MaxPingRate = 20,
            .AUXPingDelay = 200,
            .SMBPingDelay = 2000,
            .T5MinStepTime = 60,
            .MaxFileSize = 1'000'000'000,
            .MaxNumOfArchivedFiles = 10000,
            .T5MinRepTime = 60,
            .ProfilingTime = 120,
            .LostSMBOption = 2,
            .EventsRateFilter = 3600,
            .EventsRateThreshold = 1000,
            .AiThermoFilter = 20,
            .MinTxTime_us = 600};
}

CdParm direction(float safeVoltage)
{
    return {.Imax = 5, .Ilim = 5, .IoutSlope4 = 1, .Islope3 = 1, .Islope2 = 1, .Islope1 = 1, .Islope = 1, .Vsafe = safeVoltage,
            .IoutSlope3 = 1, .IoutSlope2 = 1, .IoutSlope1 = 1, .Vslope = 1,
            .Ratio_Int3 = 1, .Ratio_Int2 = 33, .Ratio_Frac2 = 21845, .Ratio_Int1 = 999, .Ratio_Frac1 = 65535,
            .Ratio_Int = 33333, .Ratio_Frac = 21741, .Plim = 25,
            .Ratio1 = 33333.331750085, .Ratio2 = 1000.00002235174, .Ratio3 = 33.3333320087857, .Ratio4 = 1,
            .R1UsefulPct = 100};
}

} // namespace

FrontEndArrays::FrontEndArrays(const TesterSetup &setup)
    : settings(defaultSettings(setup)), channelMap(channelMapSize, noChannel), positions(setup.channels),
      positionExts(setup.channels), status(setup.channels), extParams(setup.channels), chParms(setup.channels),
      combinedChannels(setup.channels), regimeSlots(setup.channels), voltageDividers(setup.channels),
      boards(settings.Channel_Controller_Boards), auxBoards(setup.auxBoards), rawAuxReadings(setup.auxBoards),
      chambers(chamberTableSize)
{
    const int perBoard = positionsPerBoard(setup.systemType);
    for (int channel = 0; channel < setup.channels; ++channel) {
        const int board = channel / perBoard;
        const int position = channel % perBoard;
        channelMap[channel] = u16(channel);
        extParams[channel] = {.BrdNr = i16(board), .BrdPos = i16(position)};
        for (Text16<18> *date : {&extParams[channel].Idt, &extParams[channel].Vdt, &extParams[channel].extdt})
            platform::setField(*date, u"01/01/? 24:00");
        chParms[channel] = {.number = i16(channel), .chg = direction(5), .dis = direction(0), .maxV = 5};
        boards[board] = {.activeChan = 7, .minorTic = 1250, .FirstChanOnBrd = u16(board * perBoard)};
        platform::setField(regimeSlots[channel].RegimeEntryName, {});
        platform::setField(regimeSlots[channel].RegimeDataName, {});
    }
}

FrontEndArrays::~FrontEndArrays() = default;

SharedArrayTable FrontEndArrays::table()
{
    using enum SharedEntry;
    const std::pair<SharedEntry, void *> entries[] = {
        {ChannelMap, channelMap.data()}, {Positions, positions.data()}, {PositionExts, positionExts.data()},
        {Status, status.data()}, {RawAuxReadings, rawAuxReadings.data()}, {Boards, boards.data()},
        {ExtParams, extParams.data()}, {ChParms, chParms.data()}, {ChamberAddress, chamberAddress},
        {AuxBoards, auxBoards.data()}, {CombinedChannels, combinedChannels.data()},
        {Initial2Data, &initial2Data}, {Initial3Data, &initial3Data}, {Initial5Data, &initial5Data},
        {Initial6Data, &initial6Data}, {Initial7Data, &initial7Data}, {Initial11Data, &initial11Data},
        {AdvancedStart, &advancedStart}, {CommCounters, &commCounters}, {Chambers, chambers.data()},
        {DebugSwitches, &debugSwitches}, {WindowRequest, &windowRequest}, {StartPending, &startPending},
        {EngineRequests, &engineRequests}, {DownloadBoard, &downloadBoard}, {AuditSkipChannel, &auditSkipChannel},
        {AnalyzerHeartbeat, &analyzerHeartbeat}, {PowerFailBoard, &powerFailBoard},
        {PowerFailChannel, &powerFailChannel}, {RegimeSlots, regimeSlots.data()}, {UserId, &userId},
        {VoltageDividers, voltageDividers.data()}, {MemShare, &shellMemory},
    };
    SharedArrayTable result{};
    for (const auto &[entry, address] : entries)
        result[std::size_t(entry)] = address;
    return result;
}

// clang-format on

ChannelState FrontEndArrays::stateOf(int channel) const
{
    return positions[channel].Stat;
}

void FrontEndArrays::setState(int channel, ChannelState state)
{
    positions[channel].Stat = state;
}

} // namespace test
