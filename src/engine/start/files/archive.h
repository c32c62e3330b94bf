#pragma once

namespace engine::start {

// Moves the channel's data file and procedure copy to the archive. No archived data file is overwritten.
// False when a data file stays behind; the failure is logged.
bool ArchiveChannelFiles(int channel);

} // namespace engine::start
