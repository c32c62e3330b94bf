#include "calibration/windows/channels/channeltab.h"

namespace calibration {

Tab *makeChannelTab(Session &session)
{
    return new Tab("Maintenance", session);
}

} // namespace calibration
