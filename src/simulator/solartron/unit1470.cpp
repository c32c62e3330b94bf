#include "simulator/solartron/unit1470.h"

#include "platform/bytes.h"

#include <QtEndian>

namespace simulator {
namespace {

using Constant = std::complex<float>; // a + j b f

constexpr qsizetype frameLengthAt = 4, payloadAt = 6, frameOverhead = 8, itemsAt = 9, constantsAt = 289;
constexpr qsizetype mostCommandsKept = 10'000;
constexpr char calibrationRequest[] = "CH1;YR;";
enum Tag : char { VoltageExponent = 16, CurrentExponent = 17, EndOfTest = 32, StepState = 35 };
constexpr int voltageExponent = 4, ranges = 6;
constexpr double signalVolts = 0.01, leakagePerHertz = 1.34E-10;
constexpr Constant voltageConstant(1.02f, 2E-6f);

Constant currentConstant(int range)
{
    return Constant(0.98f, -3E-6f) * float(std::pow(10, 1 - range));
}

std::complex<double> at(Constant constant, double hertz)
{
    return {constant.real(), constant.imag() * hertz};
}

QByteArray bigEndian(qint16 value)
{
    return platform::bytesOf(qToBigEndian(value)).toByteArray();
}

QByteArray tag(Tag code, int value)
{
    return QByteArray("\x80\0", 2).append(code).append(char(value));
}

QByteArray frameOf(const QByteArray &items)
{
    const QByteArray payload = QByteArray(itemsAt - payloadAt, 0) + items;
    return QByteArray("\x55\x55\0\0", 4) + bigEndian(qint16(payload.size() + frameOverhead)) + payload
           + "\xAA\xAA";
}

QByteArray calibration()
{
    std::array<Constant, 2 + 2 * ranges> constants{voltageConstant};
    for (int range = 1; range <= ranges; ++range)
        constants[1 + range] = currentConstant(range);
    return QByteArray(constantsAt - itemsAt, 0).append(platform::bytesOf(constants));
}

} // namespace

Unit1470::Unit1470(quint32 address, CellSource cell)
    : Peer(address, {.tcp = {usualPort}}), m_cell(std::move(cell))
{}

void Unit1470::restart()
{
    m_received.clear();
    m_news.clear();
    m_step = Step::None;
}

std::optional<GpibConverter::Channels> Unit1470::outputsAt(double hertz) const
{
    const std::optional<CellImpedance> cell = m_step == Step::Hold ? m_cell() : std::nullopt;
    if (!cell)
        return std::nullopt;
    const std::complex amperes =
        signalVolts * (1.0 / cell->at(hertz) + std::complex(0.0, leakagePerHertz * hertz));
    return {{signalVolts / at(voltageConstant, hertz), amperes / at(currentConstant(m_range), hertz)}};
}

QByteArray Unit1470::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    QByteArray replies;
    m_received.append(bytes);
    while (m_received.size() >= frameOverhead) {
        const qsizetype length =
            std::max<qsizetype>(qFromBigEndian<quint16>(&m_received[frameLengthAt]), frameOverhead);
        if (m_received.size() < length)
            break;
        if (m_received.startsWith("\x55\x55") && m_received.first(length).endsWith("\xAA\xAA"))
            replies += answer(m_received.sliced(payloadAt, length - frameOverhead));
        m_received.remove(0, length);
    }
    return replies;
}

QByteArray Unit1470::answer(const QByteArray &command)
{
    const QByteArray reply = frameOf(carryOut(command));
    if (!isTerse || command.startsWith("GR"))
        return reply;
    return command == calibrationRequest ? frameOf({}) + reply : QByteArray();
}

QByteArray Unit1470::carryOut(const QByteArray &command)
{
    if (command.startsWith("GR"))
        return stateReport();
    if (commands.size() == mostCommandsKept)
        commands.removeFirst();
    commands << command;
    if (command == calibrationRequest && !withholdsCalibration)
        return calibration();
    if (command.startsWith("RI")) {
        m_range = command.mid(2, 1).toInt();
    } else if (command == "CH1;CC;") {
        m_news = tag(VoltageExponent, voltageExponent) + tag(CurrentExponent, 0);
        enter(Step::Rest);
    } else if (command == "ST;" && m_step == Step::Hold) {
        enter(Step::LastRest);
    } else if (command == "CS;") {
        m_step = Step::None;
        m_news.clear();
    }
    return {};
}

void Unit1470::enter(Step step)
{
    m_step = step;
    m_news += tag(StepState, int(step));
}

void Unit1470::endProgramme()
{
    m_step = Step::None;
    m_news += tag(EndOfTest, 1);
}

QByteArray Unit1470::stateReport()
{
    constexpr int fractionBits = 15;
    QByteArray items = std::exchange(m_news, {});
    if (const auto cell = m_cell(); cell && isRunning())
        items += bigEndian(qint16(std::ldexp(cell->voltage, fractionBits - voltageExponent))) + bigEndian(0);
    if (m_step == Step::Rest)
        enter(Step::Hold);
    else if (m_step == Step::LastRest)
        endProgramme();
    return items;
}

} // namespace simulator
