/*
 * Lets the operator choose a supply, enter the pulse and start or abort the firing, and offers a
 * calibration after a password. The window holds no firing state of its own: it hands checked
 * input to Firing, which calls back through changed and calledOff to refresh or close it. A
 * calibration shares the same rig, so m_isCalibrating locks the inputs as a running firing does.
 * Questions and the sequence let other events in, so code that resumes after them first checks
 * that the window is still open.
 */
#include "engine/dialogs/firing/firingcontrolform.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/prompts/passworddlg.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/form.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPointer>

namespace engine::dialogs::firing {
namespace {

using namespace std::chrono_literals;
using namespace widgets;
using base::ShowSafeMessage;
using platform::Button;
using platform::formatFixed;

// These are the row numbers of PSCombo, so its items must be added in this order; -1 means that
// nothing is chosen yet.
enum SupplyChoice { NoFiring, Agilent, Tdk };
// In units of 0.1 ms the longest duration is 3,000,000,000, which still fits the 32 bits of the
// request.
constexpr int defaultDurationMs = 1000, longestDurationMs = 300'000'000;
constexpr std::chrono::milliseconds typingPause{400};

std::optional<float> checked(QLineEdit &field, const Result<float> &value)
{
    if (value)
        return *value;
    // The text is selected so that the next key replaces it.
    field.selectAll();
    field.setFocus();
    ShowSafeMessage(value.error());
    return std::nullopt;
}

bool askOperator(const QString &question, Button yes, Button no)
{
    return platform::ask({.text = question, .severity = platform::Severity::Question, .buttons = {yes, no}})
           == yes;
}

// To be asked behind each question: a closed window lives on for a moment, but what it works on may be gone.
bool isOpen(const QPointer<TFiringControlForm> &window)
{
    return window && window->isVisible();
}

} // namespace

TFiringControlForm::TFiringControlForm(Firing &firing)
    : Dialog("FiringControlForm",
             QString("Firing Control - channel %1").arg(base::shownNumber(firing.channel()))),
      m_firing(firing)
{
    // Naming the hints leaves the title bar without a close button, so the operator leaves through
    // buttons that also stop the firing.
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    makeAlarmWindow(*this); // "Abort" must work at any time
    add(row({group("Input", inputPanel()), group("Status", m_status = new StatusPanel)}), 1);
    VCalBtn = button("VCalBtn", "Cal voltage", [this] { startCalibration(Quantity::Voltage); });
    ICalBtn = button("ICalBtn", "Cal current", [this] { startCalibration(Quantity::Current); });
    add(row({VCalBtn, ICalBtn, stretch})); // the row of buttons would show them again whenever it is laid out
    VCalBtn->hide();
    ICalBtn->hide();
    StartBtn = addButton("StartBtn", "Start", [this] { start(); });
    AbortBtn = addButton("AbortBtn", "Abort", [this] { abort(); });
    // The same as "Abort": a finished firing still polls, and abort() stops its timer. In
    // FiringComplete it gives no warning.
    CloseBtn = addButton("CloseBtn", "Close", [this] { abort(); });

    // A hash is too slow to be made for each key.
    m_typingPause.setSingleShot(true);
    m_typingPause.callOnTimeout(this, &TFiringControlForm::tryLockString);
    m_returnTimer.setSingleShot(true);
    m_returnTimer.setInterval(200ms); // a click that activates the other window follows at once
    m_returnTimer.callOnTimeout(this, &TFiringControlForm::comeToFront);
    // On the whole application, since keys go to the input fields and the activation to be noticed
    // is that of another window.
    qApp->installEventFilter(this);

    connect(PSCombo, &QComboBox::currentIndexChanged, this, &TFiringControlForm::enableControls);
    // Firing can outlive the window and keeps these callbacks, so they hold a QPointer, which
    // turns null when the window is deleted.
    m_firing.changed = [window = QPointer(this)] {
        if (window) {
            window->enableControls();
            window->m_status->display(window->m_firing);
        }
    };
    m_firing.calledOff = [window = QPointer(this)] {
        if (window)
            window->accept();
    };
    // Sets the buttons and the status once now, without waiting for the first tick.
    m_firing.changed();
    PSCombo->setFocus();
}

QWidget *TFiringControlForm::inputPanel()
{
    auto *form = new Form;
    PSCombo = form->add("Power supply", new ChoiceList("PSCombo"));
    PSCombo->addItems({"No firing - just start", agilentSupply.name, tdkSupply.name});
    // With no row chosen "Start" stays disabled, so starting without firing has to be picked on
    // purpose.
    PSCombo->setCurrentIndex(-1);
    PSCombo->setUnquoted();
    VoltageEdit = form->add("Firing voltage (V)", textField("VoltageEdit"));
    DurationEdit =
        form->add("Pulse duration (ms)", spinBox("DurationEdit", 0, longestDurationMs, defaultDurationMs));
    DurationEdit->setToolTip(
        "Firing pulse duration in ms (min=50ms, max=300000 seconds).  Relays have several ms of "
        "contact bounce and that will impact the minimum. Please verify if the entered time is "
        "close to the minimum value.");
    ThresholdEdit = form->add("Current threshold (A)", textField("ThresholdEdit"));
    DebugFiringBtn = form->add({}, button("DebugFiringBtn", "Debug firing", [this] { startDebugFiring(); }));
    form->setRowVisible(DebugFiringBtn, base::ReadDebugIniBool(u"General", u"DebugFiring", false));
    return form;
}

// Null stands for "No firing" as well as for no choice; start() can take it as the former because
// "Start" is disabled without a choice.
const SupplyKind *TFiringControlForm::chosenSupply() const
{
    return PSCombo->currentIndex() == Agilent ? &agilentSupply
           : PSCombo->currentIndex() == Tdk   ? &tdkSupply
                                              : nullptr;
}

void TFiringControlForm::enableControls()
{
    const bool isIdle = m_firing.state() == Idle && !m_isCalibrating;
    // PSCombo still being enabled marks the moment of locking, so this has to come before the loop
    // that disables it. Later calls leave the focus alone.
    if (!isIdle && PSCombo->isEnabled())
        setFocus(); // or "Abort" would get it, and a stray blank press it
    for (QWidget *control : QWidgetList{PSCombo, VCalBtn, ICalBtn, DebugFiringBtn})
        control->setEnabled(isIdle);
    for (QWidget *input : QWidgetList{VoltageEdit, DurationEdit, ThresholdEdit})
        input->setEnabled(isIdle && chosenSupply());
    StartBtn->setEnabled(isIdle && PSCombo->currentIndex() >= 0);
    // Stays enabled during a calibration, when the firing is Idle, so that can be aborted too.
    AbortBtn->setEnabled(m_firing.state() < FiringComplete);
    CloseBtn->setVisible(m_firing.state() == FiringComplete);
}

void TFiringControlForm::start()
{
    const SupplyKind *supply = chosenSupply();
    if (!supply) {
        m_firing.startWithoutFiring();
        return accept();
    }
    // Reflects the latest request, be it the stop sent by begin() or a poll since, so a controller
    // that comes back is noticed without reopening the window.
    if (!m_firing.rig.controller.wasAnswered())
        return ShowSafeMessage(noControllerText);
    // Checked one after the other, so the operator gets one message at a time, with the focus in
    // the field it is about.
    const std::optional<float> volts = checked(*VoltageEdit, firingVoltage(*supply, VoltageEdit->text()));
    if (!volts)
        return;
    if (const auto threshold = checked(*ThresholdEdit, firingThreshold(*supply, ThresholdEdit->text())))
        m_firing.start(*supply, *volts, *threshold, DurationEdit->value());
}

void TFiringControlForm::startDebugFiring()
{
    // No voltage is checked, as the supply is not touched. The controller still needs a supply's
    // fire bit and scales, so agilentSupply stands in when none is chosen.
    if (const auto threshold = checked(*ThresholdEdit, firingThreshold(tdkSupply, ThresholdEdit->text())))
        m_firing.startWithoutSupply(
            {chosenSupply() ? chosenSupply() : &agilentSupply, *threshold, DurationEdit->value()});
}

void TFiringControlForm::abort()
{
    m_firing.abort();
    accept();
}

bool TFiringControlForm::eventFilter(QObject *receiver, QEvent *event)
{
    // A key that a field does not use is passed on to its parents and comes by here again;
    // counting it only at the widget with the focus adds it once.
    if (event->type() == QEvent::KeyPress && receiver == (focusWidget() ? focusWidget() : this)) {
        const QString text = static_cast<QKeyEvent *>(event)->text();
        if (!text.isEmpty() && text != u"\t" && VCalBtn->isHidden()) {
            LockString += text;
            // Each key restarts the pause, so the comparison is made only when the typing stops
            // for 400 ms.
            m_typingPause.start(typingPause);
        }
    }
    if (event->type() == QEvent::WindowActivate && receiver->isWidgetType()
        && static_cast<QWidget *>(receiver)->isFullScreen())
        m_returnTimer.start();
    // The keys noted above are passed on, so typing in the fields works as usual.
    return Dialog::eventFilter(receiver, event);
}

// The alarm of a power failure fills the screen, and would hide "Abort".
void TFiringControlForm::comeToFront()
{
    if (QApplication::mouseButtons() != Qt::NoButton) // or else its own button would lose the click
        return m_returnTimer.start();
    setFocus(); // no button: somebody may be typing
    raise();
    activateWindow();
}

void TFiringControlForm::tryLockString()
{
    const QPointer window(this);
    // Only while Idle, as the calibration buttons must not appear in the middle of a firing. The
    // window is tested again after the comparison, before its controls are used.
    if (m_firing.state() == Idle && prompts::matchesSetting(passwords::customerService, QString(LockString))
        && window) {
        PSCombo->forget();
        VCalBtn->show();
        ICalBtn->show();
    }
}

void TFiringControlForm::setCalibrating(bool isCalibrating)
{
    m_isCalibrating = isCalibrating;
    enableControls();
}

// Clicks arrive beside the questions too, and "Abort" closes the window.
void TFiringControlForm::startCalibration(Quantity quantity)
{
    const QPointer window(this);
    const char *question =
        quantity == Quantity::Voltage
            ? "Calibrate firing voltage.\r\nPlease connect I+ to S+ and I- to S- and click OK."
            : "Calibrate firing current.\r\nPlease short I+ and I- and click OK.";
    // Locks the inputs before the question opens, so that neither a firing nor a second
    // calibration can begin behind it.
    setCalibrating(true);
    const bool agreed = askOperator(question, Button::Ok, Button::Cancel);
    // After "Abort" the window is closed, and the rig must not be used for a calibration any more.
    if (!isOpen(window))
        return;
    const SupplyKind *supply = chosenSupply();
    if (!agreed || !supply) {
        setCalibrating(false);
        return agreed ? ShowSafeMessage("You must select a power supply") : void();
    }
    // Returns at once; the inputs stay locked until the outcome has been dealt with.
    calibrate(
        m_firing.rig, *supply, quantity, [window, supply, quantity](const Result<SupplyCalibration> &found) {
            // The sequence must not wait for the operator.
            QTimer::singleShot(0, window, [=] {
                found ? window->offerCalibration(*supply, quantity, *found) : ShowSafeMessage(found.error());
                // Asked again because offerCalibration() puts its own question, during which the
                // window may have been closed.
                if (isOpen(window))
                    window->setCalibrating(false);
            });
        });
}

void TFiringControlForm::offerCalibration(const SupplyKind &supply, Quantity quantity,
                                          const SupplyCalibration &found)
{
    const bool isVoltage = quantity == Quantity::Voltage;
    const metrology::Line line = isVoltage ? found.V : found.I;
    QStringList lines = {"Slope=" + formatFixed(line.slope, 4), "Offset=" + formatFixed(line.offset, 2)};
    if (isVoltage)
        lines << "Time offset=" + formatFixed(found.T.offset, 0);
    lines << "Do you want to save?";

    const QPointer window(this);
    const bool isToBeSaved = askOperator(lines.join("\r\n"), Button::Yes, Button::No);
    // A "Yes" given after the window was closed saves nothing, and the operator is told so; a "No"
    // needs no message.
    if (!isOpen(window))
        return isToBeSaved ? ShowSafeMessage("The calibration was aborted. Nothing was saved.") : void();
    if (isToBeSaved) {
        // Works on a copy that replaces the rig's settings only after it has been stored, so a
        // failed save leaves the constants in use as they were.
        TSET_TWO_EXT_PS changed = m_firing.rig.settings;
        changed.calibration[supply.index()] = found;
        if (const Result<void> stored = storeCalibration(changed); !stored)
            return ShowSafeMessage(stored.error());
        m_firing.rig.settings = changed;
    }
    ShowSafeMessage(isVoltage ? "V cal done" : "I cal done");
}

} // namespace engine::dialogs::firing
