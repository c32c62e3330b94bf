#pragma once

#include "viewer/core/search/navigation.h"

#include <QHash>

namespace viewer {

enum SortOrder : quint8 { ByFileName, ByChannel, ByFileAge, ByStartDate };

// The files beside the open one, through which Next and Prior step. They are sorted at the first step, since
// a large archive takes its time.
class FolderFileList
{
public:
    void LoadFilesInDir(const QString &FileName);
    bool isEmpty() const { return m_listed.isEmpty(); }

    // `goOn` hears the share that is done, and may give the sorting up.
    void SortFolderFiles(int order, const std::function<bool(double)> &goOn);
    // Round the sorted list. The open file that has been moved away since is missed where it stood.
    QString neighbourOf(const QString &FileName, Direction direction) const;

private:
    using Keyed = std::pair<double, QString>;

    double keyOf(const QString &path, int order);

    QString m_folder;
    QStringList m_listed;
    QHash<QString, double> m_startDates; // of the files in the folder, each of which takes its time to read
    std::vector<Keyed> m_sorted;
    std::optional<int> m_order;      // of m_sorted
    std::array<Keyed, 4> m_opened{}; // the open file, for each order, as it was found last
};

} // namespace viewer
