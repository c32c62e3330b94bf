#pragma once

#include "engine/exec/supervision/procdata.h"
#include "engine/link/commands/memory.h"
#include "platform/bytes.h"
#include "records/forward.h"
#include "records/procedures/compiled.h"

namespace engine::exec {

// What a pulse step's compiled type says that its two levels are.
namespace PulseLevels {
enum : int { Currents = 1, Powers = 3 };
}

// Tables in a board's memory, with a word for each step.
inline constexpr int rawCurrentTable = 302, calibratedCurrentTable = 558;

// `step` counts from 0. Returns whether the board has acknowledged the entry.
bool writeEntry(int channel, int table, int step, const auto &entry)
{
    const auto address = quint16(table + step * int(sizeof entry));
    return link::SendChannelDataSegments(channel, platform::bytesOf(entry), address, 0.02f).has_value();
}

constexpr int pulseLevelsOf(const records::dlAlgParam &step)
{
    return step.SType >> 8 & 7;
}

// Gives the conductance, with 16 binary places.
quint32 EncodeResistanceLimit(double span, double scale, double R);

// Turns set points into the limit words of a channel's loaded step. One that doesn't fit leaves its word as
// it is.
class LimitWords
{
public:
    explicit LimitWords(int channel);

    void setCurrent(double amperes);
    bool setVoltage(double volts); // whether it fits
    // Sets all values that are given, by the rules of the loaded function or pulse step.
    void set(const formats::SetPointValues &values);
    // On a channel that has none below 0, a formula says -1 to leave the voltage as it is.
    static bool sets(const records::TVBChParm &parameters, std::optional<float> volts);

    double fullScale() const;                  // in amperes, of the step's range
    float largestCurrent() const;              // in amperes, that the channel may have in that
    bool changed() const { return m_changed; } // against what was last sent
    bool outOfRange() const { return m_outOfRange; }

    // What a board keeps beside each step's limits: its current as given, and as its output needs it.
    struct CurrentWords {
        quint16 raw, calibrated;
    };
    std::optional<CurrentWords> currentWords() const { return m_currentWords; }

private:
    template<typename Word>
    std::optional<Word> fitted(double raw);
    std::optional<quint16> currentCode(double raw);
    template<typename Word>
    void store(std::size_t offset, std::optional<Word> word); // in dlAlg, whose words are not aligned

    double rawCurrent(double amperes) const;
    double rawVoltage(double volts) const;
    double rawPower(double watts) const;
    void setFunctionCurrent(double amperes);
    void setCalibratedVoltage(double volts);
    void setLowLevel(double level);
    const records::CdParm &sideOf(int channel) const;

    int m_channel;
    THandleProcData &m_data;
    const records::TVBChParm &m_parameters;
    bool m_changed = false;
    bool m_outOfRange = false;
    std::optional<CurrentWords> m_currentWords;
};

} // namespace engine::exec
