/*
 * Builds the table of one spectrum, with a row for each frequency and columns of measured and
 * derived values. The table holds no texts for its cells but a function that works each one out
 * when asked. The column titles and the cases in cellOf are matched by position alone, so a change
 * to one needs the same change to the other.
 */
#include "datamgmt/impedancechart/spectrumtable.h"

#include "datamgmt/cycles/catalogue/impedancecurves.h"
#include "formats/datafile/headerdata.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"

#include <numbers>

namespace datamgmt {
namespace {

constexpr int valueDecimals = 6;

QString FormatFrequency(double frequency)
{
    // Small frequencies get more decimals: 5000 has 1, 1000 has 2, 50 has 3, and from 0.1
    // downwards it stays at 6.
    int decimals = 1;
    for (double limit = 1000; frequency <= limit && decimals < valueDecimals; limit /= 10)
        ++decimals;
    return platform::formatFixed(frequency, decimals);
}

double capacitanceOf(const formats::TFRARecord &point)
{
    // From Z'' = -1 / (2 * pi * f * C): at 1 Hz, -0.159 ohms give about 1 F. A product of 0 shows
    // 0 instead of dividing by it.
    const double product = 2 * std::numbers::pi * point.FRAFreq * point.fZImag;
    return product == 0 ? 0 : -1 / product;
}

QString cellOf(const formats::TFRARecord &point, double timeUnit, int column)
{
    if (column == 0)
        return FormatFrequency(point.FRAFreq);
    if (column == 1)
        return platform::formatFixed(point.TestTime * timeUnit, 1);
    // Starts at column 2, so the column must lie between 2 and 8.
    const double values[] = {point.fZreal,
                             point.fZImag,
                             PhaseAngle(point.fZreal, point.fZImag),
                             ImpedanceMagnitude(point.fZreal, point.fZImag),
                             capacitanceOf(point),
                             point.fVoltMag,
                             point.fCurrMag};
    return platform::formatFixed(values[column - 2], valueDecimals);
}

} // namespace

QString spectrumLine(const formats::TImpedData &spectrum)
{
    return QString("RecNum: %1; PCycle: %2; CCycle: %3; Date and Time: %4")
        .arg(spectrum.RecNum)
        .arg(spectrum.CycleNumProc)
        .arg(formats::cycleOfHalfCycle(spectrum.HalfCycleNumCalc))
        .arg(platform::dateTimeText(spectrum.StartTime));
}

DataTable tableOf(const QString &path, const formats::TImpedData *spectrum)
{
    formats::THeaderData header;
    formats::TReadDataFile(path).GetHeaderData(header);
    DataTable table{
        .DFName = path,
        .header = tableHeaderOf(path, header, datastore::sizeOf(header)),
        .names = {"Freq(Hz)", "time(sec)", "Z'(a)", "Z''(b)", "Phase_Angle", "Z-Mag", "C(F)", "VMag", "IMag"},
        .units = QStringList(9, QString()),
        .cell = {},
        .PlotDateTime = 0};
    // Done before the return below, so that a table without a spectrum has no comment.
    table.header.comment.clear();
    if (!spectrum)
        return table;
    table.header.comment = spectrumLine(*spectrum);
    table.rowCount = int(spectrum->FRARec.size());
    // The points are copied into the function, since the spectrum belongs to the caller and may be
    // gone when a cell is drawn.
    table.cell = [points = spectrum->FRARec, unit = spectrum->timeUnit](int row, int column) {
        return cellOf(points[row], unit, column);
    };
    table.PlotDateTime = spectrum->StartTime;
    return table;
}

} // namespace datamgmt
