/*
 * Resets an end's value or GOTO, and turns step options into text and back.
 */
#include "procedure_editor/core/steps/stepinfo.h"

#include "platform/texts/text.h"

namespace editor {

void EndSlot::clearValue()
{
    EndValue = {};
    ErrEndValue.clear();
    EndAuxSMB = 0;
    EndDtime = 0;
    EndParam = noValue;
}

void EndSlot::leadTo(int step)
{
    EndGoto = step;
    aim = GotoAim::Shown;
    isJump = false;
}

QString StepOptions::text() const
{
    return platform::trimmedText(std::array{StepRange, Option1, Option2, Option3, Option4});
}

StepOptions StepOptions::fromText(QStringView text)
{
    // Missing characters become zeros: "4Y" gives the range 4, the first option Y and three zeros.
    const auto at = [&](qsizetype index) { return index < text.size() ? text[index].toLatin1() : '\0'; };
    return {at(0), at(1), at(2), at(3), at(4)};
}

} // namespace editor
