#pragma once

#include "engine/base/unit.h"
#include "platform/result.h"

#include <array>

namespace engine::base {

// Every call from a lower subsystem of the engine to a higher one. library/units.cpp lets each subsystem
// enter its functions; a default gives the true answer of a tester that lacks that subsystem or device.
struct Neighbours {
    // Board link
    QString (*GetAdapterDescription)(const QString &adapter) = [](const QString &) {
        return QString("No description");
    };
    QString (*specialFirmwareNames)() = [] { return QString(); };
    Result<void> (*StartEngineServices)() = []() -> Result<void> { return {}; };

    // Test start

    // Step execution
    void (*InitProcDataArray)() = [] {};

    // Smart batteries, CAN, cell balancers and chambers
    std::array<quint8, 9> (*smb3PositionStatus)(int board, int position) = [](int, int) {
        return std::array<quint8, 9>{};
    };

    // Instruments

    // Remote control

    // Dialogs and customer screens
    void (*LoadPelmarData)(int channel) = [](int) {};
};

Unit &neighboursUnit();
Neighbours &neighbours();

} // namespace engine::base
