/*
 * Gives out the statistics on show: as text to the clipboard or a file, as pages for the preview,
 * or drawn by a painter. headerTexts supplies the header lines for each, with captions for text or
 * for paper. Copying and saving run as long work that can be cancelled, and hold their own pointer
 * to the grid, so that a load which replaces m_statistics doesn't take it from them.
 */
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/savename.h"
#include "datamgmt/statistics/frame/gridonpage.h"
#include "datamgmt/statistics/frame/gridreport.h"
#include "datamgmt/statistics/frame/statisticswindow.h"
#include "platform/files/longfile.h"
#include "platform/files/paths.h"
#include "widgets/windows/longwork.h"

#include <QClipboard>

namespace datamgmt {
namespace {

// In characters, not bytes. A piece can be longer by part of a row, as rows aren't split.
constexpr qsizetype pieceSize = 1 << 20;

} // namespace

std::vector<HeaderText> StatisticsWindow::headerTexts(const char *HeaderLine::*caption) const
{
    std::vector<HeaderText> texts;
    for (const HeaderLine &line : m_kind.headerLines) {
        // The line of the cycle is left out unless the header says that the statistics have one.
        if (line.text != &StatisticsHeader::cycle || m_statistics.header.withCycle)
            texts.push_back({line.*caption, m_statistics.header.*line.text});
    }
    return texts;
}

void StatisticsWindow::Copytoclipboard1Click()
{
    const auto text = widgets::runLongWork(
        this, "Copying",
        [grid = m_statistics.grid,
         lines = headerText(headerTexts(&HeaderLine::textCaption))](widgets::Progress &progress) mutable {
            for (int row = 0; row < grid->rowCount() && !progress.cancelled; ++row) {
                lines += rowText(*grid, row) + "\r\n";
                progress.done = double(row) / grid->rowCount();
            }
            return lines;
        });
    if (text)
        QGuiApplication::clipboard()->setText(*text);
}

void StatisticsWindow::Saveastext1Click()
{
    const std::optional<QString> path =
        chooseNameToSave(this, {.start = shell().GeneralSettings.ChartsPath,
                                .filters = {"Text files (*.txt)", "All files (*)"},
                                .defaultSuffix = "TXT"});
    if (!path)
        return;
    const QString caption = "Saving " + platform::fileNameOf(*path);
    const GridPtr grid = m_statistics.grid;
    QString text = headerText(headerTexts(&HeaderLine::textCaption));
    int row = 0;
    const auto saved = widgets::runLongWork(this, caption, [&](widgets::Progress &progress) {
        // Called for one piece after another. `row` and `text` live outside the lambda, so each
        // call goes on where the last one stopped; the first piece begins with the header lines.
        // Once the rows are used up, it returns an empty text.
        return platform::replaceTextInPieces(*path, [&]() -> Result<QString> {
            if (progress.cancelled)
                return failure("Saving was cancelled.");
            for (; row < grid->rowCount() && text.size() < pieceSize; ++row)
                text += rowText(*grid, row) + "\t\r\n";
            progress.done = double(row) / grid->rowCount();
            return std::exchange(text, {});
        });
    });
    if (saved)
        orComplain(*saved);
}

// Several selected rows, or else all.
void StatisticsWindow::Print2Click()
{
    int first = 1, last = m_statistics.grid->rowCount() - 1;
    const QItemSelection selection = m_grid->selectionModel()->selection();
    // A single selected row counts as no selection, and the whole grid is printed. The view
    // doesn't count the row of titles, hence the + 1: its rows 4 to 6 are rows 5 to 7 of the grid.
    if (!selection.isEmpty() && selection.first().height() > 1) {
        first = selection.first().top() + 1;
        last = selection.first().bottom() + 1;
    }
    printGrid({m_kind.printTitle, m_statistics.header.name, headerTexts(&HeaderLine::paperCaption),
               m_statistics.grid, first, last},
              this);
}

void StatisticsWindow::paint(QPainter &painter, const QRect &target, QSize page)
{
    drawOnPage(painter, target, page, headerTexts(&HeaderLine::paperCaption), *m_statistics.grid,
               m_kind.titleWidth);
}

} // namespace datamgmt
