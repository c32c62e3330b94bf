#pragma once

#include "engine/base/neighbours/exec.h"
#include "engine/base/recording/datapaths.h"
#include "engine/library/linkedengine.h"
#include "platform/bytes.h"
#include "platform/network/ethernet.h"
#include "testing/bench/bench.h"

#include <numeric>

namespace test {

// A reply as it travels over raw Ethernet.
inline QByteArray replyFrame(int board, int kind, const QByteArray &data)
{
    return "RETSAMB000" + QByteArray(1, char('0' + board)) + '0' + '\0' + char(kind) + data;
}

inline QByteArray words(std::initializer_list<quint16> values)
{
    return QByteArrayView(std::as_bytes(std::span(values))).toByteArray();
}

inline std::vector<int> upTo(int last)
{
    std::vector<int> numbers(last);
    std::iota(numbers.begin(), numbers.end(), 1);
    return numbers;
}

// A procedure of one charge step, as a board holds it.
struct Charge {
    static constexpr quint16 stepsAddress = 1024, singleStepAddress = 976, conditionsAddress = 3072;
    static constexpr quint16 maxRate = 0;

    quint16 ticks = 60000;
    quint16 ticksPerReport = 10;

    QByteArray steps() const { return words({0x0101, 0x8000, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0, 7}); }

    QByteArray conditions() const
    {
        const auto list = [](char type, quint16 value, char nextStep) {
            return (QByteArray(1, type) + '\1' + words({value, 0, 0, 0}) + nextStep).leftJustified(64, 0);
        };
        return list(1, ticks, 2) + list(ticksPerReport == maxRate ? 47 : 1, ticksPerReport, 0);
    }

    // Without the engine's help.
    void startOn(simulator::SimulatedBoard &board, int position, quint16 address = stepsAddress) const
    {
        board.with([&](simulator::Board &inside) {
            inside.channel(position).write(address, steps());
            inside.channel(position).write(conditionsAddress, conditions());
            inside.channel(position).start();
        });
    }
};

// Polls as a front end does.
inline bool pollsUntil(const std::function<bool()> &condition)
{
    return eventually([&] {
        MainPollTester(0);
        return condition();
    });
}

// A channel's status block, by the offsets of the wire.
struct Block {
    int key = 0;
    int RF1 = 0;
    int RF2 = 0;
    qint32 recordNumber = 0;
    quint16 voltage = 0;

    QByteArray bytes() const
    {
        QByteArray block(256, 0);
        block[0] = char(key);
        block[1] = char(RF1);
        block[2] = char(RF2);
        block.replace(10, 2, platform::bytesOf(voltage));
        return block.replace(222, 4, platform::bytesOf(recordNumber));
    }
};

class LinkBench : public Bench
{
public:
    explicit LinkBench(const TesterSetup &setup = {}) : Bench(engine::linkedApi(), setup)
    {
        settings.LogNormalEvents = records::wordTrue;
    }

    void open()
    {
        ASSERT_EQ(InitLAN(adapter, sysPath.toLatin1()), 1);
        initialize();
        engine::neighbours::exec().ExecuteAll = [] {}; // long steps would have the boards polled once more
        LoadPosXX();
    }

    // Gives the channel a data file without headers.
    void giveDataFile(int channel) { putFile(dataFile(channel), {}); }

    QList<QByteArray> storedRecords(int channel)
    {
        const QByteArray file = contentOf(dataFile(channel));
        QList<QByteArray> result;
        for (qsizetype at = 0; at < file.size(); at += 264)
            result << file.mid(at + 8, 256);
        return result;
    }

    std::vector<int> recordNumbers(int channel)
    {
        std::vector<int> numbers;
        for (const QByteArray &record : storedRecords(channel))
            numbers.push_back(platform::valueAt<qint32>(record, 222));
        return numbers;
    }

    int stat(int channel) const { return int(stateOf(channel)); }

private:
    static QString dataFile(int channel)
    {
        return engine::base::ActiveDataFilePath("Cell." + engine::base::FormatChannelNumber(channel));
    }
};

// The bytes of a request from the command byte on that are not zero.
using Bytes = std::map<int, int>;

inline Bytes parametersOf(const QByteArray &request)
{
    Bytes bytes;
    for (int offset = 16; offset < request.size(); ++offset) {
        if (request[offset])
            bytes[offset] = quint8(request[offset]);
    }
    return bytes;
}

// The last request with this command that a simulated board has heard, with its length in front.
inline QByteArray lastRequest(auto &board, int command)
{
    const QByteArray frame =
        board.with([&](simulator::Device &inside) { return inside.lastRequest(quint8(command)); });
    return words({quint16(frame.size())}) + frame;
}

inline int heard(auto &board, int command)
{
    return board.with([&](simulator::Device &inside) { return inside.heard(quint8(command)); });
}

// The boards' end of the raw Ethernet cable. What is sent from here waits for the tester's next poll.
class Cable
{
public:
    void send(const QByteArray &frame) { must(m_port.send(frame)); }
    void send(int board, const Block &block) { send(replyFrame(board, 1, block.bytes())); }
    void acknowledge(int board) { send(replyFrame(board, 4, QByteArray(50, 0))); }

    // Sends the frames as soon as the next request has come, from a thread that the result waits for.
    [[nodiscard]] static std::jthread answerNextRequest(QList<QByteArray> frames)
    {
        return std::jthread([frames, cable = Cable()]() mutable {
            must(cable.m_port.receive(std::chrono::seconds(20)));
            for (const QByteArray &frame : frames)
                cable.send(frame);
        });
    }

    // The requests since the last call, behind two bytes in place of the length word.
    QList<QByteArray> requests()
    {
        QList<QByteArray> frames;
        for (QByteArrayView frame; !(frame = must(m_port.receive(std::chrono::milliseconds(30)))).isEmpty();)
            frames << QByteArray(2, 0).append(frame);
        return frames;
    }

private:
    platform::EthernetPort m_port = must(platform::EthernetPort::open("boards0"));
};

} // namespace test
