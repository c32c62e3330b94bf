/*
 * Answers the datagrams of a simulated FRA controller. receive() checks the framing, logs what is
 * not routine, and sends a prepared answer if one is queued or else the one that answer() works
 * out. A sweep runs on the block that was last loaded: start() lays out its frequencies, and each
 * inquiry then takes one step through them or reports the status. The state, the problem and the
 * loaded block are shared by all these steps. After a restart the system must be set before a
 * start is granted.
 */
#include "simulator/fra/controller.h"

#include "platform/bytes.h"

#include <numbers>

namespace simulator {
namespace {

using platform::valueAt;
using records::FraState;

// Requests have even types, and most answers carry the type plus one, so an inquiry of type 2002
// is answered with 2003. File answers and the answers to the two restarts keep the type of the
// request.
enum Type : quint16 {
    Files = 100,
    Activity = 102,
    SetSystem = 104,
    Version = 106,
    Inquire = 2002,
    SetMux = 2004,
    Load = 2006,
    Control = 2008,
    TestMode = 2010,
    RestartExperiment = 2012,
    RestartCommands = 0xFFFF,
};
enum Command : quint16 { Start = 0, Suspend = 2, Resume = 4, Stop = 6 };
enum Report : quint16 { Status = 1, DataPoint = 3, WantsSystem = 5, WantsDownload = 7, WavePoint = 13 };

using Header = std::array<quint16, 3>;

constexpr quint16 commandVersionRequest = 2, testModeAnswer = 11;
// Bounds the memory of a long run. Later requests are still answered, but no longer logged.
constexpr std::size_t mostRequestsKept = 10'000;

// The result owns a copy of the bytes, so a temporary such as the result of status() can be
// passed.
QByteArray dataOf(const auto &record)
{
    return platform::bytesOf(record).toByteArray();
}

QByteArray dataIf(bool condition)
{
    return condition ? "OK" : "";
}

bool isRoutine(const FraController::Message &request)
{
    // The length is given because the literal begins with a zero byte, at which a plain string
    // would end. The two bytes are the big-endian opcode of a data block.
    const bool isDataBlock = request.type == Files && request.data.startsWith(QByteArrayView("\0\3", 2));
    return request.type == Inquire || request.type == Activity || isDataBlock;
}

} // namespace

QByteArray FraController::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    const auto [type, subType, size] = valueAt<Header>(bytes);
    // The datagram must be exactly as long as its header says: with a size of 100 it has 106
    // bytes. Any other length gets no reply and is not logged.
    if (bytes.size() != qsizetype(sizeof(Header) + size))
        return {};
    const Message request{type, subType, bytes.last(size).toByteArray()};
    if (!isRoutine(request) && requests.size() < mostRequestsKept)
        requests.push_back(request);

    std::optional<Message> reply;
    // A prepared answer bypasses answer(), so the request changes nothing here, although it has
    // been logged.
    if (nextAnswers.empty()) {
        reply = answer(request);
    } else {
        reply = nextAnswers.front();
        nextAnswers.pop_front();
    }
    if (!reply)
        return {};
    return dataOf(Header{reply->type, reply->subType, quint16(reply->data.size())}) + reply->data;
}

// The frequencies and the next point are left alone, as start() replaces them. The wish for a
// download also survives this; only the restart requests in answer() clear it.
void FraController::restart()
{
    state = FraState::Idle;
    problem = records::FraProblem::None;
    loaded = {};
    m_isFraSystem = false;
}

std::optional<FraController::Message> FraController::answer(const Message &request)
{
    // For RestartCommands the sum wraps from 0xFFFF to 0, but that case answers with the request's
    // own numbers.
    const auto type = quint16(request.type + 1), subType = quint16(request.subType + 1);
    switch (request.type) {
    case Files:
        // A refusal is empty data and is still sent as an answer. Only a subtype unknown to the
        // file service ends in silence.
        if (const auto data = fileService.serve(request.subType, request.data))
            return Message{Files, subType, *data};
        break;
    case Activity:
        return Message{type, subType, QByteArray("Reply from TrevikCMD").leftJustified(100, '\0')};
    case SetSystem:
        // Any other data is acknowledged too, but inquiries then ask for the system again.
        m_isFraSystem = request.data == "\x07\xD0";
        return Message{type, subType};
    case Version:
        return Message{type, subType,
                       dataOf(request.subType == commandVersionRequest ? commandVersion : experimentVersion)};
    case Inquire:
        // Only subtype 0 moves the sweep on. Any other gets two zeros and leaves the state as it
        // is.
        return request.subType == 0 ? inquiry() : Message{type, WavePoint, dataOf(std::array{0.f, 0.f})};
    case SetMux:
        // Only the channel changes within the loaded block. The cell is looked up at each point,
        // so this takes effect even during a sweep.
        loaded.MuxChannel = valueAt<quint32>(request.data);
        return Message{type, 0, dataIf(true)};
    case Load: {
        // A block of the wrong size is refused and leaves the earlier one in force.
        const bool accepts = !refusesLoad && request.data.size() == sizeof loaded;
        if (accepts)
            loaded = valueAt<formats::FraLoadBlock>(request.data);
        return Message{type, 0, dataIf(accepts)};
    }
    case Control:
        return control(request.subType);
    case TestMode:
        return Message{type, testModeAnswer};
    case RestartExperiment:
    case RestartCommands:
        restart();
        wantsDownload = false;
        return Message{request.type, request.subType};
    }
    return std::nullopt;
}

// A start is refused with data; a suspension and a resumption are granted with data.
FraController::Message FraController::control(quint16 command)
{
    // Stays false for a stop and for a suspension or resumption that does not fit the state; these
    // are answered without data.
    bool withData = false;
    if (command == Start) {
        withData = !start();
    } else if (command == Stop) {
        state = FraState::Idle;
        problem = records::FraProblem::None;
    } else if (command == Suspend && state == FraState::Active) {
        state = FraState::Suspended;
        withData = true;
    } else if (command == Resume && state == FraState::Suspended) {
        state = FraState::Active;
        withData = true;
    }
    return {Control + 1, quint16(command + 1), dataIf(withData)};
}

bool FraController::start()
{
    // Worked out before anything changes, so that a refused start leaves the present sweep
    // untouched. A suspended sweep is no obstacle: it is replaced and begins at its first point.
    auto frequencies = sweepFrequencies(loaded.InitFreq, loaded.FinalFreq, loaded.StepsPerDecade);
    if (refusesStart || !m_isFraSystem || state == FraState::Active || frequencies.empty())
        return false;
    m_frequencies = std::move(frequencies);
    m_nextPoint = 0;
    m_started = Clock::now();
    state = FraState::Active;
    return true;
}

FraController::Message FraController::inquiry()
{
    constexpr quint16 type = Inquire + 1;
    // These wishes come before any point or status, and the download before the system.
    if (wantsDownload || !m_isFraSystem)
        return {type, wantsDownload ? WantsDownload : WantsSystem};
    // With 5 points allowed, the sixth inquiry gets a status that is still Active, and so do the
    // later ones until the limit is raised. This also holds back the completion if the limit
    // equals the number of frequencies.
    if (state != FraState::Active || m_nextPoint >= pointsAllowed)
        return {type, Status, dataOf(status())};

    const auto cell = connectedCell();
    // Checked before the cell, so a sweep that has handed out all its points completes even if the
    // cell has gone by then.
    if (m_nextPoint == m_frequencies.size()) {
        state = FraState::Complete;
    } else if (!cell) {
        state = FraState::Problem;
        problem = records::FraProblem::VoltageNotBalanced;
    } else {
        // The index moves on before measure() reads the status, so the first point reports step 1.
        // For the same reason the state is set first: the last point can then itself carry
        // Complete.
        const double hertz = m_frequencies[m_nextPoint++];
        if (completesWithLastPoint && m_nextPoint == m_frequencies.size())
            state = FraState::Complete;
        return {type, DataPoint, dataOf(measure(*cell, hertz))};
    }
    return {type, Status, dataOf(status())};
}

std::optional<CellImpedance> FraController::connectedCell() const
{
    if (outsideCell)
        return outsideCell();
    // Channels 0 to 31 have a cell; from 32 on there is none.
    return loaded.MuxChannel < cells.size() ? std::optional(cells[loaded.MuxChannel]) : std::nullopt;
}

records::TFRA01_Recv FraController::status() const
{
    const auto elapsed = std::chrono::duration_cast<std::chrono::seconds>(Clock::now() - m_started);
    const quint32 seconds = state == FraState::Idle ? 0 : quint32(elapsed.count());
    // The record counts channels from 1 and the loaded block from 0, so channel 0 is reported as
    // 1. Without a cell the voltage is 0.
    return {
        .Stat1 = state,
        .Stat2 = problem,
        .MuxChan = loaded.MuxChannel + 1,
        .StepNum = quint32(m_nextPoint),
        .TestTime = seconds,
        .StepTime = seconds,
        .PolarVolt = float(connectedCell().value_or(CellImpedance{.voltage = 0}).voltage),
        .AmpCmd = loaded.Amplitude,
        .VoltGain = 1,
        .CurGain = 1,
        .ShuntVal = loaded.CurrentRange == formats::fraRange30mA ? 100.f : 1.f,
        .Testermode = loaded.InFCal ? records::FraMode::FCalibration : records::FraMode::Measurement,
    };
}

records::TFRA01_Recv FraController::measure(const CellImpedance &cell, double hertz) const
{
    // Ohm's law with complex numbers: an amplitude of 0.01 across 0.05 - 0.05i ohms gives a
    // current of 0.1 + 0.1i, so its magnitude is about 0.141 and its angle +45 degrees.
    const std::complex<double> impedance = cell.at(hertz), current = double(loaded.Amplitude) / impedance;
    records::TFRA01_Recv point = status();
    point.Freq = float(hertz);
    point.AmpRead = point.RVolt = loaded.Amplitude;
    point.ACcur = float(std::abs(current));
    point.RCur = float(current.real());
    point.ICur = float(current.imag());
    point.RImped = float(impedance.real());
    point.IImped = float(impedance.imag());
    point.CurrAng = float(std::arg(current) * 180 / std::numbers::pi);
    return point;
}

} // namespace simulator
