#include "engine/link/commands/outputs.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/recordfiles.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/pendingstops.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/requests.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/system.h"

#include <set>

namespace engine::link {
namespace {

constexpr QStringView savedOutputsFile = u"SavedDO.cfg";
constexpr QStringView presentOutputsFile = u"PresentDO.cfg"; // a byte a channel
constexpr int outputsPlace = 430;
constexpr int channelsPerGroup = 8;
constexpr int groupOutputs = 7; // of a channel's DigOUT
constexpr int pinsPerModule = 32;
constexpr qsizetype bitmapBytesPerBoard = 60;
constexpr quint8 groupCommand = 14;
constexpr quint8 bitmapCommand = 7;
constexpr RequestOptions auxTraffic{.TimeOutMS = 20};
constexpr quint64 minSendIntervalMs = 100;
constexpr quint64 pendingDelayMs = 500;

struct Outputs {
    QByteArray bitmap; // a bit for each pin of the output modules
    quint64 lastSend = 0;
    bool pending = false;
    bool pendingForSafety = false;
    std::set<int> missedGroups; // groups whose board didn't answer
    base::Array<qint32> saved;
    bool savedAreBehind = false, presentAreBehind = false; // their last store failed
};

constinit UnitOf<Outputs> state;

bool areInGroups()
{
    return base::settings().Special_GUI == records::DigitalIoVariant;
}

// A board that is down gets its outputs too, but nobody waits for it. The refresh repeats them.
Outcome sendToAuxBoard(const MsgType &message)
{
    const bool isDown = BoardLinkState(addresseeOf(message).number) == 0;
    return SendBoardMessage(message, isDown ? RequestOptions{.TimeOutMS = 0} : auxTraffic);
}

MsgType outputRequest(int auxBoard, quint8 command, quint16 dataLength)
{
    MsgType message = boardRequest(base::settings().Channel_Controller_Boards + auxBoard, command);
    platform::setField(message.NormMsg.ProgBrd.SourceMAC, u"SETDO_");
    message.NormMsg.ProgBrd.Len = dataLength;
    return message;
}

void sendBitmap(const QByteArray &bitmap, bool twice)
{
    const int boards = base::settings().Auxiliary_Input_Boards;
    for (int board = 0; board < boards && board * bitmapBytesPerBoard < bitmap.size(); ++board) {
        const QByteArray share = bitmap.mid(board * bitmapBytesPerBoard, bitmapBytesPerBoard);
        SendDigitalOutputBitmap(board, share);
        if (twice) {
            SleepSeconds(0.01f);
            SendDigitalOutputBitmap(board, share);
        }
    }
}

void sendChannelOutputs(bool twice)
{
    state->pendingForSafety = false;
    sendBitmap(state->bitmap, twice);
}

void sendGroup(int group)
{
    const auto &channels = base::arrays().channelInfo;
    std::array<quint8, 4> outputs{};
    for (int member = 0; member < channelsPerGroup; ++member) {
        if (const int other = group * channelsPerGroup + member; channels.has(other))
            outputs[member / 2] |= quint8((channels[other].DigOUT & groupOutputs) << member % 2 * 3);
    }
    if (SendAuxDigitalOutputs(0, group + 1, outputs))
        state->missedGroups.erase(group);
    else
        state->missedGroups.insert(group);
}

void rebuildBitmap()
{
    state->bitmap.fill(0);
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        for (int output = 0; output < 8; ++output) {
            const int pin = base::arrays().digitalLines[channel].DigOut[output];
            if ((base::arrays().channelInfo[channel].DigOUT >> output & 1) && pin / 8 < state->bitmap.size())
                state->bitmap[pin / 8] |= char(1 << pin % 8);
        }
    }
}

// Returns false, and the change stays pending, until more than `intervalMs` have passed since the last send.
bool claimSend(quint64 intervalMs)
{
    const quint64 now = base::GetTickCount64ms();
    state->pending = now - state->lastSend <= intervalMs;
    if (!state->pending)
        state->lastSend = now;
    return !state->pending;
}

bool switchesAny(int outputs, int auxBoard, int channel)
{
    if (areInGroups())
        return auxBoard == 0 && (outputs & groupOutputs) != 0;
    const auto &lines = base::arrays().digitalLines;
    for (int output = 0; lines.has(channel) && output < 8; ++output) {
        if ((outputs >> output & 1) && lines[channel].DigOut[output] / 8 / bitmapBytesPerBoard == auxBoard)
            return true;
    }
    return false;
}

// Passes on only the first failure of a file that can't be written.
Result<void> toldOnce(const Result<void> &stored, bool &isBehind)
{
    return std::exchange(isBehind, !stored) ? Result<void>() : stored;
}

void storeSavedOutputs()
{
    // A file that can't be written must not keep a stop from switching the outputs off.
    base::guarded(outputsPlace, [] {
        return toldOnce(base::storeArray(savedOutputsFile, state->saved), state->savedAreBehind);
    });
}

void storePresentOutputs(int channel)
{
    base::guarded(outputsPlace, [&] {
        const auto takeOver = [](int index, quint8 &outputs) {
            outputs = base::arrays().channelInfo[index].DigOUT;
        };
        const base::RecordRange changed = state->presentAreBehind ? base::RecordRange{0, base::channelCount()}
                                                                  : base::RecordRange{channel, 1};
        return toldOnce(base::updateRecords<quint8>(presentOutputsFile, changed, takeOver),
                        state->presentAreBehind);
    });
}

quint8 withPattern(quint8 outputs, QStringView pattern)
{
    const quint16 parsed = ParseDigitalMask(pattern);
    return quint8((outputs & ~(parsed >> 8)) | parsed);
}

void send(int channel)
{
    if (areInGroups())
        sendGroup(channel / channelsPerGroup);
    else if (!state->bitmap.isEmpty() && claimSend(minSendIntervalMs))
        sendChannelOutputs(true);
}

void leaveToRefresh(int channel)
{
    if (areInGroups())
        state->missedGroups.insert(channel / channelsPerGroup);
}

void switchOutputs(int channel, quint8 outputs, void (*handOver)(int channel) = send)
{
    const quint8 before = std::exchange(base::arrays().channelInfo[channel].DigOUT, outputs);
    if (!areInGroups() && !state->bitmap.isEmpty())
        rebuildBitmap();
    handOver(channel);
    if (outputs != before)
        storePresentOutputs(channel);
}

void save(int channel, quint8 outputs)
{
    if (base::settings().SW_DO_Resume && std::exchange(state->saved[channel], outputs) != outputs)
        storeSavedOutputs();
}

// A second stop keeps what the first has switched off.
void saveThoseThatAreOn(int channel)
{
    if (const quint8 outputs = base::arrays().channelInfo[channel].DigOUT; outputs != 0)
        save(channel, outputs);
}

} // namespace

Unit &outputsUnit()
{
    return state;
}

Result<void> LoadDigitalOutputs()
{
    *state = {.bitmap = QByteArray(base::settings().SW_DIG_OUT_Boards * pinsPerModule / 8, 0)};
    state->saved.resize(base::channelCount());
    const Result<void> present =
        base::readRecords<quint8>(presentOutputsFile, base::channelCount(), [](int channel, quint8 outputs) {
            base::arrays().channelInfo[channel].DigOUT = outputs;
        });
    if (!state->bitmap.isEmpty())
        rebuildBitmap();
    // The board may have missed some outputs of the program's last run.
    if (present && areInGroups()) {
        for (int group = 0; group * channelsPerGroup < base::channelCount(); ++group)
            state->missedGroups.insert(group);
    }
    return base::loadArray(savedOutputsFile, state->saved).and_then([&] { return present; });
}

quint16 ParseDigitalMask(QStringView pattern)
{
    const QString digits = platform::trim(pattern).toUpper().leftJustified(8, u'0', true);
    int mask = 0, value = 0;
    for (const QChar digit : digits) {
        mask = mask << 1 | (digit != u'X');
        value = value << 1 | (digit == u'1');
    }
    return quint16(mask << 8 | value);
}

void SendChannelDigitalOutputs(int channel, QStringView pattern)
{
    switchOutputs(channel, withPattern(base::arrays().channelInfo[channel].DigOUT, pattern));
}

void switchOutputsInStep(int channel, QStringView pattern)
{
    const bool areOff = base::arrays().channelInfo[channel].DigOUT == 0;
    if (areOff && (mustStand(channel) || isStopPending(channel)))
        return save(channel, withPattern(quint8(state->saved[channel]), pattern));
    SendChannelDigitalOutputs(channel, pattern);
    if (base::arrays().channelInfo[channel].DigOUT == 0)
        ClearSavedDigitalOutputs(channel);
}

void switchOutputsOff(int channel)
{
    saveThoseThatAreOn(channel);
    switchOutputs(channel, 0, outputsAreUnderMaintenance() ? leaveToRefresh : send);
}

void switchOutputsOffForSafety(int channel)
{
    saveThoseThatAreOn(channel);
    switchOutputs(channel, 0);
    state->pendingForSafety = state->pending;
}

void RefreshAuxDigitalOutputs(bool force)
{
    if (force && state->savedAreBehind)
        storeSavedOutputs();
    if (force && state->presentAreBehind)
        storePresentOutputs(0);
    if (!state->bitmap.isEmpty() && (force || (state->pending && claimSend(pendingDelayMs)))
        && (state->pendingForSafety || !outputsAreUnderMaintenance()))
        sendChannelOutputs(false);
    if (force && BoardLinkState(base::settings().Channel_Controller_Boards) == LinkRecord::healthy)
        std::ranges::for_each(std::set(state->missedGroups), sendGroup);
}

bool SendAuxDigitalOutputs(int auxBoard, int group, std::array<quint8, 4> outputs)
{
    return base::guarded(outputsPlace, false, [&] {
        if (!base::shared().auxBoards.has(auxBoard))
            return false;
        MsgType message = outputRequest(auxBoard, groupCommand, 0);
        put<quint8>(message, 17, quint8(group));
        putBytes(message, 18, platform::bytesOf(outputs));
        return wasAnswered(sendToAuxBoard(message));
    });
}

void SendDigitalOutputBitmap(int auxBoard, QByteArrayView bitmap)
{
    constexpr quint16 frameLength = 147, announcedLength = 0x400;
    if (!base::shared().auxBoards.has(auxBoard))
        return;
    MsgType message = outputRequest(auxBoard, bitmapCommand, announcedLength);
    message.NormMsg.MsgLen = frameLength;
    put<quint8>(message, 18, 1);
    putBytes(message, 20, bitmap.first(std::min(bitmap.size(), bitmapBytesPerBoard)));
    sendToAuxBoard(message);
}

bool hasOutputsOn(int auxBoard, int channel)
{
    return switchesAny(base::arrays().channelInfo[channel].DigOUT, auxBoard, channel);
}

bool willHaveOutputsOn(int auxBoard, int channel)
{
    return hasOutputsOn(auxBoard, channel)
           || (base::settings().SW_DO_Resume && switchesAny(state->saved[channel], auxBoard, channel));
}

bool outputsAreUnderMaintenance()
{
    return platform::fileExists(base::systemFile(u"MaintDIO.cfg"));
}

void SendMaintDigitalOutputs(const QByteArray &bitmap)
{
    sendBitmap(bitmap, false);
}

bool RestoreSavedDigitalOutputs(int channel)
{
    if (!base::settings().SW_DO_Resume || state->saved[channel] == 0
        || base::arrays().channelInfo[channel].DigOUT != 0)
        return false;
    state->lastSend = 0; // a start can't wait for the refresh
    switchOutputs(channel, quint8(state->saved[channel]));
    return true;
}

bool renewDigitalOutputs(int channel)
{
    const quint8 outputs = base::arrays().channelInfo[channel].DigOUT;
    if (outputs == 0)
        return false;
    state->lastSend = 0;
    switchOutputs(channel, outputs);
    return true;
}

void ClearSavedDigitalOutputs(int channel)
{
    if (std::exchange(state->saved[channel], 0) != 0)
        storeSavedOutputs();
}

} // namespace engine::link
