#pragma once

namespace engine::start {

// Compiles the channel's procedure, creates its data file and loads its board. On failure the reasons are
// logged and shown to the operator, and the channel must not be started.
[[nodiscard]] bool DownloadChannelProcedure(int channel);

} // namespace engine::start
