/*
 * Looks for patterns in a formula that can be evaluated but probably mean something else. Each
 * Doubt joins a pattern and its sentence with a condition on the request, and the sentences of
 * those that match are returned in table order.
 */
#include "formula_builder/language/doubts.h"

#include "formats/expression/firstpass.h"

#include <QRegularExpression>

namespace formulas {
namespace {

// Patterns are for a formula in capitals, without blanks.
constexpr char loneC[] = R"(\bC\b)";
constexpr char assignment[] = R"(^[A-Z]\w*(\[\d+\])?=)";

// Not of a count, a state or a signal, which may stay as they are.
QString momentOfAReading()
{
    // Finds "VOLT=4.2" and "4.2=VOLT". The lookbehind spares "4.2>=VOLT".
    const QString reading = R"(\b([VICE]|VOLT|CURRENT|CAPACITY|ENERGY|[ST]TIME|SMB_READ_AGE|EV_TEMP|EV_HUM|)"
                            R"((MAX|MIN)?AUX[A-Z]+\d+(:\d+)?)\b)";
    return reading + "=|(?<![<>])=" + reading;
}

// The possessive "?+" keeps the "=" of ">=" once taken. Otherwise "CAPACITY>=-2" would match by
// its ">" alone, as "=-2" doesn't start with a minus. The other half finds "2<=CAPACITY" but not
// "-2<=CAPACITY".
constexpr char amountAboveAnyButANegativeNumber[] =
    R"(\b([CE]|CAPACITY|ENERGY)>=?+(?!\(*-\d)|(?<![-.\w])[\w.]+<=?([CE]|CAPACITY|ENERGY)\b)";

struct Doubt {
    bool concernsIt;
    QString pattern, sentence;
};

} // namespace

QStringList doubtsAbout(const QString &formula, const FormulaRequest &request)
{
    const bool isEnd = request.type == FunctionType::End;
    const Doubt doubts[] = {
        {true, loneC, "\"C\" is CAPACITY, the charge of this step. The C-rate is CRATE."},
        {!isEnd, assignment, "This compares, and gives 1 or 0. Write only what stands behind \"=\"."},
        {isEnd, momentOfAReading(),
         "The tester looks some times a second, and would miss the moment. Write \">=\" or \"<=\"."},
        {request.countsDischargesDown, amountAboveAnyButANegativeNumber,
         "The discharges of a waveform count down, below 0 too: 2 Ah taken out are \"CAPACITY<=-2\". Or "
         "choose "
         "\"Count down\" in the step's options."},
    };
    const QString text = formats::withoutComment(QString(formula).remove(u' ')).toUpper();
    QStringList sentences;
    for (const Doubt &doubt : doubts) {
        if (doubt.concernsIt && text.contains(QRegularExpression(doubt.pattern)))
            sentences += doubt.sentence;
    }
    return sentences;
}

} // namespace formulas
