/*
 * Turns the code texts of a procedure into numbers, by list index or by place in an operator
 * table.
 */
#include "formats/procedure/ngcodes.h"

#include "platform/texts/text.h"

namespace formats::ng {

qint32 codeOf(std::span<const QStringView> list, QStringView text)
{
    const QString code = platform::trim(text);
    // Checked first, or a blank text would match the empty entry in stepTypes.
    if (code.isEmpty())
        return absent;
    const auto found = std::ranges::find(list, QStringView(code));
    return found == list.end() || code == noCode ? malformed : qint32(found - list.begin());
}

qint32 operatorCode(QStringView text)
{
    constexpr QStringView table = u" = >= <=  +  - <pk>vy+d1-d1>* <* +d2-d2>d1<d1 : ";
    constexpr qsizetype width = 3;
    const QString name = platform::trim(text);
    if (name.isEmpty())
        return 1;
    // "<=" is found at 6 and gives 6 / 3 + 1 = 3. A single character needs the leading blank: "=
    // " would be found inside the "<=" cell.
    const qsizetype at = table.indexOf((name.size() == 1 ? u' ' + name : name).leftJustified(width));
    return at < 0 ? 1 : qint32(at / width + 1);
}

} // namespace formats::ng
