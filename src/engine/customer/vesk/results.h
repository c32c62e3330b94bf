#pragma once

#include "engine/customer/vesk/station.h"
#include "platform/result.h"

#include <QStringList>

// The averages and verdicts of the present test: on the screen, in the summary and as CSV.
namespace engine::customer::vesk {

QStringList resultHeaders(); // each with its unit in a second line
QStringList resultRow(const Station &station, int channel);

// Nothing is written when no test was started.
Result<void> WriteSummaryXML(const Station &station);
// In production, into the one of the two folders that the customer's systems aren't collecting at that time.
Result<void> copySummaryForExchange(const Station &station, QTime time);

Result<void> writeResultsAsCsv(const Station &station, const QString &path);

} // namespace engine::customer::vesk
