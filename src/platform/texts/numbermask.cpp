#include "platform/texts/numbermask.h"

#include "platform/texts/numbers.h"

#include <QRegularExpression>

namespace platform {
namespace {

// Below this, scaling errs by far less than `nearHalf`; a number so near a half needs its decimal digits.
constexpr double largestScaled = 1e12;
constexpr double nearHalf = 1e-3;
constexpr int longestText = 48;

} // namespace

NumberMask::NumberMask(QString mask) : m_mask(std::move(mask))
{
    static const QRegularExpression plain(R"(\A([#0][#0,]{0,15})(?:\.([#0]{0,12}))?\z)");
    const QRegularExpressionMatch match = plain.match(m_mask);
    if (!match.hasMatch())
        return;
    const QString whole = match.captured(1).remove(u','), decimals = match.captured(2);
    m_plain = true;
    m_grouped = m_mask.contains(u',');
    m_wholeZeros = whole.contains(u'0') ? int(whole.size() - whole.indexOf(u'0')) : 0;
    m_decimalPlaces = int(decimals.size());
    m_decimalZeros = int(decimals.lastIndexOf(u'0')) + 1;
    m_scale = std::pow(10.0, m_decimalPlaces);
}

NumberMask NumberMask::localized(QString mask)
{
    NumberMask made(std::move(mask));
    made.m_point = platform::localized(".").front();
    made.m_group = platform::localized(",").front();
    return made;
}

void NumberMask::appendTo(QString &text, double value) const
{
    if (const double scaled = std::abs(value) * m_scale; m_plain && scaled < largestScaled) {
        const auto below = quint64(scaled);
        if (const double rest = scaled - double(below); std::abs(rest - 0.5) > nearHalf)
            return appendDigits(text, below + (rest > 0.5), value < 0);
    }
    const QString plain = formatMask(m_mask, value);
    text += m_group == u',' ? plain : platform::localized(plain);
}

void NumberMask::appendDigits(QString &text, quint64 scaled, bool negative) const
{
    char16_t buffer[longestText];
    char16_t *const end = buffer + longestText;
    char16_t *at = end;
    const bool signShows = negative && scaled != 0;
    for (int place = m_decimalPlaces; place > 0; --place, scaled /= 10) {
        if (at != end || scaled % 10 != 0 || place <= m_decimalZeros)
            *--at = char16_t(u'0' + scaled % 10);
    }
    if (at != end)
        *--at = m_point.unicode();
    for (int digits = 0; scaled != 0 || digits < m_wholeZeros; ++digits, scaled /= 10) {
        if (m_grouped && digits > 0 && digits % 3 == 0)
            *--at = m_group.unicode();
        *--at = char16_t(u'0' + scaled % 10);
    }
    if (signShows)
        *--at = u'-';
    text += QStringView(at, end);
}

} // namespace platform
