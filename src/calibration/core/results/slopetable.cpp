/*
 * Writes the constants of all channels as a text table, charge before discharge, the currents from
 * the full range downwards and then the voltage. The table is built whole in memory and appended
 * in one step.
 */
#include "calibration/core/results/slopetable.h"

#include "calibration/core/constants/constants.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "records/channel.h"

#include <QDateTime>

namespace calibration {
namespace {

QByteArray lineOf(const Tester &tester, const Target &target)
{
    const SlopeOffset constants = slopeOffsetOf(tester, target);
    // The text behind qPrintable lives until the whole statement ends, so it is still there when
    // asprintf reads it.
    return QString::asprintf("%d\t%s\t%s\t%s\t%8.6f\t%5.0f\r\n", target.channel + 1,
                             target.isVoltage() ? "Voltage" : "Current",
                             target.charges ? "Charge" : "Discharge",
                             target.isVoltage() ? "NA" : qPrintable(QString::number(target.range)),
                             constants.slope, constants.offset)
        .toLatin1();
}

} // namespace

QString reportTimeText()
{
    // The C locale keeps the month names English on every system. The time has a space where a
    // colon would be, which Windows file names can't contain.
    return QLocale::c().toString(QDateTime::currentDateTime(), "d MMM yyyy hh mm AP");
}

Result<void> SaveSlopeOffset(const Tester &tester)
{
    QByteArray table;
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        const bool hasRanges = platform::isOneOf(tester.boardTypeOf(channel).brdType, 1, 3);
        // Boards of other types than 1 and 3 get the full range only.
        for (int range = fullRange; range >= (hasRanges ? 1 : fullRange); --range)
            table += lineOf(tester, {channel, true, range}) + lineOf(tester, {channel, false, range});
        table +=
            lineOf(tester, {channel, true, voltageRange}) + lineOf(tester, {channel, false, voltageRange});
    }
    const QString folder = tester.paths().inSystem("Calibration Reports");
    return platform::makeFolders(folder).and_then([&] {
        return platform::appendToFile(folder + "\\Slope and Offsets - " + reportTimeText() + ".txt", table);
    });
}

} // namespace calibration
