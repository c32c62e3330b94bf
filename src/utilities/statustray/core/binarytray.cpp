/*
 * Reads a tray's results from the content of a binary file. The header at its start tells where
 * the other parts lie. LoadBinaryTrayFile() fetches the texts, the layout and the cell status
 * through Sections, which notes whether one lies outside the file; only when none does are the
 * cells created, placed in the tray and given their data.
 */
#include "formats/formation/traylayout.h"
#include "platform/texts/text.h"
#include "utilities/statustray/core/trayresult.h"

namespace statustray {
namespace {

using formats::TFormFileHdr;

// Later files, which the formation shell works with, have a longer header.
constexpr qsizetype headerSize = offsetof(TFormFileHdr, RegimeName);
// The header is taken from the file as bytes, so a field added or padded before RegimeName would
// shift what is read.
static_assert(headerSize == 146);

class Sections
{
public:
    explicit Sections(QByteArrayView content) : m_content(content) {}

    // An empty section is no damage, wherever it points. In a file of 200 bytes, 10 bytes at 190
    // just fit; 11 give an empty view and set the flag, which stays set, so the caller can ask
    // once after the last section.
    QByteArrayView bytes(qint64 pointer, qint64 size)
    {
        if (size <= 0)
            return {};
        if (pointer >= 0 && pointer + size <= m_content.size())
            return m_content.sliced(pointer, size);
        m_isDamaged = true;
        return {};
    }

    QString text(const formats::FormSection &section)
    {
        return platform::fromAnsi(bytes(section.pointer, section.length));
    }

    bool isDamaged() const { return m_isDamaged; }

private:
    const QByteArrayView m_content;
    bool m_isDamaged = false;
};

Result<void> placeCells(TrayResult &tray, const QString &layoutText)
{
    for (const QString &list : layoutText.split("SCRAMBLE")) {
        // Each list ends with a comma: "1,2," passes, but "1,2" is refused, as its 2 may be the
        // start of a longer number.
        if (!list.isEmpty() && !list.endsWith(u','))
            return failure("The tray's layout breaks off within a number.");
    }
    const Result<formats::TrayLayout> layout =
        formats::layoutOfText(layoutText, tray.FormFileHdr.TrayColumns, tray.FormFileHdr.TrayRows);
    if (!layout)
        return failure(layout.error());
    for (quint16 row = 1; row <= layout->rows; ++row) {
        for (quint16 column = 1; column <= layout->columns; ++column) {
            const quint16 cell = layout->cellAt(column, row);
            // Entry 0 belongs to no cell, and a number above the header's Cells has no entry to
            // fill.
            if (cell > 0 && cell < tray.cells.size()) {
                tray.cells[cell].TrayPos = {column, row};
                tray.cells[cell].TrayDefXref = layout->scrambleAt(column, row);
            }
        }
    }
    return {};
}

// A file that ends too early has the results of its first cells.
void readCellData(TrayResult &tray, QByteArrayView content)
{
    const TFormFileHdr &header = tray.FormFileHdr;
    // The size depends on the level, so an empty record is encoded to measure it. If that gave 40
    // with 100 bytes left, cells 1 and 2 would be read and the others keep their defaults.
    const qsizetype size = formats::encodeCellData({}, header.CellInfoLevel).size();
    qsizetype at = header.CellDataPtr;
    for (size_t cell = 1; cell < tray.cells.size() && at + size <= content.size(); ++cell, at += size)
        tray.cells[cell].FormCellData = formats::decodeCellData(content.sliced(at, size));
}

} // namespace

Result<TrayResult> LoadBinaryTrayFile(QByteArrayView content)
{
    if (content.size() < headerSize)
        return failure("The file is too short for a tray file.");
    TrayResult tray{.FormFileHdr = platform::valueAt<TFormFileHdr>(content.first(headerSize))};
    const TFormFileHdr &header = tray.FormFileHdr;
    if (header.Revision > 0)
        return failure(
            "It is no tray file, or one of another version. The results of a tray are in its XML file.");
    Sections sections(content);
    tray.SystemID = sections.text(header.SystemID);
    tray.MfgCode = sections.text(header.MfgCode);
    tray.Comment = sections.text(header.Comment);
    tray.ProcName = sections.text(header.ProcName);
    tray.ProcDesc = sections.text(header.ProcDesc);
    tray.GradeName = sections.text(header.GradeName);
    tray.GradeDesc = sections.text(header.GradeDesc);
    tray.CellType = sections.text(header.CellType);
    tray.TrayDefName = sections.text(header.TrayDefName);

    constexpr qsizetype statusSize = sizeof(formats::TFormCellStatus);
    const QByteArrayView status = sections.bytes(header.CellStatusPtr, header.Cells * statusSize);
    // The layout has no length of its own: it ends where the cell status begins.
    const QString layoutText = QString::fromLatin1(
        sections.bytes(header.TrayLayoutPtr, qint64(header.CellStatusPtr) - header.TrayLayoutPtr));
    // A CellDataPtr past the end is accepted, since readCellData() then reads no cell.
    if (sections.isDamaged() || header.CellDataPtr < headerSize)
        return failure("The tray file is damaged: a part of it lies outside the file.");
    // One entry more than there are cells, so that a cell's number is its index.
    tray.cells.resize(header.Cells + 1u);
    for (int cell = 1; cell <= header.Cells; ++cell)
        tray.cells[size_t(cell)].FormCellStatus =
            platform::valueAt<formats::TFormCellStatus>(status, (cell - 1) * statusSize);
    if (const Result<void> placed = placeCells(tray, layoutText); !placed)
        return failure(placed.error());
    readCellData(tray, content);
    return tray;
}

} // namespace statustray
