/*
 * Turns an end into the three texts of its dialog and stores signal and operator back, leaving the
 * value to the caller's parsing.
 */
#include "procedure_editor/editing/special/canend.h"

#include "platform/texts/text.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/core/vocabulary/names.h"

namespace editor {

CanEnd CanEnd::of(const EndSlot &end)
{
    const float value = end.EndValue.Value;
    const QString brief = numberText(u"0.0###", asTyped(value));
    // More decimals where OK would otherwise change the value.
    const QString shown = float(StrToFloatAny(brief).value_or(0)) == value ? brief : numberText(value);
    return {platform::trim(end.EndTypeStr), EndOperNames(end.EndOp),
            end.EndParam == rejectedValue ? end.ErrEndValue : shown};
}

void CanEnd::storeSignalIn(EndSlot &end) const
{
    end.EndTypeStr = signal;
    // An empty operator leaves EndOp as it was, so the slot can still hold an earlier one.
    if (!oper.isEmpty())
        end.EndOp = EndOperIndex(oper);
}

} // namespace editor
