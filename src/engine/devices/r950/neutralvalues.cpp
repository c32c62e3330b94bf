/*
 * Keeps the adjust values a processor had before its calibration in a file per board, and gives
 * them back if the calibration didn't end properly. KeepAuxAdjust writes the file and
 * ForgetAuxAdjust removes it. The waiting set names the boards whose file is to be given back; it
 * is filled from the disk once and then kept up by these functions. returnKeptAuxAdjusts works
 * through it from the event loop with giveBack.
 */
#include "engine/devices/r950/neutralvalues.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/state/shared.h"
#include "engine/devices/r950/auxprocessors.h"
#include "engine/devices/r950/events.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "records/devices/r950.h"

#include <QObject>
#include <set>

namespace engine::devices {
namespace {

using Config = records::ETHERCONFIG_STRUCT_T;

constexpr int neutralValuesPlace = 1281;

struct State {
    QObject context;
    std::optional<std::set<int>> waiting; // boards; unknown until the first look at the disk
};
constinit UnitOf<State> state;

QString pathOf(int board)
{
    // File names count from 1: board 0 has R950BeforeCalibration1.cfg.
    return base::systemFile(QString("R950BeforeCalibration%1.cfg").arg(board + 1));
}

std::set<int> &waitingBoards()
{
    if (!state->waiting) {
        state->waiting.emplace();
        for (int board = 0; board < base::shared().boards.count(); ++board) {
            if (platform::fileExists(pathOf(board)))
                state->waiting->insert(board);
        }
    }
    return *state->waiting;
}

Result<Config> keptOf(int board)
{
    return platform::readFile(pathOf(board)).and_then([&](const QByteArray &bytes) -> Result<Config> {
        if (bytes.size() != sizeof(Config))
            return failure(pathOf(board)
                           + " is damaged. Check the processor's calibration, and delete the file.");
        return platform::valueAt<Config>(bytes);
    });
}

bool areEqual(const Config &one, const Config &other)
{
    return platform::bytesOf(one) == platform::bytesOf(other);
}

// Other values than the neutral ones are somebody's later choice, or those of another processor in its place.
Result<void> giveBack(int board)
{
    return keptOf(board).map([&](const Config &kept) {
        Config held{};
        // No answer is no failure: file and waiting entry stay, and a later call tries again.
        if (!GetAuxPICAdjust(board, held))
            return;
        // If 30000 was kept as the scalar and the board holds 32767 with offset 0, the rest being
        // equal, the kept values go back. If it holds 31000, they are left alone and the file is
        // dropped.
        if (areEqual(held, neutralAuxAdjust(kept))) {
            held = kept;
            // SetAuxPICAdjust puts the board's answer in held, so the second test shows whether
            // the values were taken.
            if (!SetAuxPICAdjust(board, held) || !areEqual(held, kept))
                return;
        }
        if (areEqual(held, kept))
            base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                                  .SysEventID = ProcessorEvent::CalibrationUndone,
                                  .Brd = board});
        ForgetAuxAdjust(board);
    });
}

} // namespace

Unit &neutralValuesUnit()
{
    return state;
}

Config neutralAuxAdjust(Config config)
{
    constexpr quint16 neutralScalar = 32767;
    config.Vsense_Scalar = neutralScalar;
    config.Vsense_Offset = 0;
    return config;
}

Result<Config> KeepAuxAdjust(int BoardNum, const Config &held)
{
    const Result<Config> before = waitingBoards().contains(BoardNum) ? keptOf(BoardNum) : held;
    return before.and_then([&](const Config &kept) {
        // A board still neutral from an interrupted calibration holds nothing worth keeping, so
        // the values in the file stay the lasting ones. Otherwise what it holds now is newer and
        // replaces them.
        const Config &lasting = areEqual(held, neutralAuxAdjust(kept)) ? kept : held;
        return platform::replaceFile(pathOf(BoardNum), platform::bytesOf(lasting)).map([&] {
            // Only once the file is written. While its calibration runs the board must not be
            // waiting, or returnKeptAuxAdjusts would undo the neutral values under it.
            waitingBoards().erase(BoardNum);
            return lasting;
        });
    });
}

void ForgetAuxAdjust(int BoardNum)
{
    waitingBoards().erase(BoardNum);
    base::guarded(neutralValuesPlace, [&] { return platform::removeFile(pathOf(BoardNum)); });
}

void ReturnAuxAdjustLater(int BoardNum)
{
    waitingBoards().insert(BoardNum);
}

void returnKeptAuxAdjusts()
{
    const auto returnThem = [] {
        // Goes through a copy, because giveBack takes boards out of the set, and the polling
        // during its requests may change it too.
        for (const int board : std::set(waitingBoards())) {
            // One that fails is told of once, and tried again at the next start.
            if (!base::guarded(neutralValuesPlace, [&] { return giveBack(board); }))
                waitingBoards().erase(board);
        }
    };
    if (!waitingBoards().empty())
        QMetaObject::invokeMethod(&state->context, returnThem, Qt::QueuedConnection);
}

} // namespace engine::devices
