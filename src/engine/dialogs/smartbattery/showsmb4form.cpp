/*
 * Shows the readings of SMB4 positions and lets the operator send their scan lists again.
 * refresh() fetches the selected position's data from smb4ReadingsOf each time, and summaryOf
 * supplies the short form for a position. The window keeps no readings of its own beyond what its
 * widgets display. One export opens the window and, when called again, closes it.
 */
#include "engine/dialogs/smartbattery/showsmb4form.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/availability.h"
#include "engine/devices/smb4/setup/assignment.h"
#include "engine/devices/smb4/smb4link.h"
#include "engine/dialogs/smartbattery/smb4readings.h"
#include "platform/messages.h"
#include "widgets/windows/windowslot.h"

namespace engine::dialogs {
namespace {

using namespace devices::smb4;
using platform::Button;
using SmbPlace = devices::smb::Place;

constexpr int showPlace = 1260; // that of the older boards' window

constinit UnitOf<widgets::WindowSlot> slot;

void restartScan(SmbPlace place)
{
    // The list goes first, so that the scanning started next works from it.
    sendModuleList(place);
    StartScanning(place.board, place.position);
}

void restartAllScans()
{
    if (platform::ask({.text = "Are you sure you want to refresh ALL Scanlists?",
                       .severity = platform::Severity::Warning,
                       .buttons = {Button::Ok, Button::Cancel}})
        != Button::Ok)
        return;
    // Rows number the positions across all boards, and placeOfRow turns each into board and
    // position. Positions without a channel are included.
    for (int row = 0; row < boardCount() * records::smbPositionsPerBoard; ++row)
        restartScan(placeOfRow(row));
}

class TShowSMB4Form : public ReadingsWindow
{
public:
    explicit TShowSMB4Form(int TestChan) : ReadingsWindow("ShowSMB4Form", boardCount())
    {
        setWindowTitle("Smart Battery Readings SMB4");
        RefreshAllBtn = addButton("RefreshAllBtn", "Refresh ALL Scanlist", restartAllScans);
        // The button has to exist before a position is selected, because refresh() uses it.
        SelectPosition(TestChan);
    }

private:
    void refresh() override;
    void showReadings(const Smb4Readings &readings);
    PositionSummary summaryOf(SmbPlace place) const override { return smb4SummaryOf(place); }
    void getHeader() override { ReadHeader(place().board, place().position); }
    void refreshScanList() override { restartScan(place()); }

    QPushButton *RefreshAllBtn;
};

void TShowSMB4Form::refresh()
{
    showBoards();
    const std::optional<int> channel = firstChannelOn(place());
    const records::TSMB4PosSettings &list = setupOf(place()).SMB4Setup.Settings;
    const bool hasFields = channel && list.num_fields > 0;
    // Without a channel or fields the window takes the layout of SmbAndI2c.
    const int bus = hasFields ? list.bus_type : +SmbAndI2c;
    showBusType(bus);
    // hasFields implies a channel, so the channel is read only when there is one.
    GetHeaderBtn->setEnabled(hasFields && base::isAvailable(*channel));
    RefreshAllBtn->setVisible(!isOnPositionPage() && (bus == SmbAndI2c || bus == Hdq8));
    if (channel) {
        showReadings(smb4ReadingsOf(place()));
    } else {
        // The field lists and versions stay empty here, which clears what the previous position
        // left in the tables and the tooltip.
        showReadings(
            {.clientStatus = "Not assigned", .busVoltage = "-", .sinceData = "-", .sinceHeader = "-"});
    }
}

void TShowSMB4Form::showReadings(const Smb4Readings &readings)
{
    m_data.show(readings.data);
    m_header.show(readings.header);
    LastUpdateEdit->setText(readings.sinceData);
    LastHdrEdit->setText(readings.sinceHeader);
    ClientStatEdit->setText(readings.clientStatus);
    ClientStatEdit->setToolTip(readings.versions);
    BusVEdit->setText(readings.busVoltage);
}

} // namespace

Unit &showSmb4Unit()
{
    return slot;
}

extern "C" void ShowSMB4Details(qint32 Chan)
{
    base::guarded(showPlace, [&] {
        // A visible window is closed whatever Chan says; to show another channel the caller has to
        // call twice.
        if (slot->isVisible())
            slot->close();
        else
            slot->open([&] { return new TShowSMB4Form(qint16(Chan)); }, Qt::NonModal);
    });
}

} // namespace engine::dialogs
