#include "engine/exec/supervision/steptexts.h"

#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "engine/start/compiler/steptext.h"
#include "formats/expression/firstpass.h"
#include "formats/expression/statements.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::exec {
namespace {

using start::formulaOf;

constexpr std::size_t limitsWithFormulas = 3;

QString targetOf(const records::Text8<8> &mode)
{
    constexpr const char *targets[] = {"", "I=", "V=", "P=", "R="};
    return targets[stepModeOf(mode)];
}

// A multiple of a rate, such as "0.5C", is no formula, but the editor may store it in place of one.
QString inNumbers(const QString &formula, const start::Rates &rates)
{
    constexpr QStringView rateLetters = u"CEIPRV";
    const bool isMultiple = !formula.isEmpty() && rateLetters.contains(formula.back().toUpper())
                            && platform::parseFloat(formula.chopped(1));
    return isMultiple ? QString::number(start::ParseRateValue(formula, rates), 'g', 9) : formula;
}

QString furtherStatement(const records::Text8<8> &mode, const QString &formula, const start::Rates &rates)
{
    const QString target = targetOf(mode);
    return target.isEmpty() ? formula : u';' + target + inNumbers(formula, rates);
}

QString furtherStatements(const records::StepParam &step, const formats::StepParamStr &texts,
                          const start::Rates &rates)
{
    if (start::isPulse(start::stepKindOf(step))) {
        const QString &lowLevel = texts.Ends[0].Value;
        const bool isComputed = lowLevel.contains(u'|') && !formulaOf(lowLevel).isEmpty();
        return isComputed ? furtherStatement(step.Mode, formulaOf(lowLevel), rates) : QString();
    }
    QString statements;
    for (std::size_t i = 0; i < limitsWithFormulas; ++i)
        statements += furtherStatement(step.Limit[i].Mode, formulaOf(texts.Limit[i].Value), rates);
    return statements;
}

} // namespace

QString BuildSetPointText(const records::StepParam &step, const formats::StepParamStr &texts,
                          const start::Rates &rates)
{
    const auto isExternal = [](const QString &text) {
        return text.startsWith(formats::externalWord, Qt::CaseInsensitive);
    };
    const std::optional<start::ComputedValue> main = start::computedValueOf(texts.Value);
    const QString tail =
        main && !main->tail.isEmpty() ? formats::setStepTag.toString() + main->tail : QString();
    if (main && isExternal(main->formula))
        return main->formula + tail;
    if (isExternal(texts.Mode) && start::stepKindOf(step) == start::StepKind::Rest)
        return formats::externalWord.toString();
    return (main ? targetOf(step.Mode) + inNumbers(main->formula, rates) : QString())
           + furtherStatements(step, texts, rates) + tail;
}

int stepModeOf(const records::Text8<8> &name)
{
    const auto found = std::ranges::find(link::limitModeNames, platform::fieldText(name));
    return found == link::limitModeNames.end() ? 0 : int(found - link::limitModeNames.begin());
}

double numberInField(QStringView value, int index)
{
    const QList<QStringView> fields = value.split(u'/');
    return link::StrToFloatDot(fields.value(fields.size() == 1 && index == 1 ? 0 : index).trimmed());
}

} // namespace engine::exec
