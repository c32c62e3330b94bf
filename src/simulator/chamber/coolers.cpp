/*
 * Simulates coolers on a CAN gateway as a list of climates. A refresh rebuilds the whole bus with
 * one status frame per climate, and a written frame goes to the climate its identifier selects,
 * which it sets and switches. Both callbacks hold the same list, so what a frame sets shows in
 * later refreshes.
 */
#include "simulator/chamber/coolers.h"

#include "simulator/chamber/climate.h"

#include <QtEndian>

#include <cmath>

namespace simulator {
namespace {

constexpr quint32 statusId = 418, controlId = 674; // of the first cooler
constexpr double coldest = -40, hundredths = 100;

QByteArray statusOf(Climate &climate)
{
    // Counts hundredths from -40 °C, so that frost needs no sign: 25 °C is sent as 6500.
    const quint16 raw = qToLittleEndian(quint16(std::lround((climate.now().celsius - coldest) * hundredths)));
    const QByteArray temperature(reinterpret_cast<const char *>(&raw), sizeof(raw));
    return temperature + temperature + QByteArray(4, 0); // two thermistors, no fault
}

void obey(Climate &climate, const QByteArray &control)
{
    constexpr qsizetype enableAt = 2;
    climate.set({.celsius = qFromLittleEndian<quint16>(control.constData()) / hundredths + coldest});
    climate.setRunning(control[enableAt] != 0);
}

} // namespace

void addCoolers(CanGateway &gateway, int count)
{
    const auto coolers = std::make_shared<std::vector<Climate>>(size_t(count));
    for (Climate &climate : *coolers)
        climate.setRunning(false);
    gateway.refreshBus = [&gateway, coolers] {
        gateway.bus.clear();
        for (Climate &climate : *coolers)
            gateway.bus.push_back(
                {.identifier = statusId + quint32(gateway.bus.size()), .data = statusOf(climate)});
    };
    gateway.onWrite = [coolers](const CanGateway::Frame &frame) {
        // Identifiers below 674 wrap to a huge index, so the one comparison drops them too.
        const quint32 index = frame.identifier - controlId;
        if (index < coolers->size() && frame.data.size() == 8)
            obey((*coolers)[index], frame.data);
    };
}

} // namespace simulator
