/*
 * Declares the readings window for smart-battery positions together with the unit accessor beside
 * it. The base class ReadingsWindow drives it through private overrides that supply the summary,
 * the header request, the scan list refresh and the redraw.
 */
#pragma once

#include "engine/base/unit.h"
#include "engine/devices/smbdetails/texts.h"
#include "engine/watchdogs/events.h"

class QProgressBar;

namespace engine::devices {

Unit &smbDetailsUnit();

// The readings of the older boards.
class TShowSMBForm : public smb::ReadingsWindow
{
public:
    explicit TShowSMBForm(int TestChan);

private:
    smb::PositionSummary summaryOf(SmbPlace place) const override;
    void getHeader() override;
    void refreshScanList() override;
    void restartScan();

    void refresh() override;
    void showPosition();
    void showFields();
    void showReadings();

    QLineEdit *BusTEdit = nullptr;
    QProgressBar *ProgressBar = nullptr;
    watchdogs::TickGuard m_guard;
};

} // namespace engine::devices
