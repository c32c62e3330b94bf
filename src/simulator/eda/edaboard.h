#pragma once

#include "simulator/common/host.h"
#include "simulator/common/impedance.h"

#include <optional>

namespace simulator {

// The impedance analyzer board with its multiplexer. It has a point ready for each poll, and repeats it until
// it is acknowledged. After a reset it wants its boot program and then the nine segments of its DSP program.
class EdaBoard final : public Device
{
public:
    EdaBoard();

    void reset() override;
    bool isMeasuring() const { return m_state == State::Active; }

    std::array<CellImpedance, 8> cells;
    std::optional<int> selected;          // the cell that its relays connect
    qint32 testStatus = 0;                // any other is a problem or a phase, and holds the sweep up
    std::size_t pointsAllowed = SIZE_MAX; // of a sweep; it dwells on the next one
    bool tellsOfLastPoint = false;        // until it has the next one, also at rest

    std::vector<int> lostCommands;    // each gets lost once
    std::vector<QByteArray> commands; // all but the polls and file blocks, the oldest first
    QByteArray dspProgram;

private:
    enum class Stage { Booted, WantsSegment, Loaded, Running };
    enum class State : quint8 { Active = 2, Complete = 4, Idle = 5, DataPointReceived = 6 };

    bool takesForPoll(QByteArrayView frame) const override;
    Frames poll() override;
    Frames carryOut(QByteArrayView frame) override;

    void takeBlock(QByteArrayView frame, bool isLast);
    void takeCommand(QByteArrayView frame);
    QByteArray statusData() const;
    QByteArray pointData() const;

    Stage m_stage = Stage::Running;
    int m_segment = 1;
    State m_state = State::Idle;
    float m_amplitude = 0;
    std::vector<double> m_frequencies;
    std::size_t m_nextPoint = 0;
    bool m_wantsAcknowledgement = false;
};

using SimulatedEdaBoard = Hosted<EdaBoard>;

} // namespace simulator
