/*
 * Drives chambers by commands over a TCP connection on port 2049, each a number and its fields
 * joined by one separator. say exchanges the raw lines; ask builds on it for commands that return
 * data, order for those that are merely acknowledged. A set point passes accept, then set, which
 * has makeReady look at the chamber's status, start it or examine its alarms before any value is
 * written. On the way each chamber leaves a lamp in m_lamps, from which show picks the one for the
 * window.
 */
#include "chamber/drivers/stationdriver.h"
#include "chamber/drivers/tcp/lines.h"
#include "formats/config/chambermaster.h"

// Weiss chambers with a WK3 PLC. One that reports an alarm which has stopped it gets no set point, and the
// tester hears of its fault.
namespace chamber {
namespace {

using namespace std::chrono_literals;

// It must stay a Latin-1 character: say encodes requests with toLatin1, which makes it the single
// byte 0xB6.
const QChar separator(0xB6);

// makeReady decides by these numbers. Anything above LastWithoutAlarm sends it to checkAlarms; a
// lower number without a name here, such as 2, makes it wait and look again.
enum Status { NotRunning = 1, Running = 3, NotRunningWarned = 5, RunningWarned = 7, LastWithoutAlarm = 8 };

// show recognises this lamp and the next by comparing whole lamps, so they are shared constants,
// while lamps without a rank are made where they are shown.
const Lamp warning{.text = "Chamber Warning!", .color = "#FF8C00", .blinks = true};
const Lamp stoppedByAlarm{.text = "Chamber Alarm Stopped!!", .color = "red", .blinks = true};

class Type61 final : public StationDriver
{
public:
    explicit Type61(const Setup &setup);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;

private:
    Result<QString> say(int chamber, const QStringList &fields);
    Result<QString> ask(int chamber, const QStringList &fields);
    Result<float> readValue(int chamber, const QString &number, const QString &what, const QString &unit);
    Result<void> order(int chamber, const QStringList &fields);
    Result<int> readStatus(int chamber);
    Result<void> makeReady(int chamber);
    Result<void> checkAlarms(int chamber);
    void tellStatus(int chamber, int status, const QString &meaning) const;
    void show(int chamber, const Lamp &lamp);

    std::map<int, bool> m_hasHumidity;
    std::mutex m_mutex; // the chambers share the window's one lamp
    // The last lamp of each chamber, guarded by m_mutex. An entry without text stands for a
    // chamber with nothing to show.
    std::map<int, Lamp> m_lamps;
};

Type61::Type61(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 3s, .endsWhenSilent = true, .stopsAtMinus99 = true},
                    {.pingsFirst = false,
                     .keepsConnection = true,
                     .port = 2049,
                     .cannotConnect = "TCP connection failed at"})
{
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber);
        m_hasHumidity[chamber] =
            setup.settings.flag(formats::chamberSection(chamber), "IncludeHumidity", false);
    }
}

Result<void> Type61::accept(int chamber, SetPoint &wanted)
{
    keepWithin(wanted.celsius, {-70, "     Out of range: Setpoint corrected to minimum Set-point of: -70.00"},
               {180, "     Out of range: Setpoint corrected to maximum Set-point of: 180.00"});
    // This comes before the range check, so that a chamber without humidity isn't given a
    // corrected value for it.
    if (!m_hasHumidity.at(chamber))
        wanted.humidity.reset();
    keepWithin(wanted.humidity, {10, "     Out of range: Setpoint corrected to minimum of 10%RH"},
               {95, "     Out of range: Setpoint corrected to maximum of 95%RH"});
    return {};
}

Result<QString> Type61::say(int chamber, const QStringList &fields)
{
    // The fields 11004, 1 and 1 become "11004¶1¶1" with a line end.
    const QByteArray request = fields.join(separator).toLatin1() + "\r\n";
    return exchange(chamber, request, fullLine("\r\n")).map(textOf);
}

// The reply's fields behind its sign of success.
Result<QString> Type61::ask(int chamber, const QStringList &fields)
{
    const QString sign = QString("1") + separator;
    return say(chamber, fields).and_then([&](const QString &reply) -> Result<QString> {
        // "1¶23.5" gives "23.5". A bare "1" lacks the separator, and "1¶" has nothing behind it;
        // both are failures here, so callers get a text that isn't empty. The error names the
        // command by the first field, so there must be one.
        if (!reply.startsWith(sign) || reply.size() == sign.size())
            return failure(QString("The chamber answers \"%1\" to command %2.").arg(reply, fields.first()));
        return reply.sliced(sign.size());
    });
}

Result<float> Type61::readValue(int chamber, const QString &number, const QString &what, const QString &unit)
{
    // The steps are chained: a refused command or a reply that is no number skips the status line
    // and comes back as the failure.
    return ask(chamber, {"11004", "1", number}).and_then(numberIn).map([&](float value) {
        AddCommStatus(QString("     Chamber %1 Get %2: %3 %4")
                          .arg(chamber)
                          .arg(what, platform::formatFixed(value, 2), unit));
        return value;
    });
}

Result<Reading> Type61::read(int chamber)
{
    beginTurn(chamber);
    // While a set point still waits to be sent, the lamp that makeReady or checkAlarms has shown
    // stays on; otherwise each reading clears it. The "this->" is needed because the parameter
    // hides the method of the same name.
    if (!this->chamber(chamber).setPointToSend())
        show(chamber, {});
    const auto readCelsius = [&] { return readValue(chamber, "1", "Temp", "C"); };
    if (!m_hasHumidity.at(chamber))
        return readAir(chamber, readCelsius);
    return readAir(chamber, readCelsius, [&] { return readValue(chamber, "2", "Hum", "%"); });
}

// The gravest lamp of all chambers is the window's.
void Type61::show(int chamber, const Lamp &lamp)
{
    // Held until the host has its lamp, so that a chamber on another thread can't change the map
    // in between and have its newer choice overwritten by this older one.
    const std::scoped_lock lock(m_mutex);
    m_lamps[chamber] = lamp;
    Lamp shown;
    for (const auto &[number, each] : m_lamps) {
        // An alarm stop replaces whatever was picked, a warning replaces all but an alarm stop,
        // and any other lamp is taken just while none with a text is found. With chamber 1 warned,
        // 2 stopped and 3 running, the result is the alarm of 2. Among lamps of no rank the lowest
        // chamber number wins, as the map is sorted.
        if (each == stoppedByAlarm || shown.text.isEmpty() || (each == warning && shown != stoppedByAlarm))
            shown = each;
    }
    host().setLamp(shown);
}

void Type61::tellStatus(int chamber, int status, const QString &meaning) const
{
    AddCommStatus(QString("     Chamber %1 Status is %2： %3").arg(chamber).arg(status).arg(meaning));
}

Result<int> Type61::readStatus(int chamber)
{
    const auto text = ask(chamber, {"10012", "1"});
    if (!text)
        return failure(text.error());
    const auto status = platform::parseInt(*text);
    if (!status)
        return failure(QString("The chamber answers \"%1\" in place of its status.").arg(*text));
    // Such a status takes back a fault reported earlier. Above the limit the status alone doesn't
    // tell whether the chamber has stopped, so the decision is left to checkAlarms.
    if (*status < LastWithoutAlarm)
        host().reportFault(chamber, false);
    return *status;
}

Result<void> Type61::checkAlarms(int chamber)
{
    const auto list = ask(chamber, {"17110", "1"});
    if (!list)
        return failure(list.error());
    const QStringList fields = list->split(separator);
    // The first field is the number of messages and the messages follow: "2¶A¶B" gives A and B. An
    // unreadable number counts as 0.
    const int count = platform::parseInt(fields.first()).value_or(0);
    // The lower bound of 0 matters, because mid() takes a length of -1 as "all the rest". If fewer
    // messages follow than announced, mid() gives those that are there.
    for (const QString &message : fields.mid(1, std::max(0, count))) {
        constexpr int hasStopped = 1;
        const auto kind = ask(chamber, {"17025", "1", message});
        if (!kind)
            return failure(kind.error());
        // A kind that can't be read is an empty optional, which differs from 1, so it counts as an
        // alarm that hasn't stopped the chamber.
        if (platform::parseInt(*kind) != hasStopped)
            continue;
        host().reportFault(chamber, true);
        show(chamber, stoppedByAlarm);
        // The first alarm of this kind ends the search. The failure passes through makeReady to
        // set, which then writes nothing.
        return failure(QString("!!!!Chamber %1： Alarm Stopped. All channels in this chamber are suspended.")
                           .arg(chamber));
    }
    // Alarms are active, but none has stopped the chamber, so the fault is taken back and set may
    // go on.
    host().reportFault(chamber, false);
    show(chamber, {});
    return {};
}

// Switches the chamber on where that is needed, and gives it time to start.
Result<void> Type61::makeReady(int chamber)
{
    // Looks come about 0, 2, 4 and 6 seconds after the first, and a pause follows the last one
    // too, so the pauses add up to 8 seconds before this gives up.
    constexpr int mostLooks = 4;
    bool isStarting = false;
    for (int look = 0; look < mostLooks; ++look) {
        const auto status = readStatus(chamber);
        if (!status)
            return failure(status.error());
        if (*status > LastWithoutAlarm) {
            tellStatus(chamber, *status, "Alarms On, checking active messages.");
            return checkAlarms(chamber);
        }
        switch (*status) {
        case Running:
            tellStatus(chamber, *status, "Running, ready to send SP.");
            show(chamber, {.text = "Chamber Running", .color = "lime", .blinks = true});
            return {};
        case RunningWarned:
            tellStatus(chamber, *status, "Running + Warnings, ready to send SP.");
            show(chamber, warning);
            return {};
        case NotRunningWarned:
            tellStatus(chamber, *status, "Not Running + Warnings, please check Warnings and Start chamber.");
            show(chamber, warning);
            // Unlike a chamber that is merely off, one with warnings isn't started from here.
            return failure("Its operator must clear the warnings first.");
        case NotRunning:
            // exchange returns the old value, so the start command goes out at the first such
            // look; later ones that still find the chamber off just wait.
            if (!std::exchange(isStarting, true)) {
                tellStatus(chamber, *status, "Not Running, Starting chamber...");
                show(chamber, {.text = "Chamber Not Running", .color = "aqua", .blinks = true});
                if (const auto started = order(chamber, {"14001", "1", "1", "1"}); !started)
                    return failure(started.error());
            }
            break;
        default:
            break;
        }
        pause(2s);
    }
    return failure("The chamber doesn't start.");
}

Result<void> Type61::order(int chamber, const QStringList &fields)
{
    const auto reply = say(chamber, fields);
    if (!reply)
        return failure(reply.error());
    // The whole reply must be "1". Data behind it, which ask requires, would be a failure here.
    if (*reply != u"1")
        return failure(QString("The chamber answers \"%1\" to command %2.").arg(*reply, fields.first()));
    return {};
}

Result<void> Type61::set(int chamber, const SetPoint &wanted)
{
    if (const auto ready = makeReady(chamber); !ready)
        return ready;
    const auto write = [&](const QString &number, float value) {
        return order(chamber, {"11001", "1", number, platform::formatMask(u"00.0", value)});
    };
    // The steps refer to write and wanted by reference, so carryOut has to be through with them
    // before this method returns. Temperature is queued before humidity, and a value that isn't
    // wanted gets no step.
    Steps steps;
    if (wanted.celsius)
        steps.emplace_back([&] { return write("1", *wanted.celsius); });
    if (wanted.humidity)
        steps.emplace_back([&] { return write("2", *wanted.humidity); });
    return carryOut(chamber, steps);
}

Result<void> Type61::stop(int chamber)
{
    AddCommStatus(QString("     Stopping  Chamber %1").arg(chamber));
    // The same command as in makeReady, with 0 in place of 1 at the end. Lamp and fault are
    // cleared after the chamber has acknowledged it; if it fails, both stay.
    return order(chamber, {"14001", "1", "1", "0"}).map([&] {
        show(chamber, {});
        host().reportFault(chamber, false);
    });
}

} // namespace

std::unique_ptr<Driver> makeType61(const Setup &setup)
{
    return std::make_unique<Type61>(setup);
}

} // namespace chamber
