/*
 * Shows a tray as a grid of tiles and translates between tiles and cells. The tile at an index
 * stands for the entry of m_tray.cells at the same index, and a Channel of 0 there marks a place
 * without a cell, which is left out of drawing, current cell and selection alike. The look
 * function given to the constructor supplies the colour and the second line; the first is the
 * number chosen through numberChoice(). Call description() before showTray(), which fills its
 * fields.
 */
#include "formation/windows/detail/cellgrid.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace formation {

using formats::TrayLayout;

// The grid is made for the largest layout, and showTray() arranges it to the columns and rows of
// its tray. The tile function reads members that are constructed after the TileGrid base, so it
// can't be called from the base's constructor.
CellGrid::CellGrid(const QString &name, const QString &widest, std::function<Look(const TrayCell &)> look)
    : TileGrid(
        name, TrayLayout::maxSide * TrayLayout::maxSide,
        [this, look = std::move(look)](int index) -> widgets::Tile {
            // Before the first showTray() there are no cells, and all tiles are blank.
            if (index >= std::ssize(m_tray.cells) || m_tray.cells[size_t(index)].Channel == 0)
                return {};
            const TrayCell &cell = m_tray.cells[size_t(index)];
            const Look now = look(cell);
            return {.ground = now.color,
                    .ink = widgets::readableOn(now.color, Qt::black),
                    .lines = {{.text = QString("%1:").arg(numberOf(cell)), .bold = true}, {now.text}}};
        },
        Qt::AlignLeft)
{
    constexpr int margins = 10, lines = 2;
    setTileSize(
        {fontMetrics().horizontalAdvance(widest) + margins, fontMetrics().height() * lines + margins});
}

void CellGrid::showTray(const TrayData &tray)
{
    m_tray = tray;
    arrange(tray.CellColumns, tray.CellRows);
    const formats::TTrayPos &place = tray.place;
    // The three fields are made together, so one test covers them. A grid whose description()
    // wasn't asked for has none.
    if (TrayNoEdit) {
        TrayNoEdit->setText(QString("Tray %1; Ch. %2-%3")
                                .arg(place.TrayPosNo)
                                .arg(tray.firstNumber)
                                .arg(tray.shownNumber(place.Channels)));
        TrayLayoutEdit->setText(place.TrayLayoutName);
        CombinedEdit->setText(tray.Combined == 1 ? "Not combined"
                                                 : QString("%1 ch. combined").arg(tray.Combined));
    }
    refresh();
}

// Points into m_tray, so it holds only until the next showTray().
const TrayCell *CellGrid::currentCell() const
{
    const int index = currentTile();
    if (index < 0 || index >= std::ssize(m_tray.cells) || m_tray.cells[size_t(index)].Channel == 0)
        return nullptr;
    return &m_tray.cells[size_t(index)];
}

void CellGrid::setCurrentCell(int channel)
{
    // A channel that isn't found leaves the current tile as it is. Don't pass 0: it would find the
    // first place without a cell.
    const auto found = std::ranges::find(m_tray.cells, channel, &TrayCell::Channel);
    if (found != m_tray.cells.end())
        setCurrentTile(int(found - m_tray.cells.begin()));
}

std::vector<TrayCell> CellGrid::selectedCells() const
{
    // These are copies, and outlast a change of the tray.
    std::vector<TrayCell> cells;
    for (const int index : selectedTiles()) {
        if (index < std::ssize(m_tray.cells) && m_tray.cells[size_t(index)].Channel != 0)
            cells.push_back(m_tray.cells[size_t(index)]);
    }
    return cells;
}

qint64 CellGrid::numberOf(const TrayCell &cell) const
{
    switch (m_numbers) {
    case Absolute:
        return m_tray.shownNumber(cell.Channel);
    case Relative:
        return cell.Channel;
    default:
        return cell.ScrambleChannel;
    }
}

QWidget *CellGrid::description()
{
    auto *form = new widgets::Form;
    TrayNoEdit = form->add("Tray location", widgets::readOnlyField("TrayNoEdit"));
    TrayLayoutEdit = form->add("Tray location layout", widgets::readOnlyField("TrayLayoutEdit"));
    CombinedEdit = form->add("Combined", widgets::readOnlyField("CombinedEdit"));
    for (QLineEdit *edit : {TrayNoEdit, TrayLayoutEdit, CombinedEdit})
        edit->setMinimumWidth(fontMetrics().horizontalAdvance("Tray 100; Ch. 1000-1255 "));
    return form;
}

QWidget *CellGrid::numberChoice()
{
    const auto choice = [this](const char *name, const char *caption, Numbers numbers) {
        QRadioButton *button = widgets::radioButton(name, caption, m_numbers == numbers);
        // A change toggles two buttons, the one released and the one chosen. Acting on the second
        // alone draws the grid once.
        connect(button, &QRadioButton::toggled, this, [this, numbers](bool isChosen) {
            if (isChosen) {
                m_numbers = numbers;
                refresh();
            }
        });
        return button;
    };
    return widgets::column({choice("AbsRB", "Absolute ch. nos.", Absolute),
                            choice("RelRB", "Relative ch. nos.", Relative),
                            choice("ScrambleRB", "Scramble ch. nos.", Scramble)});
}

} // namespace formation
