/*
 * Finds what a step loses when its full texts are squeezed into the fixed-width record, and words
 * a message about the first loss that matters. An empty string means that nothing was found.
 * lostPartOf checks the waveform name, then the numbers, then the limit kinds; the last two only
 * for steps that pass drivesCell. isBinary turns off the name and limit checks, but not the one
 * for numbers.
 */
#include "engine/start/compiler/lostparts.h"

#include "engine/link/vocabulary.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/compiler/steptext.h"
#include "formats/storedtexts.h"
#include "platform/texts/text.h"

#include <QRegularExpression>

namespace engine::start {
namespace {

bool drivesCell(int kind)
{
    using namespace StepKind;
    return link::isOneOf(kind, Charge, Discharge, ExternalCharge, ExternalDischarge, Scan, ChargeFunction,
                         DischargeFunction, SmbCharge, PulseCharge, PulseDischarge);
}

// The last decimals may be lost; a digit before the point, an exponent or a rate may not.
bool isCutShort(const QString &text, qsizetype width)
{
    // Group 1 holds the digits before the point, 2 the exponent and 3 the rate letter. A text that
    // does not match has no captures and is not reported.
    static const QRegularExpression numberOrRate(
        R"(^\s*~?[-+]?(\d*)\.?\d*(E[-+]?\d+)?\s*([CEIPRV]?)\s*(\||$))",
        QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = numberOrRate.match(text);
    // Taken from right to left, since if the last part present fits, those before it fit too. With
    // a width of 8, "1.23456789" passes because its 1 ends at 1, but "1.2345678C" is reported
    // because its C ends at 10.
    for (const int part : {3, 2, 1}) {
        if (match.capturedLength(part) > 0)
            return match.capturedEnd(part) > width;
    }
    return false;
}

QStringList cutNumbers(const records::StepParam &row, const formats::StepParamStr &texts)
{
    QStringList found;
    const auto check = [&](const QString &text, const auto &field) {
        if (text.size() > std::ssize(field) && isCutShort(text, std::ssize(field)))
            found += platform::trim(text);
    };
    check(texts.Value, row.Value);
    for (size_t i = 0; i < row.Limit.size(); ++i)
        check(texts.Limit[i].Value, row.Limit[i].Value);
    // The loops run to the row's sizes, so the texts need at least as many entries.
    for (size_t i = 0; i < row.Ends.size(); ++i)
        check(texts.Ends[i].Value, row.Ends[i].Value);
    for (size_t i = 0; i < row.Report.size(); ++i)
        check(texts.Report[i].Value, row.Report[i].Value);
    return found;
}

} // namespace

QString lostPartOf(const records::StepParam &row, const formats::StepParamStr &texts, bool isBinary)
{
    const int kind = stepKindOf(row);
    // The beginning may be the whole name of another waveform.
    if (const QString name = platform::trim(texts.Value);
        kind == StepKind::Waveform && !isBinary && StepDisplayName(row).size() < name.size())
        return formats::withByteCount(
            QString("the waveform name \"%1\" is too long. Shorten it to 25 characters.").arg(name), name);
    // The waveform check has to come before this exit, because drivesCell does not list Waveform.
    if (!drivesCell(kind))
        return {};
    if (const QStringList numbers = cutNumbers(row, texts); !numbers.isEmpty())
        return QString("the number \"%1\" is too long for a tester. Write it with fewer decimals.")
            .arg(numbers[0]);
    const auto isUnknown = [](const formats::LimitParamStr &limit) {
        // A slot with both fields blank is simply unused; a value without a mode means that the
        // kind was lost.
        return platform::trim(limit.Mode).isEmpty() && !platform::trim(limit.Value).isEmpty();
    };
    const auto limit = std::ranges::find_if(texts.Limit, isUnknown);
    if (isBinary || limit == texts.Limit.end())
        return {};
    return QString("the limit with the value \"%1\" is of a kind that is not known to this tester.")
        .arg(platform::trim(limit->Value));
}

} // namespace engine::start
