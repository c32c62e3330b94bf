/*
 * Runs a device on a wire in a thread of its own. Each turn waits briefly for a frame, advances
 * the device by the ticks that are due, passes it the frame and sends the answers with their
 * delays. The mutex guards the device and the awaited moment against other threads, but is not
 * held while answers are sent. If receiving fails, the thread ends.
 */
#include "simulator/common/host.h"

#include "platform/time/clock.h"

#include <QDeadlineTimer>
#include <QLoggingCategory>

namespace simulator {

using namespace std::chrono_literals;

namespace {

Q_LOGGING_CATEGORY(lcSimulator, "simulator", QtInfoMsg)

constexpr quint32 firstBoardAddress = 0xC0A87E64; // 192.168.126.100
// Bounds the wait of a turn, so that ticks and a request to stop are not held up by a quiet wire.
constexpr std::chrono::milliseconds idleWait(5);

} // namespace

Result<std::unique_ptr<Wire>> openBoardWire(int index, const QString &adapter, quint16 port)
{
    auto wire =
        adapter.isEmpty() ? openUdpWire({firstBoardAddress + index, port}) : openEthernetWire(adapter);
    if (!wire)
        return failure(wire.error() + " Simulated boards need the network of tools/private-network.");
    return wire;
}

// The thread is the last member: it starts when the others are ready, and is joined before they
// are destroyed.
Host::Host(std::unique_ptr<Device> device, std::unique_ptr<Wire> wire, double ticksPerSecond)
    : m_device(std::move(device)),
      m_wire(std::move(wire)),
      m_thread([this, ticksPerSecond](const std::stop_token &stop) { serve(stop, ticksPerSecond); })
{}

void Host::setFaults(const Faults &faults)
{
    const std::scoped_lock lock(m_mutex);
    m_device->faults = faults;
}

void Host::waitForTester()
{
    const std::scoped_lock lock(m_mutex);
    m_waitsForTester = true;
}

void Host::catchUp()
{
    constexpr std::chrono::seconds longest(5); // off the network it never rests
    m_restsAwaited = 2;                        // the first may have begun before the last frame came
    for (const QDeadlineTimer end(longest); m_restsAwaited > 0 && !end.hasExpired();)
        std::this_thread::sleep_for(std::chrono::microseconds(200));
}

// Has to be called with the mutex held, as `once` sets the function from another thread. It is
// dropped once it returns true, so it acts a single time.
void Host::lookForMoment()
{
    if (m_takesMoment && m_takesMoment())
        m_takesMoment = {};
}

void Host::serve(const std::stop_token &stop, double ticksPerSecond)
{
    // A tenth of a second, in counts of the clock.
    constexpr qint64 longestAlone = platform::counterFrequency / 10;
    qint64 last = platform::counter(), lastHeard = last, passed = 0;
    qint64 ticks = 0;
    while (!stop.stop_requested()) {
        const auto request = m_wire->receive(m_restsAwaited > 0 ? 0ms : idleWait);
        if (!request) {
            qCWarning(lcSimulator) << "The board is off the network:" << request.error();
            return;
        }
        // Nothing received means that the earlier frames have been dealt with, as this thread
        // takes them one by one.
        if (request->isEmpty() && m_restsAwaited > 0)
            --m_restsAwaited;
        std::unique_lock lock(m_mutex);
        const qint64 now = platform::counter();
        // While waiting for the tester, time runs for at most 100 ms after the last frame. If that
        // came at 0 ms and the last turn was at 80 ms, a turn at 250 ms adds 20 ms, and later ones
        // add nothing until a frame comes.
        const qint64 end = m_waitsForTester ? std::min(now, lastHeard + longestAlone) : now;
        passed += std::max<qint64>(end - last, 0);
        last = now;
        if (!request->isEmpty())
            lastHeard = now;
        const double seconds = double(passed) / platform::counterFrequency;
        // Ticks are counted from the whole time passed, so fractions are not lost: after 2.5 s at
        // 10 per second 25 are due, and if 20 are done, 5 follow.
        for (const auto due = qint64(seconds * ticksPerSecond); ticks < due; ++ticks) {
            m_device->tick();
            lookForMoment();
        }
        // An empty request comes here too, and the device rejects it as too short.
        const Device::Answer answer = m_device->receive(*request);
        lookForMoment();
        // Released before the sleeps, so that others can reach the device while an answer is late.
        lock.unlock();

        // A late board is busy: what it is sent meanwhile waits.
        std::chrono::microseconds rest = answer.delay;
        for (const QByteArray &frame : answer.frames) {
            // The delay precedes the first frame and the gap each further one.
            std::this_thread::sleep_for(std::exchange(rest, answer.gap));
            qCDebug(lcSimulator) << "heard" << request->toByteArray().toHex(' ') << "answers"
                                 << frame.toHex(' ');
            if (const auto sent = m_wire->send(frame); !sent)
                qCWarning(lcSimulator) << sent.error();
        }
    }
}

} // namespace simulator
