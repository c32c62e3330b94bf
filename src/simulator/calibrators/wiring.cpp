/*
 * Switches what the meter sees and what the channels feel together. Each switch sets the voltage
 * on the boards first and then exchanges the leads, which input() evaluates.
 */
#include "simulator/calibrators/wiring.h"

namespace simulator {

void Wiring::connectShunt(double ohms)
{
    setVoltage(std::nullopt);
    change(leadsTo(m_boards, ohms));
}

void Wiring::connectSource(double volts)
{
    setVoltage(volts);
    change([volts] { return Meter::Input{.volts = volts}; });
}

void Wiring::disconnect()
{
    setVoltage(std::nullopt);
    change(m_usual);
}

Meter::Input Wiring::input() const
{
    // Copies the leads under the lock but calls them after its release, so a slow reading doesn't
    // hold up a switch.
    const auto leads = [this] {
        const std::scoped_lock lock(m_mutex);
        return m_leads;
    }();
    return leads();
}

void Wiring::setVoltage(std::optional<double> volts)
{
    // Auxiliary inputs get 0 V when no source is connected, whereas channels get an empty value.
    for (SimulatedAuxBoard *board : m_auxBoards)
        board->with([&](AuxBoard &inputs) { inputs.connectSource(volts.value_or(0)); });
    for (SimulatedBoard *hosted : m_boards) {
        hosted->with([&](Board &board) {
            for (int position = 0; position < board.channelCount(); ++position)
                board.channel(position).appliedVolts = volts;
        });
    }
}

void Wiring::change(Meter::Leads leads)
{
    const std::scoped_lock lock(m_mutex);
    m_leads = std::move(leads);
}

} // namespace simulator
