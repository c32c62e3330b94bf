#pragma once

#include "metrology/constantlimits.h"
#include "platform/result.h"

#include <array>

namespace calibration {

// What this program needs of System.ini. The tester owns the file.
struct SystemSettings {
    int SystemType = 0;
    int MaxChannels = 8;
    int ChannelNumberOffset = 0;
    int ChanContBrd = 1;    // controller boards
    int AddInputBrd = 0;    // boards for auxiliary inputs, numbered after them
    int otherBoards = 0;    // of any kind, numbered after both
    int CommPort = 1;       // of the 34401A meter
    int PFDelay = 0;        // the power-fail delay
    int MinTxTime_us = 600; // the rest that a board on raw Ethernet needs after its reply
    bool Combyn = false;    // channels can be combined
    bool AllowIncludeSwitchTime = false;
    bool AllowLowCurrentCtrlDelay = false;
    QString Net_Adapter_Name;
    std::array<quint8, 5> R950Options{}; // for the boards of system type 5
    metrology::ConstantLimits constantLimits; // new constants beyond these are rejected

    int boardCount() const { return ChanContBrd + AddInputBrd + otherBoards; }
};

// Fails when the file can't be read or holds impossible numbers.
Result<SystemSettings> readSystemSettings(const QString &systemFolder);
// System.ini as it will be; written together with the files that count by channel.
Result<QByteArray> withMaxChannels(const QString &systemFolder, int channels);
Result<void> saveCommPort(const QString &systemFolder, int port);
Result<void> saveAdapterName(const QString &systemFolder, const QString &name);

} // namespace calibration
