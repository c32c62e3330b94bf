/*
 * Drives environmental chambers through analog outputs and infers their temperature from what the
 * boards acknowledge. SetEvChmbrVB moves a chamber through its states: a new set point becomes a
 * DacValue, is stored and sent by a forced pass, and later calls read it back. A pass walks over
 * the boards as a small state machine in `pass`, where goOn names the next frame and advancePass
 * sends it once its pause is over. `outputs` links the two halves: sendOutput notes acknowledged
 * values there, and hasOutput judges by them. The exported functions count chambers from 1,
 * whereas `pass` and `outputs` count from 0.
 */
#include "frontend/startup/boards/type18.h"

#include "boards/naming.h"
#include "formats/config/recordfile.h"
#include "frontend/startup/boards/messages.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/mainwindow.h"
#include "frontend/startup/values/conversions.h"
#include "platform/bytes.h"
#include "platform/time/clock.h"
#include "platform/time/datetime.h"
#include "records/devices/chambermode.h"
#include "records/devices/type18chamber.h"
#include "records/position.h"

namespace frontend {
namespace {

Q_LOGGING_CATEGORY(lcChambers, "trevik.frontend.type18")

using records::TEVChamberStatus;
using records::Type18ChamberRecord;

constexpr quint64 passIntervalMs = 5000;
constexpr quint64 framePauseMs = 50;
constexpr quint64 startPauseMs = 100;
constexpr int pollTimeOutMs = 170;
constexpr int blockTimeOutMs = 50;
// An acknowledgement older than this no longer proves an output. Passes renew it about every 5 s,
// so several may fail before the temperature counts as unknown.
constexpr quint64 readingLastsMs = 90'000;
constexpr float reachedWithin = 2; // degrees

// A chamber goes from NewSetPoint to Sent to Reached. SetEvChmbrVB does nothing in Reached, so a
// changed set point takes effect only once the state is back at NewSetPoint.
enum EVState : quint8 { NewSetPoint = 0, Sent = 1, Reached = 2, SentAgain = 4 };
enum Command : quint8 { Start = 8, SetOutput = 40, Poll = 255 };

// One round over the boards. It sends one frame a call, so that its pauses don't hold up the channels'
// polling.
struct Pass {
    enum Next { PollBoard, SendOutput, StartProgram };

    bool isRunning = false;
    Next next = PollBoard;
    int chamber = 0; // from 0
    quint64 notBefore = 0;
    // Start of the latest pass. Empty means that the next pass is due at once.
    std::optional<quint64> LastType18Tick;
} pass;

struct Outputs {
    struct Acknowledged {
        quint16 value = 0;
        quint64 tick = 0;
    };
    std::map<int, Acknowledged> acknowledged; // by chamber, from 0
    // An entry exists from the first failure until the board takes an output again. Its value
    // turns true once the alert is posted, so one silence gives one alert.
    std::map<int, bool> silentBoards;         // whether the operator knows
} outputs;

bool isType18()
{
    return settings().Environmental_Chamber == records::AnalogChambers;
}

QString configPath()
{
    return systemFile(u"Type18Chamber.cfg");
}

void save(int chamber)
{
    if (const auto saved = SaveType18ChamberConfig(chamber); !saved)
        qCWarning(lcChambers).noquote() << saved.error();
}

// Sets up the next step. The pass ends here too: a chamber past the last one clears isRunning, so
// callers may simply count on.
void goOn(Pass::Next next, int chamber, quint64 pauseMs = 0)
{
    pass.next = next;
    pass.chamber = chamber;
    pass.notBefore = platform::tick64() + pauseMs;
    pass.isRunning = state().type18Chambers.has(chamber);
}

bool downloadProgram(int board)
{
    mainWindow().showStatus(QString("Download board:   %1").arg(board + 1));
    const auto sent = DownloadFileToBoard(board, paths().TrevikPath + "\\v5_cntl8.bin", blockTimeOutMs);
    if (!sent)
        mainWindow().showStatus(sent.error());
    return sent.has_value();
}

// Decides what the board gets next. One that answers gets its eight outputs, one whose loader
// answers gets the program and then its start, and any other is skipped until the next pass.
void pollBoard(int board, int firstChamber)
{
    const MasterMessage poll = MasterMessage(board).set(Poll, {255, 128, board, 240});
    const quint16 outcome = SendMsgText(platform::bytesOf(poll.bytes), pollTimeOutMs);
    // try_emplace leaves an existing entry alone, so an operator who has been told is not told
    // again.
    if (outcome != Answered)
        outputs.silentBoards.try_emplace(board);
    if (outcome == AnsweredByLoader) { // it was reset, and its outputs with it
        // The old acknowledgements would otherwise pass for outputs that the reset has cleared.
        // Erasing a chamber that has no entry does no harm.
        for (int chamber = firstChamber; chamber < firstChamber + chambersPerBoard; ++chamber)
            outputs.acknowledged.erase(chamber);
    }
    if (outcome == Answered)
        goOn(Pass::SendOutput, firstChamber, framePauseMs);
    else if (outcome == AnsweredByLoader && downloadProgram(board))
        goOn(Pass::StartProgram, firstChamber, startPauseMs);
    else
        goOn(Pass::PollBoard, firstChamber + chambersPerBoard);
}

// Sends one chamber's DacValue, low byte first: 0x1234 goes out as 0x34, 0x12. The command carries
// the place on the board, so chamber 10 (from 0) gets 40 + 2 = 42.
void sendOutput(int board, int chamber)
{
    constexpr int markAt = 46;
    const quint16 value = state().type18Chambers[chamber].DacValue;
    MasterMessage message(board);
    message.set(quint8(SetOutput + chamber % chambersPerBoard), {17, value & 0xFF, value >> 8})
        .bytes[markAt] = '0';
    if (isTaken(SendPreparedMessage(message))) {
        // Stores the value that was sent, not a reference to DacValue, so that hasOutput notices
        // when the record has changed since. A refused frame leaves the earlier entry to age.
        outputs.acknowledged[chamber] = {value, platform::tick64()};
        outputs.silentBoards.erase(board);
    } else {
        outputs.silentBoards.try_emplace(board);
    }
    // After the board's last chamber the next board is polled: from chamber 7, 8 % 8 is 0, so
    // chamber 8 starts with PollBoard.
    goOn((chamber + 1) % chambersPerBoard ? Pass::SendOutput : Pass::PollBoard, chamber + 1, framePauseMs);
}

void startProgram(int board, int firstChamber)
{
    SendPreparedMessage(
        MasterMessage(board).set(Start, {0, 0, 7, 226, 4, 50, '0', '0', '0', '0', '0', '0', '0', '0'}));
    // The board has its program but no outputs yet. Clearing the tick makes a new pass due as soon
    // as this one ends, instead of after the rest of the 5 s.
    pass.LastType18Tick.reset();
    goOn(Pass::PollBoard, firstChamber + chambersPerBoard);
}

void advancePass()
{
    if (!pass.isRunning || platform::tick64() < pass.notBefore)
        return;
    // Boards have consecutive addresses. With Type18BrdNum 55, chamber 9 (from 0) lies on board
    // 56.
    const int board = settings().Type18BrdNum + pass.chamber / chambersPerBoard;
    switch (pass.next) {
    case Pass::PollBoard:
        return pollBoard(board, pass.chamber);
    case Pass::SendOutput:
        return sendOutput(board, pass.chamber);
    case Pass::StartProgram:
        return startProgram(board, pass.chamber);
    }
}

// Clicks come later: a question that opens here would hold up the channels until somebody answers.
void waitAndAdvancePass()
{
    DoEventsVB();
    platform::sleepMs(1);
    advancePass();
}

// Scales the set point linearly to counts, stores it and sends it. With Tmin 0, Tmax 100, DacGain
// 60000 and DacOffset 100, a set point of 25 gives 0.25 * 60000 + 100 = 15100.
void sendSetPoint(int chamber, TEVChamberStatus &status, Type18ChamberRecord &record)
{
    constexpr float none = -273.15f; // or less: by such a step channels only wait for each other
    if (status.SetTemp <= none) {
        status.ChamberState = Sent;
        return;
    }
    const float share = (status.SetTemp - record.Tmin) / (record.Tmax - record.Tmin);
    const float counts = share * record.DacGain + record.DacOffset;
    // Equal Tmin and Tmax divide by zero. The state then stays NewSetPoint, so the next call tries
    // again with whatever limits the record has by then.
    if (!std::isfinite(counts))
        return;
    record.DacValue = quint16(std::nearbyint(std::clamp<double>(counts, 0, rawFullScale)));
    save(chamber);
    // What the board acknowledged before must not vouch for this set point, even if the value is
    // the same. Only the pass that follows can enter it again.
    outputs.acknowledged.erase(chamber - 1);
    HandleType18(true);
    // Set whether or not the board took the value. readBack finds out, and alerts the operator if
    // it did not.
    status.ChamberState = Sent;
}

// Tells whether the board has lately confirmed exactly this value. An absent, different or
// outdated entry all count as no.
bool hasOutput(int chamber, quint16 value)
{
    const auto found = outputs.acknowledged.find(chamber - 1);
    return found != outputs.acknowledged.end() && found->second.value == value
           && platform::tick64() - found->second.tick < readingLastsMs;
}

int boardOfChamber(int chamber)
{
    return settings().Type18BrdNum + (chamber - 1) / chambersPerBoard;
}

void nameSilentBoard(int chamber)
{
    const int board = boardOfChamber(chamber);
    const auto silent = outputs.silentBoards.find(board);
    // std::exchange marks the board as told and returns the earlier mark, so the alert below is
    // posted once until sendOutput erases the entry.
    if (silent == outputs.silentBoards.end() || std::exchange(silent->second, true))
        return;
    postAlert(boards::boardWithAddress(board)
              + QString(" does not take the set point of chamber %1, whose temperature is unknown. Check the "
                        "board's connection.")
                    .arg(chamber));
}

// Without a confirmed output the reading is zeroed, time included. With one, ReadingMode 0
// computes the temperature from the output; in other modes ActTemp stays as it is and just gets a
// new time.
void readBack(int chamber, TEVChamberStatus &status, const Type18ChamberRecord &record)
{
    if (!hasOutput(chamber, record.DacValue)) {
        status.ReadTime = 0;
        status.ActTemp = 0;
        return nameSilentBoard(chamber);
    }
    if (record.ReadingMode == 0) {
        // The inverse of sendSetPoint: 15100 counts with gain 60000 and offset 100 give a share of
        // 0.25, which is 25 degrees between 0 and 100.
        const double share = (double(record.DacValue) - record.DacOffset) / record.DacGain;
        const double degrees = (record.Tmax - record.Tmin) * share + record.Tmin;
        // A DacGain of 0 ends up here. The return comes before the time is stamped, so the old
        // reading does not look fresh.
        if (!std::isfinite(degrees))
            return;
        status.ActTemp = float(std::nearbyint(degrees * 100) / 100);
    }
    status.ReadTime = platform::now();
    save(chamber);
    // A set point beyond the output's range was clamped, so its computed temperature may stay too
    // far off and the state remains Sent.
    if (std::abs(status.SetTemp - status.ActTemp) < reachedWithin)
        status.ChamberState = Reached;
}

} // namespace

Result<void> LoadType18ChamberConfig()
{
    // Reset before the mode is checked, so that no pass or acknowledgement outlives a reload in
    // any mode.
    pass = {};
    outputs = {};
    if (!isType18())
        return {};
    auto &chambers = state().type18Chambers;
    // Filled in first, so that a chamber for which no stored record is handed over keeps a usable
    // scale: 0 to 100 degrees over the full output range.
    std::ranges::fill(chambers, Type18ChamberRecord{.Tmax = 100, .DacGain = rawFullScale, .Factor2 = 1});
    return formats::readRecords<Type18ChamberRecord>(
        configPath(), chambers.count(),
        [&](int index, const Type18ChamberRecord &stored) { chambers[index] = stored; });
}

Result<void> SaveType18ChamberConfig(int chamber)
{
    const auto &chambers = state().type18Chambers;
    if (!isType18() || chamber > chambers.count())
        return {};
    // Chamber 3 gives the range {2, 1}. A chamber of 0 or less, such as allChambers, gives {0,
    // count}.
    const formats::RecordRange range{std::max(chamber - 1, 0), chamber > 0 ? 1 : chambers.count()};
    return formats::updateRecords<Type18ChamberRecord>(
        configPath(), range, [&](int index, Type18ChamberRecord &stored) { stored = chambers[index]; });
}

void SetEvChmbrVB(int chamber)
{
    if (!isType18() || !state().type18Chambers.has(chamber - 1) || !state().EVChamberStatus.has(chamber))
        return;
    TEVChamberStatus &status = state().EVChamberStatus[chamber];
    // SentAgain is read back in the same way as Sent, so it is folded into it first.
    if (status.ChamberState == SentAgain)
        status.ChamberState = Sent;
    if (status.ChamberState == NewSetPoint)
        sendSetPoint(chamber, status, state().type18Chambers[chamber - 1]);
    else if (status.ChamberState == Sent)
        readBack(chamber, status, state().type18Chambers[chamber - 1]);
}

// Unforced, it sends at most one frame and returns, so it has to be called again and again.
// Forced, it returns only when a whole pass is over.
void HandleType18(bool force)
{
    if (!isType18())
        return;
    // A new pass must not cost a board that has just been loaded its start.
    while (force && pass.isRunning && pass.next == Pass::StartProgram)
        waitAndAdvancePass();
    const quint64 now = platform::tick64();
    const bool isDue = !pass.LastType18Tick || now - *pass.LastType18Tick >= passIntervalMs;
    // A forced call restarts a running pass from chamber 0, since the changed output may belong to
    // a chamber that the pass has already left behind. An unforced one lets it finish.
    if (force || (isDue && !pass.isRunning)) {
        pass.LastType18Tick = now;
        goOn(Pass::PollBoard, 0);
    }
    advancePass();
    while (force && pass.isRunning)
        waitAndAdvancePass();
}

// The chamber must exist, since its record is indexed unchecked; StopEVChamber makes sure of that.
Result<void> SwitchOffType18(int chamber)
{
    state().type18Chambers[chamber - 1].DacValue = 0;
    const Result<void> saved = SaveType18ChamberConfig(chamber);
    outputs.acknowledged.erase(chamber - 1);
    HandleType18(true);
    // The entry was erased above, so only an answer from this pass counts. An unconfirmed output
    // outweighs a failure to store, which is returned only when the chamber is really off.
    if (!hasOutput(chamber, 0))
        return failure(boards::boardWithAddress(boardOfChamber(chamber))
                       + QString(" does not answer, so chamber %1 stays as it is. Switch it off by hand.")
                             .arg(chamber));
    return saved;
}

void StopEVChamber(int channel)
{
    if (!isType18() || !state().positions.has(channel))
        return;
    const int chamber = state().positions[channel].EVchamber;
    // The count includes the channel itself, so any number but 1 means that other channels still
    // need the chamber.
    if (!state().type18Chambers.has(chamber - 1)
        || std::ranges::count(state().positions, chamber, &records::VBPositionData::EVchamber) != 1)
        return;
    if (const Result<void> done = SwitchOffType18(chamber); !done)
        qCWarning(lcChambers).noquote() << done.error();
}

} // namespace frontend
