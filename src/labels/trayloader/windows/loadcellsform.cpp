#include "labels/trayloader/windows/loadcellsform.h"

#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/views/tilegrid.h"

#include <QApplication>
#include <QCloseEvent>

namespace trayloader {
namespace {

QLineEdit *display(const QString &name, int points = 0)
{
    QLineEdit *edit = widgets::readOnlyField(name);
    edit->setFocusPolicy(Qt::NoFocus);
    if (points)
        widgets::setEmphasis(*edit, points, false);
    return edit;
}

} // namespace

TLoadCellsForm::TLoadCellsForm(const SystemSettings &settings, TrayPlaces places, QWidget *parent)
    : Dialog("LoadCellsForm", "Load Cells in Tray[*]", parent), m_loading(settings, std::move(places))
{
    constexpr int farReadable = 18, mostColumnsInView = 13;
    constexpr QSize smallestTile(76, 58);
    constexpr int usualWidth = 1000; // of all tiles
    LoadedTrayEdit = add(display("LoadedTrayEdit", farReadable));
    CommandEdit = add(display("CommandEdit", farReadable));
    ScanEdit = add(display("ScanEdit"));
    const TrayPlaces &tray = m_loading.places();
    TrayGrid = add(
        new widgets::TileGrid(
            "TrayGrid", int(tray.cells.size()), [this](int place) { return tileOf(place); }, Qt::AlignLeft),
        1);
    TrayGrid->arrange(tray.columns, tray.rows);
    if (tray.columns > mostColumnsInView || tray.rows > 1)
        TrayGrid->setTileSize(smallestTile.expandedTo({usualWidth / std::max(tray.columns, 1), 0}));
    connect(TrayGrid, &QTableWidget::cellDoubleClicked, this, &TLoadCellsForm::showCell);
    connect(TrayGrid, &QTableWidget::currentCellChanged, this,
            [this] { CommandEdit->setText(m_loading.taskAt(TrayGrid->currentTile())); });

    addButton("SaveBtn", "Save", [this] {
        m_loading.SaveTray();
        refresh();
        tellLost();
    });
    addButton("ClearBtn", "Clear", [this] {
        m_loading.Clear();
        refresh();
        tellLost();
    });
    addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole);

    new widgets::ScanInput(*this, widgets::ScanInput::never,
                           {.scanned = [this](const QString &text) { processScan(text); },
                            .textBegins = {},
                            .isCode = [](const QString &) { return true; },
                            .isLabel = &CellLoading::isLabel, // a cell's name may be typed in any letters
                            .collected = [edit = ScanEdit](const QString &text) { edit->setText(text); }});
    widgets::ScanInput::guardMessageBoxes(this, [this](const QString &code) { noteLost(code); });
    resize(1024, 768);
    TrayGrid->setFocus();
    refresh();
}

widgets::Tile TLoadCellsForm::tileOf(int place) const
{
    constexpr int numberPoints = 12, barcodePoints = 8;
    const CellData &cell = m_loading.places().cells.at(size_t(place));
    if (cell.CellNum < 0)
        return {.ground = Qt::gray};
    return {
        .ground = cell.CellName.isEmpty() ? Qt::white : QColor(Qt::green),
        .lines = {{QString::number(cell.shownNumber()), numberPoints, true}, {cell.CellName, barcodePoints}}};
}

// The next codes may come while a question about the first one is open. They take their turn behind it.
void TLoadCellsForm::processScan(const QString &text)
{
    m_scans.append(text);
    if (m_scans.size() > 1)
        return;
    for (; !m_scans.isEmpty(); m_scans.removeFirst()) {
        m_loading.setCurrent(TrayGrid->currentTile());
        for (int beeps = m_loading.ProcessScan(m_scans.first()); beeps > 0; --beeps)
            QApplication::beep();
        refresh();
    }
    tellLost();
}

// Called with each key of a code.
void TLoadCellsForm::noteLost(const QString &code)
{
    if (m_lost.isEmpty() || code.size() <= m_lost.last().size())
        m_lost.append(code);
    else
        m_lost.last() = code;
}

// The cells behind them would be stored one place off.
void TLoadCellsForm::tellLost()
{
    while (!m_lost.isEmpty()) {
        const QString codes = std::exchange(m_lost, {}).join(", ");
        platform::warn("Scanned while a question was open, and not taken: " + codes
                       + ". Scan again from there.");
    }
}

void TLoadCellsForm::refresh()
{
    const QString &name = m_loading.TrayName();
    LoadedTrayEdit->setText(name.isEmpty() ? QString() : "Loaded tray: " + name);
    CommandEdit->setText(m_loading.task());
    TrayGrid->refresh();
    TrayGrid->setCurrentTile(m_loading.current());
    setWindowModified(!m_loading.isSaved());
}

void TLoadCellsForm::showCell()
{
    const int place = TrayGrid->currentTile();
    if (place < 0)
        return;
    const CellData &cell = m_loading.places().cells.at(size_t(place));
    if (cell.CellNum >= 0)
        platform::ask({QString("%1. Cell name: ").arg(cell.shownNumber()) + cell.CellName});
    tellLost();
}

void TLoadCellsForm::reject()
{
    const bool closes = m_loading.mayClose();
    tellLost();
    if (closes)
        Dialog::reject();
}

void TLoadCellsForm::closeEvent(QCloseEvent *event)
{
    event->ignore();
    reject();
}

} // namespace trayloader
