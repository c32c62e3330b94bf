#pragma once

#include "simulator/common/host.h"

#include <map>

namespace simulator {

// A smart-battery board of the first, second or third generation. It answers a poll with one reply for each
// position, and an empty one behind them.
class SmartBatteryBoard final : public Device
{
public:
    enum State : quint8 {
        Ready = 1,
        Reading = 2,
        InLoader = 6,
        Verified = 129,
        Damaged = 130,
        Programmed = 132
    };

    struct Field {
        quint8 registerNumber, byteCount, dataType;
        std::array<quint8, 2> boardAddress, replyOffset;
        quint8 device;
    };

    struct Position {
        std::map<quint8, QByteArray> registers; // reading any other is a device error
        std::vector<Field> scanList;
        State state = Ready;
        bool hasSoundFirmware = true;
        std::array<quint8, 4> version{1, 0, 2, 0};
    };

    SmartBatteryBoard(int number, int generation) : Device(number), m_generation(generation) {}

    void reset() override;

    std::array<Position, 12> positions;
    bool scans = true;

private:
    Frames poll() override;
    Frames carryOut(QByteArrayView frame) override;

    QByteArray scan(int index) const;
    void takeScanList(QByteArrayView parameters);
    void takeWrite(QByteArrayView parameters);
    void takeModuleCommand(QByteArrayView parameters);

    int m_generation;
};

using SimulatedSmartBatteryBoard = Hosted<SmartBatteryBoard>;

} // namespace simulator
