/*
 * Reads voltage and current of the charted files and turns them into plot series. load() goes
 * through the files, takes the values from `m_files` where they still match the file and the X
 * settings, and otherwise calls read(). The series share the stored arrays, so showing another
 * curve or changing a Y unit needs no second reading. Progress is asked during and after each
 * file, and the plot is shown as it grows.
 */
#include "datamgmt/timechart/timereader.h"

#include "datamgmt/timechart/timechart.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace datamgmt {
namespace {

// The scale divides time but multiplies capacity and energy, while voltage and cycle number ignore
// it. With a scale of 3600 a TestTime of 7200 becomes 2.
double valueOnX(const formats::TTimeData &point, int XData, double scale)
{
    switch (XData) {
    case 4:
    case 5:
    case 11:
        return point.Capacity * scale;
    case 6:
        return point.Voltage;
    case 7:
    case 8:
    case 12:
        return point.Energy * scale;
    case 10:
        return point.CycleNumProc;
    default:
        return point.TestTime / scale;
    }
}

double unitOf(int YData)
{
    constexpr int milliamperes = 2, microamperes = 27;
    return YData == milliamperes ? 1e3 : YData == microamperes ? 1e6 : 1;
}

// A factor of 1 shares the array; any other works on a copy, since the original stays in `m_files`
// for later loads.
std::shared_ptr<const Values> scaled(const std::shared_ptr<Values> &values, double factor)
{
    if (factor == 1)
        return values;
    auto made = std::make_shared<Values>(*values);
    for (double &value : *made)
        value *= factor;
    return made;
}

} // namespace

Result<TimeReader::FileValues> TimeReader::read(const TDataFileRec &file, const TChartSettings &settings,
                                                const LoadProgress &progress) const
{
    formats::TReadDataFile reader(file.DataFileName);
    if (reader.Status() != formats::TReadDataFile::Open) {
        return failure(QString("Cannot read %1. %2")
                           .arg(platform::fileNameOf(file.DataFileName), reader.StatusNote())
                           .trimmed());
    }
    // The four arrays grow together, so one index means the same record in all of them.
    FileValues values{.name = file.DataFileName,
                      .size = platform::fileSize(file.DataFileName).value_or(0),
                      .XData = settings.X.Data,
                      .XScale = settings.XScale,
                      .x = std::make_shared<Values>(),
                      .voltage = std::make_shared<Values>(),
                      .current = std::make_shared<Values>(),
                      .records = std::make_shared<RecordNumbers>()};
    formats::TTimeData point;
    constexpr size_t betweenQuestions = 4096;
    while (reader.LoadNextTimeData(point) == formats::Delivered) {
        values.x->push_back(valueOnX(point, values.XData, values.XScale));
        values.voltage->push_back(point.Voltage);
        values.current->push_back(point.Current);
        values.records->push_back(point.RecNum);
        // Leaving here drops the half-filled arrays; load() stores only what was read to the end.
        if (values.x->size() % betweenQuestions == 0 && !progress.goOn(reader.GetProgress()))
            return failure("Cancelled");
    }
    return values;
}

LoadOutcome TimeReader::load(const ChartContent &content, const ShownRanges &, LoadProgress progress)
{
    std::erase_if(m_files, [&](const auto &known) { return !content.file(known.first); });
    Plot plot;
    LoadOutcome outcome;
    for (const TDataFileRec &file : content.files) {
        if (file.isMissing)
            continue;
        FileValues &values = m_files[file.id];
        // `x` is null in a new entry and after a failed first reading. The size reveals a file
        // that has grown since; one whose size can't be told is read again each time.
        const bool isKnown = values.x && values.name == file.DataFileName
                             && values.XData == content.settings.X.Data
                             && values.XScale == content.settings.XScale
                             && values.size == platform::fileSize(file.DataFileName);
        if (!isKnown) {
            Result<FileValues> read = this->read(file, content.settings, progress);
            if (!read) {
                outcome.problems.push_back({file.id, read.error()});
                continue;
            }
            values = std::move(*read);
        }
        for (size_t i = 0; i < file.curves.size(); ++i) {
            const TCurveSettings &curve = file.curves[i];
            if (!curve.Plotted)
                continue;
            // Unit and sign go into one factor: -0.5 A, shown in mA and negated, is multiplied by
            // -1000 and gives 500.
            const double factor = unitOf(content.settings.Y[curve.Yaxis].Data) * (curve.PlotNeg ? -1 : 1);
            plot.series.push_back(
                {.file = file.id,
                 .curve = i,
                 .x = values.x,
                 .y = scaled(curve.CurveType == VoltageCurve ? values.voltage : values.current, factor),
                 .records = values.records});
        }
        if (!progress.goOn(100))
            break;
        // Shows a copy, because `plot` goes on growing with the next file. The value arrays
        // themselves are shared, not copied.
        progress.show(std::make_shared<Plot>(plot));
    }
    outcome.plot = std::make_shared<Plot>(std::move(plot));
    return outcome;
}

} // namespace datamgmt
