#pragma once

#include "engine/link/wire/transport.h"
#include "records/boardmessage.h"
#include "records/forward.h"

// Talking to a board: send a request, then read its reply at once, since the next transaction replaces it.
namespace engine::link {

// One transaction, repeated after time-outs on the systems that allow it.
Outcome SendBoardMessage(const MsgType &LanMsg, const RequestOptions &options = {});

// A transaction that holds nobody up, for a station that the polling leaves alone.
class PostedRequest
{
public:
    PostedRequest(const MsgType &message, std::chrono::milliseconds timeOut);

    // Returns nothing as long as the reply may still come; then the reply, or how it failed to come. It is
    // handed out once.
    std::optional<PostedReply> takeReply();

private:
    MsgType m_message;
    qint64 m_deadlineMs;
    bool m_wasSent;
};

// Whether the board answered the request, whatever it said.
bool wasAnswered(Outcome outcome);

// The functions below give the last reply, after a time-out the one before. What lies beyond its end reads as
// zeros.
template<platform::Record T>
T lastReplyAs(qsizetype offset = 0)
{
    return platform::valueAt<T>(transport().lastReply(), offset);
}

void GetLastReply(std::span<char> destination);
records::chInfoType GetLastReplyBlock(); // tagged as having come from a board
std::array<char, 1024> GetLastReplyFull();
std::array<quint16, 129> GetAuxReplyBlock(); // the status word, then the raw inputs
std::array<quint8, 16> GetAuxDigitalBlock();
std::array<quint8, 60> GetAuxExtraBlock();

// LinkRecord::state of the boards 0 to 63.
std::array<quint8, 64> GetBoardLinkStates();
// LinkRecord::count; 65535 for a number that no board can have.
quint16 BoardLinkState(int board);
qint64 timeOfLastReplyUs(int board); // by base::PerfCounterUs()

} // namespace engine::link
