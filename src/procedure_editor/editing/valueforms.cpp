#include "procedure_editor/editing/valueforms.h"

#include "procedure_editor/core/values/fittednumbers.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

namespace editor {

ValueForm valueFormOf(const EndSlot &end)
{
    if (end.EndType == EndKind::SmbVal)
        return end.EndOp == Oper::Equal ? ValueForm::RegisterBits : ValueForm::RegisterNumber;
    return timeEnds.contains(end.EndType)                          ? ValueForm::Time
           : (wholeNumberEnds | decimalEnds).contains(end.EndType) ? ValueForm::Number
           : textEnds.contains(end.EndType)                        ? ValueForm::Text
           : end.EndType == EndKind::Proceed                       ? ValueForm::None
                                                                   : ValueForm::Bits;
}

ValueForm valueFormOf(const ReportSlot &report)
{
    return report.RptType == ReportKind::StepTime                        ? ValueForm::Time
           : (countingReports | decimalReports).contains(report.RptType) ? ValueForm::Number
           : textReports.contains(report.RptType)                        ? ValueForm::Text
                                                                         : ValueForm::Bits;
}

void giveSlopeItsSign(EndSlot &end)
{
    const float size = std::abs(end.EndValue.Value);
    if (derivativeOpers.contains(end.EndOp) && end.EndDtime != 0)
        end.EndValue.Value = end.EndOp == Oper::BelowD1 ? 0 - size : size;
}

} // namespace editor
