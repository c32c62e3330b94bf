#include "simulator/solartron/converter.h"

namespace simulator {
namespace {

constexpr quint16 converterPort = 1234;
constexpr int analyzerAddress = 2, interfaceAddress = 4;
constexpr qsizetype mostCommandsKept = 10'000;

QByteArray number(double value)
{
    return QByteArray::number(value, 'E', 7);
}

} // namespace

GpibConverter::GpibConverter(quint32 address, CellSource cell)
    : Peer(address, {.tcp = {converterPort}}), m_cell(std::move(cell))
{}

// The instruments have their own power.
void GpibConverter::restart()
{
    m_lines = {};
    m_addressed = 0;
}

QByteArray GpibConverter::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    QByteArray replies;
    for (const QByteArray &line : m_lines.add(bytes)) {
        if (const QByteArray reply = carryOut(line); !reply.isEmpty())
            replies += reply + lineEnd;
    }
    return replies;
}

QByteArray GpibConverter::carryOut(const QByteArray &line)
{
    if (line == "++spoll") {
        finishMeasurement();
        return m_outputs[m_addressed].isEmpty() ? "0" : "16";
    }
    if (line.startsWith("++read") && !line.startsWith("++read_"))
        return std::exchange(m_outputs[m_addressed], {});

    if (commands.size() == mostCommandsKept)
        commands.removeFirst();
    commands << line;
    if (line.startsWith("++addr "))
        m_addressed = line.split(' ').last().toInt();
    if (line.startsWith("++"))
        return {};
    const QByteArray answer = m_addressed == analyzerAddress    ? tell1260(line)
                              : m_addressed == interfaceAddress ? tell1287(line)
                                                                : QByteArray();
    if (!answer.isEmpty())
        m_outputs[m_addressed] = orNextAnswer(line, answer);
    return {};
}

QByteArray GpibConverter::orNextAnswer(const QByteArray &query, const QByteArray &answer)
{
    QByteArrayList &next = nextAnswers[query];
    return next.isEmpty() ? answer : next.takeFirst();
}

QByteArray GpibConverter::tell1287(const QByteArray &command)
{
    if (command == "?TS" || command == "?ER")
        return "00";
    if (command == "?VN")
        return "5102AA";
    if (command == "RU1" && !isPolarising)
        return number(m_cell().value_or(CellImpedance{.voltage = 0}).voltage) + ",+0.0000E+00,0,0";
    if (command == "PW1" || command == "PW0" || command == "BK4")
        isPolarising = command == "PW1";
    else if (command.startsWith("RR"))
        m_shunt = std::pow(10, command.mid(2).toInt() - 2);
    return {};
}

QByteArray GpibConverter::tell1260(const QByteArray &command)
{
    if (command == "*IDN?")
        return "1260 IMPEDANCE ANALYZER,SOLARTRON,0,0";
    if (command == "TS?" || command == "ER?")
        return "0";
    if (command == "DO") {
        faults.lateReplies += useUp(lateReadings);
        return result();
    }
    if (command.startsWith("FR")) {
        m_hertz = command.mid(2).toDouble();
    } else if (command.startsWith("SO")) {
        m_source = command.mid(2);
    } else if (command == "SI") {
        m_isMeasuring = true;
        m_secondsLeft = int(1 / m_hertz);
        m_pointsBegun += std::exchange(m_lastMeasuredHertz, m_hertz) != m_hertz;
    } else if (command == "BK" || command == "TT1") {
        m_isMeasuring = false;
        m_pointsBegun = 0;
        m_lastMeasuredHertz = 0;
        m_outputs.erase(analyzerAddress);
    }
    return {};
}

void GpibConverter::finishMeasurement()
{
    if (m_addressed != analyzerAddress || !m_isMeasuring || m_pointsBegun > pointsAllowed)
        return;
    if (m_secondsLeft-- > 0) // its status is asked for once a second
        return;
    m_isMeasuring = false;
    m_outputs[analyzerAddress] = orNextAnswer("SI", result());
}

// Empty without a signal.
QByteArray GpibConverter::result() const
{
    std::optional<Channels> channels;
    if (through1470)
        channels = through1470(m_hertz);
    else if (const auto cell = m_cell(); cell && isPolarising)
        channels = {m_shunt, cell->at(m_hertz)}; // the 1287 has them the other way round
    if (!channels)
        return {};
    const std::complex value = m_source == "1,0"   ? channels->voltage
                               : m_source == "2,0" ? channels->current
                               : m_source == "1,2" ? channels->voltage / channels->current
                                                   : channels->current / channels->voltage;
    return number(m_hertz) + ',' + number(value.real()) + ',' + number(value.imag()) + ",0,00";
}

} // namespace simulator
