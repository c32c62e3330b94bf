/*
 * Calibrates and verifies auxiliary inputs as steps of the session's run. Each reference point is
 * set by the operator, typed in or read by the meter, and then the board is sampled. A calibration
 * takes a low and a high point, fits new constants into the edited values and asks whether to save
 * them; a verification takes three points and logs what the values in force make of them.
 * Callbacks run after the method that queued them has returned, so they carry their data by value
 * and share m_choice.
 */
#include "calibration/core/auxiliary/auxrun.h"

#include "calibration/core/auxiliary/auxverifylog.h"
#include "calibration/core/auxiliary/neededinputs.h"
#include "calibration/core/run/uncertaintyinputs.h"
#include "calibration/core/session.h"
#include "metrology/auxiliary/inputs.h"
#include "metrology/auxiliary/twopointfit.h"
#include "metrology/twopoint.h"
#include "platform/texts/numbers.h"
#include "records/layouts.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using metrology::Statistics;
using platform::Button, platform::Severity;

// Only the words of this panel are filled in, at the place where auxValues looks for them. The
// other panels stay 0.
RawInputs rawInputsOf(int panel, const auto &raw)
{
    RawInputs inputs{};
    std::ranges::transform(raw, inputs.begin() + panel * std::ssize(raw), &Statistics::average);
    return inputs;
}

} // namespace

AuxRun::AuxRun(Session &session, AuxInputs &inputs, Listener listener)
    : m_session(session), m_inputs(inputs), m_listener(std::move(listener))
{}

bool AuxRun::usesMeter() const
{
    // Other kinds of panel, and voltage without ISO, get their references typed in by the
    // operator.
    return m_session.isISO && kind() == PanelKind::Voltage;
}

Result<void> AuxRun::check() const
{
    const records::AiPanelParam &panel = m_inputs.edited(m_choice.place);
    // The edited kind must also be the one in force, or the readings would be converted for a type
    // that was chosen but not stored.
    if (panel.Kind < PanelKind::Voltage || panel.Kind > PanelKind::ThermT
        || panel.Kind != m_inputs.inForce(m_choice.place).Kind)
        return failure("Please set panel first.");
    if (const auto checked = checkAuxInputs(m_choice.list); !checked)
        return checked;
    for (const int input : auxInputsIn(m_choice.list)) {
        if (unitOf(panel.Input[input]).isEmpty())
            return failure(
                QString("Position %1 cannot be calibrated until Units are assigned.").arg(input + 1));
    }
    // A verification alone changes no constants, so it may include inputs that a test needs.
    if (m_choice.task != Task::Verify) {
        const auto checked = checkNotNeeded(m_session.tester, m_choice.place, auxInputsIn(m_choice.list));
        if (!checked)
            return checked;
    }
    if (!m_session.link.isOpen())
        return failure("There is no link to the boards. Choose a network adapter under Options.");
    return usesMeter() ? checkMeterUncertainties(m_session.settings) : Result<void>();
}

Result<void> AuxRun::start(const Choice &choice)
{
    m_choice = choice;
    // The list counts from 1 and choice.input from 0, so input 4 becomes the list "5".
    if (kind() == PanelKind::Thermistor)
        m_choice.list = QString::number(choice.input + 1); // one at a time
    // The check reads m_choice, so the choice has to be stored before it.
    if (const auto checked = check(); !checked)
        return checked;
    Run &run = m_session.run;
    // The meter is connected from the callback of the opened port. For both tasks the calibration
    // is queued ahead of the verification.
    const auto begin = [this, &run] {
        if (usesMeter())
            m_session.meter.OpenMasterCommPort(run.steps, false, run.orFail([this, &run] {
                m_session.meter.ConnectToMeter(run.steps, run.orFail());
            }));
        if (m_choice.task != Task::Verify)
            run.steps.then([this] { calibrate(); });
        if (m_choice.task != Task::Calibrate)
            run.steps.then([this] { verify(); });
    };
    const auto started =
        run.start({.isAutomatic = usesMeter(), .leavesEquipment = true}, begin, [this](const Run::Ending &) {
            m_isRunning = false;
            m_listener.ended();
        });
    // A run that was refused leaves this false, and its error goes to the caller.
    m_isRunning = started.has_value();
    return started;
}

void AuxRun::measure(Level level, double fraction, int readings, Take<Point> take)
{
    constexpr const char *names[] = {"Low", "Middle", "High"};
    const records::RangeParam &range = m_inputs.edited(m_choice.place).Input[m_choice.input].RGE;
    // For a range from 0 to 10 a fraction of 0.25 proposes 2.5. The cast makes the subtraction one
    // of doubles, so a range of integers couldn't overflow.
    const double proposal = range.low + (double(range.high) - range.low) * fraction;
    // The inputs are sampled only once the reference is known, and both are handed on together as
    // one point.
    const auto readInputs = [=, this](const Statistics &reference) {
        readRaw(readings, [=](const Raw &raw) { take({reference, raw}); });
    };
    const QString name = names[level];
    if (usesMeter())
        return readReference("Set " + name + " Reference Point: " + platform::shownNumber(u"0.00##", proposal)
                                 + "\r\nAllow Raw Value to Settle.\r\nPress 'OK' to trigger Meter reading.",
                             readInputs);
    const bool isTemperature = kind() == PanelKind::Thermistor;
    typeReference("Set " + name + (isTemperature ? " Temperature Reference" : " Reference Point")
                      + "\r\nAllow Raw Value to Settle\r\nEnter Actual "
                      + (isTemperature ? "Temperature in Degrees C" : "Value") + ", then Press 'OK' ",
                  proposal, readInputs);
}

void AuxRun::typeReference(const QString &prompt, double proposal, Take<Statistics> take)
{
    Run &run = m_session.run;
    ask(run.steps,
        {.text = prompt,
         .title = "Set and Enter Reference Point",
         .buttons = {Button::Ok, Button::Cancel},
         .input = platform::shownNumber(proposal, 2)},
        [=, this, &run](const platform::Answer &answer) {
            // Cancel ends the whole run, not just this question.
            if (answer.button != Button::Ok)
                return run.stop();
            const auto value = numberIn(answer.input);
            // An infinity or a value that is no number is refused like unreadable text, since it
            // would spoil the fit.
            if (value && std::isfinite(*value))
                return take({.average = *value, .count = 1});
            run.tell("Invalid Value, Please try again", Severity::Error);
            // The question is queued again behind the error message, with the first proposal and
            // not the rejected text.
            run.steps.then([=, this] { typeReference(prompt, proposal, take); });
        });
}

void AuxRun::readReference(const QString &prompt, Take<Statistics> take)
{
    Run &run = m_session.run;
    Meter &meter = m_session.meter;
    // So that the operator can adjust the source by the meter's display.
    const auto display = std::make_shared<QTimer>();
    // The callbacks below share the timer, so it lives until the last of them is gone.
    display->callOnTimeout([&meter] { meter.showVoltage(); });
    // Started as a step of the run, so the display begins when the run gets to this question and
    // not while steps are still being queued.
    run.steps.then([=] { display->start(1s); });
    ask(run.steps, {.text = prompt, .buttons = {Button::Ok, Button::Cancel}},
        [=, this, &run, &meter](const platform::Answer &answer) {
            // The display has to stop on either button, before the meter is set up for the reading
            // itself.
            display->stop();
            if (answer.button != Button::Ok)
                return run.stop();
            run.steps.pause(200ms);
            meter.SetMeter(run.steps, Meter::Quantity::Voltage);
            meter.InitLabMeter(run.steps, Meter::Quantity::Voltage);
            meter.ReadFMeter(run.steps, run.orFail<Statistics>([=, this, &run](const Statistics &read) {
                // A reference without a type B uncertainty is refused now, because uncertainty()
                // later takes that value without asking whether it exists.
                if (!uncertaintyBudgetOf(m_session).CalcMeterTypeBNormUnc(read.average))
                    return run.fail("The reference lies beyond the meter's ranges.");
                take(read);
            }));
        });
}

void AuxRun::readRaw(int readings, Take<Raw> take)
{
    // Lives in a shared pointer, because the rounds of sampling run as separate steps and all add
    // to the same lists.
    struct Sampling {
        std::array<std::vector<double>, records::auxInputsPerPanel> inputs;
        int missing = 0;
    };
    constexpr int mostMissing = 5; // in a row
    const auto sampling = std::make_shared<Sampling>();
    const Take<Raw> taken = m_session.run.whileReferenceStays(std::move(take));
    const auto [board, panel] = m_choice.place;
    // A lambda can't name itself, so it gets itself as an argument and passes itself on for the
    // next round.
    const auto sampleOnce = [=, this](const auto &self) -> void {
        Run &run = m_session.run;
        const int address = m_session.tester.settings.ChanContBrd + board;
        await<Answer>(
            run.steps,
            [=, this](const Take<Answer> &answered) { m_session.commands.poll(address, answered); },
            [=, this, &run](const Answer &answer) {
                const auto raw = rawInputsIn(answer, m_inputs.editedBoard(board));
                // An answer sets the count back to 0, so four lost answers followed by a good one
                // don't add up to a failure. The fifth in a row ends the run.
                sampling->missing = raw ? 0 : sampling->missing + 1;
                if (sampling->missing == mostMissing)
                    return run.fail(QString("The auxiliary board %1 did not answer. Check its power and its "
                                            "network cable.")
                                        .arg(board + 1));
                // Without raw the loop doesn't run, and the round adds nothing to the lists.
                for (std::size_t input = 0; raw && input < sampling->inputs.size(); ++input)
                    sampling->inputs[input].push_back(
                        (*raw)[std::size_t(panel) * sampling->inputs.size() + input]);
                // Each good answer adds one value to every list, so the first list stands for all.
                // For 20 readings there are at least 19 pauses of 500 ms, or 9.5 seconds; a lost
                // answer adds another round.
                if (std::ssize(sampling->inputs.front()) < readings) {
                    run.steps.pause(500ms);
                    return self(self);
                }
                Raw averages;
                std::ranges::transform(
                    sampling->inputs, averages.begin(), [](const std::vector<double> &each) {
                        // The drift is kept beside the statistics, so that fit can tell an input
                        // that moved from one that read the same at both points.
                        return RawReading{metrology::statisticsOf(each), metrology::driftOf(each)};
                    });
                taken(averages);
            });
    };
    sampleOnce(sampleOnce);
}

void AuxRun::calibrate()
{
    constexpr int readings = 20;
    const bool isThermistor = kind() == PanelKind::Thermistor;
    // Thermistors are measured at the ends of their range, other inputs at a quarter and three
    // quarters: 2.5 and 7.5 for a range from 0 to 10. The high point is asked for inside the
    // callback of the low one, so it can't start before the low readings are taken.
    measure(Low, isThermistor ? 0 : 0.25, readings, [=, this](const Point &low) {
        measure(High, isThermistor ? 1 : 0.75, readings,
                [=, this](const Point &high) { checkReferences(low, high); });
    });
}

void AuxRun::checkReferences(const Point &low, const Point &high)
{
    Run &run = m_session.run;
    records::VBAiBoardParam board{};
    AiBoardToVB(m_inputs.editedBoard(m_choice.place.board), board);
    // References read by the meter aren't questioned. Typed ones are judged by the chosen input
    // alone, not by each input of the list.
    const QString doubt =
        usesMeter() ? QString()
                    : metrology::doubtAbout(board.Panel[m_choice.place.panel].Input[m_choice.input],
                                            float(high.reference.average), float(low.reference.average));
    if (doubt.isEmpty())
        return fit(low, high);
    // Enter means No, so a hasty key press stops the run instead of calibrating with a doubtful
    // reference.
    ask(run.steps,
        {.text = doubt + " Calibrate with it all the same?",
         .severity = Severity::Warning,
         .buttons = {Button::Yes, Button::No},
         .enter = Button::No},
        [=, this, &run](const platform::Answer &answer) {
            answer.button == Button::Yes ? fit(low, high) : run.stop();
        });
}

void AuxRun::fit(const Point &low, const Point &high)
{
    records::VBAiBoardParam board{};
    // The conversion is a copy made before the loop, so constants written for one input don't
    // affect the fit of the next.
    AiBoardToVB(m_inputs.editedBoard(m_choice.place.board), board);
    const records::VBAiPanelParam &panel = board.Panel[m_choice.place.panel];
    const auto pointOf = [](const Point &point, int input) {
        const RawReading &raw = point.raw[std::size_t(input)];
        return metrology::ReferencePoint{float(point.reference.average), raw.average, raw.drift};
    };
    // Rounds the averaged raw value to a whole word, 1000.6 to 1001. It is used for standard
    // thermistors, whose words rawInputsIn has cut to 15 bits, so an average of at most 32767 fits
    // a qint16.
    const auto wordOf = [](const metrology::ReferencePoint &point) { return qint16(std::lrint(point.raw)); };
    QStringList calibrated, moved, failed;
    for (const int input : auxInputsIn(m_choice.list)) {
        const metrology::ReferencePoint highPoint = pointOf(high, input), lowPoint = pointOf(low, input);
        const auto constants = metrology::fitted(panel, panel.Input[input], highPoint, lowPoint);
        // Averages of 1000.2 and 1000.9 differ by 0.7 and don't count as fitted, even if constants
        // came out. An input that isn't fitted goes under moved when it drifted, otherwise under
        // failed, and keeps its constants.
        const bool isFitted = constants && std::abs(highPoint.raw - lowPoint.raw) >= 1; // less is noise
        (isFitted                                   ? calibrated
         : metrology::hasMoved(highPoint, lowPoint) ? moved
                                                    : failed)
            << QString::number(input + 1);
        if (!isFitted)
            continue;
        // This changes only the edited values. They come into force when save is called for them.
        records::AiParam &edited = m_inputs.edit(m_choice.place).Input[input];
        edited.Cal = constants->Cal;
        edited.ConstB = constants->ConstB;
        edited.ConstC = constants->ConstC;
        if (kind() == PanelKind::Thermistor) {
            setUnit(edited, " C ");
            // The limits are the raw words of the two points, not temperatures, with the high one
            // first as CalLimits has it.
            if (panel.SubType == metrology::Standard)
                setCalLimits(edited, {wordOf(highPoint), wordOf(lowPoint)});
        }
    }
    m_listener.changed();
    if (!failed.isEmpty())
        m_session.run.tell("Calibration failed. Position(s) " + failed.join(',')
                               + " read the same at both points, and keep their constants.",
                           Severity::Error);
    if (!moved.isEmpty())
        m_session.run.tell(
            "Calibration failed. Position(s) " + moved.join(',')
                + " moved while they were read, and keep their constants. Leave the reference as "
                  "it is until all readings are taken.",
            Severity::Error);
    // If each input was fitted, the operator's own list is kept, such as "1-4". Otherwise the list
    // names just the fitted ones, such as "1,3", so that inputs without new constants aren't
    // saved.
    const bool isWhole = failed.isEmpty() && moved.isEmpty();
    const QString list = isWhole ? m_choice.list : calibrated.join(',');
    if (!calibrated.isEmpty())
        m_session.run.steps.then([=, this] { askToSave(list); });
}

void AuxRun::askToSave(const QString &list)
{
    Run &run = m_session.run;
    const auto saveIf = [=, this](bool wanted) {
        if (wanted)
            save(list);
    };
    // For a single input the listener puts the question. Group and panel share the dialog below,
    // and both ways end in the same saveIf.
    if (m_choice.extent == Choice::Single)
        return await<bool>(run.steps, m_listener.asksToSave, saveIf);
    ask(run.steps,
        {.text = QString("Would you like to save new calibration values for the %1?")
                     .arg(m_choice.extent == Choice::Group ? "Group" : "Panel"),
         .severity = Severity::Question,
         .buttons = {Button::Yes, Button::No}},
        [=](const platform::Answer &answer) { saveIf(answer.button == Button::Yes); });
}

void AuxRun::save(const QString &list)
{
    Run &run = m_session.run;
    // AuxInputs checks type, units and needed inputs again here, since the values could have been
    // edited while the run was going on.
    if (const auto saved = m_inputs.save(m_choice.place, list); !saved)
        return run.fail(saved.error());
    m_listener.changed();
    run.tell("Position(s) " + list + " saved.");
}

void AuxRun::verify()
{
    Run &run = m_session.run;
    // Asked before any reference is set, so that a log that can't be read ends the run before the
    // operator has measured three points.
    const auto valid = AuxLogLayoutValid(m_session.tester);
    if (!valid)
        return run.fail(valid.error());
    if (!*valid) {
        run.tell("Auxiliary Verify Log has old/invalid formatting. A backup will be saved before replacing "
                 "the log.");
        // The log is replaced in a step of its own behind the message, so the operator is told
        // first.
        run.steps.then([this, &run] {
            if (const auto renewed = renewAuxiliaryLog(m_session.tester); !renewed)
                run.fail(renewed.error());
        });
    }
    const int readings = kind() == PanelKind::Voltage ? 10 : 20;
    run.steps.then([=, this] {
        // The points are taken in the order low, high, middle, but handed to log from low to high.
        // The indexes of its references and values follow that second order.
        measure(Low, 0.1, readings, [=, this](const Point &low) {
            measure(High, 0.9, readings, [=, this](const Point &high) {
                measure(Middle, 0.5, readings, [=, this](const Point &middle) { log({low, middle, high}); });
            });
        });
    });
}

void AuxRun::log(const std::array<Point, 3> &points)
{
    const AuxPanel place = m_choice.place;
    // Only a verification by itself can be an as-found one. After a calibration in the same run it
    // is logged as PostCal, whatever isAsFound says.
    AuxVerification verification{.type = m_choice.task == Task::Verify && m_choice.isAsFound
                                             ? VerifyType::PreCal
                                             : VerifyType::PostCal,
                                 .place = place,
                                 .isISO = m_session.isISO && kind() != PanelKind::Thermistor};
    for (const int input : auxInputsIn(m_choice.list))
        verification.inputs.push_back({.number = input});
    for (std::size_t index = 0; index < points.size(); ++index) {
        const Point &point = points[index];
        verification.references[index] = point.reference.average;
        // The conversion uses the tester's own record, not the edited one. If the operator
        // declined to save a calibration, the log therefore shows the old constants at work.
        const auto values = auxValues(m_session.tester.AiBoardParams[place.board], place.panel,
                                      rawInputsOf(place.panel, point.raw));
        for (AuxVerification::Input &input : verification.inputs) {
            // A panel that gives no values is logged with 0, and so are the uncertainties of
            // references that were typed in.
            input.values[index] = values ? (*values)[std::size_t(input.number)] : 0;
            input.uncertainties[index] = usesMeter() ? uncertainty(point, std::size_t(input.number)) : 0;
        }
    }
    // The log must exist before a verification can be added. If creating it fails, the second part
    // is skipped and the run ends with that error.
    const auto logged = CreateAuxiliaryLog(m_session.tester, usesMeter()).and_then([&] {
        return logAuxVerification(m_session.tester, verification);
    });
    if (!logged)
        return m_session.run.fail(logged.error());
    m_listener.changed();
    m_session.run.tell("Verify complete");
}

// k = 2
double AuxRun::uncertainty(const Point &point, std::size_t input) const
{
    const metrology::UncertaintyBudget budget = uncertaintyBudgetOf(m_session);
    // The range of the panel's first input is used for each input, taken from the values in force.
    const records::RangeParam &range = m_inputs.inForce(m_choice.place).Input[0].RGE;
    const double span = double(range.high) - range.low;
    Statistics value = point.raw[input];
    // Scales a raw word to the range: with a range from -5 to 5, half of fullWord gives 0.5 × 10 -
    // 5 = 0. The deviation below is a width, so it is scaled without adding range.low.
    value.average = value.average * span / metrology::fullWord + range.low;
    value.deviation *= span / metrology::fullWord;
    const double typeA = std::hypot(
        std::hypot(budget.CalcDeviceTypeANormUnc(point.reference), budget.CalcDeviceTypeANormUnc(value)),
        std::hypot(budget.CalcExtTypeANormUnc(point.reference.average),
                   budget.CalcExtTypeANormUnc(value.deviation)));
    // value() relies on readReference having refused a reference for which the meter has no
    // uncertainty.
    const double typeB =
        std::hypot(budget.CalcMeterTypeBNormUnc(point.reference.average).value(),
                   budget.CalcTesterVTypeBNormUnc(span), budget.CalcExtTypeBNormUnc(value.average));
    // Both parts are joined as the root of their squares and doubled for k = 2. With 3 for type A
    // and 4 for type B the result is 2 × 5 = 10.
    return 2 * std::hypot(typeA, typeB);
}

} // namespace calibration
