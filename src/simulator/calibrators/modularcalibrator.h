#pragma once

#include "simulator/calibrators/wiring.h"

#include <QJsonObject>

namespace simulator {

// A device that takes JSON-RPC in datagrams, and answers to the port after its own.
class JsonPeer : public Peer
{
public:
    JsonPeer(quint32 address, quint16 port, QString method)
        : Peer(address, {.udp = {port}}), m_answerPort(port + 1), m_method(std::move(method))
    {}

    QString status = "OK"; // what it reports

protected:
    virtual void obey(QJsonObject &parameters) = 0; // and puts in what it answers

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    platform::Endpoint replyAddress(platform::Endpoint sender) const override
    {
        return {sender.address, m_answerPort};
    }

    quint16 m_answerPort;
    QString m_method;
};

// The automatic voltage source.
class VoltageSource final : public JsonPeer
{
public:
    static constexpr quint32 usualAddress = 0xC0A87F10; // 192.168.127.16

    explicit VoltageSource(Wiring &wiring) : JsonPeer(usualAddress, 8889, "TvkVoltage"), m_wiring(wiring) {}

    double volts = 0;

private:
    void obey(QJsonObject &parameters) override;

    Wiring &m_wiring;
};

// The modular auto-calibrator, with a shunt at each location and the voltage source behind them.
class ModularCalibrator final : public JsonPeer
{
public:
    static constexpr quint32 usualAddress = 0xC0A87F0F; // 192.168.127.15
    static constexpr std::array shunts{10000.0, 1000.0, 100.0, 10.0, 1.0, 0.1, 0.05, 0.01};

    explicit ModularCalibrator(Wiring &wiring) : JsonPeer(usualAddress, 57590, "TvkAutoCal"), m_wiring(wiring)
    {}

    std::vector<std::pair<int, int>> commands; // all that it has obeyed

private:
    void obey(QJsonObject &parameters) override;

    Wiring &m_wiring;
};

using SimulatedVoltageSource = NetworkedPeer<VoltageSource>;
using SimulatedModularCalibrator = NetworkedPeer<ModularCalibrator>;

} // namespace simulator
