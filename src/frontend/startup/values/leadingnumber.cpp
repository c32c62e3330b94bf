/*
 * Parses the number at the start of a text and ignores what follows: "1 000 mAh" gives 1000, since
 * blanks go before the match.
 */
#include "frontend/startup/values/leadingnumber.h"

#include "platform/texts/numbers.h"

#include <QRegularExpression>

namespace frontend {

double leadingNumber(QString text)
{
    static const QRegularExpression number(R"(^[-+]?([0-9]+\.?[0-9]*|\.[0-9]+)([eE][-+]?[0-9]+)?)");
    return platform::parseFloat(number.match(text.remove(u' ').remove(u'\t')).captured()).value_or(0);
}

double numberIn(QString text)
{
    text.removeIf([](QChar c) { return c.isSpace(); });
    return leadingNumber(text.replace(u',', u'.'));
}

} // namespace frontend
