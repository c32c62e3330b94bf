/*
 * Talks to the supply over a serial line, opening the port anew for each of the two calls. The
 * probe writes a text on the display and reads it back; the set-up sends range, limits, voltage
 * and output as one batch.
 */
#include "frontend/start/firing/firingsupply.h"

#include "platform/serial/serialport.h"
#include "platform/texts/numbers.h"

namespace frontend::start {
namespace {

using namespace std::chrono_literals;

Q_LOGGING_CATEGORY(lcFiring, "trevik.start.firing")

constexpr platform::SerialSettings lineSettings{.baud = 9600, .twoStopBits = true};
constexpr auto answerTime = 1500ms;
// Closing a port waits for the bytes that are still on their way, and the boards would wait too.
constexpr auto sendingTime = 200ms;
constexpr char probeText[] = "TREVIK ATE";

// After the first failure m_works stays false and later calls fail too, so a caller can chain them
// and look only at the last result.
class Supply
{
public:
    explicit Supply(int portNumber) { note(m_port.open(portNumber, lineSettings)); }

    bool send(const QByteArrayList &commands)
    {
        return m_works && note(m_port.write(commands.join('\n') + '\n'));
    }

    std::optional<QByteArray> received()
    {
        const Result<QByteArray> bytes = m_port.read();
        return m_works && note(bytes) ? std::optional(*bytes) : std::nullopt;
    }

private:
    template<typename T>
    bool note(const Result<T> &result)
    {
        if (!result)
            qCWarning(lcFiring).noquote() << result.error();
        return m_works = result.has_value();
    }

    platform::SerialPort m_port;
    bool m_works = true;
};

} // namespace

bool ProbeFiringSupply(int portNumber, const Pause &pause)
{
    const QByteArray text = probeText;
    Supply supply(portNumber);
    const bool asked = supply.send({"SYST:REM", "*RST", "SYST:BEEP", "DISP:TEXT '" + text + "'"})
                       && pause(answerTime) && supply.send({"DISP:TEXT?"}) && pause(answerTime);
    const QByteArray reply = asked ? supply.received().value_or("") : "";
    // The reply is expected in quotes, so one character is skipped before the ten of the text are
    // compared. The display is cleared even if the probe was cancelled.
    return supply.send({"DISP:TEXT:CLE"}) && pause(sendingTime) && reply.mid(1, text.size()) == text;
}

bool SetUpFiringSupply(int portNumber, float volts, const Pause &pause)
{
    // For 12.5 this gives "APPL 12.500, MAX".
    const QByteArray apply = "APPL " + platform::formatFixed(volts, 3).toLatin1() + ", MAX";
    Supply supply(portNumber);
    if (!supply.send({"SYST:REM", "*RST", "VOLT:RANG HIGH", "CURR:PROT MAX", apply, "OUTP ON"}))
        return false;
    // The result is ignored, because the command to switch on has already been sent.
    pause(sendingTime);
    return supply.received().has_value();
}

} // namespace frontend::start
