#pragma once

#include "formats/expression/expression.h"
#include "records/forward.h"
#include "records/readings.h"

namespace engine::exec {

// The values that a formula's names have on one channel. Its readings are those of `status`, which must
// outlive this; everything else is read live.
class ChannelItems final : public formats::ItemSource
{
public:
    ChannelItems(int channel, const records::VBchInfoType &status) : m_channel(channel), m_status(status) {}

    int channel() const { return m_channel; }
    const records::VBchInfoType &status() const { return m_status; }
    const records::ChannelMeasurements &readings();
    std::optional<double> valueOf(const formats::Item &item) override;
    bool hasArrived(const formats::Item &item) override;

private:
    int m_channel;
    const records::VBchInfoType &m_status;
    std::optional<records::ChannelMeasurements> m_readings;
};

// Whether the channel has what a formula names, be it silent for now. What it lacks counts as 0, but for a
// single auxiliary input, which fails.
bool hasItem(int channel, const formats::Item &item);

// `number` counts from 1. A value that somebody else has set as a single counts with the digits of which it
// is sure.
double userVariable(int channel, int number);

// The channel's CAN position, from 0; -1 without one.
int canPositionOf(int channel);

} // namespace engine::exec
