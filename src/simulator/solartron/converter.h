#pragma once

#include "simulator/common/impedance.h"
#include "simulator/common/lines.h"
#include "simulator/common/peer.h"

#include <map>

namespace simulator {

// A GPIB converter with a 1260 analyzer at address 2, and a 1287 interface at address 4. The 1260 measures
// through the 1287 while that polarises the cell, or else through a 1470.
class GpibConverter final : public Peer
{
public:
    struct Channels {
        std::complex<double> voltage, current;
    };

    GpibConverter(quint32 address, CellSource cell);

    // What a 1470 passes on at a frequency; nothing unless it holds a cell.
    std::function<std::optional<Channels>(double hertz)> through1470;

    bool isPolarising = false;
    std::size_t pointsAllowed = SIZE_MAX; // frequencies of a sweep; it dwells on the next one
    QByteArray lineEnd = "\r\n";
    // By query, in place of the true ones; "SI" stands for results. An empty one is no answer.
    std::map<QByteArray, QByteArrayList> nextAnswers;
    int lateReadings = 0; // so many "DO" are answered after the faults' delay

    QByteArrayList commands; // all but the status polls and reads

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    void restart() override;

    QByteArray carryOut(const QByteArray &line);
    QByteArray tell1287(const QByteArray &command);
    QByteArray tell1260(const QByteArray &command);
    void finishMeasurement();
    QByteArray result() const;
    QByteArray orNextAnswer(const QByteArray &query, const QByteArray &answer);

    CellSource m_cell;
    LineBuffer m_lines;
    int m_addressed = 0;
    std::map<int, QByteArray> m_outputs; // by address: what waits to be read
    double m_shunt = 0.1, m_hertz = 0;
    std::size_t m_pointsBegun = 0;
    double m_lastMeasuredHertz = 0;
    bool m_isMeasuring = false;
    int m_secondsLeft = 0; // of the measurement, which takes a whole period
    QByteArray m_source;
};

using SimulatedGpibConverter = NetworkedPeer<GpibConverter>;

} // namespace simulator
