/*
 * Edits the 16-bit option for the digital outputs, and shows the bytes that were last sent to the
 * boards. The low byte has one bit for each standard check box, the high byte the number of a
 * special option, and a special option other than 0 rules out the standard ones. The constructor
 * spreads the value over the fields and DigOutOption() puts it together again. The display is a
 * window of its own that follows the updates of the shell.
 */
#include "formation/windows/setup/setdigoutform.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/views/tilegrid.h"

namespace formation {
namespace {

constexpr int shownBoards = 8, bits = 8;

// Stays open when the setup window closes: it belongs to the main window.
void showOutputs(Shell &shell, QWidget *setup)
{
    QWidget *owner = setup->parentWidget() ? setup->parentWidget() : setup;
    // An open window is used again. A closed one deletes itself, so the next call makes a new one.
    auto *window = owner->findChild<TDispDigOutForm *>();
    if (!window)
        window = new TDispDigOutForm(shell, owner);
    window->show();
    window->raise();
}

} // namespace

TSetDigOutForm::TSetDigOutForm(Shell &shell, quint16 DigOutOption, QWidget *parent)
    : Dialog("SetDigOutForm", "Set Digital Output", parent),
      m_special(new widgets::RadioGroup(
          "SpecialOptions", "Special options",
          {"No special options", "Not in use", "External cell contact control (256, 128, 64, 32 cell trays)",
           "Custom option #003", "Tray complete signal (256, 128, 64, 32 cell trays)"},
          DigOutOption >> 8))
{
    struct Option {
        const char *name, *caption, *hint;
    };
    auto *standard = new QGroupBox("Standard options");
    auto *rows = new QVBoxLayout(standard);
    for (const Option &option :
         {Option{"TrayComplBox", "Alarm on tray location complete", "Sets P9-9/P10-9 when complete."},
          Option{"TrayNearComplBox", "Alarm on tray location nearly complete",
                 "Sets P9-9/P10-9 when the last active channel enters the last procedure step."},
          Option{"ExtCellContBox", "External cell contact control (256, 128 cell trays)", ""}}) {
        // The size before push_back() is the bit of this box: 5 checks the first and the third.
        // From 0x100 on a special option is set, and none is checked.
        const bool isSet = DigOutOption < 0x100 && (DigOutOption >> m_standard.size() & 1);
        m_standard.push_back(widgets::checkBox(option.name, option.caption, isSet));
        m_standard.back()->setToolTip(option.hint);
        rows->addWidget(m_standard.back());
    }
    m_special->button(0)->setToolTip("Enables the standard options");
    m_special->button(1)->setToolTip("Sets P9-9/P10-9 when first regime module is complete and sets "
                                     "P9-18/P10-18 when second regime module is complete.");
    add(standard);
    add(m_special);
    // The window of the parent is looked up at the click, so the parent must not be null and has
    // to outlive this dialog.
    addButton("ShowBtn", "Show DIG OUT", [=, &shell] { showOutputs(shell, parent->window()); });
    addOkCancel();
    connect(m_special, &widgets::RadioGroup::changed, this, [this] { enableStandardOptions(); });
    // The signal tells of later changes only, so the first state has to be set here.
    enableStandardOptions();
}

void TSetDigOutForm::enableStandardOptions()
{
    // A disabled box keeps its check mark, and has it again on return to option 0. DigOutOption()
    // leaves it out until then.
    for (QCheckBox *box : m_standard)
        box->setEnabled(m_special->current() == 0);
}

quint16 TSetDigOutForm::DigOutOption() const
{
    // Special option 2 gives 0x200. A group without a choice, as -1, would count as 0.
    if (m_special->current() != 0)
        return quint16(std::max(m_special->current(), 0) << 8);
    int option = 0;
    // With the first and third box checked this gives 1 + 4 = 5.
    for (size_t bit = 0; bit < m_standard.size(); ++bit)
        option |= int(m_standard[bit]->isChecked()) << bit;
    return quint16(option);
}

TDispDigOutForm::TDispDigOutForm(Shell &shell, QWidget *parent)
    : Dialog("DispDigOutForm", "Digital OUTPUT", parent), m_shell(shell)
{
    setAttribute(Qt::WA_DeleteOnClose);
    m_grid = add(new widgets::TileGrid(
        "OutputGrid", shownBoards * bits,
        [this](int index) -> widgets::Tile {
            // Boards count from 1 and bits run down from 7: index 10 is bit 5 of board 2.
            const size_t board = size_t(index / bits + 1);
            const SystemState &state = m_shell.state();
            // A board that nothing was sent to has empty tiles, to tell it from one that was sent
            // a 0.
            if (!state.sentOutputs.test(board))
                return {};
            const int bit = bits - 1 - index % bits;
            return {.lines = {{QString::number(state.outputs[board].DigOutByte >> bit & 1)}}};
        },
        Qt::AlignCenter));
    m_grid->arrange(bits, shownBoards);
    const int side = m_grid->fontMetrics().height() + 8;
    // A header doesn't make its sections smaller than its minimum, which could be more than the
    // side of a tile.
    for (QHeaderView *header : {m_grid->horizontalHeader(), m_grid->verticalHeader()})
        header->setMinimumSectionSize(side);
    m_grid->setTileSize({side, side});
    m_grid->setFixedSize(QSize(bits, shownBoards) * side + QSize(2, 2) * m_grid->frameWidth());
    m_grid->refresh();
    m_grid->clearSelection();
    m_grid->setSelectionMode(QAbstractItemView::NoSelection);
    // With the grid as receiver, the connection ends when the window is deleted.
    connect(&shell, &Shell::updated, m_grid, &widgets::TileGrid::refresh);
}

} // namespace formation
