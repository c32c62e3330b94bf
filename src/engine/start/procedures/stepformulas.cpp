/*
 * Gathers what has to be computed or fetched while a step runs: its formulas and the CAN signals
 * and battery registers that it names. formulasOf picks the formulas out of the step's value, ends
 * and reports, and has BuildSetPointText join the set points into a single text of statements.
 * readFormula and itemsOf then work on one StepFormula, whose use decides by which rules its text
 * is read. deviceValuesOf covers ends and limits that name a device value directly instead of by a
 * formula. The step's records give the kinds and modes, and the texts beside them the values as
 * written, so both must belong to the same step.
 */
#include "engine/start/procedures/stepformulas.h"

#include "engine/start/waveform/livelimits.h"
#include "formats/expression/firstpass.h"
#include "formats/expression/statements.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/procedures/endkinds.h"

namespace engine::start {
namespace {

namespace EndKind = records::EndKind;

// furtherStatements and setsMoreThanCurrent must look at the same limits, or a formula could be
// set without being counted.
constexpr std::size_t limitsWithFormulas = 3;

QString targetOf(const records::Text8<8> &mode)
{
    // The index comes from LimitModeIndex, so the order has to follow LimitMode, and a new mode
    // needs an entry here. The empty first text stands for a mode that sets nothing.
    constexpr const char *targets[] = {"", "I=", "V=", "P=", "R="};
    return targets[int(LimitModeIndex(mode))];
}

// A multiple of a rate, such as "0.5C", is no formula, but the editor may store it in place of one.
QString inNumbers(const QString &formula, const Rates &rates)
{
    // "0.5C" is a multiple, since "0.5" is a number and C a rate letter; "VAR1*2C" isn't, as
    // "VAR1*2" is no number. The test for an empty formula has to come first, because back() needs
    // a character. Nine digits are enough to keep a float exactly.
    constexpr QStringView rateLetters = u"CEIPRV";
    const bool isMultiple = !formula.isEmpty() && rateLetters.contains(formula.back().toUpper())
                            && platform::parseFloat(formula.chopped(1));
    return isMultiple ? QString::number(ParseRateValue(formula, rates), 'g', 9) : formula;
}

QString furtherStatement(const records::Text8<8> &mode, const QString &formula, const Rates &rates)
{
    const QString target = targetOf(mode);
    // Voltage mode with "VAR1+1" gives ";V=VAR1+1", ready to follow another statement. Without a
    // target the formula is added as it stands, with no semicolon.
    return target.isEmpty() ? formula : u';' + target + inNumbers(formula, rates);
}

QString furtherStatements(const records::StepParam &step, const formats::StepParamStr &texts,
                          const Rates &rates)
{
    // A pulse keeps its second level in the value of its first end. That level has the step's own
    // mode, and counts as computed if a formula follows the bar. The limits of a pulse add
    // nothing.
    if (isPulse(stepKindOf(step))) {
        const QString &lowLevel = texts.Ends[0].Value;
        const bool isComputed = lowLevel.contains(u'|') && !formulaOf(lowLevel).isEmpty();
        return isComputed ? furtherStatement(step.Mode, formulaOf(lowLevel), rates) : QString();
    }
    QString statements;
    for (std::size_t i = 0; i < limitsWithFormulas; ++i)
        statements += furtherStatement(step.Limit[i].Mode, formulaOf(texts.Limit[i].Value), rates);
    return statements;
}

bool isExternal(const QString &text)
{
    return text.startsWith(formats::externalWord, Qt::CaseInsensitive);
}

bool repeatsItsNumber(const QString &value)
{
    // "4.20|4.2" repeats its number, for both sides are equal as floats, and so does a value
    // without a formula. "4.2|VAR1" doesn't, since VAR1 is no number and the texts differ. Case
    // doesn't matter, so "0.5C|0.5c" repeats too.
    const QString begin = platform::trim(value.section(u'|', 0, 0)), formula = formulaOf(value);
    const auto number = platform::parseFloat(begin), computed = platform::parseFloat(formula);
    return number && computed ? qFuzzyCompare(float(*number), float(*computed))
                              : formula.isEmpty() || begin.compare(formula, Qt::CaseInsensitive) == 0;
}

bool setsMoreThanCurrent(const records::StepParam &step, const formats::StepParamStr &texts)
{
    // An external value brings no formula of its own to compare, so it is left out before the
    // modes are looked at.
    if (!isFunction(stepKindOf(step)) || isExternal(formulaOf(texts.Value)))
        return false;
    const auto isComputed = [](const records::Text8<8> &mode, const QString &value) {
        const LimitMode target = LimitModeIndex(mode);
        return target != LimitMode::None && target != LimitMode::Current && !repeatsItsNumber(value);
    };
    bool found = isComputed(step.Mode, texts.Value);
    for (std::size_t i = 0; i < limitsWithFormulas; ++i)
        found |= isComputed(step.Limit[i].Mode, texts.Limit[i].Value);
    return found;
}

// Only there a value with a bar is computed.
bool hasSetPointFormula(int kind)
{
    return kind == StepKind::Rest || isFunction(kind) || isPulse(kind);
}

formats::TextKind textKindOf(StepFormula::Use use)
{
    using formats::TextKind;
    // A chamber temperature falls into the last case and is read by the rules for end conditions.
    return use == StepFormula::SetPoints    ? TextKind::StepFormula
           : use == StepFormula::Assignment ? TextKind::Assignment
                                            : TextKind::EndCondition;
}

} // namespace

std::vector<StepFormula> formulasOf(const records::StepParam &step, const formats::StepParamStr &texts)
{
    std::vector<StepFormula> formulas;
    const auto add = [&](StepFormula::Use use, const QString &text) {
        // Blank texts are dropped here, so a step for which BuildSetPointText returns nothing gets
        // no SetPoints entry.
        if (!platform::trim(text).isEmpty())
            formulas.push_back(
                {use, text, use == StepFormula::SetPoints && setsMoreThanCurrent(step, texts)});
    };
    // The rates are default ones, so a number put in place of "0.5C" here isn't the channel's
    // current. Call BuildSetPointText with the channel's rates for that.
    if (hasSetPointFormula(stepKindOf(step)))
        add(StepFormula::SetPoints, BuildSetPointText(step, texts, {}));
    // Ends count up to the first blank one. CAN ends are left to deviceValuesOf, which takes them
    // by their signal.
    for (std::size_t row = 0; row < step.Ends.size() && !isBlank(step.Ends[row].SType); ++row) {
        if (!isCanEnd(step.Ends[row]) && endKindOf(step.Ends[row].SType) == EndKind::UserDefined)
            add(StepFormula::End, texts.Ends[row].Value);
    }
    for (std::size_t row = 0; row < step.Report.size(); ++row) {
        const int kind = endKindOf(step.Report[row].SType);
        if (kind == EndKind::SetVariable)
            add(StepFormula::Assignment, texts.Report[row].Value);
        else if (kind == EndKind::SetChamberTemperature)
            add(StepFormula::ChamberTemperature, texts.Report[row].Value);
    }
    return formulas;
}

std::vector<formats::Item> deviceValuesOf(const records::StepParam &step, const formats::StepParamStr &texts)
{
    using enum formats::ItemKind;
    constexpr int smbTemperature = 8;
    std::vector<formats::Item> items;
    const auto addSignal = [&](const QString &name) {
        if (!name.isEmpty())
            items.push_back({.kind = CanSignal, .text = name, .signal = name});
    };
    const auto addRegister = [&](const QString &name, int device, int number) {
        items.push_back({.kind = SmbWord, .text = name, .number = number, .device = device});
    };
    for (std::size_t row = 0; row < step.Ends.size() && !isBlank(step.Ends[row].SType); ++row) {
        const records::EndParam &end = step.Ends[row];
        const QString fullName = platform::trim(texts.Ends[row].SType);
        // The record's field holds just eight characters, so a longer name is found in the texts.
        // The field serves when the text is blank.
        const QString name = fullName.isEmpty() ? platform::trimmedText(end.SType) : fullName;
        if (isCanEnd(end)) {
            addSignal(name);
        } else if (endKindOf(end.SType) == EndKind::SmbTemperature) {
            addRegister(name, formats::smartBatteryDevice, smbTemperature);
        } else if (endKindOf(end.SType) == EndKind::SmbValue) {
            const QString value = platform::trimmedText(end.Value).section(u'/', 0, 0);
            // The upper byte is the device and the lower one the register: 5641 is 22 * 256 + 9,
            // so register 9 of device 22. A number that doesn't fit into 16 bits counts as 0.
            const int address = platform::roundTo<quint16>(ParseLeadingNumber(value)).value_or(0);
            addRegister(name + ' ' + value, address >> 8, address & 0xFF);
        }
    }
    const formats::LimitParamStr &limit = texts.Limit.front();
    for (const QStringView tag : {u"PChg:", u"IChg:", u"VChg:", u"PDis:", u"IDis:", u"VDis:"}) {
        // The first limit carries up to six signal names behind tags, if its mode says so.
        // addSignal skips a tag without a name.
        if (platform::trim(limit.Mode) == canLimitMode)
            addSignal(platform::trim(ExtractTagValue(tag, limit.Value)));
    }
    return items;
}

QString BuildSetPointText(const records::StepParam &step, const formats::StepParamStr &texts,
                          const Rates &rates)
{
    const std::optional<ComputedValue> main = computedValueOf(texts.Value);
    const QString tail =
        main && !main->tail.isEmpty() ? formats::setStepTag.toString() + main->tail : QString();
    // An external formula takes the place of all statements, so the limits are left out, but the
    // tail with its step tag stays.
    if (main && isExternal(main->formula))
        return main->formula + tail;
    if (isExternal(texts.Mode) && stepKindOf(step) == StepKind::Rest)
        return formats::externalWord.toString();
    // Without a main value the text begins with the semicolon of its first further statement, as
    // in ";V=VAR1".
    return (main ? targetOf(step.Mode) + inNumbers(main->formula, rates) : QString())
           + furtherStatements(step, texts, rates) + tail;
}

Result<QString> readFormula(const StepFormula &formula)
{
    return formats::ParseFirst(formula.text, textKindOf(formula.use));
}

Result<std::vector<formats::Item>> itemsOf(const StepFormula &formula)
{
    return readFormula(formula).map([&](const QString &text) {
        const bool isAssignment = formula.use == StepFormula::Assignment;
        // Of "VAR1=VAR2*2" just "VAR2*2" counts, since VAR1 is written and not read. Without an
        // equals sign indexOf gives -1, so the slice starts at 0 and takes the whole text.
        return formats::itemsIn(QStringView(text).sliced(isAssignment ? text.indexOf(u'=') + 1 : 0));
    });
}

} // namespace engine::start
