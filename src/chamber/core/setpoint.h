#pragma once

#include <QtGlobal>

#include <optional>

namespace chamber {

inline constexpr float coldest = -273; // °C; a reading or a set point at or below it is none

// What the tester asks of a chamber. A value that it leaves open is not there, and is never sent.
struct SetPoint {
    std::optional<float> celsius;
    std::optional<float> humidity; // %RH
    float rampRate = 0;            // °C a minute
    quint16 outputs = 0;
    quint16 outputMask = 0xFFFF; // these outputs stay as they are

    bool isEmpty() const { return !celsius && !humidity; }
    bool namesOutputs() const { return outputMask != 0xFFFF; }
};

// How the tester writes an open value, for the types whose chambers have a rule for it.
inline constexpr float openTemperature = -500, openHumidity = -1;

struct Reading {
    std::optional<float> celsius;
    std::optional<float> humidity;
    quint16 inputs = 0;
};

} // namespace chamber
