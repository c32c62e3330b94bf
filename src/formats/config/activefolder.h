#pragma once

#include "records/forward.h"

#include <QStringList>

#include <optional>

namespace formats {

// Where the data files of running tests lie. A file belongs to the channel that its extension names.
struct ActiveFolder {
    const QString &systemFolder;
    const records::TSystemRecord &settings;

    QString extensionOf(int channel) const;     // "001", "0001" or, with a channel number offset, "001001"
    QString groupFolderName(int channel) const; // "B000"
    // Nothing when the extension is no number. The tester may lack the channel.
    std::optional<int> channelOf(const QString &fileName) const;

    // The active folder, or on system types 1 to 3 the channel's group folder in it.
    QString folderOf(int channel) const;
    // The name of the channel's data file; empty when it has none. People leave copies beside it, so the name
    // that is stored with the test comes before any other.
    QString findFile(int channel, const QString &storedName) const;
    QStringList filesOf(int channel) const; // the copies too
};

} // namespace formats
