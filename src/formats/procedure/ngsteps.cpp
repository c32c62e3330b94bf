/*
 * Turns the value texts of steps, limits, ends and reports into numbers, guided by type codes that
 * must be filled in before. Each parse function looks its code up in a name list, chooses a way of
 * reading by that name and writes number, unit and outcome back into the same structure. Helpers
 * cut channel, time and unit letter off the text until only the number is left. A type that no
 * branch knows leaves ValueConvertInfo as it was.
 */
#include "formats/procedure/ngsteps.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

using platform::parseFloat;
using platform::parseInt;

namespace formats::ng {
namespace {

using Names = std::initializer_list<QStringView>;

// The mode code that a current step receives when its value starts with "~".
constexpr qint32 kMode = 4;
// Operator codes whose value text must carry a time behind a slash; ParseEndValue looks them up.
constexpr std::array deltaOperators = {8, 9, 12, 13, 14, 15};

bool isOneOf(QStringView name, Names names)
{
    return std::ranges::find(names, name) != names.end();
}

// Empty for a code that is absent or malformed.
QStringView nameOf(std::span<const QStringView> list, qint32 code)
{
    // The cast turns a negative code into a huge number, so one comparison refuses both ends of
    // the range.
    return size_t(code) < list.size() ? list[code] : QStringView();
}

bool isAuxiliary(QStringView type)
{
    return isOneOf(type, {u"Aux Volt", u"Themocpl", u"T_NTC", u"T_PTC", u"Pressure"});
}

// The unit letters that may end a value of this mode, limit, end or report type, in the order of the search.
std::optional<QStringView> unitLetters(QStringView type)
{
    if (isOneOf(type, {u"Current", u"Amp Hour", u"HC AHr", u"LHC Ahr"}))
        return u"CI";
    if (isOneOf(type, {u"Power", u"Watt Hr", u"HC WHr", u"LHC Whr"}))
        return u"PCIV";
    if (isOneOf(type, {u"Voltage", u"SMBVolt"}))
        return u"V";
    if (isOneOf(type, {u"Resis", u"Resist"}))
        return u"R";
    // An auxiliary type gets an answer too, which sends it into the callers' unit branch; nullopt
    // makes them try their other branches.
    return isAuxiliary(type) ? std::optional<QStringView>(u"") : std::nullopt;
}

// A power that is set or limited takes no other letter than its own.
std::optional<QStringView> controlLetters(QStringView type)
{
    return type == u"Power" ? u"P" : unitLetters(type);
}

RateMode rateOf(QChar letter)
{
    if (letter == u'V')
        return VoltageRate;
    if (letter == u'P')
        return PowerRate;
    // "C" and "I" both end up as CurrentRate.
    return letter == u'R' ? ResistanceRate : CurrentRate;
}

template<typename Target, typename Number>
qint32 store(Target &target, std::optional<Number> number)
{
    // The test is on the converted number, so one that turns infinite in a float field is
    // malformed too. The target then keeps its old value.
    if (!number || !std::isfinite(double(Target(*number))))
        return malformed;
    target = Target(*number);
    return parsed;
}

template<typename Entry, typename Number>
void parseWithUnit(Entry &entry, Number &value, QStringView text, QStringView letters)
{
    for (const QChar letter : letters) {
        if (const qsizetype at = text.indexOf(letter, 0, Qt::CaseInsensitive); at >= 0) {
            entry.ValueRateMode = rateOf(letter);
            text.truncate(at);
            break;
        }
    }
    entry.ValueConvertInfo = store(value, parseFloat(text));
}

// "3/1.2" is 1.2 on input 3.
bool takeAuxChannel(QStringView &text, qint32 &channel)
{
    const qsizetype slash = text.indexOf(u'/');
    if (slash < 1 || store(channel, parseInt(text.first(slash))) == malformed)
        return false;
    text = text.sliced(slash + 1);
    return true;
}

// "0.05/10" is 0.05 in a time of 10, which needs two characters at least.
bool takeDeltaTime(QStringView &text, double &time)
{
    const qsizetype slash = text.indexOf(u'/');
    if (slash < 1 || slash + 2 >= text.size() || store(time, parseFloat(text.sliced(slash + 1))) == malformed)
        return false;
    text.truncate(slash);
    return true;
}

// Function steps go on with parameters behind a bar.
QString numberPart(const TProcStep &step, const QString &text)
{
    return isOneOf(step.StepTypeStr, {u"Chg Func", u"Dis Func"}) ? text.section(u'|', 0, 0) : text;
}

void parseSetValue(TProcStep &step)
{
    // Looked up before the code can change below, so a "~" value is still read with the letters of
    // a current.
    const QStringView mode = nameOf(modes, step.Mode);
    if (mode == u"Current" && step.ValueStr.startsWith(u'~')) {
        step.ValueStr.remove(0, 1);
        step.Mode = kMode;
    }
    if (const auto letters = controlLetters(mode))
        parseWithUnit(step, step.Value, numberPart(step, step.ValueStr), *letters);
}

} // namespace

void ParseStepValue(TProcStep &step)
{
    constexpr qint32 advanceCycle = 3;
    constexpr qint32 lastLoop = 17;
    const QStringView type = nameOf(stepTypes, step.StepType);
    if (isOneOf(type, {u"Charge", u"Dischrge", u"Pls Chg", u"Pls Dis", u"AC Imp", u"AC Imp C", u"Chg Func",
                       u"Dis Func", u"SMB Chg"})) {
        parseSetValue(step);
    } else if (step.StepType >= advanceCycle && step.StepType <= lastLoop) {
        // Codes 3 to 17 count as parsed without a look at ValueStr, unless their name was matched
        // above.
        step.ValueConvertInfo = parsed;
    } else if (type == u"AMLP") {
        step.ValueConvertInfo = textOnly;
    } else if (isOneOf(type, {u"ZodeZaro", u"EndOnCyc", u"SubRout"})) {
        step.ValueRateMode = CurrentRate;
        step.ValueConvertInfo = textOnly;
    }
}

void ParseLimitValues(TProcStep &step)
{
    for (TLimit &limit : step.Limits) {
        // The first limit with a negative code ends the list; those behind it are not looked at.
        if (limit.Mode < 0)
            return;
        const QStringView type = nameOf(limitTypes, limit.Mode);
        if (isOneOf(type, {u"RptCnt", u"SupprCnt"}))
            limit.ValueConvertInfo = store(limit.Value, parseFloat(limit.ValueStr));
        else if (const auto letters = controlLetters(type))
            parseWithUnit(limit, limit.Value, numberPart(step, limit.ValueStr), *letters);
        // rateOf knows only the plain voltage rate, so the SMB kind is set afterwards.
        if (type == u"SMBVolt" && limit.ValueRateMode == VoltageRate)
            limit.ValueRateMode = SmbVoltageRate;
    }
}

void ParseEndValue(TEnd &end)
{
    const QStringView type = nameOf(endTypes, end.EndType);
    if (isOneOf(type, {u"StepTime", u"TestTime"})) {
        end.FloatValueA = ParseTimeText(end.ValueStr);
        end.ValueConvertInfo = parsed;
    } else if (const auto letters = unitLetters(type)) {
        QStringView text = end.ValueStr;
        const bool isDelta = std::ranges::count(deltaOperators, end.Oper) > 0;
        // The channel must go first, then the time, then the unit letter: "3/0.05/10" gives
        // channel 3 and leaves "0.05/10", which gives time 10 and leaves "0.05". In another order
        // the first slash would be taken for the one before the time.
        if ((isAuxiliary(type) && !takeAuxChannel(text, end.AuxChan))
            || (isDelta && !takeDeltaTime(text, end.FloatValueB)))
            end.ValueConvertInfo = malformed;
        else
            parseWithUnit(end, end.FloatValueA, text, *letters);
    } else if (type == u"Loop Cnt") {
        end.ValueConvertInfo = store(end.IntValue, parseInt(end.ValueStr));
    } else if (isOneOf(type, {u"PulseLow", u"DegreesC", u"RelHum%"})) {
        end.ValueConvertInfo = store(end.FloatValueA, parseFloat(end.ValueStr));
    } else if (isOneOf(type, {u"EVDigOut", u"EVProced", u"User Def", u"EVRamp"})) {
        end.ValueConvertInfo = parsed;
    }
}

void ParseReportValue(TReport &report)
{
    const QStringView type = nameOf(reportTypes, report.ReportType);
    if (type == u"StepTime") {
        report.FloatValue = float(ParseTimeText(report.ValueStr));
        report.ValueConvertInfo = parsed;
    } else if (const auto letters = unitLetters(type)) {
        QStringView text = report.ValueStr;
        if (isAuxiliary(type) && !takeAuxChannel(text, report.AuxChan))
            report.ValueConvertInfo = malformed;
        else
            parseWithUnit(report, report.FloatValue, text, *letters);
    } else if (type == u"Loop Cnt") {
        report.ValueConvertInfo = store(report.IntValue, parseInt(report.ValueStr));
    } else if (isOneOf(type, {u"SetVar", u"Set SMB", u"SMB Ext", u"Set EVT"})) {
        report.ValueConvertInfo = parsed;
    }
}

double ParseTimeText(QString text)
{
    text.remove(u' ');
    const auto takePart = [&] {
        // Without a colon the part is 0 and nothing is removed, since colon + 1 is 0.
        const qsizetype colon = text.indexOf(u':');
        const double part = colon < 0 ? 0 : parseFloat(text.first(colon)).value_or(0);
        text.remove(0, colon + 1);
        return part;
    };
    // "1:30:15" gives (1 * 60 + 30) * 60 + 15 = 5415. With one colon the first part counts as
    // hours, so "2:15" gives 7215.
    const double hours = takePart();
    const double minutes = takePart();
    const double seconds = (hours * 60 + minutes) * 60 + parseFloat(text).value_or(0);
    return std::isfinite(seconds) ? seconds : 0;
}

} // namespace formats::ng
