/*
 * Keeps the network log: lines gather in memory and go to the file when flushLog is called. One
 * state object holds both the time at which logging ends and the waiting lines. LogRemoteMessage
 * doesn't look at that time, so callers ask isLogging first. Switching the log off leaves the
 * waiting lines in place for the next flush.
 */
#include "engine/remote/server/log.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/remote/events.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"

namespace engine::remote {
namespace {

// Must not be positive, since isLogging takes any time above 0 as switched on.
constexpr platform::DateTime off = -1;
// Times count in days, so a twelfth is two hours.
constexpr platform::DateTime twoHours = 1.0 / 12;
constexpr char header[] = "Time Stamp\tTime ms\tSource IP\tDestination IP\tSource Port\tDestination Port\t"
                          "Protocol\tLength\tRx Time\tProcess Time\tData\r\n";

struct Log {
    platform::DateTime until = off;
    QByteArray lines;
};

constinit UnitOf<Log> state;

const char *nameOf(Client::Transport transport)
{
    return transport == Client::Udp ? "UDP" : transport == Client::Tcp ? "TCP" : "JSON";
}

} // namespace

Unit &logUnit()
{
    return state;
}

void setLogging(bool on)
{
    // Switching on again while the log is on starts the two hours anew.
    state->until = on ? platform::now() + twoHours : off;
}

bool isLogging()
{
    // No timer ends the logging: the first question after the two hours does.
    if (state->until > 0 && platform::now() > state->until)
        state->until = off;
    return state->until > 0;
}

void LogRemoteMessage(const LoggedMessage &message)
{
    const Client &client = message.client;
    // Only a reply carries a server port, and this decides which side the client is on. Its
    // address and port stand under source for a request; for a reply its address stands under
    // destination, and the server's port under source or destination as the columns below place
    // it.
    const bool isReply = message.serverPort.has_value();
    const auto ofUdp = [&](qint64 ms) {
        return client.transport == Client::Udp ? QString::number(ms) : QString();
    };
    const platform::DateTime now = platform::now();
    const QStringList columns{platform::dateText(platform::dateOf(now))
                                  + platform::formatDateTime(u" hh:mm:ss.zzz", now),
                              QString::number(base::PerfCounterMs()),
                              isReply ? QString() : client.Address,
                              isReply ? client.Address : QString(),
                              isReply ? QString() : client.Port,
                              isReply ? QString::number(*message.serverPort) : QString(),
                              nameOf(client.transport),
                              QString::number(message.length),
                              ofUdp(message.receiveMs),
                              ofUdp(message.processMs)};
    // The data is appended as bytes after the ten columns, because it is already encoded and may
    // bring its own tabs and line breaks.
    state->lines += platform::toAnsi(columns.join(u'\t')) + '\t' + message.data + "\r\n";
}

void flushLog()
{
    if (state->lines.isEmpty())
        return;
    const QString path = base::systemFile(u"TvkNetLog.txt");
    // The buffer is emptied before the write, so lines that can't be written don't pile up. The
    // column titles go in only when the file doesn't exist yet.
    const QByteArray lines = std::exchange(state->lines, {});
    if (const Result<void> written =
            platform::appendToFile(path, platform::fileExists(path) ? lines : header + lines);
        !written)
        qCWarning(lcRemote).noquote() << written.error();
}

QByteArray printableForLog(const QByteArray &text)
{
    QByteArray printable;
    // The cast matters where char is signed: a byte such as 0xE9 would be negative, and so below
    // the space, and would be written as a number. A tab becomes "#9". The limit counts bytes of
    // the input, so the result can be longer.
    for (const char byte : text.left(mostLoggedBytes))
        printable += quint8(byte) < ' ' ? '#' + QByteArray::number(byte) : QByteArray(1, byte);
    return printable;
}

} // namespace engine::remote
