/*
 * Talks to GPIB instruments through a network converter, whose own commands begin with "++". An
 * instrument's answer has to be fetched: a command goes out, "++spoll" is repeated until the
 * status byte shows data, then "++read" brings the text. request() and answer() work as a pair
 * over the line's one receive buffer, which request() empties first, and they share the flag for
 * an overdue answer, so that a late reply is not taken for the next one.
 */
#include "engine/instruments/drivers/solartron/gpiblink.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <QDeadlineTimer>

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

constexpr milliseconds pollPause = 10ms, answerTimeOut = 100ms, resultTimeOut = 500ms;
// The converter gives up on an instrument after 200 ms. A status poll that is repeated sooner may be answered
// twice, and the second answer would pass for the instrument's.
constexpr milliseconds longestStatusPoll = 250ms;

bool isText(char byte)
{
    return quint8(byte) > ' ';
}

bool endsLine(char byte)
{
    return byte == '\r' || byte == '\n';
}

// Either of the bits 0x80 and 0x10 is enough: 16 shows data, 64 does not. Silence, text that is no
// number and values beyond one byte count as not ready.
bool showsDataReady(const std::optional<QString> &status)
{
    constexpr int dataReadyBits = 0x90;
    const int value = platform::parseInt(status.value_or(QString())).value_or(0);
    return value >= 0 && value <= 0xFF && (value & dataReadyBits) != 0;
}

} // namespace

bool GpibLink::open(quint32 address)
{
    if (!m_line.connect({address, converterPort}))
        return false;
    setUpConverter();
    return true;
}

bool GpibLink::reopenIfBroken()
{
    if (!m_line.reconnect())
        return false;
    setUpConverter();
    return true;
}

// Needed after each new connection. With "++auto 0" the converter does not read by itself after a
// command, so what arrives belongs to a poll or read that was asked for. The last command sets the
// 200 ms on which longestStatusPoll rests.
void GpibLink::setUpConverter()
{
    sendAll({"++auto 0", "++eoi 1", "++eos 2", "++eot_enable 0", "++mode 1", "++read_tmo_ms 200"}, 0ms);
}

bool GpibLink::SendCMD(const QString &CMD, milliseconds Delay)
{
    const bool isSent = m_line.send(platform::toAnsi(CMD) + '\n');
    if (Delay > 0ms)
        m_thread.pause(Delay);
    return isSent;
}

void GpibLink::sendAll(const QStringList &commands, milliseconds Delay)
{
    for (const QString &command : commands)
        SendCMD(command, Delay);
}

// An answer that is overdue would pass for this request's, so it gets time to come first.
bool GpibLink::request(const QString &CMD, milliseconds Delay)
{
    if (std::exchange(m_isOverdue, false))
        m_thread.pause(longestStatusPoll);
    m_line.gatherWaiting();
    // Whatever came late is dropped here, before the new command goes out.
    m_line.received.clear();
    return SendCMD(CMD, Delay);
}

bool GpibLink::hasAnswerBegun() const
{
    return std::ranges::any_of(m_line.received, isText);
}

// Up to a line end, or else what has come in time. The end of the line before it may still be in front.
std::optional<QString> GpibLink::answer(milliseconds timeOut)
{
    const QByteArray &bytes = m_line.received;
    const auto lineEnd = [&] {
        // Leading line ends are skipped: in "\r\n64\r\n" the search starts at the 6 and stops at
        // index 4, and trimming leaves "64".
        return std::find_if(std::ranges::find_if(bytes, isText), bytes.end(), endsLine);
    };
    m_line.gather([&] { return lineEnd() != bytes.end(); }, timeOut);
    // Only complete silence is overdue. If nothing but line ends came, the answer is an empty
    // text.
    m_isOverdue = bytes.isEmpty();
    if (m_isOverdue)
        return std::nullopt;
    return platform::trim(platform::fromAnsi(bytes.left(lineEnd() - bytes.begin()).constData()));
}

QString GpibLink::ReadCMD(const QString &CMD, milliseconds TimeOut)
{
    if (!SendCMD(CMD))
        return {};
    // The deadline is checked between polls, so a call can outlast TimeOut by one poll and the
    // read.
    for (const QDeadlineTimer deadline(TimeOut); !deadline.hasExpired() && request("++spoll", pollPause);) {
        m_line.gather([this] { return hasAnswerBegun(); }, longestStatusPoll);
        if (showsDataReady(answer(pollPause))) {
            request("++read eoi", pollPause);
            return answer(answerTimeOut).value_or(QString());
        }
    }
    return {};
}

bool GpibLink::askWhetherHeard()
{
    return request("++spoll", 0ms) && m_line.gather([this] { return hasAnswerBegun(); }, usualTimeOut);
}

std::optional<QString> GpibLink::PollData()
{
    // Nothing is also returned when the status showed data but the read stayed silent. The
    // instrument to be polled must be addressed already.
    if (!request("++spoll", 0ms) || !showsDataReady(answer(usualTimeOut)))
        return std::nullopt;
    request("++read eoi", 0ms);
    return answer(resultTimeOut);
}

QString GpibLink::ReadAnalyzer()
{
    request("++read", usualPause);
    return answer(usualTimeOut).value_or(QString());
}

QString levelText(double value)
{
    return platform::formatMask(u"0.0000E+00", value);
}

QString frequencyText(double hertz)
{
    return platform::formatMask(u"0.0000000E+00", hertz);
}

std::optional<std::complex<double>> readingIn(const QString &result, double hertz)
{
    constexpr double tolerance = 0.005;
    const auto measuredAt = platform::parseFloat(result.section(u',', 0, 0));
    // Sorts out a result left from another frequency: at 1000 Hz, 995 to 1005 pass.
    if (!measuredAt || std::abs(*measuredAt - hertz) > tolerance * hertz)
        return std::nullopt;
    const auto real = platform::parseFloat(result.section(u',', 1, 1));
    const auto imaginary = platform::parseFloat(result.section(u',', 2, 2));
    return real && imaginary ? std::optional(std::complex(*real, *imaginary)) : std::nullopt;
}

} // namespace engine::instruments
