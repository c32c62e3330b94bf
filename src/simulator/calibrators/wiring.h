#pragma once

#include "simulator/auxboard/auxboard.h"
#include "simulator/meter/meter.h"

namespace simulator {

// The leads between channels, shunts, voltage sources and meters, as the calibration equipment switches them.
// Any thread may call. The boards must outlive it.
class Wiring
{
public:
    // While nothing is switched, the leads lie across a shunt of that size.
    Wiring(std::vector<SimulatedBoard *> boards, double shuntOhms, std::vector<SimulatedAuxBoard *> auxBoards)
        : m_boards(std::move(boards)),
          m_auxBoards(std::move(auxBoards)),
          m_usual(leadsTo(m_boards, shuntOhms)),
          m_leads(m_usual)
    {}

    void connectShunt(double ohms);
    void connectSource(double volts); // to all channels and auxiliary boards
    void disconnect();

    Meter::Input input() const;

private:
    void setVoltage(std::optional<double> volts);
    void change(Meter::Leads leads);

    std::vector<SimulatedBoard *> m_boards;
    std::vector<SimulatedAuxBoard *> m_auxBoards;
    Meter::Leads m_usual;
    mutable std::mutex m_mutex;
    Meter::Leads m_leads;
};

} // namespace simulator
