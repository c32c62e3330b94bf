#include "procedure_editor/dialogs/formation.h"

#include "procedure_editor/core/files/filelists.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/lettersearch.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

using namespace widgets;

namespace editor {

std::optional<QString> pickGradeProfile(QWidget *parent)
{
    const std::vector<GradeProfile> profiles = ListGradeProfiles();
    Dialog dialog("frmGrading", "Grading profiles", parent);
    auto *model =
        new TableModel({{.title = "Name", .cell = [&](int row) { return profiles[row].fileName; }},
                        {.title = "Description", .cell = [&](int row) { return profiles[row].comment; }}});
    model->refresh(int(profiles.size()));
    QTableView *table = dialog.add(tableView("Profiles", model), 1);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->horizontalHeader()->setStretchLastSection(true);
    table->selectRow(0);
    searchByTyping(*table);

    QString chosen;
    QPushButton *select = dialog.addButton("SelectBtn", "&Select", [&] {
        if (!table->currentIndex().isValid())
            return;
        chosen = profiles[table->currentIndex().row()].fileName;
        dialog.accept();
    });
    select->setEnabled(!profiles.empty());
    dialog.setEnterButton(select);
    dialog.addButton("ClearBtn", "C&lear", [&] { dialog.accept(); });
    dialog.setEscapeButton(dialog.addButton("CancelBtn", "&Cancel", [&] { dialog.reject(); }));
    dialog.resize(560, 380);
    return runModal(dialog) ? std::optional(chosen) : std::nullopt;
}

bool editTrayAction(QWidget *parent, TrayAction &tray)
{
    Dialog dialog("TrayActionForm", "Tray action", parent);
    auto *action = dialog.add(new RadioGroup(
        "Action", "Action", {"Suspend channel", "Suspend tray", "Suspend system", "Emergency"}, tray.action));
    auto *fault =
        dialog.add(new Form)->add("&Fault ID", spinBox("FaultId", 0, TrayAction::faultCount - 1, tray.fault));
    dialog.addOkCancel();
    if (!runModal(dialog))
        return false;
    tray = {action->current(), fault->value()};
    return true;
}

} // namespace editor
