#include "engine/link/smartbattery/modules.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/smartbattery/scanning.h"
#include "platform/oneof.h"

namespace engine::link {
namespace {

using records::TSMBPosStatus;
using namespace SmbModule;

enum Command : quint8 { Verify = 2, Program = 3, Run = 4 };

constexpr int supervisionPlace = 820;
constexpr int supervisionSlot = 51;
constexpr quint32 commandIntervalMs = 5;
constexpr quint32 scanListIntervalMs = 30'000;
constexpr int maxProgrammings = 10;

bool isInTransfer(const TSMBPosStatus &module)
{
    return module.State == VerifyingClient || module.State == ProgrammingClient;
}

// Whether the module has missed its last list: what it sends has other fields.
bool hasOtherList(int smbBoard, int position)
{
    constexpr int errorsOfAChange = 4;
    const TSMBPosStatus &status = smbStatusOf(smbBoard, position);
    const auto stats = std::span(status.FieldStat).first(fieldsOf(smbSetupOf(smbBoard, position)).size());
    return status.ErrorCount > errorsOfAChange && std::ranges::any_of(stats, [](quint8 stat) {
               return platform::isOneOf(stat, WrongRegister, WrongByteCount);
           });
}

void renewScanList(int smbBoard, int position, TSMBPosStatus &module)
{
    const quint32 now = platform::tick32();
    if (smbSetupOf(smbBoard, position).num_of_fields > 0 && module.HeaderState != HeaderListSent
        && !isReadUnderWay(smbBoard, position) && !module.Busy
        && (module.TimeOfLastScanList == 0 // never
            || GetTickDiff(module.TimeOfLastScanList, now) > scanListIntervalMs)
        && SmbPositionInUse(smbBoard, position)) {
        queueScanList(smbBoard, position, smbSetupOf(smbBoard, position));
        module.TimeOfLastScanList = now;
    }
}

// Takes the module's next command, and counts the attempts in PAC.
std::optional<Command> takeNextCommand(TSMBPosStatus &module, bool boardIsInTransfer)
{
    if (module.State == VerifyOk || (module.State == BootLoaderRunning && !boardIsInTransfer)) {
        module.PAC = 0;
        return module.State == VerifyOk ? Run : Verify;
    }
    if (module.State == VerifyFailed && module.PAC < maxProgrammings) {
        ++module.PAC;
        return Program;
    }
    return module.State == ProgrammingDone ? std::optional(Verify) : std::nullopt;
}

void supervise(int smbBoard)
{
    records::TSMBstatus &board = base::arrays().smbStatus[smbBoard];
    const bool boardIsInTransfer = std::ranges::any_of(board.Pos, isInTransfer);
    const bool mayCommand = GetTickDiff(board.TimeOfLastCmd, platform::tick32()) > commandIntervalMs;
    for (int position = 0; position < records::smbPositionsPerBoard && !isInTransfer(board.Pos[position]);
         ++position) {
        TSMBPosStatus &module = board.Pos[position];
        const bool lacksList = isReading(module.State) ? hasOtherList(smbBoard, position)
                                                       : module.State == ClientIdle && !boardIsInTransfer;
        if (lacksList)
            renewScanList(smbBoard, position, module);
        else if (isReading(module.State))
            module.TimeOfLastScanList = 0;
        if (const auto command = mayCommand ? takeNextCommand(module, boardIsInTransfer) : std::nullopt) {
            queueModuleCommand(smbBoard, position, *command);
            board.TimeOfLastCmd = platform::tick32();
            return;
        }
    }
}

} // namespace

void SuperviseSmbModules(int board)
{
    const base::ProfileBracket bracket(supervisionSlot);
    base::guarded(supervisionPlace, [smbBoard = smbIndexOf(board)] {
        if (smbGeneration(smbBoard) > 1)
            return supervise(smbBoard);
        for (int position = 0; position < records::smbPositionsPerBoard; ++position) {
            if (hasOtherList(smbBoard, position))
                renewScanList(smbBoard, position, smbStatusOf(smbBoard, position));
        }
    });
}

} // namespace engine::link
