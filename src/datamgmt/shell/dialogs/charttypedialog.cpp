#include "datamgmt/shell/dialogs/charttypedialog.h"

#include "datamgmt/frame/boxes.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/windows/dialog.h"

namespace datamgmt {

std::optional<int> askChartType(QWidget *parent, const QStringList &types)
{
    widgets::Dialog dialog("ChartTypeDlg", "New Chart", parent);
    auto *group = dialog.add(new widgets::RadioGroup("ChartTypeRG", "Chart type", types, -1));
    dialog.addOkCancel([group] {
        if (group->current() < 0)
            tell("Choose a chart type first.");
        return group->current() >= 0;
    });
    return runModal(dialog) ? std::optional(group->current()) : std::nullopt;
}

} // namespace datamgmt
