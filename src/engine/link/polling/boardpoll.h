#pragma once

#include "engine/link/polling/decoding.h"
#include "engine/link/wire/transport.h"
#include "records/boardmessage.h"

namespace engine::link {

MsgType pollRequest(int board);

// One poll of one board, and the replies that follow from it.
class BoardPoll
{
public:
    // In haste it gives the board only a moment.
    BoardPoll(int board, ReplyCounts &counts, bool inHaste);

    void run();

    bool hasMore() const { return m_hasMore; }
    bool wantsFirmware() const { return m_last == Outcome::WantsFirmware; }
    bool wasInVain() const;
    bool isRunning() const { return m_isRunning; } // it has sent a status or a data point

private:
    RequestOptions usualOptions() const;
    Outcome transact(const RequestOptions &options);
    Outcome listen();
    std::optional<Outcome> handle(Outcome outcome);
    std::optional<Outcome> handleStatus();
    std::optional<Outcome> handleChannelStatus();
    std::optional<Outcome> handleDataPoint();
    void handleSmartBatteryStatus();
    void handleTimeOut() const;

    int m_board;
    quint8 m_kind; // BoardKind
    ReplyCounts &m_counts;
    bool m_inHaste;
    MsgType m_request;
    Outcome m_last = Outcome::TimeOut;
    bool m_hasMore = false;
    bool m_isRunning = false;
    // A second-generation board sends a second reply behind each data point. When that stays away the board
    // is polled again, and its replies are followed until they end.
    bool m_isSecondReply = false;
    int m_followUps = 0;
};

} // namespace engine::link
