#pragma once

#include "formation/core/model.h"
#include "formation/core/settings.h"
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
    TrayGrid(const SystemState &state, const TShellSettings &settings);

    void refresh();
    // Of the location with the focus, whether it is in use or not.
    TrayPlace currentPlace() const;
    void setCurrentPlace(TrayPlace place);
    void selectNone();

private:
    widgets::Tile tileOf(const Tray &tray) const;

    const SystemState &m_state;
    const TShellSettings &m_settings;
};

} // namespace formation
