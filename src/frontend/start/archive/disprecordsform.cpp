/*
 * Puts the records it is given into a table, one row each, and lets one row be chosen by double
 * click or by the button. The cell functions read from the form's own copy of the records, so the
 * form keeps that copy as long as the table lives. The two getters look at the widgets themselves,
 * so they are asked after the dialog has closed and before it is destroyed.
 */
#include "frontend/start/archive/disprecordsform.h"

#include "frontend/start/rules/fieldtexts.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QHeaderView>

namespace frontend::start {
namespace {

// The cells keep a reference to `records` and format a value when the table asks for it. The
// vector must therefore outlive the model and keep its size, since rows index it unchecked.
std::vector<widgets::Column> columnsOf(const std::vector<ListedRecord> &records)
{
    using platform::formatFixed;
    using Record = const ListedRecord &;
    const auto column = [&](const char *title, std::function<QString(Record)> text) {
        return widgets::Column{
            .title = title,
            .cell = [&records, text](int row) { return widgets::Cell(text(records[row])); },
            .alignment = Qt::AlignRight};
    };
    return {column("Rec", [](Record record) { return signedText(record.number); }),
            column("Cycle", [](Record record) { return signedText(record.cycle); }),
            column("Step", [](Record record) { return signedText(record.step); }),
            column("Test time", [](Record record) { return SecToStr(record.testTime); }),
            column("Step time", [](Record record) { return SecToStr(record.stepTime); }),
            column("Capacity", [](Record record) { return formatFixed(record.capacity, 3); }),
            column("Energy", [](Record record) { return formatFixed(record.energy, 3); }),
            column("Current", [](Record record) { return formatFixed(record.current, 4); }),
            column("Voltage", [](Record record) { return formatFixed(record.voltage, 3); }),
            column("MD", [](Record record) { return record.modeLetters; }),
            column("ES", [](Record record) { return signedText(record.RF2); }),
            column("DPT time", [](Record record) { return platform::dateTimeText(record.time); })};
}

} // namespace

DispRecordsForm::DispRecordsForm(std::vector<ListedRecord> records, QWidget *parent)
    : Dialog("DispRecordsForm", "Select last good record", parent), m_records(std::move(records))
{
    // The parameter has been moved from by now, and the cells need the copy that stays.
    auto *model = new widgets::TableModel(columnsOf(m_records));
    model->refresh(int(m_records.size()));
    Grid = add(widgets::tableView("Grid", model), 1);
    Grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    Grid->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
    Grid->horizontalHeader()->setStretchLastSection(true);
    // The newest record stands last and is offered first. With no records the row is -1, which
    // gives an invalid index and leaves nothing current.
    Grid->setCurrentIndex(model->index(model->rowCount() - 1, 1));
    connect(Grid, &QTableView::doubleClicked, this, &QDialog::accept);

    ShelfTimeCheck = add(widgets::checkBox("ShelfTimeCheck", "Add shelf time"));
    setEnterButton(addButton(
        "OKBtn", "Select and close", [this] { accept(); }, QDialogButtonBox::AcceptRole));
    setEscapeButton(addButton(
        "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    resize(sizeHint());
    Grid->setFocus();
}

int DispRecordsForm::SelectedRecord() const
{
    const int row = Grid->currentIndex().row();
    // An empty table has no current row, -1, which becomes the 0 that stands for none.
    return row < 0 ? 0 : m_records[row].number;
}

bool DispRecordsForm::AddShelfTime() const
{
    return ShelfTimeCheck->isChecked();
}

} // namespace frontend::start
