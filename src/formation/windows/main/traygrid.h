#pragma once

#include "formation/core/model.h"
#include "widgets/views/tilegrid.h"

namespace formation {

struct StatusColor {
    const char *text;
    QColor color;
};
// In the order of the legend. A tray in any other status is mixed.
const std::vector<StatusColor> &statusColors();
QColor inkOn(const QColor &ground);

// The tray locations as they stand in the laboratory.
class TrayGrid : public widgets::TileGrid
{
    Q_OBJECT

public:
    explicit TrayGrid(const SystemState &state);

    void refresh();
    // Of the location with the focus, whether it is in use or not.
    TrayPlace currentPlace() const;
    void setCurrentPlace(TrayPlace place);
    void selectNone();

private:
    const SystemState &m_state;
};

} // namespace formation
