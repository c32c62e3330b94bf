#pragma once

#include "engine/calibration/channel/maintenance.h"

// Running a channel by hand.
namespace engine::calibration {

enum class ControlMode { Output, Current, Voltage, Power, Resistance, ECC, ELC, SimpleCal };

struct ManualSetting {
    int channel = 0;
    Direction direction = Direction::Charge;
    int range = metrology::fullRange;
    ControlMode mode = ControlMode::Current;
    bool ignoresSafeties = false;
};

// The current of the selected range, by the ratios of the direction's own record.
double rangeMaximum(const ManualSetting &setting);

struct SetValue {
    double value = 0;           // as far as the channel reaches
    std::optional<qint64> word; // of the modes that have one
    quint32 wide = 0;           // power and resistance, with 16 bits of fraction
};

struct ValueRefusal {
    QString sentence;
    bool exceedsSafety = false;
};

tl::expected<SetValue, ValueRefusal> CheckSetValue(const ManualSetting &setting, double value);

// Refuses what can't be run by hand now, whatever the value.
Result<void> checkStart(const ManualSetting &setting);
// Takes the channel and drives it until haltChannel. For SimpleCal it only sends the calibration. Fails
// unless the board has the channel's safe voltages, and has answered.
Result<void> startManualRun(const ManualSetting &setting, const SetValue &value);

// The channel that the operator arrives at on the way from `previous` to `wanted`, which may lie one beyond
// either end. It is `previous` when the way down finds none that is Available.
int chooseChannel(int previous, int wanted);
int firstAvailableChannel();

} // namespace engine::calibration
