#pragma once

#include "datamgmt/cycles/files/growingfile.h"

#include <QStringList>

namespace datamgmt {

// The data files of a report while they are read, on threads, several at once.
class ReportReading
{
public:
    using Watch = std::function<bool(double done)>; // from 0 to 1; false once it is cancelled. Any thread.

    explicit ReportReading(QStringList files, Watch watch = {});

    const QStringList files;

    // The outcome of `read` for each file, in the order of `files`, and nothing for one that can't be read:
    // it is no cell with zeros. The operator is told of it.
    template<typename Cell>
    std::vector<std::optional<Cell>>
    readEach(const std::function<Result<Cell>(const QString &path, const GoOn &goOn)> &read)
    {
        std::vector<std::optional<Cell>> cells(size_t(files.size()));
        forEachFile([&](size_t index, const GoOn &goOn) -> Result<void> {
            Result<Cell> cell = read(files[qsizetype(index)], goOn);
            if (!cell)
                return failure(cell.error());
            cells[index] = std::move(*cell);
            return {};
        });
        return cells;
    }

    bool hasReadAny() const;
    QStringList problems() const; // a text for each file that couldn't be read

    // For the operator, once all is read. On the thread that called readEach().
    void note(const QString &text);
    const QStringList &notes() const { return m_notes; }

private:
    void forEachFile(const std::function<Result<void>(size_t index, const GoOn &goOn)> &read);

    const Watch m_watch;
    std::vector<QString> m_problems; // by file, empty for none
    QStringList m_notes;
};

// What the operator chose, without the companion files, which hold no data. A single path that leads to no
// file is a base name, and stands for all files of that name with any extension.
QStringList dataFilesOf(const QStringList &chosen);

} // namespace datamgmt
