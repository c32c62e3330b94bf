/*
 * Plays the operator who works the tester over UDP. serve() is meant to be called again and again:
 * it reads the states of the channels through isAnswered(), starts the cycling and formula tests
 * as two groups the first time, and later sends single commands to channels that have come to
 * rest. attend() picks the command from the last state read and the time since it changed. Only
 * the atomic members may be read from other threads; the rest belongs to the thread that calls
 * serve().
 */
#include "testing/soak/laboratory/client.h"

#include "platform/bytes.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"
#include "records/remote/status.h"
#include "testing/soak/diary.h"
#include "testing/support.h"

namespace soak {

using namespace records::remote;
using enum records::ChannelState;

namespace {

constexpr platform::Endpoint tester{0x7F000001, defaultUdpPort};
constexpr int cyclesBetweenTests = 100;
constexpr int commandsPerLook = 4;
constexpr double settleSeconds = 1.5; // a state that lasts less is one between two others

// `number` counts the tests of the channel.
TStartData01 startData(StartForm form, Work work, int number, int channel = -1)
{
    // Channels count from 0 and chambers from 1, so channel 5 gets chamber 1 and channel 7 chamber
    // 3. Test number 3 begins at cycle 300, which sets its points apart from those of the tests
    // before it.
    TStartData01 data{.StartDataType = form,
                      .StartDataVersion = 1,
                      .Crate = 1,
                      .ChamberNum =
                          work == Work::Chamber ? quint8(channel - firstChamberChannel + 1) : quint8(0),
                      .StartCycle = quint16(number * cyclesBetweenTests),
                      .CANpos = qint16(work == Work::Can ? 0 : -1)};
    platform::setField(data.TestName,
                       QString::asprintf("%04d %s %d", number, procedureOf(work), channel + 1));
    platform::setField(data.ProcName, QString(procedureOf(work)));
    platform::setField(data.CANprof, QString(work == Work::Can ? "Pack.CAN" : ""));
    return data;
}

} // namespace

Client::Client(const Plan &plan)
    : m_plan(plan),
      m_socket(test::must(platform::UdpSocket::open())),
      m_random(plan.seed),
      m_states(plan.channels),
      m_endCodes(plan.channels),
      m_starts(plan.channels),
      m_idleSince(plan.channels),
      m_askedToRunAt(plan.channels)
{
    for (int channel = 0; channel < plan.channels; ++channel)
        m_yetToRun.insert(channel);
}

// Waits for a reply that names the same request and channel and drops others, such as a late one
// to an earlier question. The last receive may overrun the patience by up to 0.1 s.
std::optional<TUDPData> Client::ask(const TUDPData &request, double patience)
{
    using namespace std::chrono_literals;
    test::must(m_socket.sendTo(tester, platform::bytesOf(request).first(echoSize)));
    for (const double end = now() + patience; now() < end;) {
        TUDPData reply;
        if (m_socket.receive(platform::writableBytesOf(reply), 100ms).value_or(std::nullopt)
            && reply.request() == request.request() && reply.Chan == request.Chan)
            return reply;
    }
    return std::nullopt;
}

// Reads the states range by range, then asks for the bulk status from a random channel on. One
// missing reply fails the whole look, though the states read before it are kept.
bool Client::isAnswered()
{
    for (int first = 0; first < m_plan.channels; first += maxChannelsInRange) {
        const auto reply = ask(message(Request::StatusFlags, quint16(first), maxChannelsInRange));
        if (!reply)
            return false;
        for (int index = 0; index < reply->Len; ++index) {
            const auto status = reply->get<TChannelStatus01>(index * sizeof(TChannelStatus01));
            const int channel = first + index;
            // at() throws when a reply reaches beyond the plan's channels, so the plain indexing
            // below needs no check.
            m_endCodes.at(channel) = status.RF2;
            const auto state = records::ChannelState(status.Stat);
            if (std::exchange(m_states[channel], state) == state)
                continue;
            m_idleSince[channel] = now();
            if (state == ShutDown)
                m_lastShutDown = now();
        }
    }
    return ask(message(Request::BulkStatus, quint16(m_random.bounded(m_plan.channels)), maxBulkInRange))
        .has_value();
}

bool Client::serve()
{
    if (!isAnswered())
        return false;
    if (m_testsStarted == 0) {
        startAll(Work::Cycling);
        startAll(Work::Formulas);
        // Makes attend() wait the settling time from here, and not from the look before the group
        // starts.
        std::ranges::fill(m_idleSince, now());
        return true;
    }
    // Nothing is put back into this set, so hasBegun() stays true once it is.
    std::erase_if(m_yetToRun, [this](int channel) {
        return m_states[channel] == Active || m_states[channel] == Waiting || m_states[channel] == EDA;
    });
    m_hasBegun = m_yetToRun.empty();
    if (isShutDown())
        return true;
    // Goes on where the last call ended, so that a few busy channels can't use up the commands of
    // every look. When none needs a command, it ends after one round.
    for (int looked = 0, commands = 0; looked < m_plan.channels && commands < commandsPerLook; ++looked)
        commands += attend(m_nextChannel++ % m_plan.channels);
    return true;
}

// The tester has stopped everything for a reason, which takes a while to mend.
bool Client::isShutDown() const
{
    constexpr double secondsToMend = 45;
    return m_lastShutDown && now() - *m_lastShutDown < secondsToMend;
}

// Whether it needed a command.
bool Client::attend(int channel)
{
    // A channel that suspendSomeChannel() stopped is skipped until release(), or it would be
    // resumed here at once.
    if (m_suspended.contains(channel) || now() - m_idleSince[channel] < settleSeconds)
        return false;
    const auto command = [&](Request request) { ask(message(request, quint16(channel))); };
    switch (m_states[channel]) {
    case Available:
        start(channel);
        break;
    case Completed:
        command(Request::Archive);
        break;
    case Suspended:
    case ShutDown:
    case PowerFail:
        // With 128 channels the tester has 15 + 64 = 79 s to resume by itself before this asks for
        // it.
        if (m_states[channel] == PowerFail
            && now() - m_idleSince[channel] < 15 + m_plan.channels / 2) // the tester's to resume
            return false;
        // Noted before the command goes out, so that a channel never runs again with an older time
        // of asking.
        m_askedToRunAt[channel] = now();
        command(Request::Resume);
        break;
    case EDA:
        // After a restart of the program its sweep waits for an operator.
        if (now() - m_idleSince[channel] < 90)
            return false;
        command(Request::Reset);
        break;
    case Problem:
        tell(QString("channel %1 has problem %2").arg(channel + 1).arg(m_endCodes[channel]));
        command(Request::Reset);
        break;
    default:
        return false;
    }
    // The new state takes a while to show; without this the next look could send the same command
    // again.
    m_idleSince[channel] = now();
    return true;
}

void Client::startAll(Work work)
{
    TUDPData selection = message(Request::Select, allChannels);
    for (int channel = 0; channel < m_plan.channels; ++channel) {
        if (workOf(channel, m_plan) == work) {
            // One bit for each channel, lowest first: channel 10 sets bit 2 of byte 1.
            selection.Data[channel / 8] |= char(1 << channel % 8);
            // The group start has number 0, so start() goes on with 1.
            m_starts[channel] = 1;
            ++m_testsStarted;
        }
    }
    TUDPData request = message(Request::StartTest, allChannels);
    request.put(startData(StartForm::Selection, work, 0));
    // The selection goes first because the start refers to it. Both may take one second for each
    // channel of the plan.
    ask(selection, m_plan.channels);
    ask(request, m_plan.channels);
}

void Client::start(int channel)
{
    TUDPData request = message(Request::StartTest, quint16(channel));
    m_askedToRunAt[channel] = now();
    // The number is used up even when the start is refused or not answered, so no two starts of a
    // channel share one.
    request.put(startData(StartForm::Single, workOf(channel, m_plan), m_starts[channel]++, channel));
    const auto reply = ask(request, 5);
    if (reply && reply->get<quint16>() != 0)
        tell(QString("channel %1 refuses a start with %2").arg(channel + 1).arg(reply->get<quint16>()));
    else if (reply)
        ++m_testsStarted;
}

std::optional<Client::Stop> Client::suspendSomeChannel()
{
    const int channel = m_random.bounded(m_plan.channels);
    // The remote control has no stop for a channel at an analyzer.
    if (!isAnswered() || m_states[channel] != Active || workOf(channel, m_plan) == Work::Impedance
        || m_suspended.contains(channel))
        return std::nullopt;
    // The time is taken before the request is sent, so the stop can't come before it. The channel
    // counts as suspended only after the reply.
    const Stop stop{channel, now()};
    if (!ask(message(Request::Suspend, quint16(channel))))
        return std::nullopt;
    m_suspended.insert(channel);
    return stop;
}

} // namespace soak
