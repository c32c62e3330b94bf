#include "engine/dialogs/diagnostics/debugoperations.h"

#include "engine/api/link.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/timing/maintimer.h"
#include "engine/base/timing/sequence.h"
#include "engine/link/commands/memory.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/boardmemory.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "records/vocabulary.h"

#include <QTimer>

namespace engine::dialogs {
namespace {

using platform::Button;

constexpr int bytesPerLine = 16;

QString addressText(qsizetype address)
{
    return QString::asprintf("%08X", unsigned(address));
}

QStringList dump(int channel, const QString &subject, quint16 address, QByteArrayView bytes)
{
    QStringList lines{QString("Channel %1; %2").arg(base::shownNumber(channel)).arg(subject), {}};
    for (qsizetype offset = 0; offset < bytes.size(); ++offset) {
        const qsizetype place = offset % bytesPerLine + 1;
        if (place == 1)
            lines << addressText(address + offset) + ": ";
        lines.last() += QString::asprintf("%02X", quint8(bytes[offset]));
        if (place != bytesPerLine)
            lines.last() += place == bytesPerLine / 2 ? u'|' : u' ';
    }
    return lines;
}

QString sentenceOf(const start::ReadError &error)
{
    return "The memory could not be read. " + error.text;
}

Result<QStringList> dumpArea(int channel, const QString &subject, quint16 address, int size)
{
    constexpr qsizetype pieceSize = 480;
    QByteArray bytes;
    while (bytes.size() < size) {
        const auto piece = start::ReadBoardSegmentDirect(channel, quint16(address + bytes.size()),
                                                         int(std::min(pieceSize, size - bytes.size())));
        if (!piece)
            return failure(sentenceOf(piece.error()));
        bytes += *piece;
        PollTester(-1, 0, 0);
    }
    return dump(channel, subject, address, bytes);
}

// Whether it was answered with OK. A box that is forgotten must not leave all tests unwatched.
bool askHeld(const char *text, std::vector<Button> buttons = {Button::Ok})
{
    constexpr std::chrono::seconds longestHold(10);
    std::optional<base::HeldMainTimer> held(std::in_place);
    QTimer end;
    end.setSingleShot(true);
    end.callOnTimeout([&] { held.reset(); });
    end.start(base::paced(longestHold));
    return platform::ask({.text = text, .buttons = std::move(buttons)}) == Button::Ok;
}

} // namespace

Result<void> runHeld(const std::function<Result<void>()> &operation, const HeldPrompts &prompts)
{
    if (!askHeld(prompts.before, {Button::Ok, Button::Cancel}))
        return {};
    const auto runAlone = [&] {
        const base::HeldMainTimer held;
        return operation();
    };
    return runAlone().map([&] { askHeld(prompts.after); });
}

std::optional<int> channelWithoutCurrentControl(int board)
{
    for (const int channel : link::channelsOf(board)) {
        if (base::shared().status[channel].RF2 == records::StopReason::LostCurrentControl)
            return channel;
    }
    return std::nullopt;
}

Result<void> sendProcessorImage(link::Processor target)
{
    const bool isCom = target == link::Processor::Com1 || target == link::Processor::Com2;
    const QString path =
        base::shared().paths.TrevikPath + (isCom ? "\\R950_SCR_COMM.bin" : "\\R950_SCR_Control.bin");
    return platform::fileExists(path) ? link::SendBinSegmentFile(0, target, path) : Result<void>();
}

Result<QStringList> dumpMemoryBlock(int channel, quint16 address, int count, ReadMethod method)
{
    const auto read = method == ReadMethod::Old ? start::TransferBoardSegment : start::ReadBoardSegmentDirect;
    return read(channel, address, count).map_error(sentenceOf).map([&](const QByteArray &bytes) {
        QStringList lines = dump(channel, "Address 0x" + addressText(address), address, bytes);
        if (count % bytesPerLine == 0)
            lines << addressText(address + count) + ": ";
        return lines;
    });
}

Result<QStringList> dumpAllSteps(int channel)
{
    constexpr int stepTableSize = 2048;
    return dumpArea(channel, "Steps", start::firstStepAddress, stepTableSize);
}

Result<QStringList> dumpAllEndsAndReports(int channel)
{
    constexpr int endAreaSize = 27008;
    return dumpArea(channel, "ENDs and Reports", start::endAreaAddress, endAreaSize);
}

Result<void> sendTestSegment(int channel, int length, const QString &address, bool withStatusReply)
{
    constexpr int pauseUs = 10'000;
    const std::optional<qint32> number = platform::parseInt(address);
    if (!number || *number != quint16(*number))
        return failure(address + " is not an address from 0 to 0xFFFF.");
    if (!base::isAvailable(channel)) {
        return failure(QString("Channel %1 is not available, and may need what the data would overwrite. "
                               "Nothing was sent. Choose a channel without a test.")
                           .arg(base::shownNumber(channel)));
    }
    const QByteArray data = QByteArray("Hello, board!").leftJustified(longestTestSegment - 3, 0) + "XYZ";
    return link::SendChannelDataFast(channel, data.left(length), quint16(*number), pauseUs,
                                     withStatusReply ? link::FastFrame::SubCommand16
                                                     : link::FastFrame::SubCommand7);
}

} // namespace engine::dialogs
