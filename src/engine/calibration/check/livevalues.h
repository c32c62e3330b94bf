#pragma once

#include "engine/calibration/check/manualrun.h"

// What the check window shows of a channel.
namespace engine::calibration {

enum class Quantity { Current, Voltage, Power, BridgePower };

struct LiveValues {
    QString Iout, Iin, Vin;
    QString current, voltage, power, resistance, bridgePower;
    std::optional<Quantity> culprit; // of a channel in Problem
};
LiveValues liveValuesOf(const ManualSetting &setting);

QString hexWord(quint16 word);

// Those of the ranges 3 to 1 that the channel's board offers for a manual run.
std::vector<int> lowerRangesOf(int channel);
// For charging and discharging; the second is empty when the range has no ratio.
std::array<QString, 2> fullScaleTexts(int channel, int range);

} // namespace engine::calibration
