/*
 * Breaks text into lines that fit a given width and writes them between two edges, in one column,
 * through snaking columns or as a row of cells. WrapText does the breaking. Before the first line
 * beginLines sets the current line and, if asked, makes sure that the whole block fits on the
 * page; after that each line is written with onThisLine, and the loops move on by themselves. With
 * keepY the current line is saved at the start and restored at the end.
 */
#include "printing/layout/failures.h"
#include "printing/printobject.h"

namespace printing {
namespace {

QString prepared(QString text)
{
    // The pair has to be replaced before the single '\r', or one Windows line break would turn
    // into two.
    text.replace('\t', "  ").replace("\r\n", "\n").replace('\r', '\n');
    while (!text.isEmpty() && text.back() < u' ')
        text.chop(1);
    return text;
}

// Blank lines at the end would take up height and could force a page break. Those between other
// lines stay.
QStringList withoutBlankEnd(QStringList lines)
{
    while (!lines.isEmpty() && lines.last().trimmed().isEmpty())
        lines.removeLast();
    return lines;
}

// The callers read the three lists with one common index, so they must be equally long.
bool checkRow(const QList<int> &numbers, const QList<int> &alignments, const QStringList &texts)
{
    const bool agree = numbers.size() == alignments.size() && numbers.size() == texts.size();
    if (!agree)
        tell("TMWPrintObject Error: array sizes different.");
    return agree;
}

} // namespace

void TMWPrintObject::WrapText(const QString &text, QStringList &lines, double left, double right) const
{
    const auto pixels = [this](double x) {
        return m_measure == mtPixels ? rounded(x) : convert(x, m_measure, mtPixels);
    };
    // The padding is taken off on both sides.
    const double room = pixels(right) - pixels(left) - 2 * columnPadding;
    const QString all = prepared(text);
    qsizetype start = 0;
    qsizetype gap = -1; // the last blank or line break
    for (qsizetype at = 0; at < all.size(); ++at) {
        const bool breaks = all[at] == u'\n';
        if (breaks || all[at] == u' ')
            gap = at;
        // If five characters fit, "ab cd ef" overflows at the second blank, which is already the
        // gap by then: "ab cd" becomes a line and the next one starts at "ef".
        if (!breaks && GetTextWidth(all.mid(start, at - start + 1)) <= room)
            continue;
        // A gap before start belongs to an earlier line and can't be used again. A line break
        // right at start adds an empty line.
        if (breaks || gap > start) {
            lines << all.mid(start, gap - start);
            start = gap + 1;
        } else if (at > start) { // a word longer than the room; a line takes at least one character
            lines << all.mid(start, at - start);
            start = at;
        }
    }
    // The rest is added even if it is empty, so an empty text gives one empty line.
    lines << all.mid(start);
}

QStringList TMWPrintObject::wrapped(const QString &text, double left, double right) const
{
    QStringList lines;
    WrapText(text, lines, left, right);
    return lines;
}

void TMWPrintObject::beginLines(double y, qsizetype count, bool keepY, bool samePage)
{
    // Has to come before the move, so that the restoring leads back to the caller's line and not
    // to the first line written.
    if (keepY)
        SaveCurrentY();
    if (y == onNextLine)
        NextLine();
    else if (y != onThisLine)
        SetYPosition(y);
    // A block of six lines with five left goes to the next page as a whole; with six left it
    // stays.
    if (samePage && GetLinesLeft() < count)
        breakPage(keepY);
}

// The saved line belongs to the old page. It is taken back and the new page's line saved in its
// place, so that the caller's closing RestoreCurrentY still has its counterpart.
void TMWPrintObject::breakPage(bool keepY)
{
    if (keepY)
        RestoreCurrentY();
    NewPage();
    if (keepY)
        SaveCurrentY();
}

void TMWPrintObject::WriteLineWrap(double left, double right, double y, const QString &text, bool keepY,
                                   bool samePage)
{
    if (!beginWrite())
        return;
    const QStringList lines = withoutBlankEnd(wrapped(text, left, right));
    beginLines(y, lines.size(), keepY, samePage);
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (line > 0)
            NextLine();
        if (GetLinesLeft() == 0)
            breakPage(keepY);
        WriteLine(left, onThisLine, lines[line]);
    }
    if (keepY)
        RestoreCurrentY();
}

void TMWPrintObject::WriteLineColumnWrap(int number, double y, const QString &text, bool keepY, bool samePage,
                                         int alignment)
{
    WriteLineColWrapJust(number, y, text, keepY, samePage, alignment);
}

void TMWPrintObject::WriteLineColWrapJust(int number, double y, const QString &text, bool keepY,
                                          bool samePage, int alignment)
{
    if (!beginWrite())
        return;
    const QStringList lines = withoutBlankEnd(wrapped(text, GetColumnLeft(number), GetColumnRight(number)));
    beginLines(y, lines.size(), keepY, samePage);
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (line > 0 && m_snakeColumns.isEmpty()) {
            NextLine();
        } else if (line > 0) {
            // This may lead to the top of another column, so the number has to be read anew.
            advanceSnake();
            number = SnakeCurrentColumn();
        }
        if (alignment <= AlignRight)
            WriteLineColumnAlign(number, onThisLine, lines[line], alignment, 0);
    }
    if (keepY)
        RestoreCurrentY();
}

// Needs a list of columns that isn't empty, since its size is the divisor. With three columns the
// index runs 0, 1, 2 and back to 0, and only that last step begins a page; the others go to the
// top of the same page.
void TMWPrintObject::advanceSnake()
{
    constexpr int linesKeptFree = 2;
    if (GetLinesLeft() > linesKeptFree)
        return NextLine();
    m_snakeIndex = (m_snakeIndex + 1) % m_snakeColumns.size();
    if (m_snakeIndex == 0)
        NewPage();
    SetTopOfPage();
}

void TMWPrintObject::SnakeColumnsOn(const QList<int> &numbers, int first)
{
    // With fewer than two columns there is nothing to snake through, and the earlier setting
    // stays.
    if (!m_printingOk || numbers.size() < 2)
        return;
    m_snakeColumns = numbers;
    // A first column that isn't in the list gives -1, which becomes the list's beginning.
    m_snakeIndex = std::max<qsizetype>(numbers.lastIndexOf(first), 0);
}

void TMWPrintObject::SnakeColumnsOff()
{
    m_snakeColumns.clear();
}

void TMWPrintObject::WriteSnakeColumn(double y, const QString &text)
{
    WriteLineColWrapJust(SnakeCurrentColumn(), y, text, false, false, AlignLeft);
}

int TMWPrintObject::WriteLineColumnArray(double y, const QList<int> &numbers, const QList<int> &alignments,
                                         const QStringList &texts, bool keepY, bool samePage)
{
    if (!beginWrite() || !checkRow(numbers, alignments, texts))
        return 0;
    QList<QStringList> cells(texts.size());
    qsizetype height = 0;
    for (qsizetype cell = 0; cell < cells.size(); ++cell) {
        // An empty cell keeps no lines at all; WrapText would give it one and so add to the
        // height.
        if (!texts[cell].isEmpty())
            cells[cell] = wrapped(texts[cell], GetColumnLeft(numbers[cell]), GetColumnRight(numbers[cell]));
        height = std::max(height, cells[cell].size());
    }

    beginLines(y, height, keepY, samePage);
    const int firstPage = CurrentPageNumber();
    // Goes across all cells before moving down, so that a page break leaves the lines side by
    // side. With cells of three and one lines, the second cell is written only in the first round.
    for (qsizetype line = 0; line < height; ++line) {
        for (qsizetype cell = 0; cell < cells.size(); ++cell) {
            if (line < cells[cell].size() && alignments[cell] <= AlignRight)
                WriteLineColumnAlign(numbers[cell], onThisLine, cells[cell][line], alignments[cell], 0);
        }
        if (line + 1 < height)
            NextLine();
        if (!m_autoPaging && m_state.last.y() > m_state.detail.bottom)
            breakPage(keepY);
    }
    if (keepY)
        RestoreCurrentY();
    // The restored line has no meaning on another page, so there the current line goes to the top.
    if (keepY && CurrentPageNumber() != firstPage)
        SetTopOfPage();
    return int(height);
}

bool TMWPrintObject::WriteLineColumnArrayTest(double y, const QList<int> &numbers,
                                              const QList<int> &alignments, const QStringList &texts, bool,
                                              bool samePage) const
{
    // Without samePage the row may be split and so fits anywhere. Nothing is measured either if
    // the job has stopped or the lists disagree.
    if (!m_printingOk || !checkRow(numbers, alignments, texts) || !samePage)
        return true;
    qsizetype height = 0;
    for (qsizetype cell = 0; cell < texts.size(); ++cell) {
        const int number = numbers[cell];
        height = std::max(height, wrapped(texts[cell], GetColumnLeft(number), GetColumnRight(number)).size());
    }
    // Moving to the next line uses up one more: a row of three lines then needs four.
    return GetLinesLeft() >= height + (y == onNextLine ? 1 : 0);
}

} // namespace printing
