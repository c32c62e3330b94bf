/*
 * Decides whether a formula may be kept, by evaluating it repeatedly with random values.
 * CheckFunction first turns away a "|" that the tester can't take, then lets external formulas
 * through unevaluated. Others go through withKnownNames, the first pass and runTrials. A failure
 * there and the sentences of doubtsAbout are put to the user in one question, whose answer is the
 * result.
 */
#include "formula_builder/language/check.h"

#include "formats/expression/expression.h"
#include "formats/expression/firstpass.h"
#include "formula_builder/language/doubts.h"
#include "formula_builder/language/specialforms.h"
#include "formula_builder/language/vocabulary.h"
#include "platform/messages.h"

#include <QDeadlineTimer>
#include <QRandomGenerator>
#include <QRegularExpression>

using namespace std::chrono_literals;

namespace formulas {
namespace {

// Enough to meet every whole dummy value, such as the cycle that a formula divides by.
constexpr int mostTrials = 20000;
// Limits a slow formula, which then passes with fewer trials if none of them failed.
constexpr auto longestCheck = 2s;
constexpr auto progressPeriod = 200ms;

class DummyValues final : public formats::ItemSource
{
public:
    // Counts and states get whole numbers, so that comparisons such as CYCLE=5 can come true. A
    // cycle is one of 1000 values: the chance to miss a given one in 20000 trials is about 2 in a
    // billion. An empty result means that the item has no value.
    std::optional<double> valueOf(const formats::Item &item) override
    {
        using enum formats::ItemKind;
        switch (item.kind) {
        case Voltage:
        case Capacity:
        case Energy:
            return between(0, 10);
        case Current:
            return between(0, 5);
        case TestTime:
            return between(0, 10000);
        case StepTime:
        case SmbValue:
        case SmbReadAge:
            return between(0, 1000);
        case Step:
            return wholeBelow(127);
        case Cycle:
        case CanSignal:
            return wholeBelow(1000);
        case ACimp:
            return between(0, 0.1);
        case SmbWord:
        case SmbClientStatus:
            return wholeBelow(255);
        case SmbReadStatus:
            return 0;
        case ChamberTemperature:
            return between(-20, 100);
        case ChamberHumidity:
            return between(0, 100);
        case ChamberInputs:
            // The mask needs exactly 16 characters of 0, 1 or X behind the prefix; a shorter one
            // gets no value. A full one reads as 0 or 1.
            return hasWholeMask(item) ? std::optional(wholeBelow(2)) : std::nullopt;
        case AuxInput:
            // The same limits as in the keyword panel, here for positions typed by hand.
            if (item.number < 1 || item.number > mostAuxPositions)
                return std::nullopt;
            [[fallthrough]];
        default:
            return between(-10, 10);
        }
    }

private:
    static double between(double low, double high)
    {
        return low + QRandomGenerator::global()->bounded(high - low);
    }
    static double wholeBelow(int limit) { return QRandomGenerator::global()->bounded(limit); }

    static bool hasWholeMask(const formats::Item &item)
    {
        static const QRegularExpression whole("^EV_DIG_IN_[01X]{16}$");
        return item.text.contains(whole);
    }
};

// Our engine doesn't know the further names of the NG system: each becomes one of its own kind that it knows.
QString withKnownNames(const QString &formula, const Tester &tester)
{
    if (!tester.nextGeneration)
        return formula;
    static const QRegularExpression otherSystems(R"(AUXT([TR]))");
    // The order matters. AUXTT and AUXTR are set aside as AUX_TT and AUX_TR before AUXTN and AUXTP
    // take over their names. Done later, this step would also rewrite the AUXTT just made from
    // AUXTN.
    QString text = formula.toUpper()
                       .replace(otherSystems, R"(AUX_T\1)")
                       .replace("AUXTN", "AUXTT")
                       .replace("AUXTP", "AUXTR");
    // Gives each variable and flag its own number in VAR1[n]: VAR3[2] becomes VAR1[3] and, behind
    // 50 variables, FLAG1 becomes VAR1[51]. VAR1 must be first in the list, or its turn would
    // rewrite the replacements made before it. The word boundary keeps VAR1 from matching inside
    // VAR12.
    for (int number = 1; const Keyword &word : settableList(tester)) {
        text.replace(QRegularExpression(QString(R"(\b%1\b(\s*\[\s*\d+\s*\])?)").arg(word.name)),
                     QString("VAR1[%1]").arg(number++));
    }
    return text;
}

Result<void> runTrials(const formats::Expression &expression, const std::function<void()> &stillChecking)
{
    DummyValues dummies;
    const QDeadlineTimer end(longestCheck);
    QDeadlineTimer nextProgress(progressPeriod);
    // The first trial runs whatever the clock says, so success means at least one evaluation.
    for (int trial = 0; trial < mostTrials && (trial == 0 || !end.hasExpired()); ++trial) {
        if (const Result<double> value = expression.evaluate(dummies); !value)
            return failure(value.error());
        if (stillChecking && nextProgress.hasExpired()) {
            stillChecking();
            nextProgress.setRemainingTime(progressPeriod);
        }
    }
    return {};
}

bool askToOverrule(const QString &problem)
{
    return platform::confirmCarefully(
        problem
        + "\r\n\r\nProblem identified! This check inserts dummy values for all variables "
          "and data to be able check the syntax the function.\r\n\r\n"
          "Do you want to ignore this error and continue on your own risk?");
}

} // namespace

bool CheckFunction(const QString &formula, const FormulaRequest &request,
                   const std::function<void()> &stillChecking)
{
    // The engine takes what follows a "|" in a set point for the number of a step.
    if (request.type == FunctionType::SetPoint && !request.tester.nextGeneration && !request.isLowPulseLevel
        && formula.contains(u'|')) {
        platform::ask({.text =
                           "The operator \"|\" cannot be used in this set point, because the tester ends the "
                           "formula there. Write \"(A)+(B)>0\" in place of \"A|B\".",
                       .severity = platform::Severity::Error});
        return false;
    }
    if (isExternal(formula))
        return true;

    const auto kind =
        request.type == FunctionType::End ? formats::TextKind::EndCondition : formats::TextKind::Assignment;
    const Result<QString> text = formats::ParseFirst(withKnownNames(formula, request.tester), kind);
    if (!text)
        platform::ask({.text = "Fatal error in the function."});
    // A failed first pass skips the trials and hands its error on to passed, so it is also part of
    // the question below.
    const Result<void> passed = text.and_then(
        [&](const QString &plain) { return runTrials(formats::Expression(plain), stillChecking); });
    // The doubts are sought in the formula as written, not in the renamed text.
    QStringList problems = doubtsAbout(formula, request);
    if (!passed)
        problems.prepend(passed.error());
    return problems.isEmpty() || askToOverrule(problems.join("\r\n"));
}

} // namespace formulas
