/*
 * Starts the devices chosen on the command line and keeps them as locals of main() while the event
 * loop runs. An option that is missing leaves its container or pointer empty, so later code has
 * nothing to do for it. started() ends the program at the first device that fails. A timer then
 * moves simulated time on and gives the CAN gateways new frames, while the chambers get their rate
 * once, at the start.
 */
#include "platform/texts/numbers.h"
#include "simulator/addresses/addressserver.h"
#include "simulator/analyzers/rig.h"
#include "simulator/balancer/balancer.h"
#include "simulator/can/gateway.h"
#include "simulator/chamber/modbuschamber.h"
#include "simulator/firing/firingcontroller.h"
#include "simulator/program/started.h"
#include "simulator/r950/bootloaders.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QTimer>

using namespace simulator;

namespace {

constexpr quint32 firstGateway = 0xC0A87FF0, firstBalancer = 0xC0A87F0B; // 192.168.127.240 and .11
constexpr int gatewayCount = 2, balancerCount = 3, chamberCount = 4;
constexpr double cycleSeconds = 0.5, chamberDegreesPerSecond = 0.5;

// A pack whose state of charge climbs by a percent a second and begins again: identifier 256 carries it in
// half percents, and behind it the voltage in 10 mV.
std::vector<CanGateway::Frame> packFrames(double seconds)
{
    // The 201 values from 0 to 200 make a cycle of 100.5 simulated seconds. At 30 s halfPercents
    // is 60, which is 30 %, and centivolts is 3600 + 420 = 4020, which is 40.20 V; a full pack has
    // 50.00 V.
    const int halfPercents = int(2 * seconds) % 201;
    const int centivolts = 3600 + 7 * halfPercents;
    // The voltage goes out low byte first: 4020 is 0x0FB4, sent as B4 0F.
    return {
        {256, QByteArray().append(char(halfPercents)).append(char(centivolts)).append(char(centivolts >> 8))},
        {257, QByteArray(8, 0x19)}};
}

// No DHCP server runs, so it answers for the addresses too.
struct Analyzers {
    // The rigs start first, because the address server is given the clients of every rig.
    Analyzers()
    {
        std::vector<records::TClient> clients;
        for (const formats::FraType type : AnalyzerRig::types) {
            rigs.push_back(started(AnalyzerRig::start(type)));
            std::ranges::copy(rigs.back()->clients(), std::back_inserter(clients));
        }
        addresses = started(serveAddresses(clients));
    }

    std::vector<std::unique_ptr<AnalyzerRig>> rigs;
    std::optional<platform::RequestServer> addresses;
};

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);

    QCommandLineParser parser;
    parser.setApplicationDescription("Simulated devices that stand beside a tester's boards.");
    parser.addHelpOption();
    parser.addOptions(
        {{"analyzers",
          "Impedance analyzers of types 2 to 6 with their multiplexers, from 192.168.127.120 on."},
         {"can", "CAN gateways of type 3 at 192.168.127.240 and of type 1 at .241, each with a pack."},
         {"balancers", "Cell balancers at 192.168.127.11 to .13."},
         {"boot-loaders", "Twelve processor boards that wait for their firmware, from 192.168.127.40 on."},
         {"chambers", "Environmental chambers of type 51 at 192.168.127.101 to .104, port 5020."},
         {"firing", "The two firing supplies, and their controller on this Ethernet adapter.", "adapter"},
         {"speed", "Simulated seconds a second, for packs and chambers.", "factor", "1"}});
    parser.process(application);
    const double speed = platform::parseFloat(parser.value("speed")).value_or(0);
    if (speed <= 0 || speed > 1000)
        parser.showHelp(2);

    std::vector<std::unique_ptr<SimulatedCanGateway>> gateways;
    for (quint32 index = 0; parser.isSet("can") && index < gatewayCount; ++index) {
        const auto type = index == 0 ? CanGateway::Type::Tcp : CanGateway::Type::Udp;
        gateways.push_back(started(SimulatedCanGateway::start(firstGateway + index, type)));
    }
    std::vector<std::unique_ptr<SimulatedBalancer>> balancers;
    for (quint32 index = 0; parser.isSet("balancers") && index < balancerCount; ++index)
        balancers.push_back(started(SimulatedBalancer::start(firstBalancer + index)));
    const BootLoaders loaders = parser.isSet("boot-loaders") ? started(startBootLoaders()) : BootLoaders();
    const auto analyzers = parser.isSet("analyzers") ? std::make_unique<Analyzers>() : nullptr;
    std::vector<std::unique_ptr<LaboratoryChamber>> chambers;
    // The chambers count from 1. Their rate is scaled by speed: at 10 it is 5 degrees a second.
    for (int number = 1; parser.isSet("chambers") && number <= chamberCount; ++number)
        chambers.push_back(started(startLaboratoryChamber(number, chamberDegreesPerSecond * speed)));
    std::optional<FiringRig> firing;
    if (parser.isSet("firing"))
        firing = started(FiringRig::start(parser.value("firing")));

    double seconds = 0;
    QTimer cycle;
    cycle.callOnTimeout([&] {
        // The timer fires each half second of real time, and speed scales what that adds: at 10 it
        // is 5 s, or 5 percent of charge.
        seconds += cycleSeconds * speed;
        // The gateways get the same frames, and each assignment replaces the earlier ones as a
        // whole. Nothing is put on the bus here before the first timeout.
        for (const auto &gateway : gateways)
            gateway->with([&](CanGateway &device) { device.bus = packFrames(seconds); });
    });
    cycle.start(int(cycleSeconds * 1000));
    return QCoreApplication::exec();
}
