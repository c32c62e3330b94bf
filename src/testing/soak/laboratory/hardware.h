#pragma once

#include "simulator/auxboard/auxboard.h"
#include "simulator/board/simulatedboard.h"
#include "simulator/can/gateway.h"
#include "simulator/chamber/modbuschamber.h"
#include "simulator/fra/controller.h"
#include "simulator/smb4/server.h"
#include "testing/soak/laboratory/ledger.h"
#include "testing/soak/laboratory/workload.h"

namespace soak {

// The simulated boards and devices. The channel boards write into the ledgers, one each.
class Hardware
{
public:
    Hardware(const Plan &plan, std::vector<BoardLedger> &ledgers);

    bool isRunning(int channel) const; // or waits for the PC to let it go on

    // Tells which channels discharge though their chamber isn't at its set point. To be called all the time.
    QStringList lookAtChambers();
    // How often each has reached it, at least
    int chamberCycles() const { return *std::ranges::min_element(m_chamberCycles); }

    std::vector<std::unique_ptr<simulator::SimulatedBoard>> boards;
    std::vector<std::unique_ptr<simulator::LaboratoryChamber>> chambers;

private:
    std::array<int, soak::chambers> m_chamberCycles{};
    std::array<bool, soak::chambers> m_discharges{};
    std::list<simulator::SimulatedAuxBoard> m_auxBoards;
    std::unique_ptr<simulator::SimulatedSmb4Server> m_batteries;
    std::unique_ptr<simulator::SimulatedCanGateway> m_gateway;
    std::unique_ptr<simulator::SimulatedFraController> m_analyzer;
};

} // namespace soak
