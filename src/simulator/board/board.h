#pragma once

#include "simulator/board/channel.h"
#include "simulator/common/loader.h"

namespace simulator {

// Ways in which real boards fail. Each counter is used up by the requests or blocks that it hits.
struct Faults {
    bool silent = false;  // hears nothing, as with a pulled cable
    int lostRequests = 0; // these are not heard
    int lostReplies = 0;  // these are carried out but not answered
    int lateReplies = 0;  // these are answered after `delay`
    std::chrono::milliseconds delay{250};
    int bursts = 0;               // these polls are answered twice
    bool noSecondReplies = false; // data points come alone
    int shortReplies = 0;         // these answers end after their first 20 bytes
    int foreignReplies = 0;       // these answers carry the next board's tag
    int corruptedBlocks = 0;      // these memory blocks are stored with a wrong byte
    int lostBlocks = 0;           // these memory blocks are acknowledged but not stored
};

// A channel controller board of system type 0 without its wires: frames in, frames out.
class Board
{
public:
    struct Answer {
        std::vector<QByteArray> frames;
        std::chrono::milliseconds delay{0};
    };

    Board(int number, int channels, const Hardware &hardware);

    // `frame` begins with the board's tag, as on raw Ethernet.
    Answer receive(QByteArrayView frame);
    void tick();
    // As after a loss of power: only the cells stay as they were.
    void reset();

    Channel &channel(int position) { return m_channels.at(position); }
    // How many requests with this command byte it has heard.
    int heard(quint8 command) const { return m_heard[command]; }

    Faults faults;
    Loader loader;

private:
    std::optional<QByteArray> carryOut(QByteArrayView frame);
    QByteArray poll();
    QByteArray store(Channel &channel, int address, QByteArrayView frame);
    QByteArray calibrate(Channel &channel, QByteArrayView frame);
    QByteArray memoryBlock(const Channel &channel, quint16 segment, quint16 address, quint16 count) const;
    QByteArray reply(quint8 kind, QByteArrayView data = {}) const;

    QByteArray m_tag;
    std::vector<Channel> m_channels;
    std::size_t m_nextStatus = 0;
    std::size_t m_nextPoint = 0;
    std::array<int, 256> m_heard{};
};

} // namespace simulator
