/*
 * Runs one channel by hand: the operator picks channel, direction, range and mode, types a set
 * value and starts or stops, while a timer refreshes the readings. setting() gathers the choices
 * and checkSetValue() turns the text into a SetValue, which start() gives to startManualRun().
 * Changes of the specifications go through changeSpecs() or copyToThisBoard(), and both end by
 * showing the records again. Steps that would lose typed edits ask mayDropSpecs() first. The
 * window may be gone after that question, so callers that go on after a refusal check a QPointer
 * before they touch members.
 */
#include "engine/calibration/windows/check/checkchanform.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/notices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/channel/boardkinds.h"
#include "engine/calibration/places.h"
#include "engine/calibration/windows/calibrationform.h"
#include "engine/prompts/rights.h"
#include "formats/rootconfig.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "widgets/program.h"

#include <QLayout>
#include <QMenuBar>

namespace engine::calibration {
namespace {

using namespace std::chrono_literals;
using namespace widgets;
using base::shared;
using metrology::fullRange;

// Indexed by ControlMode, in the order of the entries of the mode group. Simple Cal comes last and
// has no unit.
constexpr std::array unitsOfModes{"Amps", "Amps", "Volts", "Watts", "Ohms", "Volts", "Amps", ""};

// A choice that is no longer offered gives way to `otherwise`.
void offer(RadioGroup &group, int index, bool isOffered, int otherwise)
{
    // The handlers of `changed` halt the channel and check the set value, which a mere refresh of
    // the choices must not do. Callers therefore update the unit themselves with showUnit().
    const QSignalBlocker unnoticed(group);
    group.button(index)->setEnabled(isOffered);
    group.button(index)->setAttribute(Qt::WA_TransparentForMouseEvents, !isOffered); // for the group's menu
    if (!isOffered && group.current() == index)
        group.setCurrent(otherwise);
}

} // namespace

TCheckChanForm::TCheckChanForm(UncertaintyEntries &uncertainties)
    : Dialog("TCheckChanForm", "Check Channels"),
      m_uncertainties(uncertainties),
      m_channel(firstAvailableChannel()),
      m_permission([this](bool granted) { ApplyEditPermission(granted); })
{
    addMenu();
    QWidget *controls = controlColumn();
    m_values = new ValuesPanel;
    // The panel doesn't exist yet while specButtons() runs. That is fine because its handlers read
    // m_specs only when a button is clicked.
    m_specs = new SpecsPanel(specButtons());
    m_content = add(row({controls, m_values, m_specs}), 1);
    m_permission.offerIn(*m_mode);

    connect(m_number, &QSpinBox::valueChanged, this, [this](int number) { ChannelChange(number); });
    for (const RadioGroup *choice : {m_direction, m_range, m_mode}) // a run would go on with the last one
        connect(choice, &RadioGroup::changed, this, [this] { haltChannel(m_channel); });
    // Qt calls slots in the order of their connection, so the channel is halted before the value
    // is checked for the new range or mode.
    connect(m_range, &RadioGroup::changed, this, [this] { checkSetValue(); });
    connect(m_mode, &RadioGroup::changed, this, [this] { checkSetValue(); });
    m_value->clicked = m_value->entered = [this] {
        m_value->clear();
        setColors(*m_value, Qt::blue, Qt::white);
    };
    m_value->left = [this] { checkSetValue(); };
    m_readingsTimer.callOnTimeout(
        [this] { base::guarded(Place::CheckChannels, [this] { showReadings(); }); });
    m_readingsTimer.start(base::paced(1s));
    // This needs the controls of both columns, so it comes after they are built. Without
    // permission Simple Cal can't be chosen.
    ApplyEditPermission(false);
    ShowChannelSpecs();
    m_number->setFocus();
}

void TCheckChanForm::addMenu()
{
    auto *menu = new QMenuBar;
    menu->addAction(action(this, {"mnuStart", "&Start"}, [this] { start(); }));
    // The menu isn't part of m_content and stays usable while that is disabled, so the handler
    // tests for it.
    menu->addAction(action(this, {"mnuStop", "St&op"}, [this] {
        if (m_content->isEnabled())
            haltChannel(m_channel);
    }));
    menu->addAction(action(this, {"mnuExit", "E&xit"}, [this] { reject(); }));
    menu->addAction(action(this, {"mnuHelp", "&Help"}, [] {
        showHelp(formats::helpFile(), "Trevik.chm was not found in the Trevik directory.");
    }));
    layout()->setMenuBar(menu);
}

QWidget *TCheckChanForm::controlColumn()
{
    m_number =
        new StepBox("ChanSpinEdit", int(base::shownNumber(0)),
                    int(base::shownNumber(base::channelCount() - 1)), int(base::shownNumber(m_channel)));
    m_number->letStepsGoBeyond();
    m_board = label("CtrlBdNrLabel");
    m_position = label("CtrlPosLabel");
    m_value = new Field("ValueEdit", 10, "0");
    m_unit = label("ValueLabel");
    m_direction = directionGroup("rgControlType", "Control Type");
    m_direction->setCurrent(int(base::settings().SystemType == 3 ? Direction::Discharge : Direction::Charge));
    // The entries run downwards, so an index is turned into a range by subtracting it from
    // fullRange: entry 0 is range 4 and entry 3 is range 1.
    m_range = new RadioGroup("rgRange", "Range", {"Range 4", "Range 3", "Range 2", "Range 1"});
    m_mode = new RadioGroup("rgControlMode", "Control Mode",
                            {"Constant Output", "Constant Current", "Constant Voltage", "Constant Power",
                             "Constant Resist.", "ECC", "ELC", "Simple Cal"},
                            int(ControlMode::Current));
    // The second callback runs at the start of a change and at its end. isBusy() tells the two
    // apart, so the controls are disabled the first time and enabled again the second.
    m_combine = new CombineBox([this] { return mayDropSpecs(); },
                               [this] {
                                   m_content->setEnabled(!m_combine->isBusy());
                                   ShowChannelSpecs();
                               });
    return column({group("Channel", row({m_number, label("BoardLabel", "Board:"), m_board,
                                         label("PositionLabel", "Position:"), m_position})),
                   group("Set Value", row({m_value, m_unit})), m_direction, row({m_mode, m_range}), m_combine,
                   stretch});
}

QWidget *TCheckChanForm::specButtons()
{
    // The limits are checked before the right is asked for. changeSpecs() calls its argument
    // before it returns, so capturing `enter` by reference is fine.
    const auto set = [this] {
        const auto enter = [this](records::TVBChParm &channel) { m_specs->enterInto(channel); };
        if (m_specs->checkTypedLimits())
            changeSpecs([&] { return setSpecifications(m_channel, enter); });
    };
    QPushButton *setButton = button("SpecSetButton", "Set", set);
    m_copyPrevious = button("CopyButton", "&Copy Previous Channel",
                            [this] { changeSpecs([this] { return copyFromPreviousChannel(m_channel); }); });
    return row({setButton, m_copyPrevious,
                button("CopyToBoardButton", "Copy to This Board ", [this] { copyToThisBoard(); })});
}

ManualSetting TCheckChanForm::setting() const
{
    return {m_channel, directionOf(*m_direction), fullRange - m_range->current(),
            ControlMode(m_mode->current()), m_specs->ignoresSafeties()};
}

// Only steps pass over a channel that holds a test.
void TCheckChanForm::ChannelChange(int number)
{
    const int wanted = int(base::channelOfShown(number));
    // A typed number means exactly that channel, so it is refused if the channel holds a test. A
    // step is passed on to chooseChannel(), which picks the channel to land on.
    const bool isTyped = !m_number->isStepping();
    if (const Result<void> free = isTyped ? checkHoldsNoTest(wanted) : Result<void>(); !free) {
        showNumber();
        return base::warn(free.error());
    }
    haltChannel(m_channel);
    const QPointer stillThere(this);
    // The question can run an event loop in which this window is destroyed, so no member may be
    // touched before stillThere is tested.
    const bool leaves = mayDropSpecs();
    if (!stillThere)
        return;
    if (leaves) {
        m_channel = isTyped ? wanted : chooseChannel(m_channel, wanted);
        m_value->clear();
    }
    // This also runs after a refusal, to put the old number back, and after a step that landed on
    // another channel than the box shows.
    showNumber();
    if (leaves)
        base::guarded(Place::CheckChannels, [this] { ShowChannelSpecs(); });
}

void TCheckChanForm::showNumber()
{
    // Without the blocker setValue() would emit valueChanged and lead into ChannelChange() again.
    const QSignalBlocker unnoticed(m_number);
    m_number->setValue(int(base::shownNumber(m_channel)));
}

// The cell isn't driven while the question waits for its answer.
bool TCheckChanForm::mayDropSpecs()
{
    if (!m_specs->isChanged())
        return true;
    haltChannel(m_channel);
    const QPointer stillThere(this);
    if (!mayLose("Channel settings", "Continue", Keeping::Set) || !stillThere)
        return false;
    // Filling the panel from the records clears the marks of typed edits, so a second call doesn't
    // ask again.
    m_specs->ShowChannelSpecs(m_channel);
    return true;
}

void TCheckChanForm::ShowChannelSpecs()
{
    const records::TVBExtParam &ext = shared().extParams[m_channel];
    // Boards and positions count from 0 in the records and from 1 on the screen.
    m_board->setNum(ext.BrdNr + 1);
    m_position->setNum(ext.BrdPos + 1);
    m_copyPrevious->setEnabled(m_channel > 0);
    m_specs->ShowChannelSpecs(m_channel);
    m_values->showExternalControls(ext);
    m_combine->FillCombineList(m_channel);
    offerChoices();
    showReadings();
}

void TCheckChanForm::offerChoices()
{
    using enum ControlMode;
    const std::vector<int> ranges = lowerRangesOf(m_channel);
    // The loop leaves out the full range, which stays enabled as entry 0 and takes over when a
    // chosen lower range is no longer offered.
    for (int range = 1; range < fullRange; ++range)
        offer(*m_range, fullRange - range, std::ranges::count(ranges, range) > 0, 0);
    for (const ControlMode mode : {Voltage, Power, Resistance})
        offer(*m_mode, int(mode), !platform::isOneOf(+base::settings().SystemType, 1, 2, 4, 5), int(Current));
    offer(*m_mode, int(ECC), hasExternal(shared().extParams[m_channel], HasECC), int(Current));
    offer(*m_mode, int(ELC), hasExternal(shared().extParams[m_channel], HasELC), int(Current));
    // offer() may have changed the mode without a signal, so the unit and the mode of the value
    // are brought up to date here.
    showUnit();
}

// A number that was typed for another mode would drive the cell with as many amperes as it was volts. Neither
// may a 0 take its place: at 0 V the cell would be discharged.
void TCheckChanForm::showUnit()
{
    m_unit->setText(unitsOfModes.at(m_mode->current()));
    // Both constant currents take the same number.
    const auto mode = std::max(ControlMode(m_mode->current()), ControlMode::Current);
    // The new mode is stored and compared with the old one in one step. A 5 typed for Constant
    // Output stays for Constant Current, as both count as Current, but is cleared on a change to
    // Constant Voltage.
    if (std::exchange(m_valueMode, mode) != mode)
        m_value->clear();
}

void TCheckChanForm::showReadings()
{
    m_values->showValues(liveValuesOf(setting()));
    m_specs->showMonitoredValue();
}

void TCheckChanForm::ApplyEditPermission(bool granted)
{
    m_specs->ApplyEditPermission(granted);
    // If the permission ends while Simple Cal is chosen, the mode falls back to Constant Current.
    offer(*m_mode, int(ControlMode::SimpleCal), granted, int(ControlMode::Current));
    showUnit();
}

// Gives the value to run with, or nothing if the text can't be used. Besides start(), leaving the
// field and changing the range or mode lead here, so the operator sees a refusal before starting.
std::optional<SetValue> TCheckChanForm::checkSetValue()
{
    showUnit();
    const std::optional<double> typed = typedNumber(m_value->text());
    // ELC and Simple Cal come last in ControlMode and need no number; a missing one counts as 0
    // there. In the other modes the field is cleared without a message, which start() gives.
    if (!typed && m_valueMode < ControlMode::ELC) {
        m_value->clear();
        return std::nullopt;
    }
    // orWarn() is reached only in resistance mode, so in other modes an unclear text brings no
    // warning here.
    if (const auto isClear = platform::checkIsClear(m_value->text(), "ohms");
        m_valueMode == ControlMode::Resistance && !base::orWarn(isClear))
        return std::nullopt;
    const auto checked = CheckSetValue(setting(), typed.value_or(0));
    // Red marks only a value that exceeds a safety limit; other refusals leave the field blue.
    setColors(*m_value, !checked && checked.error().exceedsSafety ? Qt::red : Qt::blue, Qt::white);
    if (!checked) {
        base::warn(checked.error().sentence);
        return std::nullopt;
    }
    // The check may return another value than was typed, and the field then shows the one that
    // will be used. A float has digits10 = 6, so 7 is passed here.
    if (typed && checked->value != *typed)
        m_value->setText(platform::localized(
            platform::formatGeneral(checked->value, std::numeric_limits<float>::digits10 + 1)));
    if (checked->word)
        m_values->showControlWord(*checked->word);
    // Limits that the operator has typed but not set are left alone by this.
    m_specs->ShowSpecEdits();
    return *checked;
}

void TCheckChanForm::start()
{
    if (!m_content->isEnabled())
        return;
    if (!mayDropSpecs()) // before the value is checked: "Ignore Safeties" may time out over the question
        return;
    const bool calibrates = setting().mode == ControlMode::SimpleCal;
    const std::optional<SetValue> value = checkSetValue();
    // Text that is no number was cleared silently, so the message comes from here, and only if
    // checkStart() has no objection of its own to report.
    if (!value && m_value->text().isEmpty()) {
        if (base::orWarn(checkStart(setting())))
            base::warn("Invalid Value, please try again.");
        return;
    }
    if (!value || (calibrates && !prompts::requireRight(records::Right::Calibration)))
        return;
    // The calibration takes over a channel that is already running, so it opens only if the start
    // succeeded.
    if (base::orWarn(startManualRun(setting(), *value)) && calibrates)
        handOver();
}

// Opens the calibration for the channel and hides this window until it is finished. The window
// isn't closed meanwhile, because it owns the slot of the calibration and is shown again
// afterwards.
void TCheckChanForm::handOver()
{
    m_calibration.open(
        [this] {
            auto *form = new TZiraziVuzForm(m_channel, m_uncertainties);
            connect(form, &QDialog::finished, this, [this] {
                show();
                m_mode->setCurrent(int(ControlMode::Current));
            });
            return form;
        },
        Qt::NonModal);
    hide();
}

void TCheckChanForm::changeSpecs(const std::function<Result<void>()> &change)
{
    if (!prompts::requireRight(records::Right::EditChannelSpecs))
        return;
    if (prompts::hasEditPermission() && shared().combinedChannels[m_channel].NumBlocked != 0)
        return platform::notify(
            {"This channel is combined with others. It must be uncombined to set the specs."});
    base::orWarn(change());
    // This runs after a failed change too, so the panel shows what the records hold and not what
    // was typed.
    ShowChannelSpecs();
}

void TCheckChanForm::copyToThisBoard()
{
    // The copy is made from the channel's record, which knows nothing of typed edits, so the
    // operator must first agree to drop them.
    if (!prompts::requireRight(records::Right::EditChannelSpecs) || !mayDropSpecs())
        return;
    base::orWarn(copyToBoard(m_channel));
    ShowChannelSpecs();
}

void TCheckChanForm::reject()
{
    // The busy test comes first, so a call during a combination doesn't set m_isClosing. Once that
    // is set, further calls return here while the first still asks or waits.
    if (m_combine->isBusy() || std::exchange(m_isClosing, true))
        return;
    haltChannel(m_channel);
    if (const QPointer stillThere(this); !mayDropSpecs()) {
        // The operator kept the edits, so the window stays open and must be closable again.
        if (stillThere)
            m_isClosing = false;
        return;
    }
    m_content->setEnabled(false);
    m_permission.withdraw();
    // The window stays, with its controls disabled, until no channel is under maintenance, and
    // only then does the dialog really close.
    m_closing.until([] { return base::arrays().underMaintenance.empty(); }).then([this] {
        Dialog::reject();
    });
}

} // namespace engine::calibration
