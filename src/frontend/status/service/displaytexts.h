#pragma once

#include "autotest/autotest.h"
#include "platform/result.h"

// What the service buttons send to the displays of the test fixtures, by the operator's answer
// "board/display".
namespace frontend {

struct DisplayText {
    int board = 0;
    autotest::DisplayData row{};
};

Result<DisplayText> oneStringText(const QString &answer);
Result<DisplayText> fourStringsText(const QString &answer);
Result<DisplayText> readIdText(const QString &answer);
// "board/display/red/green" or "board/display/SCAN".
Result<DisplayText> ledText(const QString &answer);
DisplayText rawResistanceText();

// The number that an answer begins with, if it lies in the range; `what` names it in the refusal.
Result<int> numberBetween(const QString &answer, int least, int most, const QString &what);

} // namespace frontend
