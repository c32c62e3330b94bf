/*
 * Draws each tray location as a tile whose ground shows the tray's status. The base class fetches
 * a tile by its index through the function passed to it, which looks the tray up in the system
 * state and hands it to tileOf(). Places count from 1 and table cells from 0; currentPlace() and
 * setCurrentPlace() convert between them. State and settings are held by reference and must
 * outlive the grid.
 */
#include "formation/windows/main/traygrid.h"

#include "formation/windows/detail/celllook.h"

#include <QHeaderView>

#include <cmath>

namespace formation {
namespace {

using formats::TSystemLayout;

// The values index statusColors(), so both must keep the same order.
enum Legend { Available, Suspended, Problem, Active, Complete, Mixed, CompleteWithFaults };

Legend legendOf(TrayStatus status)
{
    switch (status) {
    case TrayStatus::Available:
        return Available;
    case TrayStatus::Active:
        return Active;
    case TrayStatus::Suspended:
        return Suspended;
    case TrayStatus::Complete:
        return Complete;
    case TrayStatus::Problem:
    case TrayStatus::PowerFail:
    case TrayStatus::NoController:
        return Problem;
    case TrayStatus::CompleteWithFaults:
        return CompleteWithFaults;
    // Stopping, for one, ends up here and is shown in gray.
    default:
        return Mixed;
    }
}

} // namespace

const std::vector<StatusColor> &statusColors()
{
    static const std::vector<StatusColor> colors{
        {"Available", Qt::white},           {"Suspended", Qt::magenta},
        {"Problem/PWR fail", Qt::red},      {"Active", Qt::green},
        {"Complete", Qt::darkGreen},        {"Mixed", Qt::gray},
        {"Complete w. faults", Qt::yellow},
    };
    return colors;
}

QColor inkOn(const QColor &ground)
{
    return ground == Qt::darkGreen || ground == Qt::red ? Qt::white : Qt::black;
}

// m_state is set after the base is built, so the base may store this function but must not call it
// in its constructor.
TrayGrid::TrayGrid(const SystemState &state, const TShellSettings &settings)
    : TileGrid(
        "TrayStringGrid", TSystemLayout::maxSide * TSystemLayout::maxSide,
        [this](int index) {
            // Tiles run row by row: with 4 columns, index 6 is column 3, row 2. The layout must
            // have at least one column.
            const int columns = m_state.layout.TrayColumns;
            const Tray *tray = m_state.trayAt({index % columns + 1, index / columns + 1});
            return tray ? tileOf(*tray) : widgets::Tile();
        },
        Qt::AlignLeft),
      m_state(state),
      m_settings(settings)
{
    constexpr int lines = 7;
    horizontalHeader()->setMinimumSectionSize(fontMetrics().horizontalAdvance("Tray loc. 100 of 128 MM"));
    // Seven lines of text and half a line to spare: a font height of 16 gives 16 * 15 / 2 = 120.
    verticalHeader()->setMinimumSectionSize(fontMetrics().height() * (2 * lines + 1) / 2);
    refresh();
}

// While the tester hangs, all trays turn gray whatever their status. endChannel() lies one past
// the last channel, hence the 1 taken off for display.
widgets::Tile TrayGrid::tileOf(const Tray &tray) const
{
    const formats::TTrayPos &place = tray.place;
    const QColor ground = statusColors()[m_state.TvkTest32Hanging ? Mixed : legendOf(tray.GenStatus)].color;
    return {.ground = ground,
            .ink = inkOn(ground),
            .lines = {{.text = QString("Tray loc. %1").arg(place.TrayPosNo),
                       .points = int(std::lround(QFont().pointSizeF() * 1.2)),
                       .bold = true},
                      {QString("Ch. %1 to %2")
                           .arg(m_settings.shownNumber(place.StartChannel))
                           .arg(m_settings.shownNumber(place.endChannel() - 1))},
                      {place.TrayLayoutName},
                      {textOf(tray.LockStatus)},
                      {tray.run.ProcName},
                      {tray.run.TestName},
                      {noteOn(m_state, tray)}}};
}

// Neither the start of the program nor a new layout chooses a tray that nobody has chosen.
void TrayGrid::refresh()
{
    // Read before arrange(), which may move the current cell. The place is chosen again only if
    // the new layout still has a tray there.
    const TrayPlace chosen = currentPlace();
    arrange(m_state.layout.TrayColumns, m_state.layout.TrayRows);
    if (currentPlace() != chosen)
        m_state.trayAt(chosen) ? setCurrentPlace(chosen) : selectNone();
    TileGrid::refresh();
}

TrayPlace TrayGrid::currentPlace() const
{
    // Without a current cell Qt gives -1 for both, which makes the place 0, 0.
    return {currentColumn() + 1, currentRow() + 1};
}

void TrayGrid::setCurrentPlace(TrayPlace place)
{
    setCurrentCell(place.row - 1, place.column - 1);
}

void TrayGrid::selectNone()
{
    setCurrentIndex({});
    clearSelection();
}

} // namespace formation
