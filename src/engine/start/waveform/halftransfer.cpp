/*
 * Writes one half of the ring, its steps and then its end records, to a board and makes sure that
 * the board holds them. sendHalf builds a HalfTransfer, whose run sends, verifies and repeats both
 * while the verification fails, until it gives up. The first sending is fast where the board and
 * the settings allow it; a repeat goes in segments. Verification reads the memory back and, for a
 * fast transfer, compares checksums in place of the records. Each verification leaves its outcome
 * in m_finding and m_sums, from which run picks the Delivery.
 */
#include "engine/start/waveform/halftransfer.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/commands/memory.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/dumps.h"
#include "engine/start/board/verification.h"
#include "engine/start/events.h"
#include "engine/start/waveform/block.h"
#include "platform/bytes.h"

namespace engine::start {
namespace {

using namespace records;
using base::debugSettings;
using platform::bytesOf;

enum ProfileSlot { StepsSlot = 92, RecordsSlot = 93, VerifySlot = 94 };

enum Event : int {
    RecordDiffers = 146,
    StepDiffers = 156,
    ReadBackFailed = 547,
    GivenUp = 551,
    ResendVerified = 554,
    NotVerified = 555,
    ChecksumUnread = 558,
    StaleRecords = 559,
    WrongGotos = 560,
};

// The values are bits: a half with both a wrong step and a wrong record gives 1 | 2 = 3. Unread
// comes alone.
enum Finding : int { AsSent = 0, WrongStep = 1, WrongRecord = 2, Unread = 4 };

// With this setting even a second generation board gets its half in segments and has its records
// read back.
constexpr int slowJumpMethod = 6;
constexpr int recordsPerHalf = levelsPerBlock * recordsPerLevel;
constexpr int stampOffset = offsetof(dlERParam, WorkArea) + 13;
// The one stamp of each level that the board adds up.
constexpr int summedStampOffset = (recordsPerLevel - 1) * sizeof(dlERParam) + offsetof(dlERParam, WorkArea);

bool matches(const dlAlgParam &sent, const dlAlgParam &held)
{
    return isHeldAs(sent, held);
}

// The stamp has to agree as well, so a record that matches otherwise but comes from another
// download counts as different.
bool matches(const dlERParam &sent, const dlERParam &held)
{
    return isHeldAs(sent, held) && bytesOf(sent)[stampOffset] == bytesOf(held)[stampOffset];
}

class HalfTransfer
{
public:
    // The image is copied because a fast transfer writes stamps into it. That happens once, so a
    // resend carries the same stamps as the first sending.
    HalfTransfer(int channel, quint32 block, const HalfImage &image)
        : m_channel(channel),
          m_first(halfOf(block) * levelsPerBlock),
          m_image(image),
          m_fast(link::IsSecondGenBoard(channel) && debugSettings().BlockJumpMethod != slowJumpMethod)
    {
        if (m_fast)
            stamp(block);
    }

    Delivery run();

private:
    // Block 1 goes to half 0 and starts at firstStepAddress; block 2 goes to half 1 and starts
    // levelsPerBlock steps further on.
    quint16 stepsAddress() const { return quint16(firstStepAddress + m_first * sizeof(dlAlgParam)); }
    void tell(Event event, int p1 = 0, int p2 = 0) const;
    void note(Event event, int p1 = 0, int p2 = 0) const;
    void stamp(quint32 block);
    void sendFast() const;
    void sendInSegments(float pauseSeconds);
    bool verify(bool log);
    int VerifyWaveformHalf(bool log) const;
    template<typename Record>
    bool compare(QByteArrayView sent, QByteArrayView held, bool log) const;
    ChecksumResult verifyChecksums() const;
    ChecksumResult verifyChecksum(int offset, Event mismatch) const;

    const int m_channel;
    const int m_first; // index in the ring
    HalfImage m_image;
    // No reply is awaited, and two checksums stand in for reading the end records back.
    const bool m_fast;
    // Set by sendInSegments alone and true until then, as sendFast passes no failure on. It counts
    // only where boards are not verified.
    bool m_wasTaken = true;

    // Of the last verification
    int m_finding = AsSent;
    ChecksumResult m_sums = ChecksumResult::Equal;
};

Delivery HalfTransfer::run()
{
    constexpr float firstPause = 0.001f, resendPause = 0.02f, beforeResend = 0.05f;
    m_fast ? sendFast() : sendInSegments(firstPause);

    const base::ProfileBracket bracket(VerifySlot);
    if (verify(true))
        return Delivery::Held;
    note(NotVerified, m_finding, int(m_sums));

    const auto resend = [&](bool log) {
        link::waitForBoardOf(m_channel, beforeResend);
        sendInSegments(resendPause);
        return verify(log);
    };
    if (resend(true)) {
        note(ResendVerified);
        return Delivery::Held;
    }
    // The earlier tries have told what they found, so this one does so only if all events are
    // logged.
    if (resend(debugSettings().LogAllEvents))
        return Delivery::Held;
    reportChannelEvent(m_channel, GivenUp);
    // Judged by the last try alone. A wrong step or record is an answer too: m_finding is then 1
    // to 3 and m_sums is Equal.
    const bool wasAnswered =
        m_finding != Unread && (m_sums == ChecksumResult::Equal || m_sums == ChecksumResult::Different);
    return wasAnswered ? Delivery::Differs : Delivery::Unanswered;
}

bool HalfTransfer::verify(bool log)
{
    m_finding = VerifyWaveformHalf(log);
    // Checksums are asked for only if nothing has differed so far. Equal otherwise clears the
    // result of an earlier try, which run would mistake for this one's when it chooses between
    // Differs and Unanswered.
    m_sums = m_finding == AsSent ? verifyChecksums() : ChecksumResult::Equal;
    return m_finding == AsSent && m_sums == ChecksumResult::Equal;
}

// Of what a bad cable brings as often as it likes. Only a half that is given up is a fault of the tester.
void HalfTransfer::tell(Event event, int p1, int p2) const
{
    reportChannelEvent(m_channel, {.SysEventType = EventType::Normal,
                                   .SysEventID = event,
                                   .P1 = p1,
                                   .P2 = p2,
                                   .isCausedOutside = true});
}

void HalfTransfer::note(Event event, int p1, int p2) const
{
    if (debugSettings().LogAllEvents)
        tell(event, p1, p2);
}

// A half that is left over from an earlier block shows by its stamps.
void HalfTransfer::stamp(quint32 block)
{
    // The numbering runs on from block to block and wraps at 256: with n records in a half, block
    // b starts at b * n modulo 256.
    auto sequence = quint8(block * recordsPerHalf);
    for (LevelRecords &level : m_image.records) {
        for (dlERParam &record : level)
            setSequenceStamp(record, sequence++);
        // The sequence has already moved on, so 1 is taken off to repeat the stamp of the level's
        // last record in the byte that the checksum covers.
        platform::writableBytesOf(level)[summedStampOffset] = char(sequence - 1);
    }
}

// What could not be sent shows in the verification.
void HalfTransfer::sendFast() const
{
    const auto send = [&](ProfileSlot slot, QByteArrayView bytes, quint16 address) {
        const base::ProfileBracket bracket(slot);
        return link::SendChannelDataFast(m_channel, bytes, address, debugSettings().FastTxSegDelayMS2,
                                         link::FastFrame::SubCommand7);
    };
    // The records go out only if the steps did, and the wait follows only if both did.
    if (send(StepsSlot, bytesOf(m_image.steps), stepsAddress())
        && send(RecordsSlot, bytesOf(m_image.records), levelRecordsAddress(m_first)))
        link::waitForBoardOf(m_channel,
                             (debugSettings().FastTxSegDelayMS2 + debugSettings().FastTxSegDelayMS3) / 1e6);
}

void HalfTransfer::sendInSegments(float pauseSeconds)
{
    // If the steps are not taken, the records are not sent at all.
    m_wasTaken =
        writeBoardMemory(m_channel, stepsAddress(), bytesOf(m_image.steps), pauseSeconds)
        && writeBoardMemory(m_channel, levelRecordsAddress(m_first), bytesOf(m_image.records), pauseSeconds);
    if (m_wasTaken)
        letBoardSettle(m_channel);
}

int HalfTransfer::VerifyWaveformHalf(bool log) const
{
    // Without verification, a half counts as held if its writes were taken. For a fast transfer
    // verifyChecksums still follows.
    if (!boardsAreVerified())
        return m_wasTaken ? AsSent : Unread;
    const int pieceSize = base::settings().SystemType == 0 ? 480 : 256;
    const auto steps = readBoardMemoryInPieces(m_channel, stepsAddress(), sizeof m_image.steps, pieceSize);
    // A failure to read the steps skips the second read and passes into `ends`, so one test covers
    // both reads. A fast transfer asks for 0 bytes of records and leaves them to the checksums.
    const auto ends = steps.and_then([&](const QByteArray &) {
        return readBoardMemoryInPieces(m_channel, levelRecordsAddress(m_first),
                                       m_fast ? 0 : sizeof m_image.records, pieceSize);
    });
    if (!ends) {
        if (log)
            tell(ReadBackFailed, ends.error().code);
        return Unread;
    }
    const bool sameSteps = compare<dlAlgParam>(bytesOf(m_image.steps), *steps, log);
    const bool sameRecords = compare<dlERParam>(bytesOf(m_image.records), *ends, log);
    return (sameSteps ? AsSent : WrongStep) | (sameRecords ? AsSent : WrongRecord);
}

// Goes by the number of whole records read back, not by the number sent, so an empty `held` counts
// as equal. The first difference ends the comparison, and only that one is told and dumped.
template<typename Record>
bool HalfTransfer::compare(QByteArrayView sent, QByteArrayView held, bool log) const
{
    constexpr bool isStep = std::is_same_v<Record, dlAlgParam>;
    for (int index = 0; index < held.size() / qsizetype(sizeof(Record)); ++index) {
        const auto ours = platform::valueAt<Record>(sent, index * sizeof(Record));
        const auto theirs = platform::valueAt<Record>(held, index * sizeof(Record));
        if (matches(ours, theirs))
            continue;
        if (log) {
            // A step is numbered by its place in the ring, a record by its place in the half:
            // index 3 of the second half gives levelsPerBlock + 3 for a step but 3 for a record.
            const int number = isStep ? m_first + index : index;
            tell(isStep ? StepDiffers : RecordDiffers, number);
            DumpBoardTransfer(m_channel, isStep ? DumpKind::LevelStep : DumpKind::LevelRecord, bytesOf(ours),
                              bytesOf(theirs), number);
        }
        return false;
    }
    return true;
}

ChecksumResult HalfTransfer::verifyChecksums() const
{
    if (!m_fast)
        return ChecksumResult::Equal;
    // The stamps come first: unless they are known to be this block's, the gotos of the records
    // prove nothing about it.
    const ChecksumResult stamps = verifyChecksum(summedStampOffset, StaleRecords);
    return stamps == ChecksumResult::Equal ? verifyChecksum(offsetof(dlERParam, SGoto), WrongGotos) : stamps;
}

// Over the byte at `offset` of each level's records.
ChecksumResult HalfTransfer::verifyChecksum(int offset, Event mismatch) const
{
    // Each byte has to count as 0 to 255. Where char is signed, a byte of 200 would otherwise add
    // -56.
    quint16 sum = 0;
    for (const LevelRecords &level : m_image.records)
        sum += quint8(bytesOf(level)[offset]);
    const ChecksumResult result =
        CheckBoardChecksum(m_channel, {quint16(levelRecordsAddress(m_first) + offset), levelsPerBlock}, sum);
    if (result != ChecksumResult::Equal)
        note(result == ChecksumResult::Different ? mismatch : ChecksumUnread, int(result));
    return result;
}

} // namespace

void setSequenceStamp(dlERParam &record, quint8 stamp)
{
    platform::writableBytesOf(record)[stampOffset] = char(stamp);
}

Delivery sendHalf(int channel, quint32 block, const HalfImage &image)
{
    return HalfTransfer(channel, block, image).run();
}

} // namespace engine::start
