#pragma once

#include "platform/serial/pseudoterminal.h"
#include "simulator/meter/meter.h"

namespace simulator {

// A meter on a serial port of this machine, with a thread of its own.
class SerialMeter
{
public:
    static Result<std::unique_ptr<SerialMeter>> start(int comPort, Meter::Leads leads);

    // Lets `use` look at the meter or change it between two requests.
    template<typename Use>
    auto with(Use &&use)
    {
        const std::scoped_lock lock(m_mutex);
        return std::invoke(use, m_meter);
    }

private:
    SerialMeter(platform::PseudoTerminal port, Meter::Leads leads)
        : m_port(std::move(port)), m_meter(std::move(leads))
    {}
    void serve(const std::stop_token &stop);

    platform::PseudoTerminal m_port;
    std::mutex m_mutex;
    Meter m_meter;
    std::jthread m_thread;
};

} // namespace simulator
