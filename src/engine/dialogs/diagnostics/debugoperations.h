#pragma once

#include "engine/link/commands/filetransfer.h"
#include "platform/result.h"

#include <QStringList>

#include <functional>

// What the debug panel adds to the calls of the board link.
namespace engine::dialogs {

struct HeldPrompts {
    const char *before = "Click OK to send it.";
    const char *after = "Sent. Click OK to proceed.";
};

// Runs `operation` between two boxes, with the polling and the audit stopped until the second is answered, so
// that its frames are the only ones on the wire. They go on behind a box that stays open for ten seconds. The
// first can be cancelled; a failure takes the place of the second.
Result<void> runHeld(const std::function<Result<void>()> &operation, const HeldPrompts &prompts = {});

std::optional<int> channelWithoutCurrentControl(int board);

// To board 0, from the root folder. Nothing happens without the file.
Result<void> sendProcessorImage(link::Processor target);

enum class ReadMethod { Old, New };

// The lines of a hexadecimal dump, with its heading.
Result<QStringList> dumpMemoryBlock(int channel, quint16 address, int count, ReadMethod method);
Result<QStringList> dumpAllSteps(int channel);
Result<QStringList> dumpAllEndsAndReports(int channel);

inline constexpr int longestTestSegment = 1000;
// Refused for a channel that isn't available: its ends may stand there.
Result<void> sendTestSegment(int channel, int length, const QString &address, bool withStatusReply);

} // namespace engine::dialogs
