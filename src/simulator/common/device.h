#pragma once

#include "simulator/common/loader.h"

#include <QByteArray>

#include <array>
#include <chrono>
#include <random>
#include <vector>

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
    int garbledReplies = 0;       // of these answers only the length and the line ends are right
    int corruptedBlocks = 0;      // these memory blocks are stored with a wrong byte
    int lostBlocks = 0;           // these memory blocks are acknowledged but not stored
    int lostStarts = 0;           // these start commands are acknowledged but not carried out
};

bool useUp(int &counter);

// Where this variable is set, the boards that are made behave like real ones also while nothing fails. A
// number above 1 makes them answer as many times as slowly.
inline constexpr char lifelikeBoards[] = "TREVIK_LIFELIKE_BOARDS";
bool areBoardsLifelike();

// A request, counted from its first tag byte
inline constexpr int subAddressAt = 6;
inline constexpr int lengthAt = 12;
inline constexpr int commandAt = 14;
inline constexpr quint16 pollMark = 0xFFFF; // in the place of a command
inline constexpr int parametersAt = 15;

inline constexpr quint8 statusClass = 0xC0; // in the second data byte of a reply

// A board of any kind without its wires: frames in, frames out. It owns the failures that all kinds share.
class Device
{
public:
    using Frames = std::vector<QByteArray>;
    struct Answer {
        Frames frames;
        std::chrono::microseconds delay{0};
        std::chrono::microseconds gap{0}; // before each further frame
    };

    explicit Device(int number);
    virtual ~Device() = default;

    // `frame` begins with the board's tag, as on raw Ethernet.
    Answer receive(QByteArrayView frame);
    virtual void tick() {}
    // As after a loss of power.
    virtual void reset() { loader.enter(); }

    // How many requests with this command byte it has heard, and the last one that was no poll.
    int heard(quint8 command) const { return m_heard[command]; }
    const QByteArray &lastRequest(quint8 command) const { return m_lastRequests[command]; }

    // The longest time without a poll since the last call.
    std::chrono::nanoseconds takeLongestPollGap();

    Faults faults;
    bool takesItsTime = areBoardsLifelike(); // for each reply
    Loader loader;

protected:
    explicit Device(QByteArray tag) : m_number(0), m_tag(std::move(tag)) {} // for what is no board

    enum ReplyKind : quint8 {
        Status = 1,
        WideStatus = 2,
        Empty = 3,
        Acknowledged = 4,
        Information = 9,
        HighSpeed = 10
    };

    int number() const { return m_number; }
    QByteArray reply(quint8 kind, QByteArrayView data = {}) const;

private:
    virtual bool takesForPoll(QByteArrayView) const { return true; } // of a frame with the mark of one
    virtual Frames poll() = 0;
    virtual Frames carryOut(QByteArrayView frame) = 0; // anything but a poll

    Frames respond(QByteArrayView frame, bool isPoll);
    void notePoll();
    std::chrono::microseconds pickTime(int shortest, int longest);

    int m_number;
    QByteArray m_tag;
    std::array<int, 256> m_heard{};
    std::array<QByteArray, 256> m_lastRequests;
    std::chrono::steady_clock::time_point m_lastPoll = std::chrono::steady_clock::now();
    std::chrono::nanoseconds m_longestPollGap{0};
    std::minstd_rand m_random;
};

} // namespace simulator
