#pragma once

#include "platform/result.h"
#include "records/devices/r950.h"

#include <QStringList>

#include <functional>
#include <optional>

namespace engine::calibration {

// System type 6; those of type 7 can only be read.
bool canAdjustAuxProcessors();

// A channel's auxiliary processor, and what was last heard from it: nothing after a request that failed.
class AuxProcessor
{
public:
    using Adjust = records::ETHERCONFIG_STRUCT_T;

    explicit AuxProcessor(int channel) : m_channel(channel) {}

    bool fetchReadings();
    bool fetchAdjust();
    // Whether it has them afterwards.
    bool setAdjust(const Adjust &wanted);

    // Both set the processor and store the values; when that fails the processor keeps what it had.
    // Six texts in the order of the record; but for the first, one that is no integer counts as 0.
    Result<void> saveAll(const QStringList &texts);
    Result<void> saveVsense(const QString &scalar, const QString &offset);

    static QStringList textsOf(const Adjust &values);

    std::optional<records::ETHERDATA_STRUCT_T> readings;
    std::optional<Adjust> adjust;
    std::optional<Adjust> calibrated; // while a run has put neutral values in their place, and after a save
    std::function<void()> adjustHeard = [] {};

private:
    Result<void> save(const QStringList &texts);

    int m_channel;
};

} // namespace engine::calibration
