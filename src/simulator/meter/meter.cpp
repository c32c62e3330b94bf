#include "simulator/meter/meter.h"

namespace simulator {

QByteArray Meter::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    QByteArray replies;
    for (const QByteArray &line : m_lines.add(bytes)) {
        if (const QByteArray reply = answer(line.trimmed()); !reply.isEmpty())
            replies += reply + '\n';
    }
    return replies;
}

QByteArray Meter::answer(const QByteArray &command)
{
    if (command == "READ?")
        return reading();
    heard << command;
    if (command == "DISP:TEXT?")
        return '"' + m_display + '"';
    if (command == "*CAL?")
        return failsAcal ? "+1" : "+0";
    if (command == "SYST:TEMP?")
        return "+2.84375000E+01";

    if (command.startsWith("DISP:TEXT '"))
        m_display = command.split('\'').value(1);
    else if (command == "DISP:TEXT:CLE")
        m_display.clear();
    else if (command.startsWith("CONF:") || command == "*RST")
        m_measuresCurrent = command.startsWith("CONF:CURR");
    return {};
}

QByteArray Meter::reading()
{
    if (useUp(overloads))
        return "+9.90000000E+37";
    const Input input = m_leads();
    QByteArray text = QString::asprintf("%+.8E", m_measuresCurrent ? input.amperes : input.volts).toLatin1();
    return useUp(garbled) ? text.replace('.', '?') : text;
}

Meter::Leads leadsTo(std::vector<SimulatedBoard *> boards, double shuntOhms)
{
    return [boards = std::move(boards), shuntOhms] {
        Meter::Input input;
        for (SimulatedBoard *hosted : boards) {
            hosted->with([&](Board &board) {
                for (int position = 0; position < board.channelCount(); ++position) {
                    const Channel &channel = board.channel(position);
                    const double amperes = channel.amperes();
                    if (channel.isMaintained() && channel.isRunning())
                        input = {amperes, amperes != 0 ? amperes * shuntOhms : channel.cell.openVoltage()};
                }
            });
        }
        return input;
    };
}

} // namespace simulator
