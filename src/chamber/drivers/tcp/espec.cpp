/*
 * Drives two kinds of chamber with one class; their differences lie in a constant Dialect that the
 * maker functions at the end pick. Requests go through say, which adds the dialect's prefix and
 * takes one line as the reply; order builds on it and wants an acknowledgement. Where the dialect
 * tells limits, a temperature query brings them along, and accept holds later set points against
 * them. A set point is written only after the chamber has been asked for its mode and, if it
 * stands by, been started.
 */
#include "chamber/drivers/stationdriver.h"
#include "chamber/drivers/tcp/lines.h"

// Types 45 and 60: ESPEC chambers with the P-310 controller.
namespace chamber {
namespace {

using namespace std::chrono_literals;

struct Dialect {
    std::chrono::milliseconds betweenTurns;
    QString prefix; // of every command
    bool hasHumidity;
    bool tellsLimits;       // and refuses a set point beyond them
    bool repeatsSetPoint;   // in its acknowledgement
    bool reconnectsForEach; // request
    bool stops;
};

const Dialect platinous{.betweenTurns = 20s,
                        .prefix = "1,",
                        .hasHumidity = true,
                        .tellsLimits = true,
                        .repeatsSetPoint = true,
                        .reconnectsForEach = true,
                        .stops = false};

const Dialect temperatureOnly{.betweenTurns = 3s,
                              .prefix = "",
                              .hasHumidity = false,
                              .tellsLimits = false,
                              .repeatsSetPoint = false,
                              .reconnectsForEach = false,
                              .stops = true};

class Espec final : public StationDriver
{
public:
    Espec(const Setup &setup, const Dialect &dialect);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;

private:
    // The array has one slot more than there are shared chambers, so that the chamber's number is
    // the index. read writes the limits and accept reads them; being atomic, they may be used from
    // different threads without a data race.
    struct Limits {
        std::atomic<float> least = -50, most = 110; // until the chamber tells its own
    };
    using LimitsOfAll = std::array<Limits, records::sharedChambers + 1>;

    Result<QString> say(int chamber, const QString &command);
    Result<void> order(int chamber, const QString &command, const QString &acknowledgement = "OK");
    Result<void> startIfStandingBy(int chamber);

    // Refers to one of the two constants above, which live as long as the program. A temporary
    // Dialect would leave it dangling.
    const Dialect &m_dialect;
    std::shared_ptr<LimitsOfAll> m_limits;
};

Espec::Espec(const Setup &setup, const Dialect &dialect)
    : StationDriver(setup, {.betweenTurns = dialect.betweenTurns, .endsWhenSilent = true},
                    {.pingsFirst = false,
                     .port = 57732,
                     .cannotConnect = "Timed out connecting to EV controller socket at"}),
      m_dialect(dialect),
      m_limits(host().memory<LimitsOfAll>())
{
    for (const int chamber : chambers())
        readStation(setup.settings, chamber);
}

Result<void> Espec::accept(int chamber, SetPoint &wanted)
{
    // Here a set point is corrected, not refused: 120 °C becomes 110 in wanted itself, so the
    // caller goes on with the changed value.
    if (!m_dialect.tellsLimits) {
        wanted.humidity.reset();
        keepWithin(wanted.celsius, {-50, "Out of range: Setpoint corrected to minimum Set-point of: -50.00"},
                   {110, "Out of range: Setpoint corrected to maximum Set-point of: 110.00"});
        return {};
    }
    const Limits &limits = (*m_limits)[chamber];
    const auto celsius =
        refuseBeyond(wanted.celsius, limits.least, limits.most,
                     "User input error: Temperature setpoint must be within chamber limits.");
    const auto humidity = refuseBeyond(wanted.humidity, 0, 100,
                                       "User input error: Humidity setpoint must be within 0 to 100%.");
    // Both checks have run by now. If both fail, the caller gets the temperature's error.
    return celsius ? humidity : celsius;
}

Result<QString> Espec::say(int chamber, const QString &command)
{
    // With this dialect a pause and a fresh turn come before the request. A chamber already found
    // unreachable skips them, so it doesn't cost another second.
    if (m_dialect.reconnectsForEach && isReachable(chamber)) {
        pause(1s);
        beginTurn(chamber);
    }
    const QString line = m_dialect.prefix + command;
    AddCommStatus(QString("%1 TX: %2").arg(chamber).arg(line));
    // fullLine passes over lines with nothing but white space and zero bytes, so the rest of an
    // earlier line end doesn't count as the reply.
    return exchange(chamber, zeroEnded(line), fullLine("\r")).map([&](const QByteArray &reply) {
        AddCommStatus(textOf(reply));
        return textOf(reply);
    });
}

Result<void> Espec::order(int chamber, const QString &command, const QString &acknowledgement)
{
    const auto reply = say(chamber, command);
    if (!reply)
        return failure(reply.error());
    // The acknowledgement may stand anywhere in the reply, in upper or lower case. Another answer
    // becomes an error that quotes both sides.
    if (!reply->contains(acknowledgement, Qt::CaseInsensitive))
        return failure(QString("The chamber answers \"%1\" to \"%2\".").arg(*reply, command));
    return {};
}

Result<Reading> Espec::read(int chamber)
{
    constexpr int most = 2, least = 3; // fields behind the reading and the set point
    beginTurn(chamber);
    const auto readCelsius = [&]() -> Result<float> {
        const auto reply = say(chamber, "TEMP?");
        if (!reply)
            return failure(reply.error());
        // In "23.1,25.0,110.0,-40.0" the reading is field 0 and the set point field 1, which
        // leaves 110 as the highest and -40 as the lowest limit.
        const QStringList fields = reply->split(u',');
        const auto highest = platform::parseFloat(fields.value(most));
        const auto lowest = platform::parseFloat(fields.value(least));
        // Limits are replaced only as a pair, when both fields parse; otherwise the earlier ones
        // stay in force.
        if (m_dialect.tellsLimits && highest && lowest) {
            (*m_limits)[chamber].most = float(*highest);
            (*m_limits)[chamber].least = float(*lowest);
        }
        // split yields at least one field even for an empty reply, so first() has something to
        // return.
        return numberIn(fields.first());
    };
    if (!m_dialect.hasHumidity)
        return readAir(chamber, readCelsius);
    return readAir(chamber, readCelsius, [&]() -> Result<float> {
        return say(chamber, "HUMI?").and_then([](const QString &reply) {
            return numberIn(reply.section(u',', 0, 0));
        });
    });
}

// Decides by words within the reply. Standing by is looked for first, a running chamber is left as
// it is, and an unknown mode is an error, so that set doesn't write to a chamber in a doubtful
// state.
Result<void> Espec::startIfStandingBy(int chamber)
{
    const auto mode = say(chamber, "MODE?");
    if (!mode)
        return failure(mode.error());
    const auto is = [&](const char *name) { return mode->contains(name, Qt::CaseInsensitive); };
    if (is("STANDBY") || is("READY"))
        return order(chamber, "MODE,CONSTANT");
    if (is("CONSTANT") || is("TEST"))
        return {};
    return failure("The chamber doesn't say whether it runs: " + *mode);
}

Result<void> Espec::set(int chamber, const SetPoint &wanted)
{
    if (const auto started = startIfStandingBy(chamber); !started)
        return started;
    // With the prefix "1," the command "HUMI,S50" must come back as "OK:1,HUMI,S50", which shows
    // that the value arrived unchanged. The other dialect needs just "OK:".
    const auto write = [&](const QString &command) {
        const QString repeated = m_dialect.repeatsSetPoint ? m_dialect.prefix + command : QString();
        return order(chamber, command, "OK:" + repeated);
    };
    // The steps hold references to write and wanted, so they must be carried out before set
    // returns.
    Steps steps;
    if (wanted.celsius)
        steps.emplace_back([&] { return write("TEMP,S" + platform::formatMask(u"00.0", *wanted.celsius)); });
    if (wanted.humidity)
        steps.emplace_back([&] { return write("HUMI,S" + platform::formatFixed(*wanted.humidity, 0)); });
    return carryOut(chamber, steps);
}

Result<void> Espec::stop(int chamber)
{
    // Where the dialect can't stop, this reports success without sending anything.
    return m_dialect.stops ? order(chamber, "MODE,STANDBY") : Result<void>();
}

} // namespace

std::unique_ptr<Driver> makeType45(const Setup &setup)
{
    return std::make_unique<Espec>(setup, platinous);
}

std::unique_ptr<Driver> makeType60(const Setup &setup)
{
    return std::make_unique<Espec>(setup, temperatureOnly);
}

} // namespace chamber
