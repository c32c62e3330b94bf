/*
 * Locks the doors by a board command and opens them again after a countdown. A bolt order that the
 * board answers outside its loader is also stored as a byte, from which LoadDoors sets
 * mayBeLocked. SendDoorLock leaves the shared state alone, while DoorUnlockCountdown advances its
 * seconds and, once the bolts have opened, resets it.
 */
#include "engine/link/commands/doors.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/base/stores/recordfiles.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/requests.h"

namespace engine::link {
namespace {

enum class Bolt : quint8 { Open = 0, Closed = 0xF0 };

constexpr QStringView doorsFile = u"Doors.cfg"; // a byte: whether they are locked
constexpr int doorsPlace = 870;
constexpr quint8 doorCommand = 56;
constexpr int boltOffset = 25;
constexpr int countdownSeconds = 600;
constexpr int secondsPerStep = 5;
constexpr int windowIndent = 16;

constinit UnitOf<Doors> state;

// Returns whether the board has heard the command. In its loader it answers too, but moves nothing.
bool sendBolt(int board, Bolt bolt)
{
    MsgType message = boardRequest(board, doorCommand);
    put<Bolt>(message, boltOffset, bolt);
    if (const Outcome outcome = SendBoardMessage(message);
        !wasAnswered(outcome) || outcome == Outcome::WantsFirmware)
        return false;
    // Stored only behind the answer, so an order that the board missed leaves the old byte in
    // place.
    base::guarded(doorsPlace, [&] {
        return base::updateRecords<quint8>(doorsFile, {0, 1},
                                           [&](int, quint8 &locked) { locked = bolt == Bolt::Closed; });
    });
    return true;
}

} // namespace

Unit &doorsUnit()
{
    return state;
}

Doors &doors()
{
    return *state;
}

bool canMoveBolts(int board)
{
    const quint8 link = transport().linkOf({quint8(board)}).state;
    return link > LinkRecord::inLoader && link != LinkRecord::neverAnswered && !isBeingSetUp(board)
           && !awaitsSetUp(board);
}

Result<void> LoadDoors()
{
    return base::readRecords<quint8>(doorsFile, 1,
                                     [](int, quint8 locked) { *state = {.mayBeLocked = locked != 0}; });
}

bool SendDoorLock(int board)
{
    return sendBolt(board, Bolt::Closed);
}

void DoorUnlockCountdown(int board)
{
    if (state->locked)
        return ShowStatusText({});
    // From 0, the first call shows 595 seconds, and the 120th reaches 600 and shows 0. When the
    // bolts can't be moved then, the sum grows on to 605, and each further call checks again.
    state->seconds += secondsPerStep;
    const QString text =
        QString("Doors will unlock in %1 seconds").arg(std::max(countdownSeconds - state->seconds, 0));
    ShowStatusText(text);
    neighbours::watchdogs().showDoorCountdown(QString(windowIndent, u' ') + text);
    // The reset also clears mayBeLocked and lets the next countdown begin at 0.
    if (isUnlockingOverdue() && canMoveBolts(board) && sendBolt(board, Bolt::Open))
        *state = {};
}

bool isUnlockingOverdue()
{
    return state->seconds >= countdownSeconds;
}

} // namespace engine::link
