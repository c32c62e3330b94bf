/*
 * Runs a simulated meter on a pseudo terminal, with a thread that hands incoming bytes to the
 * meter and writes back what it answers.
 */
#include "simulator/meter/serialmeter.h"

namespace simulator {

using namespace std::chrono_literals;

Result<std::unique_ptr<SerialMeter>> SerialMeter::start(int comPort, Meter::Leads leads)
{
    return platform::PseudoTerminal::open(comPort).map([&](platform::PseudoTerminal &&port) {
        std::unique_ptr<SerialMeter> host(new SerialMeter(std::move(port), std::move(leads)));
        // The thread comes last, once port and meter exist; its raw pointer stays good when the
        // unique_ptr moves.
        host->m_thread =
            std::jthread([meter = host.get()](const std::stop_token &stop) { meter->serve(stop); });
        return host;
    });
}

void SerialMeter::serve(const std::stop_token &stop)
{
    while (!stop.stop_requested()) {
        const QByteArray bytes = m_port.read(10ms);
        // The lock covers the meter alone, so with() need not wait for the port.
        const QByteArray replies = with([&](Meter &meter) {
            return meter.faults.silent || bytes.isEmpty() ? QByteArray() : meter.hear(bytes);
        });
        if (!replies.isEmpty())
            m_port.write(replies);
    }
}

} // namespace simulator
