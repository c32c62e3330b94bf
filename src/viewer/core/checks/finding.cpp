/*
 * Turns a finding into the line that the check list shows: a complaint about a record, a tolerance
 * result with its numbers, or a note of completion.
 */
#include "viewer/core/checks/finding.h"

#include "platform/texts/numbers.h"

namespace viewer {

QString Finding::text(quint32 RecNum, std::optional<qsizetype> row) const
{
    // Indexed by Kind, so the order must be that of the enum from MissingAbove to AbnormalEnd.
    static constexpr const char *complaints[] = {
        "Missing rec(s) above.",
        "Bad rec number.",
        "Missing ES code 192 for Suspend/Resume.",
        "Repeated ES code 0 for step.",
        "Bad step number.",
        "Bad Pause step, shoule be Mode P and ES code 17.",
        "Bad Pause/Resume, should be Mode P and ES code 199.",
        "No Report step should have no rec(s).",
        "Abnormal End, not ES Code 192 or 193.",
    };
    static constexpr const char *qualifiers[] = {"", " Mode ", " Limit ", " End "};

    const QString quantity = ofResistance ? "Resistance" : "Power";
    if (kind == CheckComplete)
        return quantity + qualifiers[size_t(review)] + "tolerance check complete";
    // A bad pause is noted at the record after it, so RecNum 57 is shown as 56. The subtraction is
    // done in 64 bits and can't wrap at 0.
    const QString name = QString("Rec num %1").arg(kind == BadPause ? qint64(RecNum) - 1 : RecNum);
    if (kind <= AbnormalEnd)
        return name + (row ? QString(" at Row %1").arg(*row + 1) : QString()) + " : " + complaints[kind];
    const bool within = kind == WithinTolerance;
    return QString("%1%2: %3 %4 %5 +/- %6 tolerance.")
        .arg(within ? "" : "OUT OF 0.02% TOLERANCE:  ", name, quantity, within ? "within" : "outside",
             platform::shownNumber(u"0.######", target), platform::shownNumber(u"0.000E-0", tolerance));
}

} // namespace viewer
