#include "datamgmt/shell/dialogs/charttypedialog.h"

#include "widgets/fields/radiogroup.h"
#include "widgets/windows/dialog.h"

namespace datamgmt {

std::optional<int> askChartType(QWidget *parent, const QStringList &types)
{
    widgets::Dialog dialog("ChartTypeDlg", "New Chart", parent);
    auto *group = dialog.add(new widgets::RadioGroup("ChartTypeRG", "Chart type", types, -1));
    dialog.addOkCancel();
    const bool isChosen = runModal(dialog) && group->current() >= 0;
    return isChosen ? std::optional(group->current()) : std::nullopt;
}

} // namespace datamgmt
