#pragma once

#include <QString>

#include <optional>

// A fixed output that a partner program, above all the calibration program, asks of one channel.
namespace frontend {

struct MaintenanceOutput {
    enum Mode { Current, CurrentToo, Voltage, Power, Resistance, ExternalRange, WithoutSetPoint };

    int mode = Current; // one above these sends no output
    bool charge = false;
    int range = 4;
    float value = 0;
};

// Mode, range, value and "C" or "D", with a tab behind each.
std::optional<MaintenanceOutput> parseMaintenance(QStringView text);

// Power and resistance have 32 bits, the others 16. Nothing for what the channel can't do, or when it or the
// value leaves a divisor 0.
std::optional<quint32> setPointOf(int channel, const MaintenanceOutput &output);

// Sends the channel's calibration and limits, and then the output. False when its board has missed any of
// them; the channel is then stopped.
bool ApplyRemoteMaintenance(int channel, const MaintenanceOutput &output);

} // namespace frontend
