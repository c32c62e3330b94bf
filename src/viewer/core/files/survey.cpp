/*
 * Fills one grid line per file with facts from its headers, test steps and records, and sorts and
 * numbers those lines. AddFileToGrid drives the reading: it first marks the line invalid, then
 * describes the current header, scans the steps under all headers and finally counts the records.
 * That order matters, as the later steps move the reader along the file. Cells hold display text,
 * while dates and sizes also have a number in Line::numbers for the sorting.
 */
#include "viewer/core/files/survey.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "records/initialdata.h"
#include "records/testinfo.h"
#include "records/vocabulary.h"
#include "viewer/core/store.h"

#include <QCollator>

namespace viewer::survey {

using namespace formats;

namespace {

constexpr char invalidKind[] = "Invalid file";
constexpr qint64 kilo = 1024;

QString FlagText(bool set)
{
    return set ? "1" : "0";
}

// The rounding comes first and its text is parsed back, so the fixed decimals can't bring back
// digits that were dropped. From 10000 on the general form is shown as it is.
QString fourDigits(double value, int decimals)
{
    const QString general = platform::formatGeneral(value, 4);
    const bool isShort = std::abs(value) < 1e4;
    return platform::localized(
        isShort ? platform::formatFixed(platform::parseFloat(general).value_or(0), decimals) : general);
}

// A moment without a text counts as 0, so that what is shown as empty also sorts together.
void setDate(Line &line, Column column, DateTime moment)
{
    line.cells[column] = platform::dateTimeText(moment);
    line.numbers[column] = line.cells[column].isEmpty() ? 0 : moment;
}

void describeHeader(Line &line, const TReadDataFile &reader)
{
    THeaderData header;
    reader.GetHeaderData(header);
    auto &cells = line.cells;
    cells[ProcName] = header.ProcName;
    cells[SystemID] = header.SystemID;
    setDate(line, StartDT, header.StartDateTime);
    const std::pair<Column, int> counts[] = {{Chan, header.TestChan}, {StepNum, header.TestStepNum},
                                             {AuxNum, header.AUXtot}, {SmbNum, header.SMBtot},
                                             {CanNum, header.CANtot}, {Chamber, header.EVChamberNum}};
    for (const auto &[column, count] : counts)
        cells[column] = QString::number(count);
    cells[IDisMax] = fourDigits(header.MaxDisChI, 3);
    cells[IChgMax] = fourDigits(header.MaxChI, 3);
    cells[VMin] = fourDigits(header.MinV, 2);
    cells[VMax] = fourDigits(header.MaxV, 2);
    cells[MaxSteps] = fourDigits(header.MaxStepsPerSec, 3);
    cells[MaxDataRate] = fourDigits(header.MaxDataRate, 3);
    cells[HasDigIO] = FlagText(header.HasDigIO);
    // The block is read only to learn whether there is one; its contents are dropped.
    records::TInitialDataUnion initial;
    cells[HasInitData] = FlagText(reader.GetAddInitData(&initial, sizeof initial) == Delivered);

    // Stands for files without a debug block, and is overwritten below where there is one.
    cells[ExeVersion] = cells[ExeDT] = "N/A";
    if (records::TDebugData block; reader.GetDebugData(block) == Delivered) {
        cells[ExeVersion] = records::versionText(block.FrontEndVersion);
        setDate(line, ExeDT, block.FrontEndBuildTime);
    }
    const FileType type = reader.FileType();
    cells[Kind] = type == LegacyFile    ? "Legacy bin file"
                  : type == IndexedFile ? "Legacy indexed file"
                                        : "NG bin file";
}

void ScanStepKinds(Line &line, TReadDataFile &reader)
{
    // All start as false, so each of these columns gets a "1" or a "0" even when the file has no
    // steps.
    std::map<Column, bool> found = {{HasFRA, false},        {HasACZ, false}, {HasSubR, false},
                                    {HasMultiLevel, false}, {HasWF, false},  {HasDLL, false}};
    // The header already loaded is looked at before the next is asked for. The flags add up over
    // all headers, so one fitting step anywhere is enough.
    do {
        THeaderData header;
        reader.GetHeaderData(header);
        StepParamStr step;
        for (int number = 1; number <= header.TestStepNum && reader.GetTestStepStr(number, step) == Delivered;
             ++number) {
            found[HasFRA] |= step.SType.contains(u"FRA");
            found[HasACZ] |= step.SType.contains(u"AC Imp");
            // The only step type compared as a whole, so the blank at its end counts.
            found[HasSubR] |= step.SType == u"SubRout ";
            // The sought text depends on the kind of file that this header names.
            found[HasMultiLevel] |= step.SType.contains(header.FileType == NGFile ? u"AMLP" : u"EMLP");
            found[HasWF] |= step.SType.contains(u"ZodeZaro");
            found[HasDLL] |= step.Value.contains(u"EXTERNAL");
        }
    } while (reader.LoadNextHeader() == Delivered);
    for (const auto &[column, set] : found)
        line.cells[column] = FlagText(set);
}

// All the gaps, less all the steps back, come to the last number less the count.
void countRecords(Line &line, TReadDataFile &reader, const std::function<bool()> &goOn)
{
    // The step scan has left the reader at the last header, so the count must begin anew. If the
    // last record is number 100 and 97 were read, 3 are reported as bad. When goOn stops the loop,
    // both numbers cover only what was read until then.
    reader.ResetFile();
    TTimeData point;
    qint64 count = 0;
    while (goOn() && reader.LoadNextTimeData(point) == Delivered)
        ++count;
    line.cells[TotRec] = QString::number(point.RecNum);
    line.cells[BadRec] = QString::number(point.RecNum - count);
}

// Works from the rounded text, so sizes that look alike sort as equal: "3 MB" gives 3 * 1024 =
// 3072. A text without a known unit counts as kilobytes.
double kilobytesOf(const QString &sizeText)
{
    const double number = platform::parseFloat(sizeText.section(u' ', 0, 0)).value_or(0);
    return number * double(sizeText.endsWith(u"GB") ? kilo * kilo : sizeText.endsWith(u"MB") ? kilo : 1);
}

bool isText(int column)
{
    constexpr Column texts[] = {Number, FileName, ProcName, SystemID, ExeVersion, Kind, FilePath};
    return std::ranges::count(texts, column) != 0;
}

double sortKeyOf(const Line &line, int column)
{
    // Puts empty cells below ordinary values, and apart from a real 0.
    constexpr double emptyCell = -999;
    if (column == StartDT || column == ExeDT || column == FileSize)
        return line.numbers[column];
    QString cell = line.cells[column];
    // Cells are written in the local style, so a decimal comma is made a point before parsing.
    // What is no number counts as 0.
    return cell.isEmpty() ? emptyCell : platform::parseFloat(cell.replace(u',', u'.')).value_or(0);
}

} // namespace

QString headingOf(int column)
{
    // Indexed by Column, so the texts must keep the order of that enum, and a new column needs its
    // heading at the same place.
    static constexpr const char *headings[ColumnCount] = {
        "No.",         "File Name",    "Proc. Name",    "Chan",     "System ID", "Start DT",
        "IDis max(A)", "IChg max(A)",  "V min(V)",      "V max(V)", "Step Num",  "Aux num",
        "SMB num",     "CAN num",      "EV Chmbr",      "Has FRA",  "Has ACZ",   "Has DigIO",
        "Has SubR",    "Has InitData", "EMLP/AMLP",     "Has WF",   "Has DLL",   "Tot Rec",
        "Bad Rec",     "Max Step/sec", "Max Data Rate", "EXE Ver",  "EXE DT",    "Trevik Bin",
        "File Size",   "File Path"};
    return headings[column];
}

bool Line::isValid() const
{
    return cells[Kind] != invalidKind;
}

// A file that isn't recognised or can't be opened still gets its line, with name, path and the
// invalid kind. describeHeader replaces that kind, which is what isValid looks at.
Line AddFileToGrid(const QString &path, const std::function<bool()> &goOn)
{
    Line line;
    line.cells[FileName] = platform::fileNameOf(path);
    line.cells[Kind] = invalidKind;
    line.cells[FilePath] = path;
    if (!IsTrevikFile(path))
        return line;
    TReadDataFile reader(path);
    if (reader.Status() != TReadDataFile::Open)
        return line;
    describeHeader(line, reader);
    line.cells[FileSize] = platform::fileSize(path).map(FileSizeText).value_or("0");
    line.numbers[FileSize] = kilobytesOf(line.cells[FileSize]);
    ScanStepKinds(line, reader);
    countRecords(line, reader, goOn);
    return line;
}

// Rounds up at each step, so a file of 1 byte shows as 1 KB, and 1048577 bytes become 1025 KB and
// then 2 MB. From 1024 GB on the text is empty.
QString FileSizeText(qint64 size)
{
    for (const char *unit : {" KB", " MB", " GB"}) {
        size = (size + kilo - 1) / kilo;
        if (size < kilo)
            return QString::number(size) + unit;
    }
    return {};
}

void RenumberRows(std::vector<Line> &lines)
{
    for (int number = 0; Line & line : lines)
        line.cells[Number] = QString::number(++number);
}

void SortGridByColumn(std::vector<Line> &lines, int column, bool ascending)
{
    const QCollator collator;
    const auto isBelow = [&](const Line &one, const Line &other) {
        return isText(column)
                   ? collator.compare(one.cells[column].toLower(), other.cells[column].toLower()) < 0
                   : sortKeyOf(one, column) < sortKeyOf(other, column);
    };
    // Descending swaps the two lines instead of turning the result round, so equal lines keep
    // their earlier order in both directions. Sorting by one column and then another thus keeps
    // the first as the tie-breaker.
    std::ranges::stable_sort(
        lines, [&](const Line &a, const Line &b) { return ascending ? isBelow(a, b) : isBelow(b, a); });
    // The numbers tell the place in the grid, not the file, and so are given again after each
    // sorting.
    RenumberRows(lines);
}

} // namespace viewer::survey
