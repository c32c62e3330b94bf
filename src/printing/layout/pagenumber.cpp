/*
 * Builds the text of a page number by scanning the format once: "Page %d" with page 3 and a total
 * of 12 gives "Page 3 of 12", and "%%" gives one percent sign.
 */
#include "printing/layout/pagenumber.h"

namespace printing {

std::optional<QString> pageNumberText(const QString &format, int page, std::optional<int> total)
{
    QString text;
    bool numbered = false;
    for (qsizetype at = 0; at < format.size(); ++at) {
        if (format[at] != u'%') {
            text += format[at];
            continue;
        }
        // A '%' at the very end yields a null character, which fits no case and so returns
        // nothing.
        const QChar kind = ++at < format.size() ? format[at].toLower() : QChar();
        if (kind == u'%')
            text += kind;
        else if (kind == u'd' && !std::exchange(numbered, true))
            text += QString::number(page);
        else
            return std::nullopt;
    }
    return total ? text + " of " + QString::number(*total) : text;
}

} // namespace printing
