#pragma once

#include "formation/core/model.h"
#include "formation/core/testerconfig.h"
#include "records/channelstate.h"
#include "records/forward.h"

namespace formation {

// A cell as the operator sees it while its tray runs.
struct CellReading {
    double Voltage = 0, Current = 0;
    // Ah and Wh; of the last charge or discharge while the cell rests, as far as it was seen.
    std::optional<double> Capacity, Energy;
    int Step = 0; // from 1
    int Cycle = 0;
    quint8 BMode = 0; // see formats::mode
    ChannelState BState = ChannelState::Available;
    QString Mode, State, FaultState;
    double StepTime = 0, TestTime = 0; // seconds

    bool isConnected() const; // current can flow
};

// Takes over what the tester publishes of the cell's channel.
void update(CellReading &reading, const ChannelConfig &config, const records::chInfoType &info,
            const Cell &cell);

// "1d 12:00:00"
QString FormatDuration(double seconds);
// With four digits, and as many decimals; "-" without a value.
QString formatReading(std::optional<double> value);

} // namespace formation
