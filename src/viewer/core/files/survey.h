#pragma once

#include <QStringList>

#include <array>
#include <functional>

// The rows of the search window: what a file is and holds, at a glance.
namespace viewer::survey {

enum Column {
    Number,
    FileName,
    ProcName,
    Chan,
    SystemID,
    StartDT,
    IDisMax,
    IChgMax,
    VMin,
    VMax,
    StepNum,
    AuxNum,
    SmbNum,
    CanNum,
    Chamber,
    HasFRA,
    HasACZ,
    HasDigIO,
    HasSubR,
    HasInitData,
    HasMultiLevel,
    HasWF,
    HasDLL,
    TotRec,
    BadRec,
    MaxSteps,
    MaxDataRate,
    ExeVersion,
    ExeDT,
    Kind,
    FileSize,
    FilePath,
    ColumnCount,
};
QString headingOf(int column);

struct Line {
    std::array<QString, ColumnCount> cells;
    std::array<double, ColumnCount> numbers{}; // by which dates and sizes are sorted

    bool isValid() const;
};

// Reads all of the file, as long as `goOn` agrees. The number is left to the list.
Line AddFileToGrid(const QString &path, const std::function<bool()> &goOn);
QString FileSizeText(qint64 bytes);

void RenumberRows(std::vector<Line> &lines);
void SortGridByColumn(std::vector<Line> &lines, int column, bool ascending);

} // namespace viewer::survey
