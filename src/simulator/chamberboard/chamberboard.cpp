/*
 * Keeps one 16-bit word for each analog output and turns it into volts. A command that sets an
 * output stores its word and reports the new voltage to `changed`, if that is set.
 */
#include "simulator/chamberboard/chamberboard.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

constexpr quint8 setOutput = 40; // plus the position
constexpr int wordAt = 16;
constexpr double voltsPerCount = 10.4 / 65535;
constexpr double offsetVolts = 0.1;

} // namespace

void ChamberBoard::reset()
{
    Device::reset();
    // The outputs fall back to 0.1 V without a call of `changed`.
    m_words = {};
}

double ChamberBoard::volts(int position) const
{
    // Word 0 gives 0.1 V and word 65535 gives 10.5 V.
    return m_words.at(std::size_t(position)) * voltsPerCount + offsetVolts;
}

Device::Frames ChamberBoard::poll()
{
    return {reply(Status, QByteArray(1, 0).append(char(statusClass)))};
}

Device::Frames ChamberBoard::carryOut(QByteArrayView frame)
{
    // Command 42 is position 2. Commands below 40 give a negative position, hence the signed type.
    const int position = quint8(frame[commandAt]) - setOutput;
    if (position >= 0 && position < std::ssize(m_words)) {
        const auto word = platform::valueAt<quint16>(frame, wordAt);
        // The word is stored in any case, but only a different one is reported.
        if (std::exchange(m_words[std::size_t(position)], word) != word && changed)
            changed(position, volts(position));
    }
    return {reply(Acknowledged)};
}

} // namespace simulator
