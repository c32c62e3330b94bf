#pragma once

#include "nettools/boardloader/log.h"
#include "platform/time/moment.h"

#include <chrono>
#include <optional>

namespace boardloader {

// What the loader needs of the tester's installation. Without one the paths stay empty.
struct TTrevikSystem {
    QString Base, SysPath, SysIni;
    int BuckBoostStyle = 0;
    QString FirstBuckBoostAddr;
};

// On a high-power system it also writes the missing keys of its boards into System.ini.
TTrevikSystem LoadSystem();

// Where the product's firmware belongs; empty for an unknown product.
QString ProductImage(const TTrevikSystem &system, int product);

// The last part of a dotted address.
std::optional<int> lastOctetOf(const QString &address);

struct HardwareConfig {
    bool ConfigOK = false;
    int processorBoards = 0, controllerBoards = 0, bricks = 0, auxBoards = 0;
    bool isMultiSystem = false;
    int firstProcessorOctet = 0, firstAuxOctet = 0;
    quint16 port = 0;
};

// Follows the boards' section of System.ini, and says in the log what it has found there.
class HardwareConfigReader
{
public:
    HardwareConfigReader(const TTrevikSystem &system, std::chrono::milliseconds checkInterval)
        : m_system(system), m_checkInterval(checkInterval)
    {}

    // Does nothing within the check interval, or while a sound configuration is unchanged.
    void ReadHardwareConfig(Log &log);
    const HardwareConfig &config() const { return m_config; }

private:
    void describe(Log &log) const;

    const TTrevikSystem &m_system;
    std::chrono::milliseconds m_checkInterval;
    std::optional<std::chrono::steady_clock::time_point> m_lastCheck;
    std::optional<platform::DateTime> m_soundAsOf;
    HardwareConfig m_config;
};

} // namespace boardloader
