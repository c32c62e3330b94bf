#pragma once

#include "platform/result.h"

#include <cmath>
#include <concepts>
#include <limits>
#include <optional>

// Numbers as files, wires and procedures carry them: "." separates the decimals, whatever the locale.
namespace platform {

// The nearest integer, halves to even; nothing when T can't hold it or it is not a number.
template<std::integral T = qint64>
std::optional<T> roundTo(double value)
{
    const double rounded = std::nearbyint(value);
    constexpr double beyondMax = 2.0 * double(std::numeric_limits<T>::max() / 2 + 1);
    if (rounded >= double(std::numeric_limits<T>::min()) && rounded < beyondMax)
        return T(rounded);
    return std::nullopt;
}

// General format: the shortest of fixed and scientific ("1E-5", "1.5E20") with at most `digits` digits.
QString formatGeneral(double value, int digits = 15);

// The number that was typed to give this float: 4200.1, where a conversion gives 4200.100098.
double asTyped(float value);

// The mask of that text, which may have the decimal comma of its author's locale: "0,00" for "0.00".
QString typedMask(QString text);

// A fixed number of decimals, halves away from zero.
QString formatFixed(double value, int decimals);

// By a mask such as "0.000", "#,##0.0#", "000" or "0.00E+00", with up to three sections split by ";".
QString formatMask(QStringView mask, double value);

// The text of a number as people read it, with the separators of their locale.
QString localized(QString number);
inline QString shownNumber(double value, int decimals)
{
    return localized(formatFixed(value, decimals));
}
inline QString shownNumber(QStringView mask, double value)
{
    return localized(formatMask(mask, value));
}

// The whole text, blanks at its ends aside, must be the number. Integers may be hexadecimal ("$1F", "0x1F").
std::optional<double> parseFloat(QStringView text);
// As people type or store it: a comma may stand in place of the point.
std::optional<double> parseDecimal(QString text);
// Refuses "1,000", or "1.000" beside a decimal comma: for a number that does harm when it is read as 1. What
// a program itself writes into such a field has to be localized().
Result<void> checkIsClear(const QString &typed, const QString &unit = {});
std::optional<qint32> parseInt(QStringView text);
std::optional<qint64> parseInt64(QStringView text);

// As long as it lives, the C library does so too on this thread. Other people's libraries write with it.
class NumbersWithPoint
{
public:
    NumbersWithPoint();
    ~NumbersWithPoint();
    Q_DISABLE_COPY_MOVE(NumbersWithPoint)

private:
    void *m_localeBefore;
};

} // namespace platform
