/*
 * Fills the readings window from the shared status and set-up records of the boards, and exports
 * the function that opens and closes it. Each refresh() first brings the table of boards up to
 * date and then the chosen position, where the board's generation decides which readings are
 * visible. The buttons pass their requests to the link functions, and their effect appears with a
 * later refresh.
 */
#include "engine/devices/smbdetails/showsmbform.h"

#include "engine/api/devices.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/profiling.h"
#include "engine/devices/smbdetails/clientstates.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/smartbattery/scanning.h"
#include "records/channelstate.h"
#include "widgets/windows/windowslot.h"

#include <QProgressBar>

namespace engine::devices {
namespace {

using namespace smb;
using base::shared;
using records::TSMBPosStatus;

constexpr int displayPlace = 100, showPlace = 1260;
constexpr int displaySlot = 85;
constexpr double scanListPause = 0.1;

constinit UnitOf<widgets::WindowSlot> detailWindow;

int boardCount()
{
    return base::arrays().smbStatus.count();
}

const TSMBPosStatus &statusOf(SmbPlace place)
{
    return link::smbStatusOf(place.board, place.position);
}

} // namespace

TShowSMBForm::TShowSMBForm(int TestChan) : ReadingsWindow("ShowSMBForm", boardCount()), m_guard(displayPlace)
{
    // These rows go into the form that the base constructor has made. SelectPosition() must stay
    // last, because it calls refresh(), which uses both new widgets.
    BusTEdit = m_client->add(" ", reading("BusTEdit"));
    ProgressBar = m_client->add(" ", new QProgressBar);
    ProgressBar->setObjectName("ProgressBar");
    ProgressBar->setMaximum(programmingSteps);
    SelectPosition(TestChan);
}

PositionSummary TShowSMBForm::summaryOf(SmbPlace place) const
{
    const TSMBPosStatus &status = statusOf(place);
    // In the order of the members of PositionSummary.
    return {firstChannelOn(place), positionStatusCell(place), programmingProgress(status),
            lastDataText(status), lastHeaderText(status)};
}

void TShowSMBForm::getHeader()
{
    // refresh() enables the button only if the place has a channel that is available and has
    // fields to scan.
    base::guarded(showPlace, [&] { link::ReloadSmbHeaderSetup(place().board, place().position); });
}

void TShowSMBForm::refreshScanList()
{
    base::guarded(showPlace, [&] { restartScan(); });
}

// No event is processed meanwhile, so the window can't be closed while the board's scanning is off.
void TShowSMBForm::restartScan()
{
    const auto [board, position] = place();
    // The board is tested first, as -1 has no status to look up. A running header scan or a busy
    // position makes the button do nothing.
    if (board < 0 || statusOf(place()).HeaderState != link::NoHeaderScan || statusOf(place()).Busy)
        return;
    const auto showProgress = [this](const char *stage) {
        RefreshBtn->setText(QString("Refresh Scanlist") + stage);
        // Drawn at once, since a mere update() would wait for the event loop and the stages would
        // never be seen.
        RefreshBtn->repaint();
    };
    showProgress(" 1");
    // The list is sent between switching the board off and on, with a pause after each step.
    // Leaving early in between would keep the whole board off, not just this position.
    link::SendSmbBoardEnable(board, false);
    showProgress(" 2");
    link::WaitPolling(scanListPause);
    showProgress(" 3");
    link::SendSmbScanList(board, position);
    showProgress(" 4");
    link::WaitPolling(scanListPause);
    link::SendSmbBoardEnable(board, true);
    showProgress(" 6");
    link::WaitPolling(scanListPause);
    showProgress("");
}

void TShowSMBForm::refresh()
{
    m_guard.run([this] {
        // Lives to the end of the lambda, so it covers both calls.
        const base::ProfileBracket bracket(displaySlot);
        showBoards();
        showPosition();
    });
}

void TShowSMBForm::showPosition()
{
    const auto [board, position] = place();
    // With the board box at 0, this is called with -1.
    const int generation = link::smbGeneration(board);
    setWindowTitle("Smart Battery Readings"
                   + (generation > 1 ? QString(" SMB%1").arg(generation) : QString()));
    m_client->setRowVisible(ClientStatEdit, generation > 1);
    m_client->setRowVisible(BusVEdit, generation > 2);
    m_client->setRowVisible(BusTEdit, generation > 2);

    const std::optional<int> channel = firstChannelOn(place());
    // Without a channel the set-up isn't read at all, which matters when the board is -1.
    const bool hasFields = channel && link::smbSetupOf(board, position).num_of_fields > 0;
    GetHeaderBtn->setEnabled(hasFields && base::stateOf(*channel) == records::ChannelState::Available);
    // A place without fields is treated as SmbAndI2c, so the empty header grid stays visible. The
    // plus makes the enumerator a plain int.
    showBusType(hasFields ? link::smbSetupOf(board, position).bus_type : +SmbAndI2c);
    // The bar is visible only while there is a programming progress, even if that is 0.
    m_client->setRowVisible(ProgressBar,
                            hasFields && generation > 1 && programmingProgress(statusOf(place())));
    if (hasFields) {
        showFields();
        return showReadings();
    }
    // Otherwise the fields and readings of the place shown before would remain.
    m_data.show({});
    m_header.show({});
    for (QLineEdit *field : {LastUpdateEdit, LastHdrEdit, ClientStatEdit, BusVEdit, BusTEdit})
        field->clear();
}

void TShowSMBForm::showFields()
{
    const auto [board, position] = place();
    const auto rowsOf = [&](const records::TSMBPosSettings &setup, FieldReading (*rowOf)(SmbPlace, int)) {
        std::vector<FieldReading> rows;
        // The number of rows so far is the index of the next field, so row and field numbers
        // agree.
        while (rows.size() < link::fieldsOf(setup).size())
            rows.push_back(rowOf(place(), int(rows.size())));
        return rows;
    };
    m_data.show(rowsOf(link::smbSetupOf(board, position), smbDataRow));
    m_header.show(rowsOf(base::arrays().smbHeaderSetup[board].Pos[position], smbHeaderRow));
}

void TShowSMBForm::showReadings()
{
    const TSMBPosStatus &status = statusOf(place());
    LastUpdateEdit->setText(secondsSinceDataText(status));
    LastHdrEdit->setText(secondsSinceHeaderText(status));
    ClientStatEdit->setText(clientStateText(status));
    ClientStatEdit->setToolTip(clientVersionsText(status));
    // Without a progress the bar goes back to 0, ready for the next programming.
    ProgressBar->setValue(programmingProgress(status).value_or(0));
    BusVEdit->setText(busVoltageText(status));
    BusTEdit->setText(busTemperatureText(status));
}

Unit &smbDetailsUnit()
{
    return detailWindow;
}

extern "C" void ShowSMBDetails(qint32 Chan)
{
    base::guarded(showPlace, [&] {
        // A second call closes the window, even if it names another channel.
        if (detailWindow->isVisible())
            detailWindow->close();
        else
            detailWindow->open([&] { return new TShowSMBForm(qint16(Chan)); }, Qt::NonModal);
    });
}

} // namespace engine::devices
