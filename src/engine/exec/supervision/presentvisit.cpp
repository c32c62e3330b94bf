/*
 * Compares the pass's reading with the status record in the board's memory, to learn whether the
 * channel is still in the same visit. A departure is kept in wasLeftSince, which spares further
 * looks until the loaded step is cleared.
 */
#include "engine/exec/supervision/presentvisit.h"

#include "engine/base/timing/clocks.h"
#include "engine/start/board/boardmemory.h"
#include "platform/bytes.h"
#include "records/layouts.h"
#include "records/samevisit.h"

namespace engine::exec {

std::optional<records::VBchInfoType> askForStatusInVisit(Pass &pass)
{
    constexpr quint64 leastGapMs = 1000; // each look takes the board's time from its data points
    THandleProcData &data = pass.data;
    const quint64 now = base::GetTickCount64ms();
    if (!start::boardsAreVerified() || data.wasLeftSince || now - data.lookedIntoMemoryMs < leastGapMs)
        return {};
    // Noted before the read, so that a failed one also waits a full second.
    data.lookedIntoMemoryMs = now;
    pass.EndFired = true;
    // Must be a copy: pass.status is a live reference, and may have moved on once the memory has
    // been read.
    const records::VBchInfoType reading = pass.status;
    const auto memory =
        start::readBoardMemory(pass.channel, start::boardStatusAddress, sizeof(records::chInfoType));
    if (!memory)
        return {};
    records::VBchInfoType present{};
    records::UnpackStatusRecord(present, platform::valueAt<records::chInfoType>(*memory));
    data.wasLeftSince = !isSameVisit(reading, present);
    // The board may have waited, and another step's data points have come.
    const bool isInStep = !data.wasLeftSince && pass.status.Step == reading.Step;
    return isInStep && link::runs(link::modeOf(present)) ? std::optional(present) : std::nullopt;
}

} // namespace engine::exec
