/*
 * Reads a step value as a plain number, or else as a number whose last character picks the rate to
 * multiply it by.
 */
#include "formats/datafile/stepvalue.h"

#include "formats/datafile/headerdata.h"
#include "platform/texts/numbers.h"

namespace formats {

std::optional<float> StepValueToNumber(const QString &value, const THeaderData &header)
{
    const QString text = value.trimmed().replace(u',', u'.');
    if (const std::optional<double> number = platform::parseFloat(text))
        return float(*number);
    const std::optional<double> number = platform::parseFloat(text.left(text.size() - 1));
    if (!number)
        return std::nullopt;
    const float rates[] = {1, header.C_Rate, header.V_Rate, header.P_Rate, header.R_Rate};
    // An unknown letter gives index -1 and so the factor 1.
    return float(*number * rates[QStringView(u"CVPR").indexOf(text.back().toUpper()) + 1]);
}

} // namespace formats
