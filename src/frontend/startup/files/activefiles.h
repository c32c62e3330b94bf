#pragma once

#include <QString>

#include <optional>

// Where the data files of running tests lie.
namespace frontend {

QString ChannelBlockFolder(int channel);   // "B000"
QString ChannelFileExtension(int channel); // "001", "0001" or "001001"
// Of "001", ".001" or a whole path. Nothing when it is no number; the tester may lack the channel.
std::optional<int> ChannelFromExtension(const QString &text);

// The name of the channel's data file; empty when it has none.
QString FindActiveFile(int channel);
// The path of the active data file of that name.
QString LocateActiveFile(const QString &name);

} // namespace frontend
