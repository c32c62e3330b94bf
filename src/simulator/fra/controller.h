#pragma once

#include "formats/fra/binaryfiles.h"
#include "records/devices/fraunit.h"
#include "simulator/common/impedance.h"
#include "simulator/common/peer.h"
#include "simulator/fra/fileservice.h"

#include <deque>

namespace simulator {

// The in-house FRA controller. In a sweep it has a point ready for each inquiry, and hands it out once.
// After a power cycle it measures nothing until its system has been set.
class FraController final : public Peer
{
public:
    static constexpr quint16 usualPort = 5001;
    static constexpr quint16 commandVersion = 0x0102, experimentVersion = 0x0304;

    struct Message {
        quint16 type = 0, subType = 0;
        QByteArray data;
    };

    explicit FraController(quint32 address, quint16 port = usualPort) : Peer(address, {.udp = {port}}) {}

    std::array<CellImpedance, 32> cells; // at its own multiplexer
    // In their place, what outside relays connect. Without a cell the sweep ends in a problem.
    CellSource outsideCell;

    records::FraState state = records::FraState::Idle;
    records::FraProblem problem = records::FraProblem::None;
    std::size_t pointsAllowed = SIZE_MAX; // of a sweep; it dwells on the next one
    bool completesWithLastPoint = false;  // rather than in the status after it
    bool wantsDownload = false;
    bool refusesLoad = false, refusesStart = false;
    std::deque<Message> nextAnswers; // in place of the true ones; their requests are not carried out

    FraFileService fileService;
    formats::FraLoadBlock loaded;
    std::vector<Message> requests; // all but inquiries, activity checks and data blocks; the oldest first

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    void restart() override;

    std::optional<Message> answer(const Message &request);
    Message inquiry();
    Message control(quint16 command);
    bool start();
    std::optional<CellImpedance> connectedCell() const;
    records::TFRA01_Recv status() const;
    records::TFRA01_Recv measure(const CellImpedance &cell, double hertz) const;

    bool m_isFraSystem = true;
    std::vector<double> m_frequencies;
    std::size_t m_nextPoint = 0;
    Clock::time_point m_started = Clock::now();
};

using SimulatedFraController = NetworkedPeer<FraController>;

} // namespace simulator
