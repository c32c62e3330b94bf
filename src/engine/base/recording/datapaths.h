#pragma once

#include <QString>

#include <vector>

// Where the data files of running tests lie. A file belongs to the channel that its extension names.
namespace engine::base {

QString FormatChannelNumber(int channel);    // "001", "0001" or, with a channel number offset, "001001"
QString ChannelGroupFolderName(int channel); // "B000"
int ChannelFromExtension(const QString &fileName);

// Of a regime: "Cell" for "Cell_012", and also for "Cell_1002".
QString withoutLineNumber(const QString &testName);

// The active folder, or on system types 1 to 3 the channel's group folder in it.
QString activeDataFolder(int channel);

// Whether the channel has a test that a data file may belong to. One that was put away may have left its own,
// which could not be archived.
bool ownsDataFile(int channel);
// The name of the channel's data file; empty when it has none.
QString ActiveDataFileMask(int channel);
// For each channel whether it has one, from one listing of each folder.
std::vector<bool> channelsWithActiveData();
QString ActiveDataFilePath(const QString &fileName);

// The path of the channel's data file; empty when it has none.
QString findActiveDataFile(int channel);

} // namespace engine::base
