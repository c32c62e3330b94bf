#pragma once

#include "platform/serial/pseudoterminal.h"
#include "simulator/chamber/chamberunit.h"

namespace simulator {

// A unit on a serial port of this machine, with a thread of its own. Of the faults it knows `silent`, the
// lost and late requests and replies, and replies in pieces.
class SerialChamberHost
{
public:
    ~SerialChamberHost() = default;

    Faults faults;
    bool answersInPieces = false;

protected:
    SerialChamberHost(platform::PseudoTerminal port, ChamberUnit &unit)
        : m_port(std::move(port)), m_unit(unit)
    {}
    void switchOn();
    void switchOff() { m_thread = {}; }

    std::mutex m_mutex;

private:
    void serve(const std::stop_token &stop);
    void say(const QByteArray &reply, std::chrono::milliseconds delay);

    platform::PseudoTerminal m_port;
    ChamberUnit &m_unit;
    std::jthread m_thread;
};

template<std::derived_from<ChamberUnit> Unit>
class SerialChamber final : public SerialChamberHost
{
public:
    template<typename... Arguments>
    static Result<std::unique_ptr<SerialChamber>> start(int comPort, Arguments &&...arguments)
    {
        return platform::PseudoTerminal::open(comPort).map([&](platform::PseudoTerminal &&port) {
            std::unique_ptr<SerialChamber> chamber(new SerialChamber(
                std::move(port), std::make_unique<Unit>(std::forward<Arguments>(arguments)...)));
            chamber->switchOn();
            return chamber;
        });
    }
    ~SerialChamber() { switchOff(); }

    // Lets `use` look at the unit or change it between two requests.
    template<typename Use>
    auto with(Use &&use)
    {
        const std::scoped_lock lock(m_mutex);
        return std::invoke(use, *m_unit);
    }

private:
    SerialChamber(platform::PseudoTerminal port, std::unique_ptr<Unit> unit)
        : SerialChamberHost(std::move(port), *unit), m_unit(std::move(unit))
    {}

    std::unique_ptr<Unit> m_unit;
};

} // namespace simulator
