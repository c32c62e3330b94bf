/*
 * Turns the texts of a step into numbers, formulas and step numbers. ParseStepValue reduces a text
 * to its number and rate letter and refuses a letter without a rate; ParseRateValue builds on it
 * but gives 0 instead. Values with a bar go through computedValueOf, which splits off the formula
 * and the target step for the functions below it.
 */
#include "engine/start/compiler/steptext.h"

#include "engine/start/compiler/events.h"
#include "formats/expression/firstpass.h"
#include "formats/procedure/fixedrows.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::start {
namespace {

// Drops units and blanks, so "2.5 A" becomes "2.5" and "0.5 c/3" becomes "0.5C".
QString numberAndRateCharacters(QStringView text)
{
    QString kept;
    for (const QChar character : text) {
        if (character == u'/' || character == u'|')
            break;
        if (QStringView(u"-.0123456789CEIPRV").contains(character.toUpper()))
            kept += character.toUpper();
    }
    return kept;
}

float rateOf(char16_t letter, const Rates &rates)
{
    const std::pair<char16_t, float> table[] = {{u'C', rates.C}, {u'E', rates.E}, {u'I', rates.I},
                                                {u'P', rates.P}, {u'R', rates.R}, {u'V', rates.V}};
    const auto found = std::ranges::find(table, letter, &std::pair<char16_t, float>::first);
    return found == std::end(table) ? 0 : found->second;
}

} // namespace

Refusable<double> ParseStepValue(QStringView text, const Rates &rates)
{
    const QString kept = numberAndRateCharacters(text);
    const base::NumberScan number = base::scanNumber(kept);
    const bool atEnd = number.stop == kept.size();
    if (atEnd && !number.emptyExponent)
        return number.value;

    // At the end there is no character to read, so '\0' stands for it; rateOf has no entry for
    // that and the value is refused.
    const char16_t letter = atEnd ? u'\0' : kept[number.stop].unicode();
    // With C = 2, "0.5C" gives 1. Only the first letter behind the number counts.
    if (const float rate = rateOf(letter, rates); rate > 0)
        return number.value * rate;
    return tl::unexpected(Refusal{.events = {CompileEvent::NoRate}, .detail = letter});
}

double ParseRateValue(QStringView text, const Rates &rates)
{
    return ParseStepValue(text.toString().remove(u'|'), rates).value_or(0);
}

// A comment goes here, or it would swallow the statements that follow.
QString formulaOf(const QString &value)
{
    // Without a bar indexOf gives -1, and mid(0) keeps the whole text.
    const QString text = platform::trim(value);
    return formats::withoutComment(text.mid(text.indexOf(u'|') + 1));
}

// The bar is also the operator "or": only a number behind the last one names a step.
std::optional<ComputedValue> computedValueOf(const QString &value)
{
    // In "5|VAR1*2|3" the bars are at 1 and 8: the tail is "3" and the formula "VAR1*2". In
    // "5|A|B" the tail is no number, so "A|B" stays one formula.
    const qsizetype first = value.indexOf(u'|'), last = value.lastIndexOf(u'|');
    if (first < 0)
        return {};
    const QString tail = platform::trim(value.mid(last + 1));
    if (last == first || !(tail.isEmpty() || platform::parseInt(tail)))
        return ComputedValue{formulaOf(value)};
    return ComputedValue{formulaOf(value.first(last)), tail};
}

int StepValueGotoStep(const QString &value, int step)
{
    const std::optional<ComputedValue> computed = computedValueOf(value);
    // An empty tail, or a number below 1, leaves the result with the step itself. A tail of "3"
    // gives index 2.
    const int number = computed ? platform::parseInt(computed->tail).value_or(0) : 0;
    return number >= 1 ? number - 1 : step;
}

int formulaTargetOf(const records::StepParam &step, const formats::StepParamStr &texts, int number)
{
    const int kind = stepKindOf(step);
    // A bar in the first end also makes a pulse step computed, but the target is read from Value
    // alone.
    const bool computesPulse = isPulse(kind) && (texts.Value + texts.Ends[0].Value).contains(u'|');
    return isFunction(kind) || computesPulse ? StepValueGotoStep(texts.Value, number - 1) + 1 : 0;
}

QString StepDisplayName(const records::StepParam &step)
{
    constexpr qsizetype longestName = 25;
    return formats::fileNameIn(step).left(longestName);
}

float RoundTo2Decimals(double value)
{
    // In the default rounding mode halves go to the even neighbour: 0.125 becomes 12.5, then 12,
    // then 0.12.
    return float(std::nearbyint(value * 100) / 100);
}

} // namespace engine::start
