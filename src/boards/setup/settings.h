#pragma once

#include "boards/setup/relaytiming.h"
#include "platform/result.h"

#include <QStringList>

// From what the operator has chosen to a channel board's record.
namespace boards {

inline constexpr quint8 sensesPowerFailure = 1; // of a board's PowerFailFlag

struct BoardSettings {
    int channels = 0; // 0: none is chosen
    int brdType = -1; // likewise
    QString speed;
    int SpecialRange = 0;
    int RAttn = 0;
    bool millisecondPulses = false;
    bool passiveSmartBattery = false;
    QStringList specialDevices;         // by position
    std::optional<bool> powerFailBoard; // nothing: as before
    std::optional<UserTiming> timing;
    bool operator==(const BoardSettings &) const = default;
};

// `board` with all of them but the timing.
Result<records::TVBBrdTypeStruct> withSettings(int systemType, records::TVBBrdTypeStruct board,
                                               const BoardSettings &settings);

// A board type that doesn't suit the power limits of a channel.
struct PowerDoubt {
    bool isDangerous = false; // to the tester; otherwise it is only unusual
    QString warning;
};
std::optional<PowerDoubt> powerDoubt(int systemType, int brdType, double chargeWatts, double dischargeWatts);

// What is left to do after a board with several ranges has replaced one with a single range: all ranges of
// the channel whose charge side this is still have the same scale. Otherwise empty.
QString rangesToSetUp(int systemType, int brdType, int SpecialRange, const records::CdParm &charge);

} // namespace boards
