/*
 * Lets the operator calibrate a chamber's analog output, save its temperature span and put out a
 * voltage or temperature by hand. A button's command passes through run(), which checks the
 * chamber and shows what went wrong. Volts or degrees become a fraction of their span, and the
 * calibration turns that fraction into the output word. The form holds a calibration and texts of
 * its own; they reach the chamber's record only through save(), and until then the form counts as
 * unsaved.
 */
#include "frontend/maintenance/chambers/evchambersetupform.h"

#include "controls/spinedit.h"
#include "frontend/startup/boards/type18.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/operator/prompt.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "records/devices/type18chamber.h"
#include "records/position.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QButtonGroup>
#include <QGridLayout>

namespace frontend {
namespace {

using namespace widgets;

records::Type18ChamberRecord &recordOf(int chamber)
{
    // Chambers count from 1, their records from 0.
    return state().type18Chambers[chamber - 1];
}

Result<void> checkAvailable(int chamber)
{
    const auto usesIt = [&](const auto &position) { return position.EVchamber == chamber; };
    if (std::ranges::any_of(state().positions, usesIt))
        return failure(QString("EV chamber  %1 is not available.").arg(chamber));
    return {};
}

// A test may have taken the chamber while the operator read the voltmeter.
Result<void> putOut(int chamber, quint16 word)
{
    // Checks again right before the output changes. If a test has the chamber by now, neither its
    // record nor its output is touched.
    return checkAvailable(chamber).map([&] {
        recordOf(chamber).DacValue = word;
        HandleType18(true);
    });
}

std::optional<double> askVoltsAt(int chamber, quint16 word)
{
    // Nothing comes back if the chamber has been taken or if no number was typed; the caller stops
    // in both cases.
    if (!putOut(chamber, word))
        return std::nullopt;
    return typedNumber(PromptOperator("Enter voltage reading and press 'OK'.", InputKind::Number));
}

Result<double> valueOf(const NumberField *field, const QString &what)
{
    if (const std::optional<double> value = field->value())
        return *value;
    return failure(what + " must be a number.");
}

bool confirmFallingSpan(double tMin, double tMax)
{
    return platform::confirmCarefully(
        QString("T max, %1 °C, lies below Tmin, %2 °C. Without a signal the chamber would go to %2 °C, also "
                "behind each test. Save it so?")
            .arg(platform::formatFixed(tMax, 1), platform::formatFixed(tMin, 1)));
}

QRadioButton *option(QButtonGroup *options, int volts, const QString &name, const QString &caption)
{
    // The button's id is its voltage without the sign, so volts() can read the choice straight
    // from the group. Qt keeps the id -1 for no button.
    QRadioButton *button = radioButton(name, caption);
    options->addButton(button, volts);
    return button;
}

} // namespace

EVChamberSetupForm::EVChamberSetupForm(QWidget *parent)
    : Dialog("EVChamberSetupForm", "Setup EV chamber", parent),
      m_chamber(new controls::SpinEditX("ChamberEdit")),
      m_upper(new QButtonGroup(this)),
      m_lower(new QButtonGroup(this))
{
    using Self = EVChamberSetupForm;
    m_chamber->isName = true;
    m_chamber->MinValue = 1;
    m_chamber->MaxValue = settings().Type18MaxChamber;
    m_chamber->SetValue(1);
    add(new Form)->add("Chamber", m_chamber);
    add(row(
        {group("Upper V", column({option(m_upper, 5, "Option1", "+5 V"),
                                  option(m_upper, 10, "Option2", "+10 V"), stretch})),
         group("Lower V", column({option(m_lower, 0, "Option3", "0 V"), option(m_lower, 5, "Option4", "-5 V"),
                                  option(m_lower, 10, "Option5", "-10 V")}))}));
    auto *span = add(new Form);
    m_tMax = span->add("T max", new NumberField("TmaxEdit"), "°C");
    m_tMin = span->add("Tmin", new NumberField("TminEdit"), "°C");
    add(row({commandButton("CalBtn", "Calibrate", &Self::calibrate),
             commandButton("SaveBtn", "Save", &Self::save)}));

    auto *byHand = new QGridLayout(add(new QWidget));
    byHand->setContentsMargins({});
    byHand->addWidget(m_setVolts = new NumberField("SetVEdit"), 0, 0);
    byHand->addWidget(label("VoltsLabel", "V"), 0, 1);
    byHand->addWidget(commandButton("SetVBtn", "Set voltage", &Self::setVoltage), 0, 2);
    byHand->addWidget(m_setTemperature = new NumberField("SetTEdit"), 1, 0);
    byHand->addWidget(label("DegreesLabel", "°C"), 1, 1);
    byHand->addWidget(commandButton("SetTempBtn", "Set temperature", &Self::setTemperature), 1, 2);
    // Goes to run() directly, not through commandButton(), so that an output can be stopped while
    // no voltages are chosen.
    addButton("StopBtn", "Stop", [this] { run([this](int chamber) { return stop(chamber); }); });
    setEscapeButton(addButton(
        "CloseBtn", "&Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
    askBeforeLosing([this] { return unsaved(); });

    // Connected after the number has been set above, so chooseChamber() doesn't run while the form
    // is being built; the first record is loaded by the call below.
    connect(m_chamber, &controls::SpinEditX::OnChange, this, &Self::chooseChamber);
    loadChamber();
}

QPushButton *EVChamberSetupForm::commandButton(const QString &name, const QString &caption, Command command)
{
    // The voltages are read after run() has accepted the chamber. A missing choice therefore stops
    // even those commands that don't use the voltages.
    return button(name, caption, [this, command] {
        run([&](int chamber) {
            return volts().and_then([&](Span volts) { return (this->*command)(chamber, volts); });
        });
    });
}

void EVChamberSetupForm::run(const std::function<Result<void>(int chamber)> &command)
{
    // An entry that isn't valid becomes 0 and so fails the range check.
    const int chamber = m_chamber->validValue().value_or(0);
    if (chamber < 1 || chamber > settings().Type18MaxChamber)
        return alert(QString("Enter a chamber from 1 to %1.").arg(settings().Type18MaxChamber));
    // Events go on while the outputs are sent.
    setEnabled(false);
    const Result<void> done = checkAvailable(chamber).and_then([&] { return command(chamber); });
    // Enabled again before the error is shown and whatever the result, or the form would stay
    // locked after a failure.
    setEnabled(true);
    if (!done)
        alert(done.error());
}

Result<EVChamberSetupForm::Span> EVChamberSetupForm::volts() const
{
    if (!m_upper->checkedButton())
        return failure("Upper V is not set.");
    if (!m_lower->checkedButton())
        return failure("Lower V is not set.");
    // The ids of the lower voltages have no sign, so it is added here: -5 V and +10 V give a span
    // from -5 to 10.
    return Span{-double(m_lower->checkedId()), double(m_upper->checkedId())};
}

void EVChamberSetupForm::chooseChamber()
{
    const int chamber = m_chamber->validValue().value_or(0);
    if (chamber == m_shown || !state().type18Chambers.has(chamber - 1))
        return;
    // If the operator wants to keep the changes, the number goes back to the chamber shown. Should
    // that bring another change signal, the check above ends it.
    if (!mayLose(unsaved(), "Continue"))
        return m_chamber->SetValue(m_shown);
    m_shown = chamber;
    loadChamber();
}

void EVChamberSetupForm::loadChamber()
{
    if (!state().type18Chambers.has(m_shown - 1))
        return;
    const records::Type18ChamberRecord record = recordOf(m_shown);
    m_tMax->setText(platform::formatFixed(record.Tmax, 2));
    m_tMin->setText(platform::formatFixed(record.Tmin, 2));
    m_calibration = {record.DacGain, record.DacOffset};
    // Takes the texts as just formatted, so that rounding to two decimals doesn't count as a
    // change.
    noteSaved();
}

void EVChamberSetupForm::noteSaved()
{
    m_savedCalibration = m_calibration;
    m_savedTMax = m_tMax->text();
    m_savedTMin = m_tMin->text();
}

QString EVChamberSetupForm::unsaved() const
{
    // Compares the texts and not their values: 20.0 typed over 20.00 counts as a change.
    const bool isSaved =
        m_calibration == m_savedCalibration && m_tMax->text() == m_savedTMax && m_tMin->text() == m_savedTMin;
    return isSaved ? QString() : QString("Chamber settings");
}

Result<EVChamberSetupForm::Span> EVChamberSetupForm::temperatures() const
{
    const Result<double> lower = valueOf(m_tMin, "Tmin"), upper = valueOf(m_tMax, "T max");
    if (!lower || !upper)
        return failure(!lower ? lower.error() : upper.error());
    const Span span{*lower, *upper};
    constexpr double largest = std::numeric_limits<float>::max();
    // Compared as floats, because that is how the record stores them: 20 and 20.0000001 would
    // become equal there and leave no span to take a fraction of.
    if (std::abs(span.lower) > largest || std::abs(span.upper) > largest
        || float(span.lower) == float(span.upper))
        return failure("T max and Tmin must be two different temperatures.");
    return span;
}

Result<void> EVChamberSetupForm::calibrate(int chamber, Span volts)
{
    // Kept so that the chamber can return to its former output after the two test words.
    const quint16 before = recordOf(chamber).DacValue;
    alert(QString("Connect your voltmeter to pin 2 and 8 on position %1 on board %2")
              .arg((chamber - 1) % chambersPerBoard + 1)
              .arg(settings().Type18BrdNum + (chamber - 1) / chambersPerBoard));
    const std::optional<double> low = askVoltsAt(chamber, lowTestWord);
    // Without a first reading the second word isn't put out at all.
    const std::optional<double> high = low ? askVoltsAt(chamber, highTestWord) : low;
    // The old output returns before anything else is decided, even if a reading is missing. In
    // that case the calibration ends without a message, unless the chamber has been taken, which
    // is reported.
    if (const Result<void> restored = putOut(chamber, before); !restored || !high)
        return restored;
    // On a span from -10 to 10 V, readings of -6 and 6 V are the fractions 0.2 and 0.8. The words
    // 13107 and 52428 then give a slope of 39321 / 0.6 = 65535 and an offset of 0.
    const std::optional<OutputCalibration> fitted =
        fitOutput(volts.fractionOf(*low), volts.fractionOf(*high));
    if (!fitted)
        return failure(
            "Both readings are the same, so the calibration is unchanged. Check the voltmeter's wiring.");
    m_calibration = *fitted;
    alert("Done. Remember to verify and save.");
    return {};
}

// A freezer may be warm without a signal.
Result<void> EVChamberSetupForm::save(int chamber, Span)
{
    return temperatures().and_then([&](Span span) -> Result<void> {
        // A refusal here is no error: nothing is saved and no message follows.
        if (span.upper < span.lower && !confirmFallingSpan(span.lower, span.upper))
            return {};
        if (const Result<void> available = checkAvailable(chamber); !available) // after the question
            return available;
        records::Type18ChamberRecord &record = recordOf(chamber);
        // The record is changed before it is written. If writing fails, this copy goes back, so
        // the running program doesn't use values that were not stored; the form then still counts
        // as unsaved.
        const records::Type18ChamberRecord before = record;
        record.DacGain = float(m_calibration.slope);
        record.DacOffset = float(m_calibration.offset);
        record.Tmax = float(span.upper);
        record.Tmin = float(span.lower);
        record.SavedAt = platform::now();
        return SaveType18ChamberConfig(chamber).map([&] { noteSaved(); }).or_else([&](const QString &) {
            record = before;
        });
    });
}

Result<void> EVChamberSetupForm::setVoltage(int chamber, Span volts)
{
    return valueOf(m_setVolts, "The voltage").and_then([&](double value) {
        // Uses the form's calibration, saved or not, so a new one can be verified first. With
        // slope 65535 and offset 0, 2.5 V on a span from 0 to 10 V is the fraction 0.25 and the
        // word 16384.
        return putOut(chamber, m_calibration.wordFor(volts.fractionOf(value)));
    });
}

Result<void> EVChamberSetupForm::setTemperature(int chamber, Span)
{
    // The span comes from the fields as they stand, so it too can be tried out before it is saved.
    return temperatures().and_then([&](Span span) {
        return valueOf(m_setTemperature, "The temperature").and_then([&](double value) {
            return putOut(chamber, m_calibration.wordFor(span.fractionOf(value)));
        });
    });
}

// Needs none of the fields, but by them it tells where the chamber goes.
Result<void> EVChamberSetupForm::stop(int chamber)
{
    return SwitchOffType18(chamber).map([&] {
        // Runs the calibration backwards for the word 0. With slope 65535 and offset 6553.5 the
        // fraction is -0.1, which on a span from 0 to 100 °C means -10 °C.
        const Result<double> celsius =
            temperatures().map([&](Span span) { return span.valueAt(m_calibration.fractionFor(0)); });
        // The temperature is left out when the fields give no span or when a slope of 0 makes the
        // division meaningless; the output is off in either case.
        const QString meaning = celsius && std::isfinite(*celsius)
                                    ? QString(", which means %1 °C").arg(platform::formatFixed(*celsius, 1))
                                    : QString();
        alert(QString("The output of chamber %1 is 0 now%2.").arg(chamber).arg(meaning));
    });
}

} // namespace frontend
