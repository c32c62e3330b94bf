#pragma once

#include "engine/remote/requests/dispatch.h"
#include "records/remote/message.h"

namespace engine::remote {

using records::u16;
using records::u32;
using records::u8;

// An admitted request and its reply, as a handler sees them. One that fills in nothing answers the echo.
struct Exchange {
    const TUDPData &request;
    qsizetype size; // as it arrived
    const Client &client;
    Reply &reply;

    int channel() const { return request.Chan; }
    bool mayRead(int channel) const { return accessTo(channel) != ChannelAccess::None; }
    bool mayChange(int channel) const { return accessTo(channel) == ChannelAccess::Full; }
    ChannelAccess accessTo(int channel) const { return UserLockAccess(request.request(), channel, client); }

    // The channel in direct mode of a silent client is to stop, however many others look on: only one who may
    // give it set points keeps it running.
    void feedWatchdog(int channel) const;

    // Trimmed.
    QString text(qsizetype offset, qsizetype count) const;

    // `Len` and the reply's length, for so many bytes of payload.
    void setLength(qsizetype bytes);
    // The same where `Len` counts entries.
    void setEntries(int count, std::size_t entrySize);

    template<typename Payload>
    void answer(const Payload &payload)
    {
        reply.message.put(payload);
        setLength(sizeof payload);
    }
};

// The channels of a request for several, entered into the reply. Gives their number.
int ClampChannelRange(Exchange &exchange, int most = records::remote::maxChannelsInRange);

// One entry for each channel of the range. That of a channel which the client may not read stays as it was
// sent.
template<typename EntryOf>
int answerRange(Exchange &exchange, EntryOf entryOf, int most = records::remote::maxChannelsInRange)
{
    constexpr std::size_t entrySize = sizeof entryOf(0);
    const int count = ClampChannelRange(exchange, most);
    for (int index = 0; index < count; ++index) {
        if (exchange.mayRead(exchange.channel() + index))
            exchange.reply.message.put(entryOf(exchange.channel() + index), index * entrySize);
    }
    exchange.setEntries(count, entrySize);
    return count;
}

// What no set point, rate or limit may fail.
bool areFinite(std::initializer_list<float> values);

} // namespace engine::remote
