#pragma once

#include "simulator/chamber/chamberunit.h"

#include <map>

namespace simulator {

// Keeps registers and lets them be read and written, as Modbus TCP or RTU. A kind of chamber ties them to its
// climate by `onRead` and `onWrite`.
class ModbusUnit : public ChamberUnit
{
public:
    enum class Framing { Tcp, Rtu };

    explicit ModbusUnit(Framing framing = Framing::Tcp) : m_framing(framing) {}

    std::map<quint16, quint16> registers;
    std::function<void(quint16 address)> onRead, onWrite; // before a read, after a write of several
    std::function<void(quint16 address)> onCoil;          // when one is switched on
    std::optional<int> ownUnit;                           // it is deaf to others, which share its line
    int refusals = 0;                                     // these requests are answered with an exception
    std::vector<int> units;                               // that were addressed, in turn

    float floatAt(quint16 address) const; // low register first
    void setFloat(quint16 address, float value);

    QByteArray answer(QByteArrayView bytes) override;

private:
    QByteArray carryOut(QByteArrayView request); // from the function on
    std::optional<QByteArray> takeRequest(QByteArray &frame);

    Framing m_framing;
    QByteArray m_begun;
};

} // namespace simulator
