/*
 * Builds the window in which auxiliary inputs are assigned to a channel, described and calibrated.
 * One grid shows all inputs, and its row number is the input number; the other shows the list of
 * the chosen channel. Add and Remove make a new list from the stored one and hand it to assign(),
 * which stores it and refreshes both grids. A timer refreshes the values in view, the channel's
 * list and the buttons each second, so changes made elsewhere show up too. Descriptions stay in
 * the model until done() stores them.
 */
#include "engine/dialogs/auxinputs/auxassignform.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/notices.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/availability.h"
#include "engine/dialogs/auxinputs/assignments.h"
#include "engine/dialogs/auxinputs/auxgrids.h"
#include "engine/dialogs/auxinputs/calibrationrun.h"
#include "engine/dialogs/channelbox.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/windowunit.h"
#include "engine/prompts/editpermission.h"
#include "engine/prompts/rights.h"
#include "widgets/fields/celllists.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/input/quickstarts.h"
#include "widgets/windows/dialog.h"

#include <QAction>
#include <QHBoxLayout>
#include <QScrollBar>

namespace engine::dialogs {
namespace {

using namespace widgets;

constexpr std::chrono::seconds valuesPeriod{1};
constexpr int inputsInView = 18;

constinit WindowUnit slot;

class TAuxAssignForm : public Dialog
{
public:
    TAuxAssignForm();

    void done(int result) override;

private:
    QTableView *makeGrid(const QString &name, TableModel *model, int rows);
    QWidget *makeChannelSide();
    QWidget *makeCalibrationPanel();

    // Gives -1 when the grid has no current row, so users of it have to check for that.
    int selectedInput() const { return AuxGrid->currentIndex().row(); }
    // Empty when there is no current row, or when it is the blank row of a channel without inputs.
    std::optional<int> listedInput() const
    {
        return m_channelInputs->inputAt(ChanGrid->currentIndex().row());
    }

    void ShowAuxValues();
    void ShowChannelAux();
    void UpdateAuxButtons();
    void AddBtnClick();
    void RemoveBtnClick();
    void assign(const std::vector<int> &inputs);
    void selectListed(int input);
    void AuxGridDblClick(const QModelIndex &cell);
    void CalBtnClick();

    AuxInputModel *m_inputs = new AuxInputModel;
    ChannelAuxModel *m_channelInputs = new ChannelAuxModel;
    QTableView *AuxGrid, *ChanGrid;
    ChannelBox *ChannelSE;
    QPushButton *AddBtn, *RemoveBtn, *CalBtn;
    CalibrationRun *m_calibration;
    bool m_mayEdit = false;
    // The callback runs when the permission is granted or withdrawn, and updates the buttons at
    // once instead of at the next tick of the timer.
    prompts::EditPermission m_permission{[this](bool granted) {
                                             m_mayEdit = granted;
                                             UpdateAuxButtons();
                                         },
                                         prompts::EditPermission::UntilWithdrawn};
    QTimer Timer;
};

TAuxAssignForm::TAuxAssignForm() : Dialog("TAuxAssignForm", "Assign Auxiliary Inputs")
{
    AuxGrid = makeGrid("AuxGrid", m_inputs, inputsInView);
    AuxGrid->setToolTip("Double-click to see which test channel(s) an auxiliary input is assigned to.");
    editOnClick(*AuxGrid);
    auto *sides = new QHBoxLayout;
    content()->addLayout(sides, 1);
    sides->addWidget(AuxGrid, 1);
    sides->addWidget(makeChannelSide());
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));

    // Needs both grids, the channel box and the buttons, so it has to come after
    // makeChannelSide(). The signals are connected only after this first fill.
    ShowChannelAux();
    for (const QTableView *grid : {AuxGrid, ChanGrid})
        connect(grid->selectionModel(), &QItemSelectionModel::currentChanged, this,
                &TAuxAssignForm::UpdateAuxButtons);
    connect(AuxGrid, &QTableView::doubleClicked, this, &TAuxAssignForm::AuxGridDblClick);
    // Only rows in view are kept up to date, so rows that scroll into view are refreshed right
    // away.
    connect(AuxGrid->verticalScrollBar(), &QScrollBar::valueChanged, this, &TAuxAssignForm::ShowAuxValues);
    connect(ChannelSE, &QSpinBox::valueChanged, this, &TAuxAssignForm::ShowChannelAux);
    Timer.callOnTimeout(this, [this] {
        ShowAuxValues();
        ShowChannelAux();
    });
    Timer.start(valuesPeriod);
}

QTableView *TAuxAssignForm::makeGrid(const QString &name, TableModel *model, int rows)
{
    QTableView *grid = tableView(name, model);
    grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    showAllColumns(*grid, rows);
    // Starts on the first row, so the buttons have an input to name from the beginning.
    grid->setCurrentIndex(model->index(0, 0));
    return grid;
}

QWidget *TAuxAssignForm::makeChannelSide()
{
    auto *form = new Form;
    ChannelSE = form->add("Test channel", new ChannelBox("ChannelSE"));
    ChanGrid = makeGrid("ChanGrid", m_channelInputs, inputsInView / 2);
    AddBtn = button("AddBtn", {}, [this] { AddBtnClick(); });
    RemoveBtn = button("RemoveBtn", {}, [this] { RemoveBtnClick(); });
    ignoreSecondHalves(*RemoveBtn); // they would remove the next one too
    // Reserves room for the longest expected text, as the text changes with the selected row and
    // channel.
    RemoveBtn->setMinimumWidth(
        fontMetrics().horizontalAdvance("  Remove aux pos 0000 from channel 000000  "));
    return column({form, ChanGrid, AddBtn, RemoveBtn, makeCalibrationPanel()});
}

QWidget *TAuxAssignForm::makeCalibrationPanel()
{
    CalBtn = button("CalBtn", {}, [this] { CalBtnClick(); });
    m_calibration = new CalibrationRun(*this);
    QWidget *panel = group("Right-click to calibrate.", column({CalBtn, m_calibration}));
    panel->setObjectName("CalPanel");
    panel->setToolTip("Right-click to calibrate.");
    // With ActionsContextMenu the panel offers its own actions on a right-click, so this one
    // becomes its context menu.
    panel->addAction(
        action(panel, {"EnterCalAuxPswd", "Enter password"}, [this] { m_permission.enterPassword(); }));
    panel->setContextMenuPolicy(Qt::ActionsContextMenu);
    return panel;
}

// The order matters: the text being typed has to reach the model before the descriptions are read
// from it. If they can't be stored, the user is warned and the window closes all the same.
void TAuxAssignForm::done(int result)
{
    m_calibration->stop();
    ChannelSE->setFocus(); // ends a description that is being typed
    base::orWarn(storeAuxDescriptions(m_inputs->descriptions()));
    Dialog::done(result);
}

// Refreshes just the rows in view. rowAt() gives -1 below the last row: with 8 inputs in a view
// that has room for 18, last is -1 and the loop ends at row 7.
void TAuxAssignForm::ShowAuxValues()
{
    const int last = AuxGrid->rowAt(AuxGrid->viewport()->height());
    for (int row = AuxGrid->rowAt(0); row <= (last < 0 ? m_inputs->rowCount() - 1 : last); ++row)
        m_inputs->refreshRow(row);
}

// Also runs on each tick of the timer, so it leaves a valid current row alone and goes to row 0
// only when there is none. Row 0 exists even for an empty list, as the model keeps at least one
// row.
void TAuxAssignForm::ShowChannelAux()
{
    m_channelInputs->ShowChannelAux(ChannelSE->channel());
    if (!ChanGrid->currentIndex().isValid())
        ChanGrid->setCurrentIndex(m_channelInputs->index(0, 0));
    UpdateAuxButtons();
}

// Derives the text and state of all three buttons from the current rows, the channel and the
// permission. It keeps no state of its own, so it can be called after any change.
void TAuxAssignForm::UpdateAuxButtons()
{
    const int channel = ChannelSE->channel(), input = selectedInput();
    const bool isAvailable = base::isAvailable(channel);
    AddBtn->setText(
        QString("Assign aux pos %1 to channel %2").arg(input + 1).arg(base::shownNumber(channel)));
    // An input the channel already lists can't be added again.
    AddBtn->setEnabled(isAvailable && input >= 0 && std::ranges::count(inputsOf(channel), input) == 0);

    const std::optional<int> listed = listedInput();
    RemoveBtn->setText(
        listed ? QString("Remove aux pos %1 from channel %2").arg(*listed + 1).arg(base::shownNumber(channel))
               : "");
    RemoveBtn->setEnabled(isAvailable && listed);

    CalBtn->setText(QString("Calibrate aux %1").arg(input + 1));
    // Calibration needs the permission, a selected input, and an input that is neither listed by a
    // busy channel nor needed by limits.
    CalBtn->setEnabled(m_mayEdit && input >= 0 && isInputIdle(input));
    CalBtn->setAttribute(Qt::WA_TransparentForMouseEvents,
                         !CalBtn->isEnabled()); // or it eats the right-click
}

// The new input may go at the end, since AssignAuxInputs() puts the list in order. Selecting it
// and telling its number both read the new list, so they come after assign(). If the assignment
// failed, the input isn't listed, and both do nothing.
void TAuxAssignForm::AddBtnClick()
{
    const int channel = ChannelSE->channel(), added = selectedInput();
    std::vector<int> inputs = inputsOf(channel);
    inputs.push_back(added);
    assign(inputs);
    selectListed(added); // "Remove" takes it back
    if (const QString told = tellOfNewNumber(channel, added); !told.isEmpty())
        base::ShowSafeMessage(told);
}

void TAuxAssignForm::RemoveBtnClick()
{
    std::vector<int> inputs = inputsOf(ChannelSE->channel());
    // Inputs count from 0, so without a listed input the -1 matches none and the list stays as it
    // is.
    std::erase(inputs, listedInput().value_or(-1));
    assign(inputs);
}

// Refreshes both grids whether or not the assignment succeeded, so they show what is really
// stored.
void TAuxAssignForm::assign(const std::vector<int> &inputs)
{
    base::orWarn(AssignAuxInputs(ChannelSE->channel(), inputs));
    m_inputs->ShowInUse();
    ShowChannelAux();
}

void TAuxAssignForm::selectListed(int input)
{
    // Searches for the row, because the ordering by kind may have put the input anywhere in the
    // list.
    for (int row = 0; row < m_channelInputs->rowCount(); ++row) {
        if (m_channelInputs->inputAt(row) == input)
            ChanGrid->setCurrentIndex(m_channelInputs->index(row, 0));
    }
}

// Does nothing in the description column, where the double-click belongs to the editing. In the
// other columns it names the channels that list the input, if there are any, and then opens the
// description of that row for editing.
void TAuxAssignForm::AuxGridDblClick(const QModelIndex &cell)
{
    if (cell.column() == AuxInputModel::descriptionColumn)
        return;
    QStringList numbers;
    for (const int channel : channelsListing(cell.row()))
        numbers << QString::number(base::shownNumber(channel));
    if (!numbers.isEmpty())
        base::ShowSafeMessage("Assigned to channel(s) " + numbers.join(", "));
    AuxGrid->setCurrentIndex(cell.siblingAtColumn(AuxInputModel::descriptionColumn));
    AuxGrid->edit(AuxGrid->currentIndex());
}

void TAuxAssignForm::CalBtnClick()
{
    // The right is asked for at each click, on top of the permission that enabled the button.
    if (prompts::requireRight(records::Right::CalibrateAux))
        m_calibration->StartAuxCalibration(selectedInput());
}

} // namespace

Unit &auxAssignUnit()
{
    return slot;
}

extern "C" void AssignAux()
{
    showWindow<TAuxAssignForm>(slot, Place::AssignAux);
}

extern "C" qint16 AssignAuxVisible()
{
    return records::wordBool(isShown(slot));
}

} // namespace engine::dialogs
