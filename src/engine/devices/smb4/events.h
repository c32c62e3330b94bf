#pragma once

namespace engine::devices::smb4 {

// System events. events/sentences.cpp has their sentences and tells how to take a new number.
namespace Event {
enum : int {
    ClientFailed = 543,
    BatteryLost = 545,
    CheckingFirmware = 1400,
    FirmwareUpToDate = 1401,
    FirmwareOutdated = 1402,
    Programmed = 1403,
    ProgrammingStarted = 1404,
    BootLoaderFound = 1405,
    ClientState = 1419,
    ClientsFailed = 1425,
    UnknownState = 1426,
    LibraryLoadError = 1450,
};
} // namespace Event

} // namespace engine::devices::smb4
