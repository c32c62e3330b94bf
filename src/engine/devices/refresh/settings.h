#pragma once

#include "engine/base/neighbours/batteries.h"
#include "platform/result.h"
#include "records/smartbattery/refresh.h"

// The settings of a refresh: from a step's texts, and in a data file.
namespace engine::devices::refresh {

using records::TRefreshSettings;
using records::TSMBDetail;

TRefreshSettings settingsOf(const neighbours::SmbRefreshRequest &request);

constexpr bool isValid(const TSMBDetail &detail)
{
    return detail.ValueSize <= detail.Value.size();
}

// Whether the file has a section for them. Of a short section, the rest of the settings stays.
Result<bool> readSettings(const QString &dataFile, TRefreshSettings &settings);
Result<void> writeSettings(const QString &dataFile, const TRefreshSettings &settings);

} // namespace engine::devices::refresh
