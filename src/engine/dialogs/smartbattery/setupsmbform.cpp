/*
 * Shows the setup of one smart-battery position for editing, on top of the common SetupWindow.
 * showPlace fills the window from the tables for the current place, and draft() collects what is
 * on screen for a save. Which settings are visible depends on the board's generation and the
 * chosen bus type. After a successful save a timer moves the progress bar until the boards'
 * request queues are empty. The ping period belongs to the module and is saved by a button of its
 * own.
 */
#include "engine/dialogs/smartbattery/setupsmbform.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/devices/smbsetup/setupwindow.h"
#include "engine/dialogs/smartbattery/positionsetup.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/prompts/editpermission.h"
#include "widgets/windows/windowslot.h"

#include <QProgressBar>
#include <QTabWidget>

namespace engine::dialogs {
namespace {

using namespace devices::smb;
using namespace widgets;

constexpr int setupPlace = 1220, visiblePlace = 1230;
// Below the 64 fields that a save accepts.
constexpr int mostEnteredFields = 60;
constexpr int shortestPingMs = 150, longestPingMs = 500;
constexpr std::chrono::milliseconds progressPeriod{50};

constinit UnitOf<WindowSlot> slot;

// The rules depend on the board's generation, so showPlace sets them anew for the board it shows.
ListRules listRules(int board)
{
    return {.dataTypes = dataTypeNames(),
            .mostFields = mostEnteredFields,
            .mostExported = SIZE_MAX,
            .hasOwnDevices = link::smbGeneration(board) == 3,
            .enter = enterSmbCell,
            .amount = [board](const FieldRows &rows) {
                constexpr int room = records::smbRawBytesPerPosition;
                const qint64 bytes = smbReplyBytes(board, rows);
                // The percentage is rounded down, while the flag compares the bytes themselves.
                // With a room of 512, a reply of 515 bytes shows 100 but is still flagged as too
                // large.
                return ListRules::Amount{QString::number(bytes * 100 / room), bytes > room};
            }};
}

class TSetupSMBForm : public SetupWindow
{
public:
    TSetupSMBForm();

private:
    QWidget *modulePanel();
    QWidget *positionPanel();
    int generation() const { return link::smbGeneration(m_place.board); }

    // A position in use can be looked at, but not saved or filled from another one.
    void enableCommands() override { enable({"SavePosBtn", "CopyFromBtn"}, !currentAssignment().isInUse); }
    void showPlace() override;
    void showBusType() override;
    void showDraft(const PositionDraft &draft) override;
    PositionDraft draft() const override;
    QString unsavedSetup() const override;
    void spreadDeviceAddress();

    bool savePosition() override { return save({m_place}); }
    void releasePlace(SmbPlace place) override { sendSmbList(place); }
    void fillStandard(ListKind kind) override;
    QString copyTitle() const override { return "Copy SMB Postion Setup"; }
    void copyFrom(SmbPlace source, ListKind kind) override;
    void copyTo(const std::vector<int> &channels) override;
    bool save(const std::vector<SmbPlace> &places);
    void showProgress();

    QWidget *ServerSettingsGB;
    QLineEdit *SBbrdEdit2, *SMBVersionEdit;
    QSpinBox *ClientPingTimeSE;
    // The period last loaded or saved, by which unsavedSetup recognises a typed change.
    int m_savedPing = 0;
    QComboBox *DevAddrCB;
    Form *m_deviceForm;
    QProgressBar *SaveProgress;
    QTimer m_progressTimer;
    // The callback uses ClientPingTimeSE, so permission is offered only after modulePanel has
    // created the box.
    prompts::EditPermission m_permission{[this](bool granted) { ClientPingTimeSE->setEnabled(granted); }};
};

// The rules of board 0 serve until showPlace sets the right ones, so the window needs at least one
// board; SetupSMB sees to that.
TSetupSMBForm::TSetupSMBForm()
    : SetupWindow("SetupSMBForm", "Setup Smart Battery", smbBoardCount(), listRules(0))
{
    QWidget *left =
        column({group("Channel Assignment", column({m_assignGrid, saveAssignmentButton()})), modulePanel()});
    left->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    add(row({left, group("SB Position Setup", positionPanel())}), 1);
    m_permission.offerIn(*this);
    m_progressTimer.callOnTimeout(this, &TSetupSMBForm::showProgress);
    // Comes last, because showing a place fills the widgets that both panels create.
    showFirstRow();
}

QWidget *TSetupSMBForm::modulePanel()
{
    auto *form = new Form;
    SBbrdEdit2 = form->add("SB Module", numberDisplay("SBbrdEdit2"));
    ClientPingTimeSE = form->add("Client ping period (ms)",
                                 spinBox("ClientPingTimeSE", shortestPingMs, longestPingMs, longestPingMs));
    ClientPingTimeSE->setEnabled(false);
    ClientPingTimeSE->setToolTip("Right-click the window to enter the password.");
    form->add({}, button("SaveModuleBtn", "Save", [this] {
                  // The saved value moves on only after success, so a refused period still counts
                  // as unsaved.
                  if (orWarn(savePingPeriod(m_place.board, ClientPingTimeSE->value())))
                      m_savedPing = ClientPingTimeSE->value();
              }));
    ServerSettingsGB = group("SB Module Settings", form);
    ServerSettingsGB->setObjectName("ServerSettingsGB");
    ServerSettingsGB->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    return ServerSettingsGB;
}

QWidget *TSetupSMBForm::positionPanel()
{
    SMBVersionEdit = numberDisplay("SMBVersionEdit");
    m_deviceForm = new Form;
    DevAddrCB =
        m_deviceForm->add("Device addr", choice("DevAddrCB", deviceAddressNames(), smartBatteryAddress));
    // The signal comes from the operator's choice and not from setCurrentIndex. Loading a draft
    // therefore doesn't overwrite the device addresses in the lists.
    connect(DevAddrCB, &QComboBox::activated, this, &TSetupSMBForm::spreadDeviceAddress);
    SaveProgress = new QProgressBar;
    SaveProgress->setObjectName("SaveProgress");
    SaveProgress->hide();

    QWidget *settings = row({m_busForm, column({m_deviceForm, stretch}), stretch, SaveProgress});
    settings->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    return column({row({new QLabel("SB Module"), m_module, new QLabel("SB Position"), m_position,
                        new QLabel("HW version"), SMBVersionEdit, stretch}),
                   settings, m_pages, listButtons(), setupButtons()});
}

void TSetupSMBForm::showPlace()
{
    SBbrdEdit2->setText(m_module->text());
    SMBVersionEdit->setText(QString("SMB%1").arg(generation()));
    ClientPingTimeSE->setValue(pingPeriodOf(m_place.board));
    // Read back from the box, which limits the value to 150 to 500. A stored 0 shows as 150 and
    // must not look like a typed change.
    m_savedPing = ClientPingTimeSE->value();
    ServerSettingsGB->setVisible(generation() == 3);
    // The pages get the board's rules before showDraft gives them the rows.
    for (ScanListPage *page : {m_positionPage, m_headerPage})
        page->setRules(listRules(m_place.board));
    m_busType->clear();
    m_busType->addItems(busTypesOf(m_place.board));
    showDraft(smbDraftOf(m_place));
}

void TSetupSMBForm::showBusType()
{
    // Bus types count from 1 and the box from 0; with nothing selected this gives 0.
    const int bus = m_busType->currentIndex() + 1;
    // The address row also appears when no address is selected, whatever the board or bus, since a
    // save is refused until one is chosen.
    m_deviceForm->setRowVisible(DevAddrCB,
                                (generation() < 3 && bus == SmbAndI2c) || DevAddrCB->currentIndex() < 0);
    m_busForm->setRowVisible(m_clockDivisor, generation() > 1 && bus == SmbAndI2c);
    m_busForm->setRowVisible(m_accessDelay, generation() > 1);
    m_busForm->setRowVisible(m_busVoltage, generation() == 3);
    m_busForm->setRowVisible(m_errorChecking, generation() == 3 && bus == Hdq8);
    m_pages->setTabVisible(HeaderPage, bus == SmbAndI2c);
}

void TSetupSMBForm::showDraft(const PositionDraft &draft)
{
    // The index in the box is the address itself, so no conversion is needed here or in draft().
    DevAddrCB->setCurrentIndex(draft.deviceAddress.value_or(smartBatteryAddress));
    SetupWindow::showDraft(draft);
}

PositionDraft TSetupSMBForm::draft() const
{
    PositionDraft shown = SetupWindow::draft();
    // With nothing selected this is -1, which the check before saving refuses.
    shown.deviceAddress = DevAddrCB->currentIndex();
    return shown;
}

QString TSetupSMBForm::unsavedSetup() const
{
    const QString position = SetupWindow::unsavedSetup();
    // A locked box is left out, because copyFrom can change its value without the operator having
    // typed anything.
    const bool isPingTyped = ClientPingTimeSE->isEnabled() && ClientPingTimeSE->value() != m_savedPing;
    return position.isEmpty() && isPingTyped ? QString("SB Module settings") : position;
}

void TSetupSMBForm::spreadDeviceAddress()
{
    // Fields on a third-generation board have device addresses of their own, which one common
    // address would wipe out.
    if (generation() == 3)
        return;
    for (ScanListPage *page : {m_positionPage, m_headerPage})
        page->setAllDevices(DevAddrCB->currentText());
}

void TSetupSMBForm::fillStandard(ListKind kind)
{
    if (kind == ListKind::Position)
        DevAddrCB->setCurrentIndex(smartBatteryAddress);
    SetupWindow::fillStandard(kind);
}

void TSetupSMBForm::copyFrom(SmbPlace source, ListKind kind)
{
    PositionDraft copy = smbDraftOf(source);
    // Only shown here; the period reaches the tables and the board through the module's Save
    // button.
    ClientPingTimeSE->setValue(pingPeriodOf(source.board));
    if (kind == ListKind::Header)
        return m_headerPage->setRows(copy.headerFields);
    // showDraft replaces both lists, so the header rows on screen are put into the copy to survive
    // it.
    copy.headerFields = m_headerPage->rows();
    showDraft(copy);
}

void TSetupSMBForm::copyTo(const std::vector<int> &channels)
{
    std::vector<SmbPlace> places;
    for (const int channel : channels)
        places.push_back(*wiredPlace(channel, smbBoardCount()));
    // What is on screen goes to all chosen places in one save, so either all of them change or
    // none does.
    save(places);
}

bool TSetupSMBForm::save(const std::vector<SmbPlace> &places)
{
    // The bar starts here because the files are already written by then; the rest stands for the
    // sending.
    constexpr int stored = 60; // per cent
    return orWarn(saveSmbPositions(places, draft()).map([this] {
        SaveProgress->setValue(stored);
        SaveProgress->show();
        m_progressTimer.start(progressPeriod);
    }));
}

// Runs every 50 ms and adds 5 each time, so the bar goes from 60 to 95 in seven steps and waits
// there. All boards are asked, as a copy may have gone to several. Once no requests are queued,
// the bar is hidden and the timer stops.
void TSetupSMBForm::showProgress()
{
    constexpr int step = 5, nearlyDone = 95;
    SaveProgress->setValue(std::min(SaveProgress->value() + step, nearlyDone));
    for (int board = 0; board < smbBoardCount(); ++board) {
        if (link::hasQueuedSmbRequests(board))
            return;
    }
    SaveProgress->hide();
    m_progressTimer.stop();
}

} // namespace

Unit &setupSmbUnit()
{
    return slot;
}

extern "C" void SetupSMB()
{
    base::guarded(setupPlace, []() -> Result<void> {
        if (smbBoardCount() == 0)
            return failure("The tester has no smart-battery board of the kinds SMB1 to SMB3.");
        slot->open([] { return new TSetupSMBForm; }, Qt::NonModal);
        return {};
    });
}

extern "C" qint16 SetupSMBVisible()
{
    return records::wordBool(base::guarded(visiblePlace, false, [] { return slot->isVisible(); }));
}

} // namespace engine::dialogs
