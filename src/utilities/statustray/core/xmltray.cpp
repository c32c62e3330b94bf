#include "formats/formation/traylayout.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "utilities/statustray/core/trayresult.h"

#include <QXmlStreamReader>

namespace statustray {
namespace {

// The texts of the elements inside one element. Of the numbers that can't be read it keeps the first.
class Elements
{
public:
    explicit Elements(QXmlStreamReader &reader)
    {
        while (reader.readNextStartElement()) {
            const QString name = reader.name().toString();
            m_texts.insert(name, reader.readElementText(QXmlStreamReader::SkipChildElements));
        }
    }

    QString text(const char *name) const { return m_texts.value(name); }

    template<std::integral T>
    T integer(const char *name)
    {
        const std::optional<qint32> value = platform::parseInt(text(name));
        return T(value && std::in_range<T>(*value) ? *value : refuse(name));
    }

    // Older shells wrote the decimal separator of their country. "NAN" is a number here.
    float decimal(const char *name)
    {
        bool isNumber = false;
        const double value = platform::trim(text(name)).toLower().replace(u',', u'.').toDouble(&isNumber);
        return float(isNumber ? value : refuse(name));
    }

    const QString &problem() const { return m_problem; }

private:
    int refuse(const char *name)
    {
        if (m_problem.isEmpty())
            m_problem = QString("\"%1\" is not a valid number for %2.").arg(text(name), name);
        return 0;
    }

    QHash<QString, QString> m_texts;
    QString m_problem;
};

// "2024-05-06  07:08:09.123": the characters between the numbers don't matter.
platform::DateTime XMLDateToDateTime(const QString &source)
{
    const QString text = platform::trim(source);
    const auto number = [&](int at, int length = -1) {
        return platform::parseInt(text.mid(at - 1, length)).value_or(-1);
    };
    const QDate date(number(1, 4), number(6, 2), number(9, 2));
    const QTime time(number(13, 2), number(16, 2), number(19, 2), number(22));
    return date.isValid() && time.isValid() ? platform::encodeDateTime(date, time) : 0;
}

TrayResult headerOf(Elements &elements)
{
    TrayResult tray{.SystemID = elements.text("SystemID"),
                    .MfgCode = elements.text("MfgCode"),
                    .Comment = elements.text("Comment"),
                    .ProcName = elements.text("ProcName"),
                    .ProcDesc = elements.text("ProcDesc"),
                    .GradeName = elements.text("GradeName"),
                    .GradeDesc = elements.text("GradeDesc"),
                    .CellType = elements.text("CellType"),
                    .TrayDefName = elements.text("TrayDefName")};
    formats::TFormFileHdr &header = tray.FormFileHdr;
    header.EndDateTime = XMLDateToDateTime(elements.text("EndDateTime"));
    header.TrayNo = elements.integer<quint16>("TrayNo");
    header.Cells = elements.integer<quint16>("Cells");
    header.TrayColumns = elements.integer<quint16>("TrayCols");
    header.TrayRows = elements.integer<quint16>("TrayRows");
    // A file without these is damaged too.
    for (const char *name : {"TrayCombined", "GradeStep"})
        elements.integer<int>(name);
    for (const char *name : {"CellWeight", "CellVolume", "CellLength", "CellThickness", "CellWidth"})
        elements.decimal(name);
    tray.cells.resize(header.Cells + 1u);
    return tray;
}

TrayCell cellOf(Elements &elements)
{
    const auto integer = [&](const char *name) { return elements.integer<qint32>(name); };
    const auto decimal = [&](const char *name) { return elements.decimal(name); };
    TrayCell cell;
    cell.TrayPos = {elements.integer<quint16>("TrayCol"), elements.integer<quint16>("TrayRow")};
    cell.Problem = elements.text("Problem");
    auto &[L1, L2, L3, L4, L5, L6] = cell.FormCellData;
    L1 = {.CellNo = elements.integer<quint16>("CellNo"),
          .ChannelNo = elements.integer<quint16>("ChannelNo"),
          .Grade = integer("Grade")};
    L2 = {.GradeStep = elements.integer<quint16>("GradeStep"),
          .GradeCycle = integer("GradeCycle"),
          .GradeCapacity = decimal("GradeCapacity"),
          .GradeEnergy = decimal("GradeEnergy"),
          .GradeImp = decimal("GradeImp"),
          .FadeRate = decimal("FadeRate"),
          .CoulEff = decimal("CoulEff")};
    L3 = {.StartVoltage = decimal("StartVoltage"),
          .StartChgCap = decimal("StartChgCap"),
          .StartChgE = decimal("StartChgE"),
          .StartChgImp = decimal("StartChgImp"),
          .StartDisChgCap = decimal("StartDisChgCap"),
          .StartDisChgE = decimal("StartDisChgE"),
          .StartDisChgImp = decimal("StartDisChgImp"),
          .LastChgCap = decimal("LastChgCap"),
          .LastChgE = decimal("LastChgE"),
          .LastChgImp = decimal("LastChgImp"),
          .LastDisChgCap = decimal("LastDisChgCap"),
          .LastDisChgE = decimal("LastDisChgE"),
          .LastDisChgImp = decimal("LastDisChgImp"),
          .LastCycle = integer("LastCycle")};
    L4 = {.StartChgACimp = decimal("StartChgACimp"),
          .StartDisACimp = decimal("StartDisACimp"),
          .GradeACimp = decimal("GradeACimp"),
          .LastChgACimp = decimal("LastChgACimp"),
          .LastDisACimp = decimal("LastDisACimp")};
    platform::setField(L5.Barcode, elements.text("Barcode"));
    L6.EndStepNum = quint8(integer("EndStepNum"));
    L6.EndStepCode = quint8(integer("EndStepCode"));
    L6.EndCount = quint8(integer("EndCount"));
    return cell;
}

} // namespace

Result<TrayResult> LoadXMLTrayFile(const QByteArray &content)
{
    QXmlStreamReader reader(content);
    std::optional<TrayResult> tray;
    std::vector<TrayCell> cells;
    reader.readNextStartElement();
    while (reader.readNextStartElement()) {
        if (reader.name() == u"TrayData") {
            Elements elements(reader);
            tray = headerOf(elements);
            if (!elements.problem().isEmpty())
                return failure(elements.problem());
            constexpr int longestSide = formats::TrayLayout::maxSide;
            if (std::max(tray->FormFileHdr.TrayColumns, tray->FormFileHdr.TrayRows) > longestSide)
                return failure(QString("The tray has more than %1 columns or rows.").arg(longestSide));
        } else if (reader.name() == u"CellData") {
            while (reader.readNextStartElement()) {
                Elements elements(reader);
                cells.push_back(cellOf(elements));
                if (!elements.problem().isEmpty())
                    return failure(elements.problem());
            }
        } else {
            reader.skipCurrentElement();
        }
    }
    if (reader.hasError())
        return failure(
            QString("The file is damaged in line %1: %2").arg(reader.lineNumber()).arg(reader.errorString()));
    if (!tray)
        return failure("The file holds no tray.");
    for (TrayCell &cell : cells) {
        if (const quint16 number = cell.FormCellData.L1.CellNo; number > 0 && number < tray->cells.size())
            tray->cells[number] = std::move(cell);
    }
    return *std::move(tray);
}

} // namespace statustray
