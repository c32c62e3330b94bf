/*
 * Packs the voltage and current of each sample into blocks that share the header of their step.
 * add() fills the open block and closes it when full, and takeBlockBefore() hands out the closed
 * ones, oldest first.
 */
#include "simulator/board/sampler.h"

#include "platform/bytes.h"
#include "records/boardmessage.h"
#include "records/status.h"

namespace simulator {

constexpr int pairsPerBlock = 244;

void Sampler::beginStep(const records::chInfoType &status)
{
    // Replaces the open block, so pairs not yet closed are lost; call closeBlock() first to keep
    // them.
    m_open = {.Chan = status.Chan,
              .RF1 = status.RF1,
              .Step = status.Step,
              .Range = status.MRBstate,
              .Rec_Number = quint32(status.Rec_Number) - 1};
}

void Sampler::add(const records::chInfoType &status)
{
    const std::array<quint16, 2> pair{status.voltage, status.current};
    std::ranges::copy(platform::bytesOf(pair), m_open.Readings + sizeof pair * m_open.PairCount++);
    ++m_open.DPCount;
    if (m_open.PairCount == pairsPerBlock)
        closeBlock();
}

void Sampler::closeBlock()
{
    if (m_open.PairCount > 0)
        m_closed.push_back(m_open);
    // DPCount runs on through the step, so it tells where the next block ends.
    m_open.PairCount = 0;
}

std::optional<records::THighSpeedDP> Sampler::takeBlockBefore(qint64 recordNumber)
{
    // With Rec_Number 9 and DPCount 244 the block ends at 253 and is handed out from record 254
    // on.
    if (m_closed.empty()
        || qint32(m_closed.front().Rec_Number) + qint64(m_closed.front().DPCount) >= recordNumber)
        return std::nullopt;
    const records::THighSpeedDP block = m_closed.front();
    m_closed.pop_front();
    return block;
}

} // namespace simulator
