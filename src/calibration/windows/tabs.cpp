/*
 * Lists the pages of the main window in their order, each as a title with the function that makes
 * the page for a session.
 */
#include "calibration/windows/auxiliary/auxiliarytab.h"
#include "calibration/windows/boards/boardtab.h"
#include "calibration/windows/calibrate/calibratetab.h"
#include "calibration/windows/channels/channeltab.h"
#include "calibration/windows/equipment/equipmenttab.h"
#include "calibration/windows/verification/verificationtab.h"

namespace calibration {

std::span<const TabEntry> tabEntries()
{
    // Static, because the returned span only points at the entries, which have to outlive the
    // call.
    static constexpr TabEntry entries[] = {
        {"Channel Settings", makeChannelTab},
        {"Controller Board Settings", makeBoardTab},
        {"Calibrate", makeCalibrateTab},
        {"Calibration Settings", makeEquipmentTab},
        {"Verification Settings", makeVerificationTab},
        {"Auxiliary Inputs", makeAuxiliaryTab},
    };
    return entries;
}

} // namespace calibration
