/*
 * Counts down a waiting time that stands still while a board has its first set-up.
 */
#include "engine/link/firmware/setuptime.h"

#include "engine/base/timing/clocks.h"
#include "engine/link/firmware/download.h"

namespace engine::link {

bool SetUpTime::isNow()
{
    bool isFirstOfBoard = false;
    // try_emplace keeps the number first seen for a board: after 4, a later 5 doesn't count.
    for (const auto &[board, number] : setUpsUnderWay())
        isFirstOfBoard |= m_firstSetUps.try_emplace(board, number).first->second == number;
    return isFirstOfBoard;
}

Patience::Patience(quint64 ms) : m_leftMs(ms), m_askedAtMs(base::GetTickCount64ms()) {}

bool Patience::isOver()
{
    const quint64 now = base::GetTickCount64ms();
    const quint64 passed = now - std::exchange(m_askedAtMs, now);
    // Capped, as an unsigned value would wrap: 30 left and 50 passed give 0.
    if (!m_setUpTime.isNow())
        m_leftMs -= std::min(passed, m_leftMs);
    return m_leftMs == 0;
}

} // namespace engine::link
