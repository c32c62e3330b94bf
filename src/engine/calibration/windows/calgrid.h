#pragma once

#include "engine/calibration/runs/auxprocessor.h"
#include "engine/calibration/runs/calsheet.h"
#include "engine/calibration/windows/fields.h"

namespace engine::calibration {

// The present and the new constants, over the stamps of the last calibrations.
class CalGrid : public QWidget
{
public:
    CalGrid(CalSheet &sheet, const AuxProcessor &processor);

    void refresh();

private:
    CalSheet &m_sheet;
    widgets::TableModel *m_model;
    std::array<Field *, 3> m_stamps;
};

} // namespace engine::calibration
