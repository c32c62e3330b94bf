/*
 * Drives a laboratory meter with SCPI text over a serial or network link, every exchange being
 * steps of the caller's sequence. The usual order is to open the link, check that the meter takes
 * commands, set the quantity, set up averaging, then read. A reading starts a measurement and asks
 * for its statistics; if the averaged value can't be parsed, the meter's error queue is emptied
 * and the measurement repeated, within limits. The quantity last set is remembered, so that a
 * reconnection in the middle of a reading can restore the setup.
 */
#include "calibration/core/equipment/meter.h"

#include "platform/oneof.h"
#include "platform/texts/numbers.h"

#include <QRegularExpression>

namespace calibration {
namespace {

using namespace std::chrono_literals;
using platform::Button, platform::isOneOf, platform::Severity;

constexpr int maxOpenFailures = 10, maxRecoveryRounds = 20, maxUnreadableErrors = 4;
constexpr auto shortRest = 200ms, replyTime = 1000ms, connectionTime = 3000ms;
constexpr char unavailable[] = "Meter is not available.";

// SYST:ERR? answers with a code and a text: from -410,"Query INTERRUPTED" this keeps -410. A reply
// that begins otherwise, or is empty, gives an empty string.
QString numberPart(const QString &reply)
{
    static const QRegularExpression leading("^[-+.0-9E]*");
    return leading.match(reply).captured();
}

// An empty text means that there is nothing to tell the operator. recover() relies on this for
// code 1, which it puts in for a code it couldn't read.
QString MeterErrorMessage(int code)
{
    switch (code) {
    case 0:
    case 1:
        return {};
    case 550:
        return "Meter is not in Remote";
    case -410:
    case -420:
        return "Querry Interrupted: increase meter delay";
    case -102:
        return "Syntax error";
    case -101:
        return "Invalid character";
    default:
        return QString("Unkown error: %1").arg(code);
    }
}

// Converts to a failure of whatever Result the caller returns; measure() takes just the text out
// of it.
tl::unexpected<QString> badReply(const QString &reply)
{
    return failure("Not reading meter properly: " + reply + "\r\nAborting Cal.");
}

} // namespace

// What one reading keeps through its repeats. measure() and recover() pass the same object on, so
// the counters limit the reading as a whole and don't start again with each measurement.
struct Meter::Reading {
    QString question;
    std::function<void(const QString &line)> evaluate; // in a step, of a line with a number in it
    Take<QString> fail;
    int rounds = 0, unreadable = 0;
    int lastError = 0;
};

bool Meter::hasNPLC() const
{
    return isOneOf(model(), MeterModel::HP34410A, MeterModel::KS34465A, MeterModel::KS34470A)
           && isServiceInstallation(m_tester.paths().SystemPath);
}

int Meter::sampleCount() const
{
    return hasNPLC() && m_settings.meter.NPLC == u"1" ? 6 : 4;
}

// How long a query may wait for its average: the samples' own time plus 1 s for the reply. A
// setting such as 0.2 is cut to 0 by the cast and then counted as 1.
std::chrono::milliseconds Meter::measuringTime() const
{
    constexpr int usualNPLC = 10;
    const int NPLC = hasNPLC() ? int(numberIn(m_settings.meter.NPLC).value_or(usualNPLC)) : usualNPLC;
    return replyTime + sampleCount() * metrology::readingTime(std::max(NPLC, 1));
}

void Meter::close()
{
    m_link.close();
    m_notice.withdraw();
    m_failures = 0;
}

// Counts failures in a row: report() sets the count back on success. An open meter, a missing
// choice of model and the refusal after ten failures end before report() and leave the count as it
// is.
void Meter::OpenMasterCommPort(Sequence &steps, bool ForceIt, Done done)
{
    const auto report = [=, this](const Result<void> &opened) {
        m_failures = opened ? 0 : m_failures + 1;
        done(opened);
    };
    // The checks are inside the step, so they see the link as it is when the sequence gets here,
    // not when the steps were added.
    steps.then([=, this, &steps] {
        // Closes just the link. Unlike close() it keeps the failure count, so forcing doesn't get
        // round the limit of ten.
        if (ForceIt)
            m_link.close();
        if (IsOpen())
            return done({});
        if (model() == MeterModel::None)
            return done(failure("No meter is chosen in the tab \"Calibration Settings\"."));
        if (m_failures >= maxOpenFailures)
            return done(failure("Cannot connect to meter"));
        if (isSerial())
            return report(m_link.openSerial(m_tester.settings.CommPort).map_error([](const QString &reason) {
                return "Cannot connect to meter\n" + reason;
            }));

        constexpr quint16 flukePort = 3490;
        m_link.beginConnect(NormalizeIPAddress(m_settings.meter.IP),
                            model() == MeterModel::FL8846A ? flukePort : metrology::MeterLink::scpiPort);
        // A network connection is established in the background. The deadline starts now, and the
        // next step polls until the attempt has ended or 3 s are over.
        const QDeadlineTimer deadline(connectionTime);
        steps.until([=, this] { return !m_link.isConnecting() || deadline.hasExpired(); });
        steps.then([=, this] {
            // Ends an attempt that is still pending at the deadline, so that it can't succeed
            // after the failure was reported.
            if (!IsOpen())
                m_link.close();
            report(IsOpen() ? Result<void>() : failure(unavailable));
        });
    });
}

void Meter::ConnectToMeter(Sequence &steps, Done done)
{
    steps.then([=, this, &steps] {
        if (!IsOpen())
            return done(failure(unavailable));
        send(steps, "SYST:BEEP", shortRest);
        send(steps, "SYST:BEEP");
        // The condition tests the model too, so a network meter skips this loop.
        for (int time = 0; isSerial() && time < 2; ++time)
            send(steps, "SYST:REM;:SYST:BEEP");
        steps.pause(shortRest);
        // This discards the measuring setup. Whoever connects in the middle of a run has to call
        // SetMeter and InitLabMeter again, as reconnect() does.
        send(steps, "*RST", shortRest);
        send(steps, "*CLS", shortRest);
        if (model() == MeterModel::FL8846A)
            send(steps, "SYST:REM", shortRest);
        send(steps, "DISP:TEXT '  TREVIK'", 1s);
        query(steps, "DISP:TEXT?", 2 * replyTime, [done](const QString &reply) {
            // The meter returns the text with quotes, blanks and perhaps a line end. Lower-casing
            // and removing all but letters leaves the bare word; a reply that never came leaves
            // nothing and fails.
            static const QRegularExpression others("[^a-z]");
            if (reply.toLower().remove(others) == u"trevik")
                done({});
            else
                done(failure("The meter doesn't take commands. Check its connection, and whether it is set "
                             "to SCPI."));
        });
    });
}

void Meter::SetMeter(Sequence &steps, Quantity quantity)
{
    // Set in a step, so that it changes together with the meter and not while earlier steps still
    // read the other quantity.
    steps.then([=, this] { m_quantity = quantity; });
    // The reset has to come before the configuration, which it would otherwise undo.
    for (const char *command : {"DISP:TEXT:CLE", "*RST", "*CLS"})
        send(steps, command);
    send(steps, quantity == Quantity::Current ? "CONF:CURR:DC DEF, DEF" : "CONF:VOLT:DC DEF, DEF");
    send(steps, "TRIG:SOUR IMM", 500ms);
}

// Sets up averaging and the sample count. It belongs after SetMeter, whose *RST would clear these
// settings, and needs the same quantity, since the impedance and integration commands differ for
// voltage and current.
void Meter::InitLabMeter(Sequence &steps, Quantity quantity)
{
    const bool readsVoltage = quantity == Quantity::Voltage;
    if (isSerial())
        steps.pause(1s);
    if (m_settings.meter.highZ && readsVoltage)
        send(steps, isSerial() ? "INP:IMP:AUTO ON" : "VOLT:IMP:AUTO ON");
    send(steps, "CALC:FUNC AVER; STAT ON", isKeysight() ? shortRest : 0ms);
    if (isKeysight() || model() == MeterModel::HP34410A)
        send(steps, QString("%1:DC:NPLC %2").arg(readsVoltage ? "VOLT" : "CURR", NPLC()));
    // The sample count decides how many readings one INIT takes, and measuringTime() reckons with
    // the same number.
    send(steps, QString("*CLS; SAMP:COUN %1").arg(sampleCount()));
}

void Meter::ReadLabMeter(Sequence &steps, std::optional<bool> charges, Take<Result<double>> take)
{
    const auto reading = std::make_shared<Reading>();
    reading->question = "CALC:AVER:AVER?";
    reading->fail = [take](const QString &reason) { take(failure(reason)); };
    // Weak, or it would own itself.
    reading->evaluate = [=, this, &steps, weak = std::weak_ptr(reading)](const QString &line) {
        // Two different failures: a line that is no number may come from an error in the meter, so
        // its errors are read and the measurement repeated. A number that meterReading() refuses
        // is an overload, which ends the reading at once.
        const auto number = platform::parseFloat(line);
        if (!number)
            return recover(steps, weak.lock());
        if (!metrology::meterReading(line))
            return take(failure("The meter is overloaded. Check its connections, and that the shunt is the "
                                "one that is set."));
        send(steps, "CALC:STAT OFF");
        if (charges)
            checkPolarity(*number, *charges);
        // In a step of its own, so that the command that switches averaging off goes out before
        // the caller gets the value.
        steps.then([=] { take(*number); });
    };
    measure(steps, reading);
}

void Meter::ReadFMeter(Sequence &steps, Take<Result<metrology::Statistics>> take)
{
    if (!isKeysight())
        return steps.then([take] { take(failure("ISO statistics are not available on this meter.")); }),
               void();
    const auto reading = std::make_shared<Reading>();
    reading->question = "CALC:AVER:ALL?";
    reading->fail = [take](const QString &reason) { take(failure(reason)); };
    // The reply is a list with the average first and the deviation second. value(1) gives an empty
    // string for a shorter list instead of failing an assertion. Unlike ReadLabMeter, a bad reply
    // isn't recovered from here.
    reading->evaluate = [=, this, &steps](const QString &line) {
        const QStringList numbers = line.split(u',');
        const auto average = metrology::meterReading(numbers[0]),
                   deviation = metrology::meterReading(numbers.value(1));
        if (!average || !deviation)
            return take(badReply(line));
        send(steps, "CALC:STAT OFF");
        steps.then([=, count = sampleCount()] { take(metrology::Statistics{*average, *deviation, count}); });
    };
    measure(steps, reading);
}

// *WAI makes the meter finish the measurement before it takes the question, or the average could
// be asked for too early. A reply has to contain a decimal point: "+1.25E-03" goes to evaluate,
// while an empty one, after a timeout, fails without a repeat.
void Meter::measure(Sequence &steps, const std::shared_ptr<Reading> &reading)
{
    send(steps, "INIT", shortRest);
    send(steps, "*WAI");
    query(steps, reading->question, measuringTime(), [reading](const QString &reply) {
        if (reply.contains(u'.'))
            reading->evaluate(reply);
        else
            reading->fail(badReply(reply).value());
    });
}

// Asks for the meter's errors until there are no more, and measures again.
void Meter::recover(Sequence &steps, const std::shared_ptr<Reading> &reading)
{
    query(steps, "SYST:ERR?", replyTime, [=, this, &steps](const QString &reply) {
        const auto code = platform::parseInt(numberPart(reply));
        // The fifth unreadable code ends the reading, and so does the 21st round, whatever the
        // codes were. Without these limits a meter that keeps reporting errors would hold the
        // sequence for ever.
        const bool isUnreadable = !code && ++reading->unreadable > maxUnreadableErrors;
        if (isUnreadable || ++reading->rounds > maxRecoveryRounds)
            return reading->fail("Cannot read meter.  Calibration stopped.");
        // Each question takes one error from the meter's queue, and 0 says that the queue is
        // empty. The new measurement uses the same Reading, so its rounds go on counting.
        if (code == 0)
            return measure(steps, reading);
        if (code == 550)
            return reconnect(steps, reading);
        // An unreadable code becomes 1, which has no text, so *code is reached just when there is
        // a code. The exchange keeps the same error from being shown twice in a row; the notice
        // doesn't stop the recovery.
        if (const QString text = MeterErrorMessage(code.value_or(1));
            !text.isEmpty() && std::exchange(reading->lastError, *code) != *code)
            m_notice.ask({.text = text, .severity = Severity::Warning}, [](const platform::Answer &) {});
        recover(steps, reading);
    });
}

// If the operator declines, the errors are read on, and a further 550 asks again until the rounds
// run out. After a successful connection it also returns to recover() and not to measure(), so
// errors still in the queue are read first.
void Meter::reconnect(Sequence &steps, const std::shared_ptr<Reading> &reading)
{
    ask(steps,
        {.text = "Meter Not in Remote.  Attempt to Connect?",
         .severity = Severity::Question,
         .buttons = {Button::Yes, Button::No}},
        [=, this, &steps](const platform::Answer &answer) {
            if (answer.button != Button::Yes)
                return recover(steps, reading);
            ConnectToMeter(steps, [=, this, &steps](const Result<void> &connected) {
                if (!connected)
                    return reading->fail("Attempt to Connect to Meter Failed.  Please Check Connections.");
                ask(steps, {.text = "Attempt to Connect to Meter Successful."});
                SetMeter(steps, m_quantity); // which connecting has reset
                InitLabMeter(steps, m_quantity);
                recover(steps, reading);
            });
        });
}

// Charging expects a positive value and discharging a negative one; 0 passes for both. It warns
// beside the run and doesn't change or refuse the reading.
void Meter::checkPolarity(double value, bool charges)
{
    if (m_settings.prompts.meterPolarity && (charges ? value < 0 : value > 0))
        m_notice.ask({.text = "Unexpected current direction", .severity = Severity::Warning},
                     [](const platform::Answer &) {});
}

void Meter::GetAutoMeterReading(Sequence &steps, bool charges, const std::optional<RunShunt> &shunt,
                                Take<Result<double>> take)
{
    if (m_settings.prompts.meterModeChange)
        ask(steps,
            {.text = shunt ? "Connect to Shunt" : "Connect for Current", .severity = Severity::Information});
    // A shunt turns the current into a voltage, so the meter has to be set for that.
    const Quantity quantity = shunt ? Quantity::Voltage : Quantity::Current;
    SetMeter(steps, quantity);
    InitLabMeter(steps, quantity);
    ReadLabMeter(steps, charges, [=](const Result<double> &read) {
        // With an offset of 0.0001 V and 0.001 ohm, -0.0499 V gives -0.05 / 0.001 = -50, so 50 A.
        // The polarity was checked before, on the raw value, as the sign is lost here. A failure
        // passes through map() unchanged.
        take(read.map(
            [&](double value) { return std::abs(shunt ? (value - shunt->offset) / shunt->ohms : value); }));
    });
}

// The reset drops averaging and the quantity, so SetMeter and InitLabMeter are needed again before
// the next averaged reading.
void Meter::measureOnce(Sequence &steps, const QString &function, Take<Result<double>> take)
{
    send(steps, "*RST");
    send(steps, "*CLS", 1s);
    query(steps, QString("MEAS:%1? DEF, DEF").arg(function), 2 * replyTime, [take](const QString &reply) {
        const auto value = metrology::meterReading(reply);
        take(value ? Result<double>(*value) : badReply(reply));
    });
}

void Meter::ACAL(Sequence &steps, Done done)
{
    if (m_settings.meter.model != MeterModel::None && !isKeysight())
        return steps.then([done] {
            done(failure("ACAL is not available to compensate for ambient temperature on this meter.\r\nISO "
                         "calibration will not be valid withhout it."));
        }),
               void();
    send(steps, "*RST", shortRest);
    send(steps, "*CLS", shortRest);
    // The meter is busy while it calibrates itself, hence the long wait. Anything but exactly "+0"
    // is a failure, also the empty reply after a timeout.
    query(steps, "*CAL?", 13s, [done](const QString &reply) {
        done(reply == u"+0" ? Result<void>()
                            : failure("ACAL failed; please manually run meter autocalibration before testing "
                                      "system."));
    });
}

// A closed meter is left alone, and most models are sent a command. For the one model that needs
// the operator's hand, the sequence waits until he has answered or mayAsk() turns false.
void Meter::SetMeterLocal(Sequence &steps, const std::function<bool()> &mayAsk)
{
    steps.then([=, this, &steps] {
        if (!IsOpen())
            return;
        if (model() != MeterModel::HP34410A)
            return send("SYST:LOC");
        if (!m_settings.prompts.meterToLocal || !mayAsk())
            return;
        const auto question = std::make_shared<platform::Question>(); // the last step owns it
        // Shared, because the answer arrives in one lambda and is polled in another.
        const auto isAnswered = std::make_shared<bool>(false);
        question->ask(
            {.text = "Press 'Local' [Shift] on Meter front panel when finished.\r\n\r\nDisable this message "
                     "in 'Calibration Settings' Tab, 'Operator Prompts' ",
             .severity = Severity::Information},
            [isAnswered](const platform::Answer &) { *isAnswered = true; });
        steps.until([=] {
            // mayAsk() is asked again at each poll, so that a question nobody can answer any more
            // is withdrawn and doesn't block the sequence.
            if (!*isAnswered && mayAsk())
                return false;
            question->withdraw();
            return true;
        });
    });
}

// The result of sending is dropped, so a caller that must know whether a command arrived has to
// follow it with a query.
void Meter::send(const QString &command)
{
    // A network meter gets an empty line after each command.
    std::ignore = m_link.SendMeterCommand(isSerial() ? command : command + "\r\n");
}

void Meter::send(Sequence &steps, const QString &command, std::chrono::milliseconds rest)
{
    steps.then([=, this] { send(command); });
    if (rest > 0ms)
        steps.pause(rest);
}

// Queues three steps: ask, wait for the link, hand over the reply. No reply becomes an empty
// string, so `take` has to treat an empty text as a failure.
void Meter::query(Sequence &steps, const QString &command, std::chrono::milliseconds wait, Take<QString> take)
{
    steps.then([=, this] { m_link.query(isSerial() ? command : command + "\r\n", wait); });
    steps.until([this] { return !m_link.isWaiting(); });
    steps.then([this, take = std::move(take)] { take(m_link.reply().value_or(QString())); });
}

// Trims each field and writes it anew, so " 7" becomes "7". A field such as "300" or "x" is
// dropped and not replaced, so the result can have fewer than four numbers, or be empty.
QString NormalizeIPAddress(const QString &text)
{
    QStringList numbers;
    for (const QString &field : text.split(u'.')) {
        if (const auto number = platform::parseInt(field.trimmed()); number && *number >= 0 && *number <= 255)
            numbers << QString::number(*number);
    }
    return numbers.join(u'.');
}

// The setting is compared as text: "1" is fast, and any other text, even "1.0", gets the finer
// factor. At 1e-7 a reading of 2 V can be told apart to 0.2 microvolts.
std::optional<double> MeterResFactor(MeterModel model, const QString &NPLC)
{
    const bool isFast = NPLC == u"1";
    if (model == MeterModel::KS34470A)
        return isFast ? 1e-7 : 3e-8;
    if (isOneOf(model, MeterModel::KS34465A, MeterModel::HP34410A))
        return isFast ? 3e-7 : 1e-7;
    return std::nullopt;
}

} // namespace calibration
