#include "engine/base/stores/configstores.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/layouts.h"
#include "records/system.h"

namespace engine::base {
namespace {

using namespace records;

constexpr QStringView boardFile = u"brd.cfg";
constexpr QStringView extensionFile = u"Ext.cfg";
constexpr QStringView voltageDividerFile = u"VoltDivSpec.dat";
constexpr QStringView footerFile = u"BinFooters.dat";
constexpr QStringView chamberFile = u"EVStatus.dat";
constexpr QStringView digitalLineFile = u"SWDigXref.cfg";
constexpr QStringView maintenanceFile = u"MaintDIO.cfg";
constexpr QStringView flagFile = u"GlobalFlags.dat";

constinit UnitOf<bool> flagsAreBehind; // the last store failed

constexpr int chamberStorePlace = 1250;
constexpr int storedChambers = 256;
constexpr int linesPerDigitalBoard = 32;
constexpr u16 noLine = 65535;

template<typename VB, typename Packed>
Result<void> storeConverted(QStringView name, const BoundArray<VB> &list, int index,
                            void (*convert)(const VB &, Packed &))
{
    return updateRecords<Packed>(name, oneOrAll(index, list.count()),
                                 [&](int each, Packed &stored) { convert(list[each], stored); });
}

// The front end leaves the records of a file that it could not read without what each read one has.
Result<void> noteFrontEndRead(QStringView name, const auto &list, const auto &isUnread)
{
    const bool areUnread = !list.empty() && std::ranges::all_of(list, isUnread);
    return noteRead(name, areUnread ? Result<void>(leftUnread(name)) : Result<void>());
}

// Behind each description the calibration program keeps the input's CalHigh and CalLow.
void auxBoardKeepingCalibration(const VBAiBoardParam &from, AiBoardParam &to)
{
    const AiBoardParam before = to;
    AiBoardFromVB(from, to);
    for (std::size_t panel = 0; panel < std::size(to.Panel); ++panel) {
        for (int input = 0; input < auxInputsPerPanel; ++input) {
            const auto &kept = before.Panel[panel].Input[input].Descriptor;
            std::copy(kept.begin() + auxDescriptionLength, kept.end(),
                      to.Panel[panel].Input[input].Descriptor.begin() + auxDescriptionLength);
        }
    }
}

void dropLinesBeyond(int outputs, int inputs)
{
    for (TSWDigXref &lines : arrays().digitalLines) {
        for (std::size_t i = 0; i < std::size(lines.DigOut); ++i) {
            if (lines.DigOut[i] >= outputs)
                lines.DigOut[i] = noLine;
            if (lines.DigIN[i] >= inputs)
                lines.DigIN[i] = noLine;
        }
    }
}

} // namespace

Unit &globalFlagsUnit()
{
    return flagsAreBehind;
}

Result<void> checkBoardsWereRead()
{
    const auto hasNoTick = [](const TVBBrdTypeStruct &board) { return board.minorTic == 0; };
    return noteFrontEndRead(boardFile, shared().boards, hasNoTick);
}

Result<void> checkPlacesWereRead()
{
    const auto hasNoDate = [](const TVBExtParam &place) { return place.Idt == Text16<18>{}; };
    return noteFrontEndRead(extensionFile, shared().extParams, hasNoDate);
}

bool arePlacesKnown()
{
    return checkWasRead(extensionFile).has_value();
}

Result<void> StoreBrdCfg(int board)
{
    return checkWasRead(boardFile).and_then(
        [&] { return storeConverted(boardFile, shared().boards, board, BrdTypeFromVB); });
}

Result<void> StoreAIDataCfg(int auxBoard)
{
    return storeConverted(u"aiData.cfg", shared().auxBoards, auxBoard, auxBoardKeepingCalibration);
}

Result<void> StoreExtCfg(int channel)
{
    return checkWasRead(extensionFile).and_then([&] {
        return storeConverted(extensionFile, shared().extParams, channel, ExtParamFromVB);
    });
}

Result<void> StoreChDataCfg(int channel)
{
    return storeConverted(u"chData.cfg", shared().chParms, channel, ChParmFromVB);
}

Result<void> LoadVoltDivSpec()
{
    std::ranges::fill(shared().voltageDividers, TVoltDivSpec{});
    return noteRead(voltageDividerFile, loadArray(voltageDividerFile, shared().voltageDividers));
}

Result<void> StoreVoltDivSpec()
{
    return checkVoltDivSpecWasRead().and_then(
        [] { return storeArray(voltageDividerFile, shared().voltageDividers); });
}

Result<void> checkVoltDivSpecWasRead()
{
    return checkWasRead(voltageDividerFile);
}

Result<void> LoadBinFooters()
{
    std::ranges::fill(arrays().binFooters, TBinFooter{});
    return loadArray(footerFile, arrays().binFooters);
}

Result<void> StoreBinFooters()
{
    return storeArray(footerFile, arrays().binFooters);
}

Result<void> LoadEVStatus()
{
    return readRecords<TEVChamberStatus>(
        chamberFile, storedChambers, [](int number, TEVChamberStatus stored) {
            stored.ChamberState = 0;
            stored.StepConflict = stored.SubLevelConflict = 0;
            stored.ReadTime = 0;
            // The clock may have been set back since.
            stored.ChamberSetTime = std::min(+stored.ChamberSetTime, steadyTime());
            shared().chambers[number] = stored;
        });
}

void StoreEVStatus(const std::map<int, TEVChamberStatus> &instead)
{
    guarded(chamberStorePlace, [&] {
        return updateRecords<TEVChamberStatus>(
            chamberFile, {0, storedChambers}, [&](int number, TEVChamberStatus &stored) {
                const auto kept = instead.find(number);
                stored = kept != instead.end() ? kept->second : shared().chambers[number];
            });
    });
}

Result<void> LoadSWDigXref()
{
    dropLinesBeyond(0, 0);
    return noteRead(digitalLineFile, loadArray(digitalLineFile, arrays().digitalLines)).map([] {
        dropLinesBeyond(linesPerDigitalBoard * settings().SW_DIG_OUT_Boards,
                        linesPerDigitalBoard * settings().SW_DIG_IN_Boards);
    });
}

Result<void> StoreSWDigXref()
{
    return checkWasRead(digitalLineFile).and_then([] {
        return storeArray(digitalLineFile, arrays().digitalLines);
    });
}

Result<void> LoadMaintDIO()
{
    std::ranges::fill(arrays().maintDigIO, TMaintDigIO{});
    return noteRead(maintenanceFile, loadArray(maintenanceFile, arrays().maintDigIO));
}

Result<void> StoreMaintDIO()
{
    return checkWasRead(maintenanceFile).and_then([] {
        return storeArray(maintenanceFile, arrays().maintDigIO);
    });
}

Result<void> LoadGlobalFlags()
{
    arrays().globalFlags = 0;
    return readRecords<u32>(flagFile, 1, [](int, u32 stored) { arrays().globalFlags = stored; });
}

// A test may change them in every step. An outage is reported once.
Result<void> StoreGlobalFlags()
{
    const Result<void> stored =
        updateRecords<u32>(flagFile, {0, 1}, [](int, u32 &flags) { flags = arrays().globalFlags; });
    return std::exchange(*flagsAreBehind, !stored) ? Result<void>() : stored;
}

void storeMissedGlobalFlags()
{
    if (*flagsAreBehind)
        std::ignore = StoreGlobalFlags();
}

} // namespace engine::base
