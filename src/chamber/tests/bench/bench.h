#pragma once

#include "chamber/core/controller.h"
#include "records/devices/chambershare.h"
#include "simulator/chamber/chamberunit.h"
#include "simulator/chamber/modbusunit.h"
#include "simulator/chamber/serialchamber.h"
#include "simulator/chamber/textunit.h"
#include "testing/support.h"

namespace test {

// A chamber controller at work, with the tester's side of the shared blocks.
class ChamberBench
{
public:
    struct Site {
        int type = 0;
        QByteArray settings{};      // of EVTypeNN.ini
        QByteArray system{};        // more keys of System.ini, section System_Settings
        double haste = 20;          // its pauses pass so much faster
        chamber::MakeDriver make{}; // otherwise the type's own driver
    };

    // Chamber n is at this address unless the settings say otherwise.
    static constexpr quint32 firstAddress = 0xC0A87F65; // 192.168.127.101
    static quint32 addressOf(int chamber) { return firstAddress + quint32(chamber) - 1; }

    explicit ChamberBench(Site site);

    // A chamber on the network, at its usual address.
    template<typename Unit, typename... Arguments>
    static auto onTcp(int chamber, quint16 port, Arguments &&...arguments)
    {
        return must(simulator::SimulatedChamber<Unit>::start(addressOf(chamber),
                                                             simulator::Peer::Ports{.tcp = {port}},
                                                             std::forward<Arguments>(arguments)...));
    }
    template<typename Unit, typename... Arguments>
    static auto onUdp(int chamber, quint16 port, Arguments &&...arguments)
    {
        return must(simulator::SimulatedChamber<Unit>::start(addressOf(chamber),
                                                             simulator::Peer::Ports{.udp = {port}},
                                                             std::forward<Arguments>(arguments)...));
    }

    // As the tester orders. An open value is sent as the tester does.
    void set(int chamber, std::optional<float> celsius, std::optional<float> humidity = {});
    void stop(int chamber) { share.flags(chamber) |= records::EVFlag::StopRequest; }
    bool isStopWaiting(int chamber) const { return share.flags(chamber) & records::EVFlag::StopRequest; }
    // Asks until there is a reading; nothing when there was none for `patience`.
    std::optional<chamber::Reading> read(int chamber,
                                         std::chrono::milliseconds patience = std::chrono::seconds(20));
    // Whether the chamber's reading gets there: one from before the order may come first.
    bool reaches(int chamber, float celsius);
    // All lines of the communication list so far.
    QStringList lines();
    bool eventuallyTells(const QString &line);

    QString systemFolder = "C:\\Trevik\\System\\Lab1";
    chamber::ChamberShare share = must(chamber::ChamberShare::open());
    std::unique_ptr<chamber::Controller> controller;

private:
    QStringList m_lines;
};

} // namespace test
