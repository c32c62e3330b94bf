#pragma once

#include "platform/bytes.h"

#include <QByteArray>

#include <array>
#include <optional>

namespace fralib {

struct MessageCode {
    quint16 MsgType = 0;
    quint16 SubType = 0;
    bool operator==(const MessageCode &) const = default;
};

using TRawData = std::array<char, 2048>;

// Only the valid bytes of Data travel.
struct TBasicMessage {
    MessageCode code;
    quint16 TotSize = 0;
    TRawData Data{};

    QByteArrayView data() const { return {Data.data(), qsizetype(Data.size())}; }
};
static_assert(sizeof(TBasicMessage) == 2054 && offsetof(TBasicMessage, Data) == 6);

QByteArray MessageToBytes(MessageCode code, QByteArrayView data);
// Nothing for a datagram without a whole header.
std::optional<TBasicMessage> messageOf(QByteArrayView datagram);

// A request and the answer that it calls for.
struct Request {
    enum class Answered { Anyhow, WithData, WithoutData };

    MessageCode sent;
    MessageCode answer;
    Answered answered = Answered::Anyhow;
};

namespace request {

using enum Request::Answered;

inline constexpr Request fileInfo{{100, 2}, {100, 3}, WithData};
inline constexpr Request fileTransfer{{100, 4}, {100, 5}, WithData};
inline constexpr Request fileSetTime{{100, 6}, {100, 7}, WithData};
inline constexpr Request fileSetMode{{100, 8}, {100, 9}, WithData};
inline constexpr Request fileDelete{{100, 10}, {100, 11}, WithData};
inline constexpr Request fileRename{{100, 16}, {100, 17}, WithData};
inline constexpr Request switchToReadWrite{{100, 20}, {100, 21}, WithData};
inline constexpr Request switchToReadOnly{{100, 22}, {100, 23}, WithData};
inline constexpr Request setCalFile{{100, 24}, {100, 25}, WithData};
inline constexpr Request activity{{102, 0}, {103, 1}};
inline constexpr Request setSystem{{104, 0}, {105, 1}};
inline constexpr Request commandVersion{{106, 2}, {107, 3}};
inline constexpr Request experimentVersion{{106, 4}, {107, 5}};
inline constexpr Request inquire{{2002, 0}, {2003, 1}};
inline constexpr Request wavePoint{{2002, 1}, {2003, 13}};
inline constexpr Request setMux{{2004, 0}, {2005, 0}, WithData};
inline constexpr Request load{{2006, 0}, {2007, 0}, WithData};
inline constexpr Request start{{2008, 0}, {2009, 1}, WithoutData};
inline constexpr Request suspend{{2008, 2}, {2009, 3}, WithData};
inline constexpr Request resume{{2008, 4}, {2009, 5}, WithData};
inline constexpr Request stop{{2008, 6}, {2009, 7}, WithoutData};
inline constexpr Request sampleVoltage{{2008, 8}, {2009, 9}, WithoutData};
inline constexpr Request restartExperiment{{2012, 0}, {2012, 0}};
inline constexpr Request restartCommands{{0xFFFF, 0xFFFF}, {0xFFFF, 0xFFFF}};

constexpr Request testMode(quint16 test)
{
    return {{2010, test}, {2011, 11}};
}

} // namespace request

} // namespace fralib
