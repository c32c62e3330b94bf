#pragma once

#include "records/boardmessage.h"
#include "records/forward.h"

#include <deque>
#include <optional>

namespace simulator {

// Collects the samples of a step that reports at the maximum rate, one a tick, into blocks.
class Sampler
{
public:
    // `status` is that of the data point with which the step begins.
    void beginStep(const records::chInfoType &status);
    void add(const records::chInfoType &status);
    void closeBlock();

    // The oldest closed block, if it lies before that record.
    std::optional<records::THighSpeedDP> takeBlockBefore(qint64 recordNumber);

private:
    records::THighSpeedDP m_open{};
    std::deque<records::THighSpeedDP> m_closed;
};

} // namespace simulator
