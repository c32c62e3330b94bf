/*
 * Tells in which form the value of an end or a report is to be read, and fits the sign of a slope
 * to its operator. The form follows from the kind alone, except for a battery register, where the
 * operator decides as well.
 */
#include "procedure_editor/editing/valueforms.h"

#include "procedure_editor/core/values/fittednumbers.h"
#include "procedure_editor/core/vocabulary/ends.h"

namespace editor {

ValueForm valueFormOf(const EndSlot &end)
{
    switch (rowOf(end.EndType).form) {
    case EndForm::None:
        return ValueForm::None;
    case EndForm::Time:
        return ValueForm::Time;
    case EndForm::Count:
    case EndForm::WholeNumber:
    case EndForm::Number:
    case EndForm::Thousandths:
    case EndForm::InputAndNumber:
        return ValueForm::Number;
    case EndForm::Text:
    case EndForm::OptionalText:
        return ValueForm::Text;
    case EndForm::SmbRegister:
        return end.EndOp == Oper::Equal ? ValueForm::RegisterBits : ValueForm::RegisterNumber;
    case EndForm::Refused:
    case EndForm::PortBits:
    // There is no default label, so a compiler can warn when a new EndForm isn't handled here.
    case EndForm::ChamberBits:
        break;
    }
    return ValueForm::Bits;
}

ValueForm valueFormOf(const ReportSlot &report)
{
    // The first match counts, and a kind found in none of the sets is read as bits.
    return report.RptType == ReportKind::StepTime                        ? ValueForm::Time
           : (countingReports | decimalReports).contains(report.RptType) ? ValueForm::Number
           : textReports.contains(report.RptType)                        ? ValueForm::Text
                                                                         : ValueForm::Bits;
}

void giveSlopeItsSign(EndSlot &end)
{
    // Starting from the size makes repeated calls harmless: with "<d1" both 0.05 and -0.05 become
    // -0.05. Subtracting from 0 instead of negating keeps a zero from turning into -0.
    const float size = std::abs(end.EndValue.Value);
    if (derivativeOpers.contains(end.EndOp) && end.EndDtime != 0)
        end.EndValue.Value = end.EndOp == Oper::BelowD1 ? 0 - size : size;
}

} // namespace editor
