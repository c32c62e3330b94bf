/*
 * Builds a workbook as a series of binary records and saves it inside an OLE container. The sheet
 * is made first, then the globals that stand before it and must say where it begins. Both are put
 * together in memory and the target is replaced only at the end, so a cancelled export never
 * reaches it. Rows and columns are written with 16 bits, which is why a table must fit into one
 * sheet.
 */
#include "platform/files/files.h"
#include "sheets/workbooks.h"

#include <QtEndian>

#include <gsf/gsf-outfile-msole.h>
#include <gsf/gsf-output-memory.h>

// The records of a workbook as Excel 97 and its successors read them, no more than they need.
namespace sheets {
namespace {

enum RecordType : quint16 {
    EndOfPart = 0x000A,
    Font = 0x0031,
    Window1 = 0x003D,
    CodePage = 0x0042,
    BoundSheet = 0x0085,
    CellLook = 0x00E0,
    Dimensions = 0x0200,
    Number = 0x0203,
    Label = 0x0204,
    Window2 = 0x023E,
    Style = 0x0293,
    BeginOfPart = 0x0809,
};
constexpr quint16 ordinaryCell = 15; // the first look that is no style's

class Records
{
public:
    // Writes a length of 0 first and corrects it once the values are in place; the 4 taken off are
    // the bytes of type and length. The C++ type of a value decides its width in the file, so the
    // casts at the calls matter: a quint16 and a quint32 make a length of 6.
    template<typename... Values>
    void add(RecordType type, Values... values)
    {
        const qsizetype start = bytes.size();
        append(quint16(type));
        append(quint16(0));
        (append(values), ...);
        qToLittleEndian(quint16(bytes.size() - start - 4), bytes.data() + start + 2);
    }
    // Lists in braces come here and hold only 16-bit values, so the length is known beforehand. An
    // empty list gives a record of length 0.
    void add(RecordType type, std::initializer_list<quint16> values)
    {
        append(quint16(type));
        append(quint16(2 * values.size()));
        for (const quint16 value : values)
            append(value);
    }

    QByteArray bytes;

private:
    template<typename Value>
    void append(Value value)
    {
        const Value little = qToLittleEndian(value);
        bytes.append(reinterpret_cast<const char *>(&little), sizeof little);
    }
    // Preferred to the template for a QByteArray. It adds no length, so callers write that before
    // the text.
    void append(const QByteArray &text) { bytes += text; }
};

QByteArray utf16(const QString &text)
{
    QByteArray bytes(text.size() * 2, Qt::Uninitialized);
    // Low byte first on any machine. A character beyond 16 bits takes two units here and in
    // QString::size(), so the counts agree.
    for (qsizetype i = 0; i < text.size(); ++i)
        qToLittleEndian(text[i].unicode(), bytes.data() + 2 * i);
    return bytes;
}

void beginPart(Records &records, quint16 kind)
{
    constexpr quint16 version = 0x0600, build = 0x0DBB, year = 1996;
    records.add(BeginOfPart, {version, kind, build, year, 0x00C1, 0, 6, 0});
}

// Everything before the sheet, with the place where that begins.
QByteArray globals(quint32 sheetStart)
{
    constexpr quint16 workbook = 0x0005, unicode = 1200, windowColor = 0x7FFF, normalWeight = 400;
    constexpr quint16 styleFlags = 0xFFF5, cellFlags = 0x0001, bottom = 0x0020, noPattern = 0x20C0;
    Records records;
    beginPart(records, workbook);
    records.add(CodePage, {unicode});
    records.add(Window1, {0x01E0, 0x005A, 0x3FCF, 0x2A4E, 0x0038, 0, 0, 1, 0x0258});
    const QByteArray fontName = "Arial";
    for (int font = 0; font < 4; ++font)
        records.add(Font, quint16(200), quint16(0), windowColor, normalWeight, quint16(0), quint32(0),
                    quint8(fontName.size()), quint8(0), fontName);
    // Looks 0 to 14 belong to styles. The loop must get as far as ordinaryCell, the look that the
    // cells of the sheet refer to.
    for (int look = 0; look <= ordinaryCell; ++look)
        records.add(CellLook,
                    {0, 0, look < ordinaryCell ? styleFlags : cellFlags, bottom, 0, 0, 0, 0, 0, noPattern});
    records.add(Style, {0x8000, 0xFF00});
    const QByteArray sheetName = "Chart";
    records.add(BoundSheet, sheetStart, quint16(0), quint8(sheetName.size()), quint8(0), sheetName);
    records.add(EndOfPart, {});
    return records.bytes;
}

Result<QByteArray> sheet(const Table &table, const GoOn &goOn)
{
    constexpr quint16 worksheet = 0x0010;
    // Excel takes at most 8224 bytes in one record. 4000 characters make 8000 bytes, and the
    // fields before them another 9.
    constexpr qsizetype longestText = 4000;
    const size_t lineCount = table.lineCount();
    Records records;
    beginPart(records, worksheet);
    records.add(Dimensions, quint32(0), quint32(lineCount), quint16(0), quint16(table.columns.size()),
                quint16(0));
    records.add(Window2, {0x06B6, 0, 0, 0x0040, 0, 0, 0, 0, 0});
    for (size_t line = 0; line < lineCount; ++line) {
        // Asked before each line; for four lines the shares are 0, 0.25, 0.5 and 0.75.
        if (!goOn(double(line) / double(lineCount)))
            return failure("The export was cancelled.");
        for (size_t column = 0; column < table.columns.size(); ++column) {
            const Table::Cell cell = table.cell(line, column);
            // An infinite or undefined number matches neither branch and leaves its cell empty.
            // The cells share one look without a number format, so a column's format can act only
            // through the value itself.
            if (const auto *number = std::get_if<double>(&cell); number && std::isfinite(*number)) {
                records.add(Number, quint16(line), quint16(column), ordinaryCell,
                            std::bit_cast<quint64>(table.shownNumber(column, *number)));
            } else if (const auto *text = std::get_if<QString>(&cell)) {
                const QString shown = text->left(longestText);
                // The size counts UTF-16 units, not bytes, and the 1 after it says that each takes
                // two bytes.
                records.add(Label, quint16(line), quint16(column), ordinaryCell, quint16(shown.size()),
                            quint8(1), utf16(shown));
            }
        }
    }
    records.add(EndOfPart, {});
    return records.bytes;
}

// The container in which Excel looks for the workbook.
QByteArray inContainer(const QByteArray &workbook)
{
    GsfOutput *memory = gsf_output_memory_new();
    GsfOutfile *container = gsf_outfile_msole_new(memory);
    GsfOutput *stream = gsf_outfile_new_child(container, "Workbook", false);
    gsf_output_write(stream, size_t(workbook.size()), reinterpret_cast<const guint8 *>(workbook.constData()));
    // The stream is closed before its container, and the container before the bytes are taken,
    // because closing completes what lies in memory.
    gsf_output_close(stream);
    gsf_output_close(GSF_OUTPUT(container));
    // Copies the bytes, which belong to the memory output and are gone once that is released.
    const QByteArray bytes(
        reinterpret_cast<const char *>(gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(memory))),
        qsizetype(gsf_output_size(memory)));
    for (gpointer object : {gpointer(stream), gpointer(container), gpointer(memory)})
        g_object_unref(object);
    return bytes;
}

} // namespace

Result<void> saveAsXls(const QString &path, const Table &table, const GoOn &goOn)
{
    return sheet(table, goOn).and_then([&](const QByteArray &cells) {
        // The first call only measures: its length is the place where the sheet begins. The second
        // call has the same length and carries that place.
        const auto start = quint32(globals(0).size());
        return platform::replaceFile(path, inContainer(globals(start) + cells));
    });
}

} // namespace sheets
