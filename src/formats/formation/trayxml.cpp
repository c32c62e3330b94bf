/*
 * Builds the XML results of a tray in memory and later reads selected parts of such files back. A
 * writer calls WriteHeader once, WriteData for each cell and WriteAndDeactive last, since the
 * elements WriteHeader leaves open are filled by the second and closed by the third. Nothing
 * reaches the disk before that last call. The reading functions share trayDataIn, which turns the
 * fields of TrayData into a table by name, so the names written and the names looked up must stay
 * the same.
 */
#include "formats/formation/trayxml.h"

#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

#include <QXmlStreamReader>

namespace formats {
namespace {

using Elements = std::initializer_list<std::pair<const char *, QString>>;

void addAll(XmlDocument &document, const Elements &elements)
{
    // The order of the list is the order of the elements in the document.
    for (const auto &[name, text] : elements)
        document.add(name, text);
}

QString text(std::integral auto number)
{
    // Takes integers only; a double would go to the float overload below and lose precision there.
    return QString::number(number);
}

QString text(float number)
{
    return platform::formatGeneral(number);
}

QString dateText(platform::DateTime moment)
{
    // The year comes first and the parts have a fixed width, so comparing two such texts compares
    // the moments: "2024-03-09  23:00:00.000" is less than "2024-03-10  01:00:00.000". trayEndIn
    // relies on this, and areOfOneRun on equal moments giving equal texts.
    return platform::formatDateTime(u"yyyy-MM-dd  hh:mm:ss.zzz", moment);
}

// What WriteHeader has written of the tray, by its names.
QHash<QString, QString> trayDataIn(const QByteArray &xml)
{
    QXmlStreamReader reader(xml);
    QHash<QString, QString> fields;
    // readNextStartElement returns false at the end tag of the element it is in. After the last
    // field that is the end of TrayData, so the loop stops there and the cells behind it are not
    // parsed. Broken XML also ends the loop, and the fields found so far are returned.
    while (reader.readNextStartElement()) {
        const QString name = reader.name().toString();
        if (name == u"TrevikFormFile" || name == u"TrayData")
            continue; // on to what it holds
        // Skipping ends on the closing tag of the header, so the next turn goes on to TrayData and
        // the header adds no field.
        if (name == u"header")
            reader.skipCurrentElement();
        else
            fields[name] = reader.readElementText(QXmlStreamReader::SkipChildElements);
    }
    return fields;
}

Result<QHash<QString, QString>> readTrayData(const QString &FileName)
{
    // Only a file that can't be read is a failure. One that holds something else gives a table
    // without the expected fields, so callers must check for those they need.
    return platform::readFile(FileName).map(trayDataIn);
}

// A cell without data has none there.
QStringList cellBarcodesIn(const QByteArray &xml)
{
    QStringList barcodes;
    QXmlStreamReader reader(xml);
    while (!reader.atEnd()) {
        // Looks at every depth of the document. The comparison is exact, so the tray's own
        // TrayBarCode is not taken for a cell's.
        if (reader.readNext() == QXmlStreamReader::StartElement && reader.name() == u"Barcode")
            barcodes << reader.readElementText().trimmed();
    }
    // Null and empty texts are equal here, so both go. Positions in the list therefore don't tell
    // the cell: "A1", "", "A3" becomes "A1", "A3".
    barcodes.removeAll(QString());
    return barcodes;
}

} // namespace

QString problemOfGrade(int grade)
{
    if (grade >= 0)
        return {};
    // Both ends belong to the range: -127 and -255 give this text, while -126 and -256 fall
    // through to the default.
    if (grade <= -127 && grade >= -255)
        return "Tray OP";
    switch (grade) {
    case -1:
        return "No grade";
    case -2:
        return "File error";
    case -3:
        return "Timeout";
    // The full stop is all that distinguishes this text from that of -3.
    case -4:
        return "Timeout.";
    case -5:
        return "Overcharge";
    case -6:
        return "V safe <pk";
    case -7:
        return "Slave E";
    case -8:
        return "Force step";
    case -9:
        return "Slave I";
    case -10:
        return "Vsafe";
    case -11:
        return "Lost I";
    case -13:
        return "Vsafe Max";
    case -14:
        return "Vsafe Min";
    // Gets the negative codes without a text of their own, such as -12, which becomes "Error -12".
    default:
        return "Error " + QString::number(grade);
    }
}

void TXMLTrayFile::WriteHeader(const FormationFile &file, platform::DateTime processed)
{
    const TFormFileHdr &header = file.header;
    // This element stays open until WriteAndDeactive; the cells go inside it as well.
    m_document.open("TrevikFormFile");
    m_document.open("header");
    m_document.open("FileFormatVersion");
    m_document.add("Version", "1.0");
    // Ends FileFormatVersion, then the header, so that TrayData becomes a neighbour of the header
    // and not its child.
    m_document.close();
    m_document.close();
    m_document.open("TrayData");
    // ReadXMLRegimeInfo, areOfOneRun, trayBarcodeIn and trayEndIn look up several of these names,
    // among them SystemID, StartDateTime, EndDateTime, TrayBarCode, TrayCombined and the Regime
    // fields. Renaming one here makes it missing there. FileTime is the moment passed in, not one
    // from the formation file.
    addAll(m_document, {{"FileTime", dateText(processed)},
                        {"SystemID", file.SystemID},
                        {"TrayNo", text(header.TrayNo)},
                        {"TrayDefName", file.TrayDefName},
                        {"TrayCombined", text(header.TrayCombined)},
                        {"LoadDateTime", dateText(header.LoadDateTime)},
                        {"StartDateTime", dateText(header.StartDateTime)},
                        {"EndDateTime", dateText(header.EndDateTime)},
                        {"MfgCode", file.MfgCode},
                        {"Comment", file.Comment},
                        {"ProcName", file.ProcName},
                        {"ProcDesc", file.ProcDesc},
                        {"GradeName", file.GradeName},
                        {"GradeDesc", file.GradeDesc},
                        {"GradeStep", text(header.GradeStep)},
                        {"TrayBarCode", file.TrayBarcode},
                        {"RegimeName", file.RegimeName},
                        {"RegimeProcedures", file.regimeProcedures},
                        {"RegimeStep", text(header.RegimeStep)},
                        {"CellType", file.CellType},
                        {"CellWeight", text(header.CellWeight)},
                        {"CellVolume", text(header.CellVolume)},
                        {"CellLength", text(header.CellLength)},
                        {"CellThickness", text(header.CellThickness)},
                        {"CellWidth", text(header.CellWidth)},
                        {"Cells", text(header.Cells)},
                        {"TrayCols", text(header.TrayColumns)},
                        {"TrayRows", text(header.TrayRows)}});
    m_document.close();
    // Left open for the Cell elements that WriteData adds.
    m_document.open("CellData");
}

void TXMLTrayFile::WriteData(int TrayCol, int TrayRow, const FormCellData &cell)
{
    // Binds by position: FormCellData must keep exactly six parts, and reordering them would
    // change what each name refers to.
    const auto &[L1, L2, L3, L4, L5, L6] = cell;
    m_document.open("Cell");
    // Grade keeps the number even when it is negative, and Problem at the end puts the same number
    // into words: -5 stands beside "Overcharge", and a grade of 0 or more beside an empty text.
    addAll(m_document, {{"TrayCol", text(TrayCol)},
                        {"TrayRow", text(TrayRow)},
                        {"CellNo", text(L1.CellNo)},
                        {"ChannelNo", text(L1.ChannelNo)},
                        {"Grade", text(L1.Grade)},
                        {"GradeStep", text(L2.GradeStep)},
                        {"GradeCycle", text(L2.GradeCycle)},
                        {"GradeStepMode", platform::trimmedText(L2.GradeStepMode)},
                        {"GradeStepType", platform::trimmedText(L2.GradeStepType)},
                        {"GradeCapacity", text(L2.GradeCapacity)},
                        {"GradeEnergy", text(L2.GradeEnergy)},
                        {"GradeImp", text(L2.GradeImp)},
                        {"FadeRate", text(L2.FadeRate)},
                        {"CoulEff", text(L2.CoulEff)},
                        {"StartVoltage", text(L3.StartVoltage)},
                        {"StartChgCap", text(L3.StartChgCap)},
                        {"StartChgE", text(L3.StartChgE)},
                        {"StartChgImp", text(L3.StartChgImp)},
                        {"StartDisChgCap", text(L3.StartDisChgCap)},
                        {"StartDisChgE", text(L3.StartDisChgE)},
                        {"StartDisChgImp", text(L3.StartDisChgImp)},
                        {"LastChgCap", text(L3.LastChgCap)},
                        {"LastChgE", text(L3.LastChgE)},
                        {"LastChgImp", text(L3.LastChgImp)},
                        {"LastDisChgCap", text(L3.LastDisChgCap)},
                        {"LastDisChgE", text(L3.LastDisChgE)},
                        {"LastDisChgImp", text(L3.LastDisChgImp)},
                        {"LastCycle", text(L3.LastCycle)},
                        {"StartChgACimp", text(L4.StartChgACimp)},
                        {"StartDisACimp", text(L4.StartDisACimp)},
                        {"GradeACimp", text(L4.GradeACimp)},
                        {"LastChgACimp", text(L4.LastChgACimp)},
                        {"LastDisACimp", text(L4.LastDisACimp)},
                        {"Barcode", platform::trimmedText(L5.Barcode)},
                        {"EndStepNum", text(L6.EndStepNum)},
                        {"EndStepCode", text(L6.EndStepCode)},
                        {"EndCount", text(L6.EndCount)},
                        {"Problem", problemOfGrade(L1.Grade)}});
    m_document.close();
}

Result<void> TXMLTrayFile::WriteAndDeactive()
{
    // The two calls match the elements WriteHeader left open: CellData first, then TrevikFormFile.
    // A second call of this method would have nothing left to close.
    m_document.close();
    m_document.close();
    // The result tells whether the file was written, so the caller has to look at it.
    return platform::replaceFile(FileName, m_document.bytes());
}

Result<TrayRegime> ReadXMLRegimeInfo(const QString &FileName)
{
    // The content is read once and parsed twice: trayDataIn stops before the cells, and
    // cellBarcodesIn goes through the whole document for them.
    const Result<QByteArray> content = platform::readFile(FileName);
    if (!content)
        return failure(content.error());
    const QHash<QString, QString> fields = trayDataIn(*content);
    const std::optional<int> step = platform::parseInt(fields.value("RegimeStep"));
    // The step is the one field required here. A file of another kind also ends up with this
    // message, because its table has no such field.
    if (!step)
        return failure(QString("The tray file %1 doesn't say how far its regime has come.").arg(FileName));
    TrayRegime regime{.RegimeName = fields.value("RegimeName"),
                      .RegimeStep = *step,
                      .TrayCombined = platform::parseInt(fields.value("TrayCombined")),
                      .cellBarcodes = cellBarcodesIn(*content)};
    const QString procedures = fields.value("RegimeProcedures");
    // Sections count from 0, so the number of steps done is the index of the next procedure. With
    // "A", "B" and "C" separated by tabs, step 1 gives "B" and step 3 gives an empty text. At step
    // 0 or below, the whole text is taken unsplit.
    regime.nextProcedure = *step > 0 ? procedures.section(u'\t', *step, *step) : procedures;
    return regime;
}

bool areOfOneRun(const QString &FileName, const QString &otherFileName)
{
    const auto one = readTrayData(FileName), other = readTrayData(otherFileName);
    return one && other
           && std::ranges::all_of(std::array{"SystemID", "StartDateTime"}, [&](const char *field) {
                  // Without the check for presence, two files that both lack the field would
                  // compare equal as empty texts.
                  return one->contains(field) && one->value(field) == other->value(field);
              });
}

std::optional<QString> trayBarcodeIn(const QString &FileName)
{
    const auto fields = readTrayData(FileName);
    // A field that is present but empty gives an empty text, which differs from no value.
    return fields && fields->contains("TrayBarCode") ? std::optional(fields->value("TrayBarCode"))
                                                     : std::nullopt;
}

QString trayEndIn(const QString &FileName)
{
    // An unreadable file or a missing field gives an empty text, which sorts before any date, so
    // such a file counts as the earliest.
    return readTrayData(FileName).value_or(QHash<QString, QString>()).value("EndDateTime");
}

} // namespace formats
