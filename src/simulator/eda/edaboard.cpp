/*
 * Plays an impedance analyzer board: it loads a DSP program, connects a cell and sweeps it over
 * frequencies. After reset() the stages run from Booted through WantsSegment and Loaded to
 * Running, and only the last one lets a sweep begin. Commands go through carryOut() and change the
 * state; poll() reports it. During a sweep poll() shows the point at m_nextPoint, and only an
 * acknowledgement moves on to the next.
 */
#include "simulator/eda/edaboard.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

using platform::valueAt;

constexpr int boardNumber = 63, segmentCount = 9;
constexpr std::size_t commandsKept = 10'000;

// carryOut() looks at one byte of the command, where StartDsp and Acknowledge are both 255.
// takeCommand() reads two bytes and so tells them apart.
enum Command : quint16 {
    Measure = 8,
    Select = 15,
    FileBlock = 16,
    LastFileBlock = 17,
    Reset = 101,
    Start = 102,
    Acknowledge = 255, // or, without a channel, "ask for the segments"
    StartDsp = 0xFFFF,
};
constexpr quint8 startDspMark = 0xFE;

// A request
constexpr int channelAt = 16, blockAt = 17, selectionAt = 24, enableAt = 28;
constexpr int amplitudeAt = 24, firstFrequencyAt = 32, lastFrequencyAt = 36, stepsAt = 40;

// The data of a reply
constexpr int dataSize = 256, classAt = 1, bootStateAt = 2, isNewAt = 3, wantedAt = 5, loadingAt = 6;
constexpr int stateAt = 22, testStatusAt = 24, testTimeAt = 32, stepTimeAt = 36, voltageAt = 52;
constexpr int frequencyAt = 56, realAt = 68, imaginaryAt = 72, shuntAt = 88, voltageGainAt = 92;
constexpr int currentGainAt = 96, acVoltageAt = 128, acCurrentAt = 132;
constexpr quint8 dspRuns = 3, noSegment = 255;
constexpr qint32 tenthsPerPoint = 2;

// T cannot be deduced from the value, so each call has to name the type and with it the number of
// bytes. The data keeps its size as long as the value fits in behind `offset`.
template<typename T>
void put(QByteArray &data, int offset, std::type_identity_t<T> value)
{
    data.replace(offset, sizeof value, platform::bytesOf(value));
}

} // namespace

EdaBoard::EdaBoard() : Device(boardNumber)
{
    // The cells get 0.02, 0.03 and so on up to 0.09 ohm, so a result shows which one was measured.
    for (double series = cells.front().series; CellImpedance & cell : cells) {
        cell.series = series;
        series += 0.01;
    }
}

void EdaBoard::reset()
{
    Device::reset();
    // A new board starts as Running; after a reset the program has to be loaded again before it
    // measures.
    m_stage = Stage::Booted;
    m_segment = 1;
    m_state = State::Idle;
    selected.reset();
    dspProgram.clear();
}

bool EdaBoard::takesForPoll(QByteArrayView frame) const
{
    return quint8(frame[channelAt]) != startDspMark;
}

Device::Frames EdaBoard::poll()
{
    // A held-up sweep stays Active but gives status data, and so asks for no acknowledgement.
    if (m_state != State::Active || testStatus != 0 || m_nextPoint >= pointsAllowed)
        return {reply(Status, statusData())};
    m_wantsAcknowledgement = true;
    return {reply(Status, pointData())};
}

Device::Frames EdaBoard::carryOut(QByteArrayView frame)
{
    // File blocks are sorted out first, so lostCommands cannot swallow them. A lost command gets
    // no reply and is not recorded in `commands`.
    if (const auto command = quint8(frame[commandAt]); command == FileBlock || command == LastFileBlock)
        takeBlock(frame, command == LastFileBlock);
    else if (const auto lost = std::ranges::find(lostCommands, command); lost != lostCommands.end())
        return lostCommands.erase(lost), Frames();
    else
        takeCommand(frame);
    return {reply(Status, statusData())};
}

void EdaBoard::takeBlock(QByteArrayView frame, bool isLast)
{
    // A block at the wrong time changes nothing, though carryOut() still answers it with the
    // status.
    if (m_stage != Stage::WantsSegment)
        return;
    dspProgram += frame.sliced(blockAt).toByteArray().left(valueAt<quint16>(frame, lengthAt));
    while (isLast && dspProgram.endsWith('\0'))
        dspProgram.chop(1);
    // The ninth last block takes m_segment from 9 to 10, which ends the loading.
    if (isLast && ++m_segment > segmentCount)
        m_stage = Stage::Loaded;
}

void EdaBoard::takeCommand(QByteArrayView frame)
{
    // Beyond the limit commands are still carried out, just not recorded.
    if (commands.size() < commandsKept)
        commands.push_back(frame.toByteArray());
    switch (valueAt<quint16>(frame, commandAt)) {
    // Unlike reset(), this command keeps the program and the selected cell and only ends the
    // sweep.
    case Reset:
    case Start:
        m_state = State::Idle;
        m_wantsAcknowledgement = false;
        testStatus = 0;
        break;
    case Select:
        selected.reset();
        // Cells count from 1 in the request. 0 wraps to the largest quint32 and so selects none,
        // as does 9.
        if (const auto cell = valueAt<quint32>(frame, selectionAt) - 1;
            cell < cells.size() && valueAt<qint32>(frame, enableAt))
            selected = int(cell);
        break;
    case Measure:
        m_amplitude = valueAt<float>(frame, amplitudeAt);
        m_frequencies =
            sweepFrequencies(valueAt<float>(frame, firstFrequencyAt), valueAt<float>(frame, lastFrequencyAt),
                             valueAt<float>(frame, stepsAt));
        m_nextPoint = 0;
        // An empty sweep becomes Active too, and its first poll already reports the end.
        m_state = selected && m_stage == Stage::Running ? State::Active : State::Idle;
        break;
    case Acknowledge:
        if (m_stage == Stage::Booted && valueAt<quint16>(frame, channelAt) == 0)
            m_stage = Stage::WantsSegment;
        else if (std::exchange(m_wantsAcknowledgement, false) && m_nextPoint++ == m_frequencies.size())
            m_state = State::Complete;
        break;
    case StartDsp:
        if (m_stage == Stage::Loaded)
            m_stage = Stage::Running;
    }
}

QByteArray EdaBoard::statusData() const
{
    QByteArray data(dataSize, 0);
    put<quint8>(data, classAt, statusClass);
    put<quint8>(data, bootStateAt, m_stage == Stage::Running ? dspRuns : 0);
    put<quint8>(data, wantedAt, m_stage == Stage::WantsSegment ? quint8(m_segment) : noSegment);
    put<quint8>(data, loadingAt, m_stage == Stage::Loaded ? 0 : noSegment);
    // For a client that must cope with an old point's state: it shows between an acknowledgement
    // and the next point.
    const bool isBehindPoint = tellsOfLastPoint && m_state != State::Complete && m_nextPoint > 0;
    put<State>(data, stateAt, isBehindPoint ? State::DataPointReceived : m_state);
    put<qint32>(data, testStatusAt, testStatus);
    put<float>(data, voltageAt, selected ? float(cells.at(*selected).voltage) : 0);
    return data;
}

// Behind the last point comes the report of the end.
QByteArray EdaBoard::pointData() const
{
    QByteArray data = statusData();
    put<quint8>(data, classAt, 0);
    // Only the data say Complete here; m_state follows when the report is acknowledged.
    if (m_nextPoint >= m_frequencies.size() || !selected) {
        put<State>(data, stateAt, State::Complete);
        return data;
    }
    const double frequency = m_frequencies[m_nextPoint];
    const std::complex<double> impedance = cells.at(*selected).at(frequency);
    put<quint8>(data, isNewAt, 1);
    // The third point, at index 2, comes at 3 * 2 = 6 tenths.
    put<qint32>(data, testTimeAt, qint32(m_nextPoint + 1) * tenthsPerPoint);
    put<qint32>(data, stepTimeAt, tenthsPerPoint);
    put<float>(data, frequencyAt, float(frequency));
    put<float>(data, realAt, float(impedance.real()));
    put<float>(data, imaginaryAt, float(impedance.imag()));
    for (const int offset : {shuntAt, voltageGainAt, currentGainAt})
        put<float>(data, offset, 1);
    put<float>(data, acVoltageAt, m_amplitude);
    // Ohm's law with the magnitude: an amplitude of 0.01 across 0.05 ohm gives 0.2.
    put<float>(data, acCurrentAt, float(m_amplitude / std::abs(impedance)));
    return data;
}

} // namespace simulator
