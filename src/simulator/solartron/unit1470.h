#pragma once

#include "simulator/solartron/converter.h"

namespace simulator {

// The 1470 cell test unit. Its programme rests for one state report, and then holds the cell until it is
// told to go on.
class Unit1470 final : public Peer
{
public:
    static constexpr quint16 usualPort = 1470;

    Unit1470(quint32 address, CellSource cell);

    // What an analyzer reads at its outputs, with the errors that its calibration describes.
    std::optional<GpibConverter::Channels> outputsAt(double hertz) const;
    bool isRunning() const { return m_step != Step::None; }
    void endProgramme(); // as if a limit were reached

    bool withholdsCalibration = false;
    bool isTerse = false;    // answers only requests, and sends the calibration behind another frame
    QByteArrayList commands; // all but the requests for its state

private:
    enum class Step : quint8 { None, Rest, Hold, LastRest };

    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    void restart() override;

    QByteArray answer(const QByteArray &command);
    QByteArray carryOut(const QByteArray &command);
    QByteArray stateReport();
    void enter(Step step);

    CellSource m_cell;
    QByteArray m_received;
    QByteArray m_news; // tags that have not been reported
    Step m_step = Step::None;
    int m_range = 1;
};

using Simulated1470 = NetworkedPeer<Unit1470>;

} // namespace simulator
