/*
 * Shows one board's record in controls and reads the controls back as BoardSettings. showBoard
 * keeps a copy of the record, fills the controls from it and ends in showWhatApplies, which also
 * runs after the operator's changes and hides or resets what doesn't fit the chosen type, range
 * and channel count. The operator's choices go out as signals, and the owner of the form decides
 * what to do with them. The speed is checked when its field loses the focus, once for each pair of
 * speed text and channel count.
 */
#include "boards/windows/boardform.h"

#include "boards/setup/choices.h"
#include "boards/windows/timingpanel.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "widgets/fields/celllists.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/fields/stepbox.h"
#include "widgets/views/table.h"

#include <QFocusEvent>
#include <QVBoxLayout>

namespace boards {
namespace {

using namespace widgets;

constexpr int quadRange = 3;

} // namespace

BoardForm::BoardForm(int systemType, int boardCount, Type7 type7) : m_systemType(systemType), m_type7(type7)
{
    // Has to come first: the layout, the connections and the event filter below use the controls
    // made here.
    makeFields(boardCount);
    PulseModeRG = new RadioGroup("PulseModeRG", "Pulse Mode", {"100 us / GSM", "1 ms"}, 0, Qt::Horizontal);
    // The panel asks for the type when it needs it, since the operator can change it at any time.
    BrdTimPanel = new TimingPanel([this] { return boardType(); });
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(row({column({m_form, PulseModeRG, BrdTimPanel, stretch}), makeDeviceGrid()}), 1);

    connect(BrdNumSE, &QSpinBox::valueChanged, this, &BoardForm::boardChosen);
    // QComboBox emits activated for the operator's choices but not for setCurrentIndex, so filling
    // the form sends no boardTypeChosen or rangeChosen.
    connect(ActChansCombo, &QComboBox::activated, this, &BoardForm::ActChansComboChange);
    connect(BoardTypeCombo, &QComboBox::activated, this, [this] {
        showWhatApplies();
        Q_EMIT boardTypeChosen(boardType());
    });
    connect(RangeCombo, &QComboBox::activated, this, [this] {
        showWhatApplies();
        Q_EMIT rangeChosen(RangeCombo->currentData().toInt());
    });
    SpeedEdit->installEventFilter(this);
}

void BoardForm::makeFields(int boardCount)
{
    m_form = new Form;
    BrdNumSE = m_form->add("Board number", new StepBox("BrdNumSE", 0, boardCount - 1, 0));
    BrdNumSE->setToolTip("0 based board number like the address switch on the board");
    setBoardCount(boardCount);
    ActChansCombo =
        m_form->add("Active channels", choice("ActChansCombo", channelCountChoices(m_systemType)));
    SpeedEdit =
        m_form->add(m_systemType == 4 ? "Mains frequency (Hz)" : "Board speed (ms)", textField("SpeedEdit"));
    BoardTypeCombo = m_form->add("Board type", choice("BoardTypeCombo", boardTypes()));
    BoardTypeCombo->setToolTip(
        "0-No Multirange, 1-Multirange, 3-Single chn multirange high speed, 4-Single chn "
        "singlerange high speed, 6-H3 brick, 7-H2 brick. Special hardware required for "
        "type 1, 3, 4, 6 and 7.");
    RangeCombo = m_form->add("Ranging By Power Module", choice("RangeCombo", {}));
    RAttnCombo =
        m_form->add("R Attenuation", choice("RAttnCombo", {"None", "2 times", "4 times", "8 times"}));
    Sys3PAssSMBCheck = m_form->add({}, checkBox("Sys3PAssSMBCheck", "Passive Smart Battery"));
    PowerFailCB = m_form->add({}, checkBox("PowerFailCB", "Power fail board"));
    // Stays disabled until setPowerFailEditable; while it is, settings() leaves powerFailBoard
    // empty and the record's flag is kept.
    PowerFailCB->setEnabled(false);
    m_form->setRowVisible(RAttnCombo, m_systemType == 3);
    m_form->setRowVisible(Sys3PAssSMBCheck, m_systemType == 3);
}

QWidget *BoardForm::makeDeviceGrid()
{
    // The cells write straight to m_devices. The position is in range because refresh gives the
    // model no more rows than there are devices.
    const auto store = [this](int position, const QString &device) {
        m_devices[position] = device;
        return true;
    };
    m_deviceModel = new TableModel({{"Chan.", [](int position) { return QString::number(position + 1); }},
                                    {.title = "Device",
                                     .cell = [this](int position) { return m_devices[position]; },
                                     .store = store,
                                     .choices = [this](int) { return devices(); },
                                     .widest = "Passive SMB   VV"}});
    QTableView *grid = tableView("SDGrid", m_deviceModel);
    showAllColumns(*grid);
    editOnClick(*grid);
    QWidget *frame = group("Special devices", grid);
    if (devices().isEmpty())
        frame->hide();
    return frame;
}

// Decides on system type 7 whether the fuller lists of board types and devices are offered as
// well.
bool BoardForm::hasRanges() const
{
    return hasVariableBoards(m_systemType) && (m_systemType != 7 || m_type7 == Type7::AllBuilds);
}

// Each text has to begin with the digit of its type, which is what boardType() reads back.
QStringList BoardForm::boardTypes() const
{
    return m_systemType == 7 && !hasRanges() ? QStringList{"0: Single range", "7: H2 brick"}
                                             : boardTypeChoices(m_systemType, channels());
}

QStringList BoardForm::devices() const
{
    return m_systemType == 7 && !hasRanges() ? QStringList() : specialDeviceChoices(m_systemType);
}

int BoardForm::board() const
{
    return BrdNumSE->value();
}

void BoardForm::setBoard(int board)
{
    // A spin box reports changes made by the program too, so boardChosen would be emitted without
    // the blocker.
    const QSignalBlocker unnoticed(BrdNumSE);
    BrdNumSE->setValue(board);
}

void BoardForm::setBoardCount(int count)
{
    BrdNumSE->setLast(count - 1);
    BrdNumSE->setReadOnly(count == 1);
}

int BoardForm::channels() const
{
    return ActChansCombo->currentText().toInt();
}

// The type is the leading digit, not the row: "7: H2 brick" is 7 though it may stand second in the
// list.
int BoardForm::boardType() const
{
    return BoardTypeCombo->currentIndex() < 0 ? -1 : BoardTypeCombo->currentText().front().digitValue();
}

double BoardForm::speed() const
{
    return readSpeed(SpeedEdit->text()).value_or(0);
}

// A count that isn't offered clears the choice, and channels() is then 0. The follow-up is called
// by hand because setCurrentIndex doesn't emit activated.
void BoardForm::chooseChannels(int count)
{
    ActChansCombo->setCurrentIndex(ActChansCombo->findText(QString::number(count)));
    ActChansComboChange();
}

BoardSettings BoardForm::settings() const
{
    // Asks for the system type's choices and not devices(), which is empty on type 7 without
    // ranges: the grid is hidden there, but the board's devices are still passed on.
    const bool hasDevices = !specialDeviceChoices(m_systemType).isEmpty();
    // Devices beyond the active channels are dropped, and a combo box without a choice counts as
    // 0. isEnabledTo asks whether the check box itself was enabled, so a form that is disabled as
    // a whole doesn't lose the power fail choice.
    return {.channels = channels(),
            .brdType = boardType(),
            .speed = SpeedEdit->text(),
            .SpecialRange = std::max(RangeCombo->currentData().toInt(), 0),
            .RAttn = std::max(RAttnCombo->currentIndex(), 0),
            .millisecondPulses = PulseModeRG->current() == 1,
            .passiveSmartBattery = Sys3PAssSMBCheck->isChecked(),
            .specialDevices = m_devices.first(hasDevices ? std::min<int>(channels(), m_devices.size()) : 0),
            .powerFailBoard =
                PowerFailCB->isEnabledTo(this) ? std::optional(PowerFailCB->isChecked()) : std::nullopt};
}

// The board number isn't among these, so other boards can still be picked for viewing.
void BoardForm::setEditable(bool isEditable)
{
    for (QWidget *control : QWidgetList{RangeCombo, RAttnCombo, ActChansCombo, SpeedEdit, BoardTypeCombo,
                                        PulseModeRG, BrdTimPanel})
        control->setEnabled(isEditable);
}

void BoardForm::setPowerFailEditable()
{
    PowerFailCB->setEnabled(true);
}

void BoardForm::showBoard(const records::TVBBrdTypeStruct &board)
{
    // Stored before the lists are filled, because fillBoardTypes and fillRanges select their
    // entries from it.
    m_shown = board;
    // Set before fillBoardTypes, whose entries depend on the channel count.
    ActChansCombo->setCurrentIndex(
        hasVariableBoards(m_systemType) ? ActChansCombo->findText(QString::number(board.activeChan + 1)) : 0);
    SpeedEdit->setText(speedText(m_systemType, board));
    // Needs both the channel count and the speed text in place. A speed that came with the record
    // is thereby taken as checked and brings no warning.
    forgetSpeedCheck();
    fillBoardTypes();
    fillRanges();
    RAttnCombo->setCurrentIndex(board.RAttn);
    PulseModeRG->setCurrent(board.SWFlags & pulseModeFlag);
    PowerFailCB->setChecked(board.PowerFailFlag & sensesPowerFailure);

    const QString codes = platform::fieldText(board.SpecialDevice);
    // The first position alone decides, on system type 3.
    Sys3PAssSMBCheck->setChecked(m_systemType == 3 && codes.startsWith(QChar(char16_t(PassiveSmb))));
    m_devices.clear();
    for (const QChar code : codes)
        m_devices << specialDeviceName(code);
    // Last, since it reads the type, the range and the number of devices just filled in.
    showWhatApplies();
}

void BoardForm::fillRanges()
{
    constexpr std::pair<int, const char *> ranges[] = {{0, "Normal"},
                                                       {1, "Dual range"},
                                                       {2, "Triple range"},
                                                       {quadRange, "Quad range"},
                                                       {hyperSwitch, "Hyper switch"}};
    RangeCombo->clear();
    for (const auto &[code, name] : ranges) {
        // Without AllBuilds, a quad range is offered just for a board that already has it, so that
        // showing the board doesn't lose it. Rows shift when it is left out, which is why each
        // code travels as item data.
        if (code != quadRange || m_type7 == Type7::AllBuilds || m_shown.SpecialRange == quadRange)
            RangeCombo->addItem(name, code);
    }
    RangeCombo->setCurrentIndex(hasRanges() ? RangeCombo->findData(m_shown.SpecialRange) : 0);
}

// Selects the type of the record on show. After a change of the channel count this replaces a type
// that the operator had picked but not saved.
void BoardForm::fillBoardTypes()
{
    BoardTypeCombo->clear();
    BoardTypeCombo->addItems(boardTypes());
    BoardTypeCombo->setCurrentIndex(boardTypeIndex(m_systemType, boardTypes(), m_shown.brdType));
}

void BoardForm::showWhatApplies()
{
    // An H-brick goes back to the normal range before the hyper switch is looked for, so the board
    // type wins over the range.
    if (isHBrick(boardType()))
        RangeCombo->setCurrentIndex(0);
    const bool isHyperSwitch = RangeCombo->currentData().toInt() == hyperSwitch;
    if (isHyperSwitch)
        BoardTypeCombo->setCurrentIndex(1);
    m_form->setRowVisible(BoardTypeCombo, !isHyperSwitch);
    m_form->setRowVisible(RangeCombo, hasRanges() && !isHBrick(boardType()));

    const bool hasPulses = hasPulseMode(m_systemType, channels());
    PulseModeRG->setVisible(hasPulses);
    // A hidden group must not keep "1 ms", or settings() would still report it.
    if (!hasPulses)
        PulseModeRG->setCurrent(0);
    // Before the first showBoard there are no devices and therefore no rows.
    m_deviceModel->refresh(devices().isEmpty() ? 0 : std::min<int>(channels(), m_devices.size()));
}

// The types on offer can depend on the channel count. The speed gets the focus because its meaning
// for each channel has changed as well; leaving the field then checks it against the new count.
void BoardForm::ActChansComboChange()
{
    if (hasVariableBoards(m_systemType))
        fillBoardTypes();
    showWhatApplies();
    SpeedEdit->setFocus();
}

bool BoardForm::eventFilter(QObject *watched, QEvent *event)
{
    // The field also loses the focus when it is disabled, and that is no reason to check it.
    if (event->type() == QEvent::FocusOut && SpeedEdit->isEnabled()) {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        // Switching to another window or opening a menu doesn't end the entry. The check is queued
        // so that its message and setFocus come after the focus change in progress, and it is
        // dropped if the form is gone by then.
        if (!platform::isOneOf(reason, Qt::ActiveWindowFocusReason, Qt::PopupFocusReason))
            QMetaObject::invokeMethod(
                this, [this] { checkSpeed(); }, Qt::QueuedConnection);
    }
    return QWidget::eventFilter(watched, event);
}

void BoardForm::forgetSpeedCheck()
{
    m_checkedSpeed = {SpeedEdit->text(), channels()};
}

bool BoardForm::checkSpeed()
{
    const std::pair speed(SpeedEdit->text(), channels());
    // The order matters: while the form is hidden, the pair isn't recorded and stays unchecked.
    // Otherwise it is recorded before the check, so the focus lost to the message doesn't warn
    // again, and an operator who insists gets through the second time. The same speed with 4
    // channels instead of 8 is a new pair.
    if (!isVisible() || std::exchange(m_checkedSpeed, speed) == speed)
        return true;
    // Qualified because the member of the same name hides the free function.
    const auto checked = boards::checkSpeed(m_systemType, speed.first, speed.second);
    if (checked)
        return true;
    platform::notify({.text = checked.error(), .severity = platform::Severity::Warning});
    SpeedEdit->setFocus();
    SpeedEdit->selectAll();
    return false;
}

} // namespace boards
