#pragma once

#include "calibration/core/link/commands.h"
#include "records/devices/auxiliary.h"

// The auxiliary inputs as they are calibrated and edited. Boards, panels and inputs count from 0, and the
// operator reads them from 1.
namespace calibration {

namespace PanelKind = records::PanelKind;

QStringList auxKindNames(); // by PanelKind
QStringList thermocoupleNames();

QString unitOf(const records::AiParam &input);
// At most three characters are kept. An empty text is no unit.
void setUnit(records::AiParam &input, const QString &unit);

// They are kept behind the input's description.
struct CalLimits {
    qint16 CalHigh = 0, CalLow = 0;
};
CalLimits calLimitsOf(const records::AiParam &input);
void setCalLimits(records::AiParam &input, CalLimits limits);

// From 0, of a list such as "1 - 4,9".
std::vector<int> auxInputsIn(const QString &list);
// Refuses a list without any.
Result<void> checkAuxInputs(const QString &list);

// The new values, beside those in force that the tester's files and boards have. What a test needs isn't
// changed.
class AuxInputs
{
public:
    explicit AuxInputs(Tester &tester) : m_tester(tester) { discard(); }

    const records::AiBoardParam &editedBoard(int board) const { return m_boards[board]; }
    const records::AiPanelParam &inForce(AuxPanel place) const;
    const records::AiPanelParam &edited(AuxPanel place) const
    {
        return m_boards[place.board].Panel[place.panel];
    }
    records::AiPanelParam &edit(AuxPanel place) { return m_boards[place.board].Panel[place.panel]; }

    bool hasChanges() const;
    // Where they aren't in force, such as "board 1, panel 2, position(s) 3,4".
    QStringList newCalibrations() const;
    void discard();

    // The new values of these inputs come into force, in the file. Refuses a panel without a type, and inputs
    // that don't exist or have no unit.
    Result<void> save(AuxPanel place, const QString &list);
    Result<void> saveAll();
    // The panel's type comes into force, with its thermocouples or thermistor equation. Its inputs stay.
    Result<void> saveType(AuxPanel place);

private:
    using Change = std::function<void(records::AiBoardParam &)>;
    Result<void> store(int board, const Change &change);

    Tester &m_tester;
    platform::Array<records::AiBoardParam> m_boards;
};

using RawInputs = std::array<double, records::auxInputsPerBoard>; // words, or their averages
// Nothing when the board didn't answer with its inputs.
std::optional<RawInputs> rawInputsIn(const Answer &answer, const records::AiBoardParam &board);

// Of one panel, in the inputs' units. A thermistor that has no value reads 0; a panel without sensors has
// none.
using AuxValues = std::array<double, records::auxInputsPerPanel>;
std::optional<AuxValues> auxValues(const records::AiBoardParam &board, int panel, const RawInputs &raw);

} // namespace calibration
