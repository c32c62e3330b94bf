/*
 * Shows the state of one channel's functions in a window that renews itself every second. Each
 * refresh replaces the one snapshot m_status; the boxes and the table cells then take their texts
 * from it through member pointers, so a field added with addBox or textColumn needs no refresh
 * code of its own. Changing the channel runs the same refresh at once. The exported ShowAlgDetails
 * opens the window or closes it, through a slot that lasts as long as the program.
 */
#include "engine/dialogs/userfunctions/showalgform.h"

#include "engine/api/dialogs.h"
#include "engine/base/timing/profiling.h"
#include "engine/dialogs/channelbox.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/userfunctions/functionstatus.h"
#include "engine/dialogs/windowunit.h"
#include "engine/watchdogs/events.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

#include <QTimer>

namespace engine::dialogs {
namespace {

using namespace widgets;

constexpr std::chrono::seconds refreshPeriod{1};
constexpr int refreshProfileSlot = 86;
constexpr int endRows = 16;
constexpr char widestFormula[] = "VOLT>=4.2 AND CURR<VAR1*0.05";

constinit WindowUnit slot;

class TShowAlgForm : public Dialog
{
public:
    explicit TShowAlgForm(int TestChan);

private:
    void addBox(Form &form, const QString &caption, const QString &name, QString FunctionStatus::*text);
    Column textColumn(const QString &title, QStringList FunctionStatus::*texts);
    QWidget *makeGrid(const QString &title, const QString &name, std::vector<Column> columns, int rows);
    void UpdateDispTimerTimer();

    ChannelBox *ChanSpinEdit;
    // The cells read this each time they are asked, so it must be replaced before the tables are
    // refreshed.
    FunctionStatus m_status;
    // Pairs each box with the field it shows. addBox fills the list in the constructor and the
    // refresh walks it.
    std::vector<std::pair<QLineEdit *, QString FunctionStatus::*>> m_boxes;
    std::vector<TableModel *> m_tables;
    watchdogs::TickGuard m_guard{Place::FunctionsRefresh};
    // Declared last and so destroyed first: no tick can come once the members above are going.
    QTimer UpdateDispTimer;
};

TShowAlgForm::TShowAlgForm(int TestChan) : Dialog("TShowAlgForm", "Functions status")
{
    auto *left = new Form, *middle = new Form, *right = new Form;
    ChanSpinEdit = left->add("Channel", new ChannelBox("ChanSpinEdit", TestChan));
    addBox(*left, "DLL version", "DLLVersionEdit", &FunctionStatus::libraryVersion);
    addBox(*middle, "API version", "APIversionEdit", &FunctionStatus::apiVersion);
    addBox(*middle, "TvkTest32 version", "TvkTest32VersionEdit", &FunctionStatus::engineVersion);
    addBox(*right, "SMB Write buffer", "SMBWrBufEdit", &FunctionStatus::smbWriteBuffer);
    add(row({left, middle, right}));
    Form *wide = add(new Form);
    addBox(*wide, "DLL version string", "DLLVersionStringEdit", &FunctionStatus::libraryVersionString);
    addBox(*wide, "Global flags", "FlagsEdit", &FunctionStatus::globalFlags);
    Form::alignFields({left, wide});

    // The column keeps its own copy of the list, because it is asked for cells long after the
    // constructor has returned. The list's size is also the grid's row count, which keeps
    // designators[row] in range.
    const QStringList designators = functionDesignators();
    const Column designatorColumn{"Designator", [designators](int row) { return designators[row]; }};
    add(row({makeGrid("Setpoint", "AlgGrid", {designatorColumn, textColumn("Value", &FunctionStatus::values)},
                      int(designators.size())),
             makeGrid("End conditions", "EndGrid",
                      {textColumn("Expression", &FunctionStatus::endFormulas),
                       textColumn("Parsed Expression", &FunctionStatus::parsedEndFormulas)},
                      endRows)}),
        1);
    setEscapeButton(addButton(
        "CloseBtn", "&Close", [this] { reject(); }, QDialogButtonBox::RejectRole));

    // Without this a new channel would show the old one's texts until the next tick.
    connect(ChanSpinEdit, &QSpinBox::valueChanged, this, &TShowAlgForm::UpdateDispTimerTimer);
    UpdateDispTimer.callOnTimeout(this, &TShowAlgForm::UpdateDispTimerTimer);
    UpdateDispTimer.start(refreshPeriod);
    // Fills the boxes now; the first tick comes only after a second.
    UpdateDispTimerTimer();
}

void TShowAlgForm::addBox(Form &form, const QString &caption, const QString &name,
                          QString FunctionStatus::*text)
{
    m_boxes.emplace_back(form.add(caption, readOnlyField(name)), text);
}

Column TShowAlgForm::textColumn(const QString &title, QStringList FunctionStatus::*texts)
{
    // A row past the end of the list shows "-". With 3 end conditions, rows 0 to 2 hold them and
    // rows 3 to 15 a dash.
    const auto cell = [this, texts](int row) {
        const QString text = (m_status.*texts).value(row, "-");
        return Cell(text, {}, {}, text); // a long formula is read in the hint
    };
    return {.title = title, .cell = cell, .widest = widestFormula};
}

QWidget *TShowAlgForm::makeGrid(const QString &title, const QString &name, std::vector<Column> columns,
                                int rows)
{
    constexpr int mostRowsInView = 18;
    TableModel *model = m_tables.emplace_back(new TableModel(std::move(columns)));
    // Fixes the number of rows. Later refreshes pass the model's own rowCount back, so a grid
    // never grows or shrinks with the snapshot.
    model->refresh(rows);
    QTableView *grid = tableView(name, model);
    // The 16 end rows are all asked into view; a list of 30 designators would be held to 18.
    showAllColumns(*grid, std::min(rows, mostRowsInView));
    return group(title, grid);
}

void TShowAlgForm::UpdateDispTimerTimer()
{
    m_guard.run([this] {
        const base::ProfileBracket profiled(refreshProfileSlot);
        m_status = functionStatusOf(ChanSpinEdit->channel());
        for (const auto &[box, text] : m_boxes) {
            // Setting a text drops the selection and moves the cursor, so an unchanged box is left
            // alone and the operator can still mark and copy from it.
            if (box->text() != m_status.*text)
                box->setText(m_status.*text);
        }
        for (TableModel *table : m_tables)
            table->refresh(table->rowCount());
    });
}

} // namespace

Unit &showAlgUnit()
{
    return slot;
}

extern "C" void ShowAlgDetails(qint32 Chan)
{
    // If the window is up, this closes it and Chan plays no part. Otherwise Chan is cut to 16 bits
    // and becomes the channel first shown.
    toggleWindow<TShowAlgForm>(slot, Place::ShowAlgDetails, qint16(Chan));
}

} // namespace engine::dialogs
