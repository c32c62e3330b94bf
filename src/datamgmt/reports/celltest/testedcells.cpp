/*
 * Reads the heads of the files of a report and lists the tested cells, with one text for their
 * channels and one for their systems. For each path headOf opens the file and looks up the
 * resistor, and readTestedCells then joins the results in the order of the files. A file that
 * can't be read still gets its cell, marked as unreadable, so an index means the same file in both
 * lists.
 */
#include "datamgmt/reports/celltest/testedcells.h"

#include "datamgmt/reports/core/reportfile.h"
#include "formats/datafile/headerdata.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace datamgmt {
namespace {

struct Head {
    formats::THeaderData header;
    std::optional<double> Resistor;
};

// The channel's own, or else that of the procedure's last discharge through a resistor.
std::optional<double> resistorOf(const ReportFile &file, const formats::TReadDataFile &reader)
{
    if (file.header().ParallelR > 0)
        return file.header().ParallelR;
    std::optional<double> resistor;
    formats::StepParamStr step;
    // Steps count from 1 until the reader delivers no more. Each match replaces the one before, so
    // the last one wins.
    for (int number = 1; reader.GetTestStepStr(number, step) == formats::Delivered; ++number) {
        // The blanks are part of the stored texts and have to match too.
        if (step.SType != "Dischrge" || step.Mode != " Resis  ")
            continue;
        // A value that is no number, or not above zero, leaves the resistor found so far.
        if (const auto value = platform::parseFloat(step.Value.replace(',', '.')); value && *value > 0)
            resistor = value;
    }
    return resistor;
}

Result<Head> headOf(const QString &path, const GoOn &goOn)
{
    const Result<std::unique_ptr<ReportFile>> file = ReportFile::open(path, goOn);
    if (!file)
        return failure(file.error());
    return Head{(*file)->header(), resistorOf(**file, (*file)->reader())};
}

} // namespace

TestedCells readTestedCells(ReportReading &reading)
{
    TestedCells tested;
    QStringList channels;
    const auto heads = reading.readEach<Head>(headOf);
    for (size_t i = 0; i < heads.size(); ++i) {
        const QString &path = reading.files[qsizetype(i)];
        // Name and channel come from the path, so an unreadable file has them too: the extension
        // ".012" gives channel 12, and one that is no number gives 0.
        TestedCell cell{.FName = path,
                        .Name = platform::baseNameOf(path),
                        .Chan = platform::extensionOf(path).mid(1).toInt()};
        if (heads[i]) {
            const formats::THeaderData &header = heads[i]->header;
            cell.isReadable = true;
            cell.Resistor = heads[i]->Resistor;
            cell.Mass = header.Mass;
            channels << QString::number(header.TestChan);
            const QString SystemID = platform::trim(header.SystemID);
            // A system already named isn't repeated, whatever the case of its letters, and an
            // empty name adds nothing.
            if (tested.SystemID.isEmpty())
                tested.SystemID = SystemID;
            else if (!tested.SystemID.contains(SystemID, Qt::CaseInsensitive))
                tested.SystemID += "; " + SystemID;
        }
        tested.cells.push_back(std::move(cell));
    }
    tested.Channels = channels.join(", ");
    return tested;
}

} // namespace datamgmt
