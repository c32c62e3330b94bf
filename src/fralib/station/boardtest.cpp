/*
 * Drives unit 0 through its board tests by answering the points that it sends. TestModeEvent turns
 * a point into log lines and, after a pass that carries a prompt number, lets goOn choose: the
 * next ticked test outside calibration, or inside it a question, the following step or a stop.
 * goOn relies on currentTest, which start sets together with the mode it orders.
 */
#include "fralib/station/boardtest.h"

#include "fralib/procedure.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"

namespace fralib {
namespace {

enum Verdict : quint32 { Passed = 1, AllComplete = 99 };
enum Prompt : quint32 {
    LastKnownPrompt = 16,
    LastPrompt = 100,
    StepSucceeded = 200,
    CalibrationFailed = 300
};

constexpr int firstCalibration = 20, lastCalibration = 23;
constexpr int answerToPrompt = 100; // added to its number
constexpr char title[] = "FRA calibration";

bool isOnlyANotice(quint32 PromptNo)
{
    return PromptNo == 4 || (PromptNo > 6 && PromptNo <= LastKnownPrompt);
}

// Nothing when the operator gives up.
std::optional<double> askValue(quint32 PromptNo)
{
    if (isOnlyANotice(PromptNo)) {
        platform::ask(
            {.text = QString("Prepare calibration step %1, then press OK.").arg(PromptNo), .title = title});
        return 0;
    }
    const QString text =
        QString(PromptNo > LastKnownPrompt ? "Prompt no %1" : "Enter the meter's reading for step %1:")
            .arg(PromptNo);
    while (const auto answer = platform::askText(title, text)) {
        // A decimal comma counts as a point. The bound turns away infinity, NaN and what would
        // overflow the float PromptValue; the question is then put again.
        const auto value = platform::parseFloat(QString(*answer).replace(',', '.'));
        if (value && std::abs(*value) <= std::numeric_limits<float>::max())
            return value;
    }
    return std::nullopt;
}

} // namespace

void BoardTest::start(int test)
{
    currentTest = test;
    m_link.TestMode(0, quint16(test));
}

QStringList BoardTest::TestModeEvent(const records::TFRA01_Recv &point)
{
    if (point.T_Passed == AllComplete)
        return {"TEST COMPLETE"};
    const QString test = QString::number(int(point.Stat2));
    if (point.T_Passed != Passed)
        return {"Test FAILED   " + test};

    QStringList lines{"Test Passed   " + test + "  " + platform::formatMask(u"0.#####", point.PolarVolt)
                      + " volts"};
    // A failed point has returned above, so the walk goes no further on it.
    if (point.PromptNo != 0 && currentTest > 0)
        lines += goOn(point.PromptNo);
    return lines;
}

QStringList BoardTest::goOn(quint32 PromptNo)
{
    QStringList lines;
    if (currentTest < firstCalibration || currentTest > lastCalibration) {
        // Strictly greater: with 3 and 7 ticked, test 3 leads to 7, and after 7 nothing is
        // started.
        if (const auto next = ticked.upper_bound(currentTest); next != ticked.end())
            start(*next);
    } else if (PromptNo <= LastPrompt) {
        prompt(PromptNo);
    } else if (PromptNo == StepSucceeded) {
        start(currentTest + 1);
        lines << QString("Success. Moved on to %1").arg(currentTest);
        if (currentTest >= lastCalibration)
            lines << "Calibration completed";
    } else if (PromptNo == CalibrationFailed) {
        lines << "Calibration failed.";
    }
    return lines;
}

void BoardTest::prompt(quint32 PromptNo)
{
    const auto value = askValue(PromptNo);
    if (!value)
        return;
    formats::FraLoadBlock block = blockOfZeros;
    block.PromptNo = PromptNo;
    block.PromptValue = float(*value);
    // The block delivers the value before the mode number tells which prompt is answered: prompt 5
    // goes out as mode 105.
    m_link.LoadTest(0, block);
    m_link.TestMode(0, quint16(PromptNo + answerToPrompt));
}

} // namespace fralib
