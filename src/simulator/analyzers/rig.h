#pragma once

#include "formats/fra/frafile.h"
#include "records/forward.h"
#include "simulator/fra/controller.h"
#include "simulator/mux/muxcontroller.h"
#include "simulator/potentiostat/potentiostat.h"
#include "simulator/solartron/unit1470.h"

#include <QMap>

namespace simulator {

// An analyzer of unit type 2 to 6 behind two multiplexer controllers, and the cells at their relays. Each
// type has addresses of its own, so one of each can stand side by side.
class AnalyzerRig
{
public:
    static constexpr int cellCount = 16;
    static constexpr formats::FraType types[] = {formats::FraType::InHouse, formats::FraType::ParStat,
                                                 formats::FraType::Solartron1260,
                                                 formats::FraType::Solartron1470, formats::FraType::ModuLab};

    static Result<std::unique_ptr<AnalyzerRig>> start(formats::FraType type,
                                                      MuxController::Kind muxes = MuxController::Kind::Eight);

    // The keys of its section in System.ini, with controllers of eight.
    static QMap<QString, QString> settingsOf(formats::FraType type);
    // Puts the simulated libraries of types 3 and 6, which lie beside the running program, into a root folder
    // that has none.
    static Result<void> installLibraries(const QString &rootFolder);
    static CellImpedance cell(int MuxChan);

    std::vector<records::TClient> clients() const; // for serveAddresses
    std::vector<PeerHost *> devices() const;       // whose switches are to be thrown

    quint64 relays() const;                                  // a bit for each cell that is connected
    bool hasJoinedCells() const { return m_hasJoinedCells; } // the analyzer has found two at once
    bool isMeasuring() const;
    void allowPoints(std::size_t count);

private:
    AnalyzerRig(formats::FraType type, MuxController::Kind muxes) : m_type(type), m_muxes(muxes) {}

    Result<void> startAnalyzer();
    std::optional<CellImpedance> connectedCell();

    formats::FraType m_type;
    MuxController::Kind m_muxes;
    std::atomic<bool> m_hasJoinedCells = false;

public:
    // Those that its type has. Each one's thread uses those before it.
    std::vector<std::unique_ptr<SimulatedMuxController>> muxControllers;
    std::unique_ptr<SimulatedFraController> inHouse;
    std::unique_ptr<SimulatedPotentiostat> potentiostat;
    std::unique_ptr<Simulated1470> unit1470;
    std::unique_ptr<SimulatedGpibConverter> converter;
};

} // namespace simulator
