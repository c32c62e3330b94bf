#pragma once

#include "simulator/common/impedance.h"
#include "simulator/common/lines.h"
#include "simulator/common/peer.h"

#include <map>

namespace simulator {

// The instrument behind the simulated libraries of a ParSTAT and a ModuLab, in simulator/libraries. It
// measures a point each time that it is asked for its state.
//
// A request is a line with a word and perhaps a blank and a text; so is the answer, which begins with "!"
// when it is an error. "Sweep" takes the fields of a ParSTAT's experiment.
class Potentiostat final : public Peer
{
public:
    static constexpr quint16 port = 57600;
    static constexpr int usualId = 4711;
    static constexpr quint32 firstUsbAddress =
        0x7F000101; // 127.0.1.1: what USB would find, one after the other
    enum State { Idle, Finished, Running, Failed };
    // The answer to "Point N" has them in this order.
    enum Value { Seconds, Volts, Amperes, Range, Hertz, Real, Imaginary, AcVolts, AcAmperes, valueCount };

    Potentiostat(quint32 address, CellSource cell) : Peer(address, {.tcp = {port}}), m_cell(std::move(cell))
    {}

    int id = usualId;
    bool isParStat4000 = false, hasBooster = false;
    State state = Idle;
    std::size_t pointsAllowed = SIZE_MAX; // of a sweep; it dwells on the next one
    std::size_t pointsAtOnce = 1;
    double range = 2;
    std::optional<double> acAmperes;  // in place of the true one
    std::map<QByteArray, int> errors; // so many of the requests that begin like this fail

    QByteArrayList requests; // all but those for its state and points

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    void restart() override { state = Idle; }

    QByteArray answer(const QByteArray &request);
    QByteArray control(const QByteArray &word, const QByteArray &text);
    void measure();

    CellSource m_cell;
    LineBuffer m_lines;
    std::vector<double> m_frequencies;
    double m_amplitude = 0;
    QByteArrayList m_points;
};

using SimulatedPotentiostat = NetworkedPeer<Potentiostat>;

} // namespace simulator
