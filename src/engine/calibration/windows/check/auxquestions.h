#pragma once

#include <QString>

#include <optional>

// The auxiliary inputs that a channel's specifications name. They count from 1; 0 is none.
namespace engine::calibration {

QString auxText(int number);
qint16 auxNumberIn(const QString &text);

// What the operator has not answered validly stays as it is.
struct TemperatureAnswers {
    std::optional<int> input;
    std::optional<QString> maximum; // degrees Celsius, as shown
};
// `present` is the input that the channel has.
TemperatureAnswers askForTemperatureSafety(int channel, int present);
std::optional<int> askForMonitoredInput();

} // namespace engine::calibration
