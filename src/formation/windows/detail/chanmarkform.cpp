/*
 * Lets the operator mark the cells of a tray as OK, empty or bad, and gives the marks to the
 * system once the dialog is accepted. The buttons change nothing but m_empty and m_bad, sets of
 * absolute channel numbers from which the grid takes its colours and marks() its answer. The bad
 * marks start as the system has them, the empty ones with none.
 */
#include "formation/windows/detail/chanmarkform.h"

#include "widgets/fields/controls.h"

namespace formation {
namespace {

const QColor okColor(0, 255, 0), emptyColor(Qt::yellow), badColor(Qt::red);

} // namespace

TChanMarkForm::TChanMarkForm(Shell &shell, const TrayData &tray, Openings::Marks marks,
                             CellGrid::Numbers numbers, QWidget *parent)
    : Dialog("ChanMarkForm", "Mark empty or bad channels", parent),
      MarkUpGrid(new CellGrid("MarkUpGrid", "0000:", [this](const TrayCell &cell) -> CellGrid::Look {
          // Bad is asked first: a channel may be in both sets, and then shows red.
          if (m_bad.contains(cell.AbsChannel))
              return {badColor, {}};
          return {m_empty.contains(cell.AbsChannel) ? emptyColor : okColor, {}};
      }))
{
    const std::vector<Cell> &cells = shell.state().cells;
    for (const TrayCell &cell : tray.cells) {
        // A channel beyond the system's cells starts without a mark.
        if (cell.AbsChannel < std::ssize(cells) && cells[size_t(cell.AbsChannel)].MarkBad)
            m_bad.insert(cell.AbsChannel);
    }
    MarkUpGrid->setNumbers(numbers);
    // A block of neighbouring cells can be marked in one go.
    MarkUpGrid->setSelectionMode(QAbstractItemView::ContiguousSelection);

    QPushButton *ok = widgets::button("MarkOKBtn", "Mark OK", [this] { mark(false, false); });
    ok->setToolTip("Puts the channel(s) in a normal state. These channels will be started.");
    QPushButton *empty = widgets::button("MarkEmptyBtn", "Mark Empty", [this] { mark(true, false); });
    empty->setToolTip("Temporary. These channels will not be started.");
    QPushButton *bad = widgets::button("MarkBadBtn", "Mark Bad", [this] { mark(false, true); });
    bad->setToolTip("These channels will not be started until marked OK.");
    add(widgets::row({MarkUpGrid->description(), MarkUpGrid->numberChoice(), legend(), widgets::stretch}));
    add(MarkUpGrid, 1);
    add(widgets::row({ok, empty, bad, widgets::stretch}));
    // Set after the row has been added, since showing a widget that has no parent would open it as
    // a window of its own.
    empty->setVisible(marks == Openings::Marks::EmptyToo);
    addOkCancel();
    MarkUpGrid->showTray(tray);
    resize(800, 600);
}

QWidget *TChanMarkForm::legend() const
{
    const auto sample = [](const QString &text, const QColor &color) {
        QLabel *label = widgets::label("Legend" + text, text);
        widgets::setColors(*label, widgets::readableOn(color, Qt::black), color);
        label->setMargin(2);
        return label;
    };
    return widgets::column({sample("OK", okColor), sample("Empty", emptyColor), sample("Bad", badColor)});
}

// Both false means OK and takes both marks away. The other two only add: a cell marked bad and
// then empty is in both sets, stays red, and is reported as both until it is marked OK.
void TChanMarkForm::mark(bool empty, bool bad)
{
    for (const TrayCell &cell : MarkUpGrid->selectedCells()) {
        const int channel = cell.AbsChannel;
        if (empty) {
            m_empty.insert(channel);
        } else if (bad) {
            m_bad.insert(channel);
        } else {
            m_empty.erase(channel);
            m_bad.erase(channel);
        }
    }
    MarkUpGrid->refresh();
}

std::vector<FormationSystem::Mark> TChanMarkForm::marks() const
{
    std::vector<FormationSystem::Mark> marks;
    for (const TrayCell &cell : MarkUpGrid->tray().cells) {
        const int channel = cell.AbsChannel;
        // Cells without a mark are listed too, with both flags false. This is how the system
        // learns that a bad mark was taken away.
        if (cell.Channel != 0)
            marks.push_back({channel, m_empty.contains(channel), m_bad.contains(channel)});
    }
    return marks;
}

void markChannels(Shell &shell, QWidget *parent, TrayPlace place, Openings::Marks marks,
                  CellGrid::Numbers numbers)
{
    const std::optional<TrayData> tray = shell.loadTray(place);
    // loadTray() has already told the operator if the layout couldn't be read.
    if (!tray)
        return;
    TChanMarkForm dialog(shell, *tray, marks, numbers, parent);
    if (widgets::runModal(dialog))
        shell.system().markChannels(dialog.marks());
}

} // namespace formation
