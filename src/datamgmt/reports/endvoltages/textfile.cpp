/*
 * Writes the record as lines of text with a tab before each cell's value, in a folder named by
 * SystemID and a file named by FileName. TextOutput collects the lines in order, header first and
 * cells after, and hands them over in one go. Gaps are filled with numbers here, where the printed
 * page leaves them blank.
 */
#include "datamgmt/reports/endvoltages/textfile.h"

#include "datamgmt/reports/core/cellstatistics.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"

namespace datamgmt {
namespace {

// Ends in a separator, since the folder's name is appended as it is.
constexpr char outputFolder[] = "C:\\End Of Test Report\\";

// Pads on the left to five characters, so 3.7 gets two spaces in front; longer numbers aren't cut.
QString numberText(double value, int decimals)
{
    return platform::shownNumber(value, decimals).rightJustified(5);
}

class TextOutput
{
public:
    explicit TextOutput(const CellDischarges &data) : m_data(data) {}

    QStringList lines()
    {
        writeHeader();
        writeCells();
        // Moves the lines out, so an object gives them only once.
        return std::move(m_lines);
    }

private:
    void emptyLines(int count) { m_lines.append(QStringList(count, QString())); }

    void writeHeader()
    {
        m_lines << platform::formatDateTime(u"d MMMM yyyy", platform::now());
        emptyLines(1);
        m_lines << "CELL TYPE:\t" + m_data.CellType << "CHEMISTRY:\t" + m_data.Chemistry
                << "MANUFACTURER:\t" + m_data.Manufacturer << "EXPIRY DATE ON CELL:\t" + m_data.ExpiryDateTime
                << "SAMPLE ID:\t" + m_data.SampleID << "TEST UNIT:\t" + m_data.SystemID
                << "DISCHARGE BEGIN:\t" + platform::dateTimeText(m_data.StartDateTime)
                << "DISCHARGE END:\t" + platform::dateTimeText(m_data.EndDateTime)
                << "TEST PROCEDURE:\t" + m_data.ProcedureName << "FILE NAME:\t" + m_data.FileName
                << "TEST DESCRIPTION:\t" + m_data.ProcedureComment << "COMMENT:\t" + m_data.TestInfo;
        emptyLines(3);
    }

    // Calls textOf once for each cell, in their order; writeDurations relies on this to collect
    // its values.
    template<typename TextOf>
    void writeLine(const QString &label, TextOf textOf)
    {
        QString line = label;
        for (size_t i = 0; i < m_data.cells.size(); ++i)
            line += '\t' + textOf(i);
        m_lines << line;
    }

    void writeCells()
    {
        writeLine("Cell No.", [](size_t i) { return QString::number(i + 1); });
        emptyLines(2);
        // A file that couldn't be read shows a zero, and so does a missing CCV.
        const auto voltages = [this](const QString &label, auto voltageOf) {
            writeLine(label, [&](size_t i) {
                const auto &measured = m_data.cells[i].measured;
                return numberText(measured ? voltageOf(*measured) : 0, 3);
            });
        };
        using Measured = DischargedCell::Measured;
        voltages("O.C. (V)", [](const Measured &cell) { return cell.OCV; });
        voltages("C.V. (V)", [](const Measured &cell) { return cell.CCV.value_or(0); });
        emptyLines(1);
        m_lines << "DURATION";
        for (size_t i = 0; i < m_data.EndV.size(); ++i)
            writeDurations(i);
        emptyLines(2);
    }

    // What wasn't measured has a place in the line, but none in the mean.
    void writeDurations(size_t endVoltage)
    {
        const bool isCounted = m_data.ChartType == TimeUnit::Cycles;
        std::vector<std::optional<double>> values;
        // An end voltage that isn't set is headed as zero. A missing duration shows as -1 among
        // cycles and as zero among times, while `values` keeps it as nothing for the mean.
        writeLine('\t' + numberText(m_data.EndV[endVoltage].value_or(0), 2).trimmed() + 'V', [&](size_t i) {
            values.push_back(m_data.durationOf(m_data.cells[i], endVoltage));
            return isCounted ? QString::number(int(values.back().value_or(-1)))
                             : numberText(values.back().value_or(0), 1);
        });
        const std::optional<CellStatistics> summary = statisticsOf(values);
        // The letter is picked by ChartType, so CMHD must follow TimeUnit: hours give MEAN (H).
        m_lines << QString("MEAN (%1)").arg(QStringView(u"CMHD")[qsizetype(m_data.ChartType)])
                       + QString(qsizetype(m_data.cells.size()), '\t')
                       + numberText(summary ? summary->mean : 0, 1);
    }

    const CellDischarges &m_data;
    QStringList m_lines;
};

} // namespace

Result<void> writeTextOutput(const CellDischarges &data)
{
    // Both names become parts of the path, so they are checked before a folder is made.
    for (const QString &name : {data.SystemID, data.FileName}) {
        if (!platform::isPlainFileName(name))
            return failure(
                QString("The text file was not written: \"%1\" can't stand in its path.").arg(name));
    }
    const QString folder = outputFolder + data.SystemID;
    // The lines are saved only once the folder is there; a failure of either step goes back to the
    // caller.
    return platform::makeFolders(folder).and_then([&] {
        return platform::saveLines(folder + '\\' + data.FileName + ".txt", TextOutput(data).lines());
    });
}

} // namespace datamgmt
