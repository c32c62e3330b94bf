#pragma once

#include "fralib/settings.h"
#include "platform/result.h"

// The configuration of a stand-alone station.
namespace fralib {

// From "C:\TrevikFRA.cfg"; without that file the operator is asked for the system's name. Makes the folders.
Result<void> GetSysDirs(TSystemSettings &settings);

Result<void> readSystemIni(TSystemSettings &settings);
Result<void> writeSystemIni(const TSystemSettings &settings);

// The root folder's chart template, unless the target exists.
Result<void> copyChartTemplate(const TSystemSettings &settings, const QString &target);

} // namespace fralib
