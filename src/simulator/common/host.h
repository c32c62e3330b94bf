#pragma once

#include "platform/result.h"
#include "simulator/common/device.h"
#include "simulator/common/wire.h"

#include <mutex>
#include <thread>

namespace simulator {

// Raw Ethernet on the adapter; without one, UDP at 192.168.126.(100 + index), which has to be local.
Result<std::unique_ptr<Wire>> openBoardWire(int index, const QString &adapter, quint16 port = 57540);

// Puts a device on the network, with a thread of its own that answers and keeps its time.
class Host
{
public:
    void setFaults(const Faults &faults);
    // From now on the device's time stands still while it hears nothing from its tester: in fast motion it
    // would be far ahead of one that a busy machine holds up.
    void waitForTester();
    // Returns once it has carried out what it was sent, for a look at the device in fast motion.
    void catchUp();

protected:
    Host(std::unique_ptr<Device> device, std::unique_ptr<Wire> wire, double ticksPerSecond);

    std::mutex m_mutex; // the device is shared with whoever throws its switches
    std::unique_ptr<Device> m_device;
    std::function<bool()> m_takesMoment; // until it has

private:
    void lookForMoment();
    void serve(const std::stop_token &stop, double ticksPerSecond);

    std::unique_ptr<Wire> m_wire;
    bool m_waitsForTester = false;
    std::atomic<int> m_restsAwaited = 0; // by catchUp
    std::jthread m_thread;
};

template<std::derived_from<Device> Kind>
class Hosted : public Host
{
public:
    Hosted(std::unique_ptr<Kind> device, std::unique_ptr<Wire> wire, double ticksPerSecond = 0)
        : Host(std::move(device), std::move(wire), ticksPerSecond)
    {}

    // Lets `use` look at the device or change it between two requests.
    template<typename Use>
    auto with(Use &&use)
    {
        const std::scoped_lock lock(m_mutex);
        return use(static_cast<Kind &>(*m_device));
    }

    // Behind the first request or tick that leaves the device so. Whoever looks from outside may miss it.
    void once(std::function<bool(Kind &)> isSo, std::function<void(Kind &)> act)
    {
        const std::scoped_lock lock(m_mutex);
        m_takesMoment = [this, isSo = std::move(isSo), act = std::move(act)] {
            auto &device = static_cast<Kind &>(*m_device);
            const bool isMoment = isSo(device);
            if (isMoment)
                act(device);
            return isMoment;
        };
    }
};

} // namespace simulator
