/*
 * Finds the date to show for a target, first in its verification after calibration and otherwise
 * in the dates kept with the channel.
 */
#include "calibration/core/results/caldates.h"

#include "calibration/core/settings/dates.h"
#include "platform/texts/text.h"
#include "records/channel.h"

namespace calibration {

QString calDateText(const Tester &tester, const VerifyData &data, const Target &target)
{
    const QString none = "-";
    if (const VerifyParam *record = data.find(VerifyType::PostCal, target)) {
        const QStringList parts = record->Date.split(u' ', Qt::SkipEmptyParts);
        const auto month = AbbreviateMonthName(parts.value(1));
        // The date needs exactly three parts with a known month in the middle. Otherwise the
        // answer is "-", without a look at the channel's own dates.
        return parts.size() == 3 && month ? parts[0] + u' ' + *month + u' ' + parts[2] : none;
    }
    const records::ExtParam &ext = tester.ExtParams[target.channel];
    // A single verification of any channel rules out the channel's own dates, except for external
    // controllers. Of the currents only the full range can use Idt.
    const bool isKept =
        target.isExternal() || (data.all().empty() && (target.isVoltage() || target.range == fullRange));
    const QString text = platform::trimmedText(target.isExternal()  ? ext.extdt
                                               : target.isVoltage() ? ext.Vdt
                                                                    : ext.Idt)
                             .remove(QChar(0));
    return isKept && !text.isEmpty() ? text : none;
}

} // namespace calibration
