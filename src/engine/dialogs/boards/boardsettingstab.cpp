#include "engine/dialogs/boards/boardsettingstab.h"

#include "engine/base/events/notices.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/boards/boardchoices.h"
#include "engine/dialogs/boards/timingpanel.h"
#include "engine/link/wire/boardtable.h"
#include "platform/text.h"
#include "widgets/fields/celllists.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/views/table.h"

#include <QFocusEvent>
#include <QPointer>
#include <QVBoxLayout>

namespace engine::dialogs {

using namespace widgets;

BoardSettingsTab::BoardSettingsTab()
{
    makeForm();
    PulseModeRG = new RadioGroup("PulseModeRG", "Pulse Mode", {"100 us / GSM", "1 ms"}, 0, Qt::Horizontal);
    BrdTimPanel = new TimingPanel([this] { return boardType(); });
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(row({column({m_form, PulseModeRG, BrdTimPanel, stretch}), makeDeviceGrid()}), 1);
    layout->addWidget(row({stretch, button("SaveBoardBtn", "Save Board", [this] { SaveBoardBtnClick(); })}));

    connect(BrdNumSE, &QSpinBox::valueChanged, this, &BoardSettingsTab::ShowBoard);
    connect(ActChansCombo, &QComboBox::activated, this, &BoardSettingsTab::ActChansComboChange);
    connect(BoardTypeCombo, &QComboBox::activated, this, &BoardSettingsTab::BoardTypeComboChange);
    connect(RangeCombo, &QComboBox::activated, this, &BoardSettingsTab::showWhatApplies);
    SpeedEdit->installEventFilter(this);
    ShowBoard();
    EnableControls(false);
}

void BoardSettingsTab::makeForm()
{
    const int boards = base::shared().boards.count();
    const bool followsMains = base::settings().SystemType == 4;
    m_form = new Form;
    BrdNumSE = m_form->add("Board number", spinBox("BrdNumSE", 0, boards - 1, 0));
    BrdNumSE->setToolTip("0 based board number like the address switch on the board");
    BrdNumSE->setReadOnly(boards == 1);
    ActChansCombo = m_form->add("Active channels", choice("ActChansCombo", channelCountChoices()));
    SpeedEdit =
        m_form->add(followsMains ? "Mains frequency (Hz)" : "Board speed (ms)", textField("SpeedEdit"));
    BoardTypeCombo = m_form->add("Board type", choice("BoardTypeCombo", boardTypeChoices(1)));
    BoardTypeCombo->setToolTip(
        "0-No Multirange, 1-Multirange, 3-Single chn multirange high speed, 4-Single chn "
        "singlerange high speed, 6-H3 brick, 7-H2 brick. Special hardware required for "
        "type 1, 3, 4, 6 and 7.");
    RangeCombo = m_form->add(
        "Ranging By Power Module",
        choice("RangeCombo", {"Normal", "Dual range", "Triple range", "Quad range", "Hyper switch"}));
    RAttnCombo =
        m_form->add("R Attenuation", choice("RAttnCombo", {"None", "2 times", "4 times", "8 times"}));
    Sys3PAssSMBCheck = m_form->add({}, checkBox("Sys3PAssSMBCheck", "Passive Smart Battery"));
    PowerFailCB = m_form->add({}, checkBox("PowerFailCB", "Power fail board"));
    PowerFailCB->setEnabled(false);
    m_form->setRowVisible(RAttnCombo, base::settings().SystemType == 3);
    m_form->setRowVisible(Sys3PAssSMBCheck, base::settings().SystemType == 3);
}

QWidget *BoardSettingsTab::makeDeviceGrid()
{
    const auto store = [this](int position, const QString &device) {
        m_devices[position] = device;
        return true;
    };
    m_deviceModel = new TableModel({{"Chan.", [](int position) { return QString::number(position + 1); }},
                                    {.title = "Device",
                                     .cell = [this](int position) { return m_devices[position]; },
                                     .store = store,
                                     .choices = [](int) { return specialDeviceChoices(); },
                                     .widest = "Passive SMB   VV"}});
    QTableView *grid = tableView("SDGrid", m_deviceModel);
    showAllColumns(*grid);
    editOnClick(*grid);
    QWidget *frame = group("Special devices", grid);
    if (specialDeviceChoices().isEmpty())
        frame->hide();
    return frame;
}

void BoardSettingsTab::EnableControls(bool Enabled)
{
    for (QWidget *control : QWidgetList{RangeCombo, RAttnCombo, ActChansCombo, SpeedEdit, BoardTypeCombo,
                                        PulseModeRG, BrdTimPanel})
        control->setEnabled(Enabled);
}

const records::TVBBrdTypeStruct &BoardSettingsTab::record() const
{
    return base::shared().boards[BrdNumSE->value()];
}

int BoardSettingsTab::channels() const
{
    return ActChansCombo->currentText().toInt();
}

int BoardSettingsTab::boardType() const
{
    return BoardTypeCombo->currentIndex() < 0 ? -1 : BoardTypeCombo->currentText().front().digitValue();
}

BoardSettings BoardSettingsTab::chosenSettings() const
{
    return {.channels = channels(),
            .brdType = boardType(),
            .speed = SpeedEdit->text(),
            .SpecialRange = std::max(RangeCombo->currentIndex(), 0),
            .RAttn = std::max(RAttnCombo->currentIndex(), 0),
            .millisecondPulses = PulseModeRG->current() == 1,
            .passiveSmartBattery = Sys3PAssSMBCheck->isChecked(),
            .specialDevices = m_devices.first(m_deviceModel->rowCount()),
            .timing = usesBoardTimingData() ? std::optional(BrdTimPanel->timing()) : std::nullopt};
}

void BoardSettingsTab::ShowBoard()
{
    records::TVBBrdTypeStruct &board = base::shared().boards[BrdNumSE->value()];
    if (hasVariableBoards() && !hasPulseMode(board.activeChan + 1))
        board.SWFlags &= ~pulseModeFlag;

    ActChansCombo->setCurrentIndex(
        hasVariableBoards() ? ActChansCombo->findText(QString::number(board.activeChan + 1)) : 0);
    SpeedEdit->setText(speedText(board));
    m_checkedSpeed = {SpeedEdit->text(), channels()};
    fillBoardTypes();
    RangeCombo->setCurrentIndex(hasVariableBoards() ? board.SpecialRange : 0);
    RAttnCombo->setCurrentIndex(board.RAttn);
    PulseModeRG->setCurrent(board.SWFlags & pulseModeFlag);
    PowerFailCB->setChecked(board.PowerFailFlag & link::SensesPowerFailure);

    const QString codes = platform::fieldText(board.SpecialDevice);
    Sys3PAssSMBCheck->setChecked(base::settings().SystemType == 3 && codes.front().unicode() == PassiveSmb);
    m_devices.clear();
    for (const QChar code : codes)
        m_devices << specialDeviceName(code);

    const bool hasOwnTiming = board.SWFlags & userTimingFlag;
    BrdTimPanel->setTiming(hasOwnTiming ? storedTiming(board, readSpeed(SpeedEdit->text()).value_or(0))
                                        : UserTiming{defaultDelays(board.brdType)});
    BrdTimPanel->setVisible(hasOwnTiming && base::settings().SystemType == 0 && usesBoardTimingData());
    showWhatApplies();
}

void BoardSettingsTab::fillBoardTypes()
{
    BoardTypeCombo->clear();
    BoardTypeCombo->addItems(boardTypeChoices(channels()));
    BoardTypeCombo->setCurrentIndex(boardTypeIndex(channels(), record().brdType));
}

void BoardSettingsTab::showWhatApplies()
{
    if (isHBrick(boardType()))
        RangeCombo->setCurrentIndex(0);
    const bool isHyperSwitch = RangeCombo->currentIndex() == hyperSwitch;
    if (isHyperSwitch)
        BoardTypeCombo->setCurrentIndex(1);
    m_form->setRowVisible(BoardTypeCombo, !isHyperSwitch);
    m_form->setRowVisible(RangeCombo, hasVariableBoards() && !isHBrick(boardType()));

    PulseModeRG->setVisible(hasPulseMode(channels()));
    if (!hasPulseMode(channels()))
        PulseModeRG->setCurrent(0);
    m_deviceModel->refresh(specialDeviceChoices().isEmpty() ? 0 : channels());
}

void BoardSettingsTab::ActChansComboChange()
{
    if (hasVariableBoards())
        fillBoardTypes();
    showWhatApplies();
    SpeedEdit->setFocus();
}

void BoardSettingsTab::BoardTypeComboChange()
{
    BrdTimPanel->setDefaults(boardType());
    showWhatApplies();
}

bool BoardSettingsTab::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::FocusOut && SpeedEdit->isEnabled()) {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        if (reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason)
            QMetaObject::invokeMethod(
                this, [this] { SpeedEditExit(); }, Qt::QueuedConnection);
    }
    return false;
}

// False when it has just warned.
bool BoardSettingsTab::SpeedEditExit()
{
    const std::pair speed(SpeedEdit->text(), channels());
    if (!isVisible() || std::exchange(m_checkedSpeed, speed) == speed
        || base::warnIfFailed(checkSpeed(speed.first, speed.second)))
        return true;
    SpeedEdit->setFocus();
    SpeedEdit->selectAll();
    return false;
}

// The boards are polled, and a remote client may start a test, while the operator is asked.
void BoardSettingsTab::SaveBoardBtnClick()
{
    const int board = BrdNumSE->value();
    if (!base::warnIfFailed(checkBoardIsIdle(board)))
        return;
    const BoardSettings settings = chosenSettings();
    const std::vector<int> channels = link::channelsOf(board);
    const QPointer stillOpen(this);
    const bool quit = settings.brdType >= 0
                      && QuitBdPwrSelection(channels.empty() ? base::channelCount() - 1 : channels.front(),
                                            settings.brdType);
    if (!stillOpen)
        return;
    if (quit)
        return ShowBoard();

    const auto changed = withSettings(base::shared().boards[board], settings);
    if (!changed)
        return refuse(changed.error());
    if (SpeedEditExit() && base::warnIfFailed(saveBoard(board, *changed))) {
        ShowBoard();
        base::inform("Board saved");
    }
}

// A board without timing of its own keeps the panel hidden, but the operator has to get at what was refused.
void BoardSettingsTab::refuse(const TimingRefusal &refusal)
{
    m_checkedSpeed = {SpeedEdit->text(), channels()};
    if (refusal.field != DelayField::None) {
        BrdTimPanel->show();
        BrdTimPanel->focusOn(refusal.field);
    }
    base::warn(refusal.text);
}

} // namespace engine::dialogs
