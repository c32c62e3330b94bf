#pragma once

#include "memshare/memshare.h"
#include "records/channelstate.h"
#include "records/forward.h"
#include "records/initialdata.h"
#include "records/numbers.h"
#include "records/sharedtable.h"
#include "records/starttest.h"
#include "records/system.h"

#include <vector>

namespace test {

struct TesterSetup {
    int systemType = 0;
    int channels = 8;
    int auxBoards = 0;
};

// The arrays of a front end that has just read a default configuration: as many boards as the channels
// need, and on them calibrated channels of 5 A and 0 to 5 V with one range and a tick of 10 ms.
struct FrontEndArrays {
    explicit FrontEndArrays(const TesterSetup &setup);
    FrontEndArrays(const FrontEndArrays &) = delete;
    ~FrontEndArrays();

    records::SharedArrayTable table();

    records::ChannelState stateOf(int channel) const;
    void setState(int channel, records::ChannelState state);

    records::TSystemRecord settings{};
    std::vector<records::u16> channelMap;
    std::vector<records::VBPositionData> positions;
    std::vector<records::VBPositionDataExt> positionExts;
    std::vector<records::VBchInfoType> status;
    std::vector<records::TVBExtParam> extParams;
    std::vector<records::TVBChParm> chParms;
    std::vector<records::TCombChan> combinedChannels;
    std::vector<records::TRegimeSlot> regimeSlots;
    std::vector<records::TVoltDivSpec> voltageDividers;
    std::vector<records::TVBBrdTypeStruct> boards;
    std::vector<records::VBAiBoardParam> auxBoards;
    std::vector<records::TRawAuxReadings> rawAuxReadings;
    std::vector<records::TEVChamberStatus> chambers;

    records::VBInitial2Data initial2Data{};
    records::VBInitial3Data initial3Data{};
    records::VBInitial5Data initial5Data{};
    records::VBInitial6Data initial6Data{};
    records::VBInitial7Data initial7Data{};
    records::VBInitial11Data initial11Data{};
    records::TAdvancedStartData advancedStart{.Range = 4};
    records::TCommCounters commCounters{};
    records::TDebugSwitches debugSwitches{};
    char chamberAddress[16] = "192.168.127.251";
    records::u16 windowRequest = 0;
    records::WordBool startPending = 0;
    records::u16 engineRequests = 0;
    records::i32 downloadBoard = -1;
    records::i16 auditSkipChannel = -1;
    records::DateTime analyzerHeartbeat = 0;
    records::i16 powerFailBoard = 0;
    records::i16 powerFailChannel = 0;
    records::i32 userId = 0;
    memshare::TMemShareData shellMemory{};
};

} // namespace test
