#pragma once

#include "platform/files/folderlisting.h"

#include <optional>

// The data files of an archive folder. Nothing here touches the engine's state: any thread may call.
namespace engine::dialogs {

struct TFileData {
    platform::ListedFile file;
    QString Name, UCaseName, Extension;
    int Channel = -1;
};

enum class SortType { Name, Channel, Time, Size };

std::vector<TFileData> ReadArchiveList(const QString &archive);
// Files with equal keys keep their order.
void SortFileData(std::vector<TFileData> &files, SortType key, bool ascending);

// A file that can't be deleted stays, and so does the copy of its procedure. That is only looked for with a
// `channelOffset`.
void deleteArchived(const QString &archive, const TFileData &data, std::optional<int> channelOffset);

} // namespace engine::dialogs
