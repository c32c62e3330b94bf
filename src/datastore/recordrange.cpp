/*
 * Parses a typed list once into closed spans, against which each record number is then compared.
 */
#include "datastore/recordrange.h"

#include <QRegularExpression>

namespace datastore {
namespace {

qint64 numberOf(const QString &digits)
{
    bool fits = false;
    const qint64 number = digits.toLongLong(&fits);
    // A number too long for 64 bits becomes the largest one, so "5-99999999999999999999" runs from
    // 5 without an end.
    return fits || digits.isEmpty() ? number : std::numeric_limits<qint64>::max();
}

} // namespace

RecordRange::RecordRange(const QString &list)
    : m_all(list.isEmpty() || list.contains(u"all", Qt::CaseInsensitive))
{
    // "1-5,8" gives (1,5) and (8,8); "-7" starts from 0, and "3-" is 3 alone.
    static const QRegularExpression dropped("[^0-9,-]"), item("(?!$)([0-9]*)(?:-+([0-9]*))?,*");
    const QString kept = QString(list).remove(dropped);
    for (const QRegularExpressionMatch &match : item.globalMatch(kept)) {
        const QString first = match.captured(1), last = match.captured(2);
        m_spans.emplace_back(numberOf(first), numberOf(last.isEmpty() ? first : last));
    }
}

bool RecordRange::InPrintRange(qint64 RecNum) const
{
    return m_all || std::ranges::any_of(m_spans, [&](auto span) {
               return RecNum >= span.first && RecNum <= span.second;
           });
}

} // namespace datastore
