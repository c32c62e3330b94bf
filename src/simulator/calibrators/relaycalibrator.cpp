/*
 * Rebuilds the calibrator's latches from bytes written to a data and a control port, and switches
 * the shared wiring accordingly. Bytes on the data port wait in m_data until a step on the control
 * port latches them.
 */
#include "simulator/calibrators/relaycalibrator.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

constexpr quint8 portCommand = 64;
constexpr quint16 dataPort = 888, controlPort = 890;
enum Latch { Connection = 2, Source = 10, Path = 14 };
enum Mode { AtRest = 0, WithSupply = 6, FromSource = 11, WithoutSupply = 22, SourceWithoutSupply = 27 };

} // namespace

Device::Frames RelayCalibrator::carryOut(QByteArrayView frame)
{
    if (quint8(frame[commandAt]) != portCommand)
        return {};
    const auto port = platform::valueAt<quint16>(frame, parametersAt);
    const auto value = quint8(frame[parametersAt + 2]);
    outputs.emplace_back(port, value);
    // A latch takes two control bytes, the second one higher: 14 and then 15 stores the data in
    // latch 14.
    if (port == dataPort)
        m_data = value;
    else if (port == controlPort && value == std::exchange(m_control, value) + 1 && value < latches.size())
        latch(value - 1);
    return {};
}

void RelayCalibrator::latch(quint8 pair)
{
    latches[pair] = m_data;
    // Only this latch switches anything, so Source and Path have to be latched before it.
    if (pair != Connection)
        return;
    constexpr double codesPerVolt = 25500 / 1999.0, lowest = -5;
    switch (m_data) {
    case WithSupply:
    case WithoutSupply:
        // Path counts from the smallest shunt in steps of 8: 0 gives 0.05 ohms, 8 gives 1 and 24
        // gives 10000.
        return m_wiring.connectShunt(shunts[shunts.size() - 1 - latches[Path] / 8 % shunts.size()]);
    case FromSource:
    case SourceWithoutSupply:
        // Code 0 is -5 V and 255 is about 14.99 V.
        return m_wiring.connectSource(latches[Source] / codesPerVolt + lowest);
    case AtRest:
        return m_wiring.disconnect();
    default:
        break;
    }
}

} // namespace simulator
