#pragma once

#include "formation/core/model.h"
#include "memshare/memshare.h"
#include "platform/result.h"
#include "records/channelstate.h"

#include <chrono>
#include <memory>

namespace formation {

// The shell's side of the memory that it shares with the tester. No call waits.
class TesterLink
{
public:
    static Result<TesterLink> open(int channels);

    records::chInfoType info(int channel) const;
    ChannelState state(int channel) const;

    // The tester acts on requests when the flag RemoteRequests is raised behind them. A pending reset stays,
    // whatever is asked for.
    void request(int channel, memshare::RemoteRequest request);
    bool awaits(memshare::RemoteRequest request, int channel) const;
    void raise(memshare::Flag flag);

    BoardOutput output(int board) const;
    bool hasTakenOutput(int board) const;
    void send(int board, BoardOutput output);
    void setTimeToMove(std::chrono::seconds time); // of the contacts
    void setContactBoard(int channel, int board);  // 0 for its own

    int
    beat(); // tells the tester that the shell lives; returns for how many seconds the tester has been silent
    void flush() const; // this one waits for the disk

private:
    struct Handle;

    explicit TesterLink(std::shared_ptr<Handle> handle) : m_handle(std::move(handle)) {}

    std::shared_ptr<Handle> m_handle;
};

} // namespace formation
