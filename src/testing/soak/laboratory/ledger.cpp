/*
 * Puts a listener between a simulated board and its wire. It hands requests and replies on
 * unchanged, and notes in the board's ledger the data points sent, the gaps between requests and
 * the waits for a processor. It takes no lock, since one thread alone writes to a ledger.
 */
#include "testing/soak/laboratory/ledger.h"

#include "platform/bytes.h"
#include "records/status.h"
#include "simulator/common/device.h"
#include "testing/soak/programs/processoruse.h"

namespace soak {
namespace {

// A reply
constexpr int senderAt = 10, kindAt = 13, blockAt = 14;
constexpr char channelReply = 1;

constexpr double shortestNotedWait = 0.001;

class TappedWire final : public simulator::Wire
{
public:
    TappedWire(std::unique_ptr<Wire> wire, int board, BoardLedger &ledger)
        : m_wire(std::move(wire)), m_sender(char('0' + board)), m_ledger(ledger)
    {}

    Result<QByteArrayView> receive(std::chrono::microseconds wait) override
    {
        // Made here and not in the constructor, because "thread-self" has to mean the board's
        // thread.
        if (!m_processorUse)
            m_processorUse.emplace("thread-self");
        Result<QByteArrayView> request = m_wire->receive(wait);
        const Period waited = m_processorUse->take().waited;
        if (request && !request->isEmpty()) {
            if (waited.length() > shortestNotedWait)
                m_ledger.waits.push_back(waited);
            // Braces are evaluated from left to right: the old time becomes the start while now()
            // is stored, and the stored time is then read as the end.
            const Period gap{std::exchange(m_ledger.lastRequest, now()), m_ledger.lastRequest};
            // This still tells of the request before; it is false at first, so no gap counts from
            // time 0.
            if (m_wasPolled)
                m_ledger.gaps.push_back(gap);
            m_wasPolled = platform::valueAt<quint16>(*request, simulator::commandAt) == simulator::pollMark;
        }
        return request;
    }

    Result<void> send(QByteArrayView frame) override
    {
        // The length is checked first, so that the block and the bytes before it can be read.
        if (frame.size() >= blockAt + qsizetype(sizeof(records::chInfoType)) && frame[kindAt] == channelReply)
            note(platform::valueAt<records::chInfoType>(frame, blockAt), frame[senderAt] == m_sender);
        return m_wire->send(frame);
    }

private:
    void note(const records::chInfoType &block, bool isWhole)
    {
        if (block.RF1 & simulator::statusClass)
            return;
        const PointKey key{block.cycle, block.Rec_Number, qint64(block.test_time)};
        // Channel 13 goes to position 5. A block under another sender is noted too, but not as
        // whole.
        m_ledger.points[block.Chan % BoardLedger::positions].push_back({key, now(), block.RF2, isWhole});
    }

    std::unique_ptr<Wire> m_wire;
    char m_sender;
    BoardLedger &m_ledger;
    std::optional<ProcessorUse> m_processorUse; // by the board's thread
    bool m_wasPolled = false;
};

} // namespace

std::unique_ptr<simulator::Wire> tapped(std::unique_ptr<simulator::Wire> wire, int board, BoardLedger &ledger)
{
    return std::make_unique<TappedWire>(std::move(wire), board, ledger);
}

} // namespace soak
