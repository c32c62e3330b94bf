#pragma once

#include "calibration/core/auxiliary/auxinputs.h"
#include "widgets/views/table.h"

namespace calibration {

// The inputs of one panel with what they read now.
class AuxGridModel : public widgets::TableModel
{
public:
    explicit AuxGridModel(QStringView offsetMask);

    void showPanel(const records::AiPanelParam &panel, AuxPanel place);
    // Nothing while the board doesn't answer.
    void showReadings(const records::AiBoardParam &board, int panel, const std::optional<RawInputs> &raw);

private:
    static std::vector<widgets::Column> columnsOf(const AuxGridModel *model, QStringView offsetMask);

    records::AiPanelParam m_panel{};
    int m_firstInput = 0; // of all boards
    std::optional<std::array<quint16, records::auxInputsPerPanel>> m_raw;
    std::optional<AuxValues> m_values;
};

} // namespace calibration
