/*
 * Answers the requests that ask how channels are doing: flags, readings, names, steps, end of
 * test, loops and inputs. Most of the work lies in small functions that make the record of one
 * channel from shared state. The templates readRange, readChannel and readAuxInputs turn such a
 * function into a handler, and the table at the end ties handlers to requests. Handlers whose
 * replies don't fit this pattern are written out and fill the exchange themselves.
 */
#include "records/remote/status.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/link/polling/auxreplies.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/remote/direct/directmode.h"
#include "engine/remote/requests/handlers.h"
#include "engine/start/files/channelfiles.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/readings.h"
#include "records/remote/payload.h"
#include "records/status.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using base::shared;
using platform::trimmedText;

// The function is a template argument, so each instance is a plain function that fits the handler
// table. The watchdog is fed for each channel for which answerRange asks an entry.
template<auto entryOf>
void readRange(Exchange &exchange)
{
    answerRange(exchange, [&](int channel) {
        exchange.feedWatchdog(channel);
        return entryOf(channel);
    });
}

template<auto recordOf>
void readChannel(Exchange &exchange)
{
    exchange.answer(recordOf(exchange.channel()));
}

template<auto entryOf>
void readAuxInputs(Exchange &exchange)
{
    constexpr std::size_t entrySize = sizeof entryOf(0, 0);
    // Inputs that don't fit in the payload are left out, so a client can get fewer entries than
    // the channel has inputs. Entries lie back to back: with entries of 4 bytes, input 3 starts at
    // byte 12.
    const int count = std::min<int>(link::ChannelAuxCount(exchange.channel()), payloadSize / entrySize);
    for (int input = 0; input < count; ++input)
        exchange.reply.message.put(entryOf(exchange.channel(), input), input * entrySize);
    exchange.setEntries(count, entrySize);
}

TChannelStatus01 flagsOf(int channel)
{
    const records::VBchInfoType &status = shared().status[channel];
    return {status.RF1, status.RF2, u16(shared().positions[channel].Stat)};
}

template<auto convert>
float readingOf(int channel)
{
    return float(convert(channel, shared().status[channel]));
}

AuxUnit auxUnitOf(int channel, int input)
{
    AuxUnit unit;
    platform::setField(unit, link::AuxInputName(channel, input));
    return unit;
}

// The texts go into fields of fixed size here, whereas names() sends a block of texts. The test
// name also has another source: LongDref here, DataFileName there.
TTestNameAndComments fixedNamesOf(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    TTestNameAndComments names;
    platform::setField(names.TestName, start::withoutExtension(trimmedText(position.LongDref)));
    platform::setField(names.Comment, trimmedText(position.TestComment));
    platform::setField(names.ProcName, platform::fieldText(position.ProcName));
    platform::setField(names.ProcDesc, platform::fieldText(position.ProcComment));
    return names;
}

void names(Exchange &exchange)
{
    // Each text is cut to this many bytes before it enters the block. The reply's length is then
    // whatever putNameBlock returns.
    constexpr int longestName = 255;
    const records::VBPositionData &position = shared().positions[exchange.channel()];
    const auto bytes = [](const QString &text) { return platform::toAnsi(text, longestName); };
    exchange.setLength(
        putNameBlock(exchange.reply.message, 0,
                     {bytes(start::withoutExtension(trimmedText(position.DataFileName))),
                      bytes(trimmedText(position.TestComment)), bytes(trimmedText(position.ProcName)),
                      bytes(trimmedText(position.ProcComment))}));
}

TAsChannelStatus statusOf(int channel)
{
    const records::VBchInfoType &status = shared().status[channel];
    // The readings come from one call of measureChannel. RF1 is the Mode it gives, while flagsOf
    // sends the RF1 stored in the status.
    const records::ChannelMeasurements measured = link::measureChannel(channel, status);
    return {.RF1 = measured.Mode,
            .RF2 = measured.RF2,
            .Stat = u16(shared().positions[channel].Stat),
            .RecNum = u32(status.Rec_Number),
            .Cycle = u32(measured.Cycle),
            .Step = u16(measured.Step),
            .TestTime = measured.TestTime,
            .StepTime = measured.StepTime,
            .Capacity = measured.Capacity,
            .Energy = measured.Energy,
            .Current = measured.Current,
            .Voltage = measured.Voltage,
            .TesterTime = toUnixTime(platform::now())};
}

// Works on its own copy of the record and fills only VARs, so the caller sets the other fields
// first. It fits any record whose VARs has room for variableCount values.
template<typename Record>
Record withVariables(Record record, int channel)
{
    for (int index = 0; index < variableCount; ++index)
        record.VARs[index] = shared().positionExts[channel].VarF[index];
    return record;
}

TAsChannelVARS variablesOf(int channel)
{
    return withVariables(TAsChannelVARS{.GlobFlags = base::arrays().globalFlags}, channel);
}

// Tells which of the procedure's End rows the test stopped in, counted from 1, and how many there
// are. With End rows at 3, 5 and 7 and a Step of 4, endedIn is 5 and the result is number 2 of 3.
TAsEndStatus GetEndStatus(int channel)
{
    const auto &rows = base::procRows(channel).legacy;
    const int endedIn = shared().status[channel].Step + 1; // row 0 is the header
    // Both numbers stay 0 unless the test is completed and its last step is still a row of the
    // procedure.
    TAsEndStatus ends{};
    if (shared().positions[channel].Stat != records::ChannelState::Completed || !rows.has(endedIn))
        return ends;
    // The loop goes on after the row is found because the total is needed too. If the test stopped
    // in a row of another type, EndNum stays 0 beside a valid total.
    for (int row = 1; row < rows.count(); ++row) {
        if (trimmedText(rows[row].SType) != u"End")
            continue;
        ++ends.NumOfEnds;
        if (row == endedIn)
            ends.EndNum = ends.NumOfEnds;
    }
    return ends;
}

TAsFunctionStatus stepOf(int channel)
{
    const exec::THandleProcData &data = exec::procData(channel);
    // Clients get steps counted from 1, in one byte. A Step of -1 becomes 0, as does 255 by
    // wrapping around, and 0 is answered with an empty record.
    const u8 number = u8(data.Step + 1);
    if (number == 0)
        return {};
    return {number, u8(data.ActiveStep.StepType), data.StepFormula.isExternal()};
}

TBulkInfo bulkOf(int channel)
{
    const TChannelStatus01 flags = flagsOf(channel);
    return withVariables(TBulkInfo{flags.RF1, flags.RF2, flags.Stat, readingOf<link::ChannelVoltage>(channel),
                                   readingOf<link::ChannelCurrent>(channel),
                                   readingOf<link::ChannelTestTime>(channel), GetAuxValueRel(channel, 0)},
                         channel);
}

void bulkStatus(Exchange &exchange)
{
    const int count = answerRange(exchange, bulkOf, maxBulkInRange);
    // Unlike readRange, this feeds the watchdog once, after the answer, and for the last channel
    // only: 4 entries from channel 8 on feed channel 11. Without the test, an empty answer would
    // feed the channel before the first.
    if (count > 0)
        exchange.feedWatchdog(exchange.channel() + count - 1);
}

// Clients expect this `Len`, and a reply as long as the echo.
void remainingLoops(Exchange &exchange)
{
    const records::VBchInfoType &status = shared().status[exchange.channel()];
    // Each count is sent in 16 bits, so anything above 65535 would lose its upper part.
    const auto loop = [&](int index) { return u16(status.loopcount[index]); };
    exchange.reply.message.put(TAsRemainingLoopCount{loop(0), loop(1), loop(2), loop(3)});
    exchange.reply.message.Len = 2;
}

void digitalInputs(Exchange &exchange)
{
    constexpr int inputsPerBoard = 480, bytesInReach = 15;
    // The channel must be read after this call, so that the arithmetic below works with the
    // clamped number.
    ClampChannelRange(exchange);
    const int channel = exchange.reply.message.Chan;
    // Finds the first of the eight inputs that share the channel's byte. Within a board of 480 the
    // bytes repeat after 15, that is after 120 channels: channel 130 gives 16 % 15 * 8 = 8, and
    // channel 490 gives 480 + 8 = 488.
    const int first = channel / inputsPerBoard * inputsPerBoard + channel / 8 % bytesInReach * 8;
    u8 inputs = 0;
    // The lowest input goes into the lowest bit.
    for (int bit = 0; bit < 8; ++bit)
        inputs |= u8(link::isDigitalInputSet(first + bit) << bit);
    exchange.answer(inputs);
}

// The rows without a third value answer through answerRange and feed the watchdog in their own
// code. A handler that calls exchange.channel() for a single channel is marked with readsChannel.
constexpr Handler handlers[] = {
    {Request::StatusFlags, readRange<flagsOf>},
    {Request::Voltages, readRange<readingOf<link::ChannelVoltage>>},
    {Request::Currents, readRange<readingOf<link::ChannelCurrent>>},
    {Request::AuxValues, readAuxInputs<GetAuxValueRel>, readsChannel},
    {Request::AuxUnits, readAuxInputs<auxUnitOf>, readsChannel},
    {Request::FixedNames, readChannel<fixedNamesOf>, readsChannel},
    {Request::ChannelStatus, readChannel<statusOf>, readsChannel},
    {Request::Variables, readChannel<variablesOf>, readsChannel},
    {Request::TestTimes, readRange<readingOf<link::ChannelTestTime>>},
    {Request::EndStatus, readChannel<GetEndStatus>, readsChannel},
    {Request::Names, names, readsChannel},
    {Request::StepInfo, readRange<stepOf>},
    {Request::BulkStatus, bulkStatus},
    {Request::RemainingLoops, remainingLoops, readsChannel},
    {Request::DigitalInputs, digitalInputs, FeedsWatchdog},
};

} // namespace

Handlers statusHandlers()
{
    return handlers;
}

} // namespace engine::remote
