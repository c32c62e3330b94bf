#include "viewer/core/files/folderlist.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "viewer/core/store.h"

namespace viewer {
namespace {

double keyOf(const QString &path, int order)
{
    switch (order) {
    case ByChannel:
        return ChannelOfFile(path);
    case ByFileAge:
        return platform::fileTime(path).value_or(-1);
    case ByStartDate:
        return FileStartDate(path).value_or(0);
    default:
        return 0;
    }
}

} // namespace

void FolderFileList::LoadFilesInDir(const QString &FileName)
{
    const QString folder = FileName.chopped(platform::fileNameOf(FileName).size());
    QStringList listed;
    for (const QString &name : platform::findFiles(folder, "*.*")) {
        if (extensionNumber(name))
            listed << folder + name;
    }
    if (std::exchange(m_listed, listed) != listed)
        m_order.reset();
}

void FolderFileList::SortFolderFiles(int order, const std::function<bool(double)> &goOn)
{
    if (m_order == order)
        return;
    std::vector<std::pair<double, QString>> keyed;
    for (const QString &path : std::as_const(m_listed)) {
        if (!goOn(double(keyed.size()) / double(m_listed.size())))
            return;
        keyed.emplace_back(keyOf(path, order), path);
    }
    std::ranges::sort(keyed);
    m_sorted.clear();
    for (const auto &[key, path] : keyed)
        m_sorted << path;
    m_order = order;
}

QString FolderFileList::neighbourOf(const QString &FileName, Direction direction) const
{
    const qsizetype place = m_sorted.indexOf(FileName), count = m_sorted.size();
    return place < 0 ? FileName : m_sorted[(place + direction + count) % count];
}

} // namespace viewer
