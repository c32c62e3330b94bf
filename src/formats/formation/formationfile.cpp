/*
 * Converts the record of a tray between its form in memory and the bytes of its file. For writing,
 * the parts are appended one after another behind room for the header, and the header with their
 * offsets is put in last. For reading, the header's offsets lead to the parts; one that lies
 * outside the content marks the reader as damaged, which is checked once at the end. The states of
 * the cells can also be overwritten in place, without decoding the file.
 */
#include "formats/formation/formationfile.h"

#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace formats {
namespace {

// A section that is longer than its length can say ends where the next one begins.
constexpr qsizetype longestProcedure = 80 * qsizetype(sizeof(records::StepParam));
constexpr qsizetype longestSection = 65535;

template<typename T>
QByteArrayView bytesOfAll(const std::vector<T> &list)
{
    return {reinterpret_cast<const char *>(list.data()), qsizetype(list.size() * sizeof(T))};
}

class Writer
{
public:
    // Returns where it stands.
    records::i32 add(QByteArrayView bytes)
    {
        const auto pointer = records::i32(m_content.size());
        m_content += bytes;
        return pointer;
    }

    // Adds all the bytes even where the length stops at `longest`. A procedure of 100 records is
    // stored whole, while its length says 80; the reader finds the true end from the next section.
    FormSection section(QByteArrayView bytes, qsizetype longest = longestSection)
    {
        return {add(bytes), records::u16(std::min(bytes.size(), longest))};
    }

    FormSection text(const QString &text) { return section(platform::toAnsi(text, longestSection)); }

    FormSection textIfAny(const QString &text) { return text.isEmpty() ? FormSection() : this->text(text); }

    // To be called last: the header needs the offsets of all parts, and the content is moved out
    // of the writer.
    QByteArray contentWith(const TFormFileHdr &header)
    {
        std::ranges::copy(platform::bytesOf(header), m_content.begin());
        return std::move(m_content);
    }

private:
    // Starts at the size of the header, so the first part gets offset 174 and no stored part can
    // have the 0 of an absent one.
    QByteArray m_content{sizeof(TFormFileHdr), '\0'};
};

class Reader
{
public:
    // Gathers where sections begin, so that section() can find the end of one whose length is at
    // its limit. Absent ones add a 0, which does no harm, as only offsets above a section's own
    // are looked for.
    Reader(QByteArrayView content, const TFormFileHdr &header) : m_content(content)
    {
        for (const FormSection &section :
             {header.CellType, header.SystemID, header.MfgCode, header.Comment, header.ProcName,
              header.ProcDesc, header.Proc, header.GradeName, header.GradeDesc, header.Grade,
              header.TrayBarcode, header.TrayBarcodeFile, header.RegimeName, header.Regime,
              header.TrayDefName})
            m_pointers.push_back(records::i32(section.pointer)); // not by reference: it is misaligned
        // The end of the content serves as the next beginning for a section with no other behind
        // it.
        m_pointers.push_back(records::i32(content.size()));
        std::ranges::sort(m_pointers);
    }

    // The sum is made in 64 bits, so offsets and lengths from the header cannot overflow it. A
    // range outside the content gives no bytes and sets a flag that stays set, so callers may read
    // on and ask isDamaged() afterwards.
    QByteArrayView bytes(qint64 pointer, qint64 size)
    {
        if (pointer >= 0 && size >= 0 && pointer + size <= m_content.size())
            return m_content.sliced(pointer, size);
        m_damaged = true;
        return {};
    }

    QByteArrayView section(const FormSection &section, qsizetype longest = longestSection)
    {
        if (section.length < longest)
            return bytes(section.pointer, section.length);
        // The first offset strictly above this one, which passes over the section itself. With
        // sections at 174 and 70000, a length of 65535 at 174 is read as 69826 bytes.
        const auto next = std::ranges::upper_bound(m_pointers, records::i32(section.pointer));
        return bytes(section.pointer, next == m_pointers.end() ? section.length : *next - section.pointer);
    }

    QString text(const FormSection &section) { return platform::fromAnsi(this->section(section)); }

    template<typename T>
    std::vector<T> list(QByteArrayView bytes)
    {
        // The division drops an incomplete record at the end. The bytes are copied because they
        // may stand at any offset, without the alignment that T may need.
        std::vector<T> records(size_t(bytes.size()) / sizeof(T));
        std::copy_n(bytes.data(), records.size() * sizeof(T), reinterpret_cast<char *>(records.data()));
        return records;
    }

    bool isDamaged() const { return m_damaged; }

private:
    QByteArrayView m_content;
    std::vector<records::i32> m_pointers;
    bool m_damaged = false;
};

tl::unexpected<QString> damaged()
{
    return failure("The formation file is damaged: a part of it lies outside the file.");
}

} // namespace

QByteArray encodeCellData(const FormCellData &cell, int level)
{
    QByteArray bytes;
    const std::array parts{platform::bytesOf(cell.L1), platform::bytesOf(cell.L2),
                           platform::bytesOf(cell.L3), platform::bytesOf(cell.L4),
                           platform::bytesOf(cell.L5), platform::bytesOf(cell.L6)};
    // A level outside 1 to 6 is brought to the nearest of them. Level 3 gives 8 + 42 + 56 = 106
    // bytes.
    for (const QByteArrayView part : std::span(parts).first(size_t(std::clamp(level, 1, int(parts.size())))))
        bytes += part;
    return bytes;
}

FormCellData decodeCellData(QByteArrayView bytes)
{
    FormCellData cell;
    // Fills the records in the order in which encodeCellData writes them, each with what is left.
    // From 50 bytes, L1 and L2 are filled and the others keep their zeros.
    for (const std::span<char> part :
         {platform::writableBytesOf(cell.L1), platform::writableBytesOf(cell.L2),
          platform::writableBytesOf(cell.L3), platform::writableBytesOf(cell.L4),
          platform::writableBytesOf(cell.L5), platform::writableBytesOf(cell.L6)}) {
        const QByteArrayView stored = bytes.first(std::min(bytes.size(), qsizetype(part.size())));
        std::ranges::copy(stored, part.begin());
        bytes = bytes.sliced(stored.size());
    }
    return cell;
}

QByteArray encodeFormationFile(const FormationFile &file)
{
    Writer writer;
    TFormFileHdr header = file.header;
    header.CellType = writer.text(file.CellType);
    header.SystemID = writer.text(file.SystemID);
    header.MfgCode = writer.text(file.MfgCode);
    header.Comment = writer.text(file.Comment);
    header.ProcName = writer.text(file.ProcName);
    header.ProcDesc = writer.text(file.ProcDesc);
    header.Proc = writer.section(bytesOfAll(file.procedure), longestProcedure);
    header.GradeName = writer.textIfAny(file.GradeName);
    header.GradeDesc = writer.textIfAny(file.GradeDesc);
    header.Grade = {};
    // Goes past section(), which would store the number of bytes: three limits take 24 bytes, but
    // the length is 3.
    if (!file.gradeLimits.empty())
        header.Grade = {writer.add(bytesOfAll(file.gradeLimits)), records::u16(file.gradeLimits.size())};
    header.TrayBarcode = writer.textIfAny(file.TrayBarcode);
    header.TrayBarcodeFile = file.trayLoadFile.isEmpty() ? FormSection() : writer.section(file.trayLoadFile);
    header.RegimeName = writer.textIfAny(file.RegimeName);
    header.Regime = writer.textIfAny(file.regimeProcedures);
    header.TrayDefName = writer.text(file.TrayDefName);
    // Has to stand directly before the states of the cells: the layout has no length of its own
    // and is read up to CellStatusPtr.
    header.TrayLayoutPtr = writer.add(platform::toAnsi(file.trayLayout));
    header.Cells = records::u16(file.cellStatus.size());
    header.CellStatusPtr = writer.add(bytesOfAll(file.cellStatus));
    // Adds nothing but notes the position. Without results this is the end of the file, by which
    // decoding knows that there are none.
    header.CellDataPtr = writer.add({});
    for (const FormCellData &cell : file.cellData)
        writer.add(encodeCellData(cell, header.CellInfoLevel));
    return writer.contentWith(header);
}

Result<FormationFile> decodeFormationFile(QByteArrayView content)
{
    FormationFile file{.header = platform::valueAt<TFormFileHdr>(content)};
    const TFormFileHdr &header = file.header;
    if (content.size() < qsizetype(sizeof header) || header.Revision != 1)
        return failure("This is no formation file, or one of another version.");
    Reader reader(content, header);
    file.CellType = reader.text(header.CellType);
    file.SystemID = reader.text(header.SystemID);
    file.MfgCode = reader.text(header.MfgCode);
    file.Comment = reader.text(header.Comment);
    file.ProcName = reader.text(header.ProcName);
    file.ProcDesc = reader.text(header.ProcDesc);
    file.procedure = reader.list<records::StepParam>(reader.section(header.Proc, longestProcedure));
    file.GradeName = reader.text(header.GradeName);
    file.GradeDesc = reader.text(header.GradeDesc);
    file.gradeLimits =
        reader.list<double>(reader.bytes(header.Grade.pointer, header.Grade.length * qint64(sizeof(double))));
    file.TrayBarcode = reader.text(header.TrayBarcode);
    file.trayLoadFile = reader.section(header.TrayBarcodeFile).toByteArray();
    file.RegimeName = reader.text(header.RegimeName);
    file.regimeProcedures = reader.text(header.Regime);
    file.TrayDefName = reader.text(header.TrayDefName);
    // If the states begin before the layout, the size is negative and the reader reports damage.
    file.trayLayout =
        platform::fromAnsi(reader.bytes(header.TrayLayoutPtr, header.CellStatusPtr - header.TrayLayoutPtr));
    file.cellStatus = reader.list<TFormCellStatus>(
        reader.bytes(header.CellStatusPtr, header.Cells * qint64(sizeof(TFormCellStatus))));

    // Measured by encoding an empty cell, so that the size follows the same limits on the level as
    // in writing.
    const qint64 cellSize = encodeCellData({}, header.CellInfoLevel).size();
    if (!reader.isDamaged() && header.CellDataPtr < content.size()) {
        for (int cell = 0; cell < header.Cells; ++cell)
            file.cellData.push_back(
                decodeCellData(reader.bytes(header.CellDataPtr + cell * cellSize, cellSize)));
    }
    if (reader.isDamaged())
        return damaged();
    return file;
}

Result<FormationFile> readFormationFile(const QString &path)
{
    return platform::readFile(path).and_then(
        [](const QByteArray &content) { return decodeFormationFile(content); });
}

Result<void> writeCellStatus(const QString &path, std::span<const TFormCellStatus> cells)
{
    return platform::File::open(path, platform::File::Mode::Update).and_then([&](platform::File file) {
        return file.recordAt<TFormFileHdr>(0).and_then([&](const TFormFileHdr &header) -> Result<void> {
            // A size that cannot be read counts as 0, so the check below fails and nothing is
            // written.
            const qint64 size = file.size().value_or(0);
            // The number of states must match the file's own, and they must lie behind the header
            // and inside the file. Writing therefore never makes the file longer or touches the
            // header.
            if (header.Revision != 1 || header.CellStatusPtr < qint64(sizeof header)
                || header.Cells != cells.size() || header.CellStatusPtr + qint64(cells.size_bytes()) > size)
                return damaged();
            return file.writeAt(header.CellStatusPtr, {reinterpret_cast<const char *>(cells.data()),
                                                       qsizetype(cells.size_bytes())});
        });
    });
}

QString trayNumberExtension(int trayPosNo)
{
    return u'.' + QString::number(trayPosNo).rightJustified(3, u'0');
}

QString formationFileName(const QString &testName, int trayPosNo)
{
    return testName + ".Tray" + trayNumberExtension(trayPosNo);
}

} // namespace formats
