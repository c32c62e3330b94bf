/*
 * Turns the data files of a tray's channels into graded cell records. dataFilesOf() and
 * cellPlacesOf() each give one entry per channel, and gradeTray() walks both lists together with
 * the tray's cell status, so the three must match in length and order. For each file readCell()
 * gathers the statistics and a first grade from the way the test ended, which gradeOfCell() then
 * keeps or replaces. Grades from 1 up rate the capacity, negative ones name a problem.
 * hasBeenFormed() and hasRested() read such files on their own to tell how far a cell has come.
 */
#include "formation/core/results/trayresults.h"

#include "formation/core/files/trayfiles.h"
#include "formation/core/results/cellstatistics.h"
#include "formats/datafile/headerdata.h"
#include "formats/datafile/modecodes.h"
#include "formats/datafile/readdatafile.h"
#include "formats/formation/traylayout.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace formation {
namespace {

using namespace formats;

enum Problem { NoGrade = -1, FileError = -2, AboveVSafe = -13, BelowVSafe = -14 };

// Maps an ending to a negative number that meets neither a grade nor a Problem: end codes 194 to
// 199 become -3 to -8, codes 252 to 254 become -9 to -11, and a GOTO_byte1 from 128 up goes first,
// as -128 and below.
int problemOfEnd(const TTimeData &last)
{
    if (last.GOTO_byte1 >= 128)
        return -last.GOTO_byte1;
    if (last.EndCode >= 194 && last.EndCode <= 199)
        return 191 - last.EndCode;
    if (last.EndCode >= 252 && last.EndCode <= 254)
        return 243 - last.EndCode;
    return 0;
}

CellStatistics::Steps stepsOf(const TReadDataFile &file, int count)
{
    constexpr size_t mostEnds = 10;
    // The entry for step 0 makes a step's number its index in countings, which takeCounters()
    // relies on. The list of End steps stops at ten, the countings go on.
    CellStatistics::Steps steps{.ends = {}, .countings = {{}}};
    StepParamStr step;
    for (int number = 1; number <= count && file.GetTestStepStr(number, step) == Delivered; ++number) {
        steps.countings.push_back(formats::countingOf(step));
        if (steps.ends.size() < mostEnds
            && platform::trim(step.SType).compare(u"End", Qt::CaseInsensitive) == 0)
            steps.ends.push_back(number);
    }
    return steps;
}

FormCellData emptyCell(int gradeStep)
{
    FormCellData cell;
    cell.L2.GradeStep = records::u16(gradeStep);
    cell.L5.Barcode.fill(' ');
    return cell;
}

int gradeOfCell(const FormationFile &tray, const TFormCellStatus &status, const FormCellData &cell)
{
    // A handled voltage check outweighs whatever the data file says.
    if (status.VSafeMaxCheckState == quint8(VoltageCheck::Handled))
        return AboveVSafe;
    if (status.VSafeMinCheckState == quint8(VoltageCheck::Handled))
        return BelowVSafe;
    if (cell.L1.Grade < 0)
        return cell.L1.Grade;
    // Procedures may sort out weak cells by an "End" before the graded step.
    const bool wasStopped = cell.L2.GradeCycle == 0 && cell.L6.EndStepCode != endcode::endOfTest;
    if (tray.header.GradeStep == 0 || tray.gradeLimits.empty() || wasStopped)
        return NoGrade;
    return gradeOf(tray.gradeLimits, cell.L2.GradeCapacity);
}

} // namespace

// Finds the first limit that is reached, so the limits must descend. With 2.0, 1.8 and 1.5 a
// capacity of 1.9 gets 2, and 1.2 gets 4; without limits the grade is 1.
int gradeOf(std::span<const double> limits, double capacity)
{
    // The limits in the file have more digits than a stored capacity.
    const auto reached =
        std::ranges::find_if(limits, [&](double limit) { return float(capacity) >= float(limit); });
    return int(reached - limits.begin()) + 1;
}

Result<std::vector<CellPlace>> cellPlacesOf(const FormationFile &tray)
{
    const Result<TrayLayout> layout =
        layoutOfText(tray.trayLayout, tray.header.TrayColumns, tray.header.TrayRows);
    if (!layout)
        return failure(layout.error());
    // Each channel starts with its own number and with column and row 0, which stay if the layout
    // has no such cell. Cell 3 at column 2, row 1 with 7 printed there becomes {2, 1, 7}.
    std::vector<CellPlace> places(tray.cellStatus.size());
    for (size_t index = 0; index < places.size(); ++index)
        places[index].CellNo = quint16(index + 1);
    for (int row = 1; row <= layout->rows; ++row) {
        for (int column = 1; column <= layout->columns; ++column) {
            const quint16 cell = layout->cellAt(column, row), printed = layout->scrambleAt(column, row);
            if (cell >= 1 && cell <= places.size())
                places[cell - 1u] = {column, row, printed ? printed : cell};
        }
    }
    return places;
}

QStringList dataFilesOf(const TShellSettings &settings, const FormationFile &tray, const QString &testName)
{
    const QString base = stoppedDataFolder(settings.SystemPath) + u'\\' + testName + u'.';
    QStringList files;
    for (int offset = 0; offset < std::ssize(tray.cellStatus); ++offset) {
        const int channel = tray.header.TrayFirstChan + offset;
        QString found;
        // The first name that exists wins. For channel 37 these are the active folder's extension
        // for index 36, then 0037 and 037.
        for (const QString &extension :
             {settings.activeFolder().extensionOf(channel - 1), QString::asprintf("%04d", channel),
              QString::asprintf("%03d", channel)}) {
            if (found.isEmpty() && platform::fileExists(base + extension))
                found = base + extension;
        }
        files << found;
    }
    return files;
}

bool hasBeenFormed(const QString &dataFile)
{
    TReadDataFile file(dataFile);
    std::optional<int> driven; // the step of the last current
    for (TTimeData point; file.LoadNextTimeData(point) == Delivered;) {
        const TModeType kind = modeClassOf(point.Mode);
        const bool flows = kind == TModeType::C || kind == TModeType::D;
        // A step other than that of the last current means that the cell got through it. A stop
        // record doesn't count, whatever its step.
        const bool hasLeftStep = driven && !isStopped(point.Mode) && point.StepNum != *driven;
        if (hasLeftStep || point.EndCode == endcode::endOfTest || (flows && endsStep(point.EndCode)))
            return true;
        if (flows)
            driven = point.StepNum;
    }
    // No point has proved it, so only a file that can't be read properly counts as formed.
    return file.Status() != TReadDataFile::Open || !file.StatusNote().isEmpty() || file.GetNoBugs() != 0;
}

bool hasRested(const QString &dataFile, int nextStep)
{
    constexpr double longEnough = 3600;
    TReadDataFile file(dataFile);
    for (TTimeData point; file.LoadNextTimeData(point) == Delivered;) {
        if (point.EndCode == endcode::endOfTest || point.TestTime >= longEnough || point.StepNum >= nextStep)
            return true;
    }
    // Also for a file that can't be opened, which hasBeenFormed() answers with true.
    return false;
}

FormCellData readCell(const QString &dataFile, int gradeStep)
{
    TReadDataFile file(dataFile);
    CellStatistics statistics(gradeStep);
    QString barcode;
    THeaderData header;
    TTimeData point;
    bool isReadable = file.Status() == TReadDataFile::Open;
    int lastHeader = -1; // with a data point
    while (isReadable && file.LoadNextTimeData(point) == Delivered) {
        // Each new header may bring another procedure, so the steps are set before its first point
        // is taken.
        if (const int index = file.headerIndex(); std::exchange(lastHeader, index) != index) {
            file.GetHeaderData(header);
            isReadable = header.MaxV > header.MinV;
            barcode = header.TestInfo;
            statistics.setSteps(stepsOf(file, header.TestStepNum));
        }
        statistics.take(point);
    }
    // False when the last header has no data point behind it; only then does a GetNoBugs() other
    // than 0 make the file unreadable.
    const bool endsWithData = lastHeader >= 0 && lastHeader == file.headerIndex();
    isReadable = isReadable && file.StatusNote().isEmpty() && (endsWithData || file.GetNoBugs() == 0);
    FormCellData cell = isReadable ? statistics.finish() : emptyCell(gradeStep);
    platform::setField(cell.L5.Barcode, barcode);
    cell.L1.Grade = isReadable ? problemOfEnd(point) : FileError;
    return cell;
}

std::vector<FormCellData> gradeTray(const FormationFile &tray, const QStringList &dataFiles,
                                    std::span<const CellPlace> places, const std::function<bool()> &goOn)
{
    std::vector<FormCellData> cells;
    const int gradeStep = tray.header.GradeStep;
    for (size_t index = 0; index < places.size(); ++index) {
        if (!goOn())
            return {};
        const QString &dataFile = dataFiles[qsizetype(index)];
        FormCellData cell = emptyCell(gradeStep);
        if (!dataFile.isEmpty()) {
            cell = readCell(dataFile, gradeStep);
            cell.L1.Grade = gradeOfCell(tray, tray.cellStatus[index], cell);
        }
        cell.L1.CellNo = places[index].CellNo;
        cell.L1.ChannelNo = records::u16(tray.header.TrayFirstChan + index);
        if (gradeStep > 0 && gradeStep < std::ssize(tray.procedure)) {
            cell.L2.GradeStepMode = tray.procedure[size_t(gradeStep)].Mode;
            cell.L2.GradeStepType = tray.procedure[size_t(gradeStep)].SType;
        }
        cells.push_back(cell);
    }
    return cells;
}

} // namespace formation
