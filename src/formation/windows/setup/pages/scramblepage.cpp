/*
 * Reads a tray layout file, shows its printed numbers in a grid and writes them back into the same
 * file. open() keeps the decoded layout, its path and the bytes of the file. editCell() changes
 * numbers in the grid only, and save() puts the grid's numbers into a copy of the layout, checks
 * and encodes it, and replaces the file. So a layout has to be opened before it can be saved.
 */
#include "formation/windows/setup/pages/scramblepage.h"

#include "formation/core/layoutrules.h"
#include "formation/windows/setup/messages.h"
#include "formation/windows/setup/pages/layoutfiles.h"
#include "formation/windows/setup/pages/numbergrid.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace formation {

ScramblePage::ScramblePage(Shell &shell) : m_shell(shell), ScrambleGrid(new NumberGrid("ScrambleGrid"))
{
    auto *tray = new widgets::Form;
    const auto shown = [&](const QString &label, const QString &name) {
        return tray->add(label, widgets::readOnlyField(name));
    };
    ScrambleTrayNameEdit = shown("Tray layout:", "ScrambleTrayNameEdit");
    ScrambleTrayColEdit = shown("Columns:", "ScrambleTrayColEdit");
    ScrambleTrayRowEdit = shown("Rows:", "ScrambleTrayRowEdit");
    ScrambleTrayChansEdit = shown("No. of channels:", "ScrambleTrayChansEdit");
    ScrambleCombinedEdit = shown("Combined:", "ScrambleCombinedEdit");
    ScrambleTrayNameEdit->setMinimumWidth(fontMetrics().horizontalAdvance("Tvk128FlatPack.QTD MM"));
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(ScrambleGrid, 1);
    layout->addWidget(widgets::column({tray, widgets::stretch,
                                       widgets::button("ScrambleTrayOpenBtn", "&Open", [this] { open(); }),
                                       widgets::button("ScrambleTraySaveBtn", "&Save", [this] { save(); })}));
    connect(ScrambleGrid, &NumberGrid::opened, this, &ScramblePage::editCell);
}

void ScramblePage::open()
{
    const auto path = chooseTrayLayoutToOpen(this, m_shell.settings());
    if (!path)
        return;
    const auto content = platform::readFile(*path);
    const auto layout =
        content.and_then([](const QByteArray &read) { return formats::decodeTrayLayout(read); });
    // A failed read ends up here as well, since and_then() passes its error on. Past this point
    // the content is therefore known to be there, and a failure leaves the layout opened before in
    // place.
    if (!layout)
        return complain(layout.error());
    m_path = *path;
    m_content = *content;
    TempTrayLayout = *layout;
    // A layout without numbers of its own starts from those of its channels.
    ScrambleGrid->setNumbers(layout->columns, layout->rows,
                             layout->scramble.empty() ? layout->cells : layout->scramble);
    const int combined = layout->combined.value_or(0);
    const bool isKnown =
        std::ranges::find(formats::combinedCounts, combined) != formats::combinedCounts.end();
    ScrambleTrayNameEdit->setText(platform::fileNameOf(*path));
    ScrambleTrayColEdit->setText(QString::number(layout->columns));
    ScrambleTrayRowEdit->setText(QString::number(layout->rows));
    ScrambleTrayChansEdit->setText(QString::number(highestNumber(*layout)));
    ScrambleCombinedEdit->setText(isKnown ? QString::number(combined) : QString());
}

void ScramblePage::editCell()
{
    // The grid counts from 0, the layout from 1.
    const int column = ScrambleGrid->currentColumn() + 1, row = ScrambleGrid->currentRow() + 1;
    if (TempTrayLayout.cellAt(column, row) == 0)
        return inform("Spacer - no cell position.");
    const auto typed =
        platform::askText("Channel", "Enter channel no.", QString::number(ScrambleGrid->currentNumber()));
    if (!typed)
        return;
    const auto number = platform::parseInt(*typed);
    // With 128 as the highest channel, 0 and 129 are refused. A number that another cell already
    // has is accepted, because swapping two numbers one cell at a time passes through such a
    // state.
    if (!number || *number < 1 || *number > highestNumber(TempTrayLayout))
        return inform(u'"' + *typed + "\" is not valid input.");
    ScrambleGrid->setCurrentNumber(quint16(*number));
}

void ScramblePage::save()
{
    if (m_path.isEmpty())
        return inform("Please open a tray layout first.");
    // A copy, so that a refused or failed save leaves the opened layout as it was.
    formats::TrayLayout changed = TempTrayLayout;
    changed.scramble = ScrambleGrid->numbers();
    if (const auto checked = checkScramble(changed); !checked)
        return complain(checked.error());
    const QByteArray content = formats::encodeTrayLayout(changed);
    if (const auto saved = platform::replaceUnchangedFile(m_path, m_content, {content}); !saved)
        return complain(saved.error());
    // The next save hands this over as the expected content of the file, so it has to be what was
    // just written.
    m_content = content;
}

} // namespace formation
