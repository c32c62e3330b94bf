#pragma once

#include "viewer/core/search/navigation.h"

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
    // Round the sorted list; a file that isn't in it is its own neighbour.
    QString neighbourOf(const QString &FileName, Direction direction) const;

private:
    QStringList m_listed, m_sorted;
    std::optional<int> m_order; // of m_sorted
};

} // namespace viewer
