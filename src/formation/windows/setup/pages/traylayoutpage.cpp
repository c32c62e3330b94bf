/*
 * Lets the user number the cells of a tray with channels, and reads and writes that numbering as a
 * file. The column and row boxes size the grid, while the number box and Add fill it cell by cell.
 * Edits end in changed(), which marks the page as modified and renews the highest number on show.
 * open() and save() clear that mark at their end, and leave it alone when they give up on the way.
 */
#include "formation/windows/setup/pages/traylayoutpage.h"

#include "formation/core/layoutrules.h"
#include "formation/windows/setup/messages.h"
#include "formation/windows/setup/pages/layoutfiles.h"
#include "formation/windows/setup/pages/numbergrid.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/stepbox.h"
#include "widgets/windows/dialog.h"

namespace formation {
namespace {

using formats::TrayLayout;

int signOf(int difference)
{
    // Each comparison counts as 0 or 1, so 5 gives 1, -3 gives -1 and 0 gives 0.
    return (difference > 0) - (difference < 0);
}

// Where the next number is expected, in a row or column that has been filled from `before` to `now`.
int nextPlace(int before, int now, int count)
{
    // From 2 to 3 among 8 places the next is 4. From 6 to 7 it stays at 7, as 8 would be outside,
    // and without a step it stays as well.
    const int step = now - before;
    return now + step >= 0 && now + step < count ? now + signOf(step) : now;
}

} // namespace

QStringList combinedTexts()
{
    // The texts keep the order of combinedCounts: open() uses a position in that array as the
    // index in the combo box, and save() turns the text back into a number.
    QStringList texts;
    for (const int count : formats::combinedCounts)
        texts << QString::number(count);
    return texts;
}

TrayLayoutPage::TrayLayoutPage(Shell &shell) : m_shell(shell), TrayGrid(new NumberGrid("TrayGrid"))
{
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(TrayGrid, 1);
    // Creates the boxes that the lines below read and connect, so it can't come later.
    layout->addWidget(makeFields());
    TrayGrid->resizeTray(TrayColSpinEdit->value(), TrayRowSpinEdit->value());
    for (QSpinBox *side : {TrayColSpinEdit, TrayRowSpinEdit})
        connect(side, &QSpinBox::valueChanged, this, [this] {
            TrayGrid->resizeTray(TrayColSpinEdit->value(), TrayRowSpinEdit->value());
            changed();
        });
    // activated comes from a choice by the user, not from setCurrentIndex(), so open() can set the
    // box without marking the page as modified.
    connect(CombinedComboBox, &QComboBox::activated, this, &TrayLayoutPage::changed);
    // The line edit inside the spin box tells of Enter, so a series of numbers can be added from
    // the keyboard.
    connect(TrayEnterSpinEdit->findChild<QLineEdit *>(), &QLineEdit::returnPressed, this,
            &TrayLayoutPage::addNumber);
}

QWidget *TrayLayoutPage::makeFields()
{
    auto *tray = new widgets::Form;
    TrayNameEdit = tray->add("Tray layout:", widgets::readOnlyField("TrayNameEdit"));
    TrayColSpinEdit =
        tray->add("&Columns:", new widgets::StepBox("TrayColSpinEdit", 0, TrayLayout::maxSide, 16));
    TrayRowSpinEdit = tray->add("&Rows:", new widgets::StepBox("TrayRowSpinEdit", 0, TrayLayout::maxSide, 8));
    TrayChansEdit = tray->add("No. of channels:", widgets::readOnlyField("TrayChansEdit"));
    CombinedComboBox = tray->add("Co&mbined:", widgets::choice("CombinedComboBox", combinedTexts()));
    TrayNameEdit->setMinimumWidth(fontMetrics().horizontalAdvance("Tvk128FlatPack.QTD MM"));
    auto *numbers = new widgets::Form;
    TrayEnterSpinEdit = numbers->add("Set &number:", widgets::spinBox("TrayEnterSpinEdit", 1, 256, 1));
    return widgets::column({tray, numbers, widgets::button("TrayAddBtn", "&Add", [this] { addNumber(); }),
                            widgets::button("ClearPosBtn", "Clear &Pos", [this] { clearPosition(); }),
                            widgets::button("TrayClearBtn", "Clear A&ll", [this] { clearAll(); }),
                            widgets::stretch, widgets::button("TrayOpenBtn", "&Open", [this] { open(); }),
                            widgets::button("TraySaveBtn", "&Save", [this] { save(); })});
}

void TrayLayoutPage::changed()
{
    TrayModified = true;
    TrayChansEdit->setText(QString::number(TrayGrid->highestNumber()));
}

void TrayLayoutPage::addNumber()
{
    const int number = TrayEnterSpinEdit->value();
    // A number may stand in one cell only. Both refusals come before the old place and number are
    // replaced, so they don't disturb the direction of the series.
    if (TrayGrid->has(number))
        return inform("Channel already assigned");
    if (TrayGrid->currentTile() < 0)
        return;
    // Goes into the current cell, and so has to happen before setCurrentCell() moves on.
    TrayGrid->setCurrentNumber(quint16(number));
    const int column = TrayGrid->currentColumn(), row = TrayGrid->currentRow();
    // exchange() stores the new place and hands back the one before, from which nextPlace() takes
    // the direction.
    const int oldColumn = std::exchange(OldTrayCol, column), oldRow = std::exchange(OldTrayRow, row);
    // After 3 then 4 the next is 5, after 10 then 9 it is 8. The same number again gives no
    // direction and stays.
    const int next = number + signOf(number - std::exchange(OldTrayChan, number));
    TrayGrid->setCurrentCell(nextPlace(oldRow, row, TrayGrid->rowCount()),
                             nextPlace(oldColumn, column, TrayGrid->columnCount()));
    // If the next number is already in the grid, the box keeps the one just added.
    if (!TrayGrid->has(next))
        TrayEnterSpinEdit->setValue(next);
    changed();
}

void TrayLayoutPage::clearAll()
{
    // The grid keeps its size and gets an empty list of numbers.
    TrayGrid->setNumbers(TrayGrid->columnCount(), TrayGrid->rowCount(), {});
    changed();
}

void TrayLayoutPage::clearPosition()
{
    // 0 is what a cell without a channel holds.
    TrayGrid->setCurrentNumber(0);
    changed();
}

void TrayLayoutPage::open()
{
    if (TrayModified && !widgets::mayLose("Tray layout", "Open"))
        return;
    const auto path = chooseTrayLayoutToOpen(this, m_shell.settings());
    if (!path)
        return;
    const auto layout = formats::readTrayLayout(*path);
    if (!layout)
        return complain(layout.error());
    for (const auto &[side, count] :
         {std::pair(TrayColSpinEdit, layout->columns), std::pair(TrayRowSpinEdit, layout->rows)}) {
        // Otherwise the first box would resize the grid while the second still has its old value.
        // setNumbers() below gives the grid both sides together with the cells.
        const QSignalBlocker quiet(side);
        side->setValue(count);
    }
    // A file without a combined count is taken as 1, and a count that isn't in the list shows the
    // first entry.
    const auto combined = std::ranges::find(formats::combinedCounts, layout->combined.value_or(1));
    CombinedComboBox->setCurrentIndex(
        combined == formats::combinedCounts.end() ? 0 : int(combined - formats::combinedCounts.begin()));
    TrayGrid->setNumbers(layout->columns, layout->rows, layout->cells);
    TrayNameEdit->setText(platform::fileNameOf(*path));
    // Called for the highest number; the flag it sets is taken back at once, so this order
    // matters.
    changed();
    TrayModified = false;
}

void TrayLayoutPage::save()
{
    if (!confirmCarefully(
            "Note that the scramble table is NOT preserved. It must be created in seperately. Do you want to "
            "continue?"))
        return;
    const TrayLayout layout{.columns = quint16(TrayGrid->columnCount()),
                            .rows = quint16(TrayGrid->rowCount()),
                            .combined = CombinedComboBox->currentText().toInt(),
                            .cells = TrayGrid->numbers()};
    // Comes before the file dialog, so that a layout against the rules is never given a name.
    if (const auto checked = checkTrayLayout(layout); !checked)
        return complain(checked.error());
    const auto path = chooseTrayLayoutToSave(this, m_shell.settings(), TrayNameEdit->text());
    if (!path)
        return;
    // Depends on the chosen path, not on the file that was opened: an active layout can still be
    // saved under another name.
    const LayoutUse use = GetLayoutUse(m_shell.state(), *path);
    if (use == LayoutUse::Active)
        return complain(
            "This tray location layout is part of the current system layout and is currently active. "
            "Cannot be saved!");
    if (use == LayoutUse::Present
        && !acceptCarefully(
            "This tray location layout is part of the current system layout. If saved this tray location "
            "layout will be used when the system layout is set or the program restarted. Continue?"))
        return;
    // After a failure the page stays modified and keeps its old file name.
    if (const auto saved = platform::replaceFile(*path, formats::encodeTrayLayout(layout)); !saved)
        return complain(saved.error());
    TrayNameEdit->setText(platform::fileNameOf(*path));
    TrayModified = false;
}

} // namespace formation
