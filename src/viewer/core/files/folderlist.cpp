/*
 * Lists the data files beside the open one and steps through them in a chosen order.
 * LoadFilesInDir refreshes the list and notes the open file's key for each order, SortFolderFiles
 * sorts when the order is no longer valid, and neighbourOf walks the result in a circle. m_order
 * ties them together: it is empty while the sorted list is out of date.
 */
#include "viewer/core/files/folderlist.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "viewer/core/store.h"

namespace viewer {

double FolderFileList::keyOf(const QString &path, int order)
{
    switch (order) {
    case ByChannel:
        return ChannelOfFile(path);
    case ByFileAge:
        return platform::fileTime(path).value_or(-1);
    case ByStartDate:
        if (!m_startDates.contains(path)) {
            const std::optional<double> date = FileStartDate(path);
            if (!date)
                return 0; // it may become readable
            m_startDates[path] = *date;
        }
        return m_startDates[path];
    default:
        return 0;
    }
}

void FolderFileList::LoadFilesInDir(const QString &FileName)
{
    const QString folder = FileName.chopped(platform::fileNameOf(FileName).size());
    if (std::exchange(m_folder, folder) != folder)
        m_startDates.clear();
    QStringList listed;
    for (const QString &name : platform::findFiles(folder, "*.*")) {
        if (extensionNumber(name))
            listed << folder + name;
    }
    // The old sorted list stays in use until the next sorting is complete.
    if (std::exchange(m_listed, listed) != listed)
        m_order.reset();
    if (platform::fileExists(FileName)) {
        m_startDates.remove(FileName); // another test may have got its name
        // All orders are noted now, since a file that has gone can no longer be asked for its
        // keys.
        for (int order = 0; order < std::ssize(m_opened); ++order)
            m_opened[order] = {keyOf(FileName, order), FileName};
    }
}

void FolderFileList::SortFolderFiles(int order, const std::function<bool(double)> &goOn)
{
    if (m_order == order)
        return;
    std::vector<Keyed> keyed;
    for (const QString &path : std::as_const(m_listed)) {
        // Giving up leaves the earlier list and its order untouched.
        if (!goOn(double(keyed.size()) / double(m_listed.size())))
            return;
        keyed.emplace_back(keyOf(path, order), path);
    }
    // Equal keys are settled by path, which is all that sorts ByFileName, where each key is 0.
    std::ranges::sort(keyed);
    m_sorted = std::move(keyed);
    m_order = order;
}

QString FolderFileList::neighbourOf(const QString &FileName, Direction direction) const
{
    const auto count = std::ssize(m_sorted);
    const auto found = std::ranges::find(m_sorted, FileName, &Keyed::second);
    if (found != m_sorted.end())
        return m_sorted[(found - m_sorted.begin() + direction + count) % count].second;
    const auto order = size_t(m_order.value_or(ByFileName)); // a settings file may say anything
    const Keyed &missed = m_opened[order < m_opened.size() ? order : 0];
    if (count == 0 || missed.second != FileName)
        return FileName;
    // With B gone from A, C, D this is 1: Next gives C, and Prior gives (1 + 2) % 3 = 0, which is
    // A.
    const auto behind = std::ranges::upper_bound(m_sorted, missed) - m_sorted.begin();
    return m_sorted[(behind + (direction == Next ? 0 : count - 1)) % count].second;
}

} // namespace viewer
