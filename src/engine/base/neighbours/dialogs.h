#pragma once

#include "records/forward.h"

#include <QStringList>

namespace engine::neighbours {

// What lower rooms ask of the engine's dialogs and customer screens.
struct Dialogs {
    void (*AddCommStatsMessage)(const records::MsgType &request, bool noPing,
                                quint16 outcome) = [](const records::MsgType &, bool, quint16) {};
    void (*UpdatePelmarData)(int channel) = [](int) {};
    bool (*ChanShown)(int channel) = [](int) { return false; };                // in the initial-data window
    void (*ProcessChanStat)(int channel, bool isDataPoint) = [](int, bool) {}; // the customer test screen
    void (*showInitialDataWindow)(bool withParallelR) = [](bool) {};
    void (*ShowT4Details)(int channel) = [](int) {};
    void (*LoadPelmarData)(int channel) = [](int) {};
    // In the detail window, if that has the channel selected.
    void (*showDownloadStatus)(int channel, const QStringList &values) = [](int, const QStringList &) {};
    void (*StartPelmar)() = [] {};
    void (*CheckKelvoraReports)() = [] {};
    void (*StartCustomerScreen)(int customerMode) = [](int) {};
    void (*ShowDebugForm)() = [] {};
    void (*StartT4Details)() = [] {};
    void (*InitCommStats)() = [] {};
};

Dialogs &dialogs();

} // namespace engine::neighbours
