#pragma once

#include "platform/result.h"

#include <vector>

namespace engine::devices {

// A section "CAN_001" of System.ini.
struct CanSettings {
    enum Type : qint32 { Udp = 1, Tcp = 3, Chambers = 4 };
    static constexpr qint32 extendedIdentifiers = 1;

    qint32 CAN_Type = Tcp;
    qint32 CAN_Spec = 0;
    qint32 Int_Baud_Rate = 115200;
    qint32 CAN_Baud_Rate_K = 500;
    QString IP = "192.168.127.240";

    quint32 address() const; // 0 when `IP` is none
    char bitRateDigit() const;
};

// Completes their keys in System.ini. When the first position is of the type for chambers, the system is
// switched to a CAN chamber on each channel instead, and has no positions.
Result<std::vector<CanSettings>> LoadCANPositions();

// Without the parts that are no number from 0 to 255, and without leading zeros.
QString NormalizeIPText(const QString &text);

} // namespace engine::devices
