#pragma once

#include "platform/result.h"
#include "records/forward.h"

// A small installation that fits the simulated boards: channels of 5 A and 0 to 5 V, reached by UDP.
namespace sample {

inline const QString rootPath = "C:\\Trevik";
inline const QString sysPath = rootPath + "\\System\\Lab1";

inline constexpr double firmwareDate = 46000;
inline constexpr int firstSmartBatteryChannel = 8, smartBatteryChannels = 4;

struct Laboratory {
    int channels = 32;
    int systemType = 0;
    bool fourRanges = true;
    bool temperatures = true; // a thermocouple for each channel
    int smb4Boards = 0;
    bool smartBatteries = false; // the first positions of the first of them are set up and assigned
    bool users = false;          // can be set up; nothing is protected until there is one
    bool devices = false; // CAN gateways, cell balancers, chambers and an analyzer, with a procedure for each
    bool trays = false;   // with all that the formation shell needs

    int controllerBoards() const;
    int auxBoards() const;
};

// One board with a channel for each cell of a tray.
inline constexpr Laboratory formationLaboratory{
    .channels = 256, .systemType = 1, .fourRanges = false, .temperatures = false};

records::ChParm calibratedChannel(const Laboratory &laboratory, int channel);

// Adds to a root folder that exists, and replaces none of its files. The root configuration comes last.
Result<void> layOut(const Laboratory &laboratory);

} // namespace sample
