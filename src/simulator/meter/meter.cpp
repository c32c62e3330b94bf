/*
 * Plays a laboratory meter that is spoken to in lines. hear() splits the bytes into commands and
 * joins the replies of answer(), which takes its measured values from reading(). Whether that
 * gives volts or amperes depends on the last command that chose a function. leadsTo() supplies the
 * input, sampled from the boards anew for each reading.
 */
#include "simulator/meter/meter.h"

namespace simulator {

QByteArray Meter::hear(QByteArrayView bytes)
{
    QByteArray replies;
    for (const QByteArray &line : m_lines.add(bytes)) {
        // Commands without a reply, such as settings, must not produce an empty line.
        if (const QByteArray reply = answer(line.trimmed()); !reply.isEmpty())
            replies += reply + '\n';
    }
    return replies;
}

QByteArray Meter::answer(const QByteArray &command)
{
    if (command.isEmpty())
        return {};
    if (command == "READ?" || command == "CALC:AVER:AVER?")
        return reading();
    heard << command;
    // Must come before the general test for "MEAS:", which would also match and return a voltage.
    if (command.startsWith("MEAS:FRES?"))
        return QByteArray::number(ohms, 'E', 8);
    if (command.startsWith("MEAS:")) {
        // The choice lasts: after MEAS:CURR a later READ? gives amperes too.
        m_measuresCurrent = command.startsWith("MEAS:CURR");
        return reading();
    }
    if (command == "DISP:TEXT?")
        return '"' + m_display + '"';
    if (command == "*CAL?")
        return failsAcal ? "+1" : "+0";
    if (command == "CALC:AVER:ALL?")
        return reading() + ',' + QByteArray::number(deviation, 'E', 8);
    if (command == "SYST:ERR?") {
        // The oldest error goes first and is removed by being read. An empty queue gives +0,"No
        // error", and a code of -113 gives -113,"Error".
        const int code = errors.empty() ? 0 : errors.front();
        if (!errors.empty())
            errors.pop_front();
        return QString::asprintf("%+d,\"%s\"", code, code == 0 ? "No error" : "Error").toLatin1();
    }
    if (command == "SYST:TEMP?")
        return "+2.84375000E+01";

    // Splitting DISP:TEXT 'HELLO' at the quotes leaves HELLO as the second part. Further down,
    // *RST does not begin with CONF:CURR and so returns the meter to volts.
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
    // An overload comes first and uses up no garbled reading.
    if (useUp(overloads))
        return "+9.90000000E+37";
    const Input input = m_leads();
    QByteArray text = QString::asprintf("%+.8E", m_measuresCurrent ? input.amperes : input.volts).toLatin1();
    // In "+1.23456789E+00" this is the first decimal, so the garbled text is "+1.?3456789E+00".
    constexpr int behindPoint = 3;
    if (useUp(garbled))
        text[behindPoint] = '?';
    return text;
}

Meter::Leads leadsTo(std::vector<SimulatedBoard *> boards, double shuntOhms)
{
    return [boards = std::move(boards), shuntOhms] {
        // Stays at zero if no channel is both maintained and running.
        Meter::Input input;
        for (SimulatedBoard *hosted : boards) {
            hosted->with([&](Board &board) {
                for (int position = 0; position < board.channelCount(); ++position) {
                    const Channel &channel = board.channel(position);
                    const double amperes = channel.amperes();
                    // If several channels qualify, the last one counts. At 2 A a shunt of 0.001
                    // ohms shows 0.002 V; without current the cell's open voltage is seen.
                    if (channel.isMaintained() && channel.isRunning())
                        input = {amperes, amperes != 0 ? amperes * shuntOhms : channel.cell.openVoltage()};
                }
            });
        }
        return input;
    };
}

} // namespace simulator
