/*
 * Drives chambers over HTTP, with one GET in each read(). accept() limits an order and keeps it in
 * the chamber's Unit, read() puts it into the query while a set point waits and stores what the
 * reply echoes, and set() sends nothing but compares its order with that echo. So the outcome of
 * set() depends on the read() before it. The constructor fills m_units, and the other methods look
 * chambers up with at(), which throws for an unknown number.
 */
#include "chamber/core/links/httplink.h"
#include "chamber/drivers/stationdriver.h"
#include "formats/config/chambermaster.h"
#include "platform/texts/numbers.h"
#include "platform/time/localdates.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QUrlQuery>

// Chambers with a REST resource: one query asks for the readings and carries the set points that wait, and
// its reply echoes those that the chamber has taken.
namespace chamber {
namespace {

using namespace std::chrono_literals;

class Type66 final : public StationDriver
{
public:
    explicit Type66(const Setup &setup);

    std::chrono::milliseconds betweenTurnsOf(int chamber) const override
    {
        return m_units.at(chamber).betweenTurns;
    }
    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    struct Unit {
        std::chrono::milliseconds betweenTurns{0};
        bool hasHumidity = false;
        SetPoint wanted; // as it was accepted
        SetPoint echoed; // by the last reply
        // Starts at construction, so a chamber that has never answered is told as silent too.
        Clock::time_point lastReply = Clock::now();
    };

    QUrl queryOf(int chamber, const Unit &unit) const;
    void tellSilence(Unit &unit) const;

    std::map<int, Unit> m_units;
};

Type66::Type66(const Setup &setup) : StationDriver(setup, {.betweenTurns = 3s, .rereadsSettings = false}, {})
{
    constexpr int longestInterval = 10;
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber);
        const QString section = formats::chamberSection(chamber), key = "Request_Interval_s";
        // A longer interval is cut to 10 and written back, so the settings show what is in force:
        // a stored 25 becomes 10.
        const int interval = std::min(setup.settings.number(section, key, 2, 0), longestInterval);
        setup.settings.file().writeInt(section, key, interval);
        // The added second keeps turns apart even at an interval of 0. An interval of 2 gives 3000
        // ms, the longest one 11000 ms.
        m_units[chamber] = {.betweenTurns = (interval + 1) * 1000ms,
                            .hasHumidity = setup.settings.flag(section, "Humidity_Enabled", false)};
    }
}

Result<void> Type66::accept(int chamber, SetPoint &wanted)
{
    constexpr float coldestChamber = -12, hottestChamber = 60;
    logDetail("MainEVU initiated Check Chamber, Set Temp");
    // Corrects the caller's object before it is copied into the Unit: 75 °C becomes 60. Unlike the
    // humidity's, this correction has no line of its own.
    if (wanted.celsius)
        wanted.celsius = std::clamp(*wanted.celsius, coldestChamber, hottestChamber);
    keepWithin(wanted.humidity, {10, "Out of range: Setpoint corrected to minimum of 10%RH"},
               {95, "Out of range: Setpoint corrected to maximum of 95%RH"});
    m_units.at(chamber).wanted = wanted;
    return {};
}

QUrl Type66::queryOf(int chamber, const Unit &unit) const
{
    constexpr int digits = 7; // of single precision
    QUrlQuery query{{"Temp1Read", ""}};
    if (unit.hasHumidity)
        query.addQueryItem("HumRead", "");
    // The waiting order decides just whether set points go along. Their values come from the Unit,
    // where accept() has limited them.
    if (this->chamber(chamber).setPointToSend()) {
        if (unit.wanted.celsius)
            query.addQueryItem("TempSet", platform::formatGeneral(*unit.wanted.celsius, digits));
        if (unit.wanted.humidity)
            query.addQueryItem("HumSet", platform::formatGeneral(*unit.wanted.humidity, digits));
    }
    QUrl url("http://" + addressOf(chamber) + "/Atmoweb");
    url.setQuery(query);
    return url;
}

void Type66::tellSilence(Unit &unit) const
{
    // The span runs from the last reply or the last such line, so lasting silence is told once per
    // span and not on each failed read.
    if (Clock::now() - unit.lastReply < host().hurried(90s))
        return;
    unit.lastReply = Clock::now();
    AddCommStatus("Shut down due to frozen communication " + platform::timeText(QTime::currentTime()));
}

Result<Reading> Type66::read(int chamber)
{
    constexpr qsizetype rest = 2; // behind the last pair
    Unit &unit = m_units.at(chamber);
    // Emptied before the request, or set() would take an older echo for the answer when this
    // request fails.
    unit.echoed = {};
    const auto body = HttpLink(wireOf(chamber)).get(queryOf(chamber, unit));
    // The body is taken as bare pairs, which need braces to parse as an object: "Temp1Read":21.5
    // with two bytes behind it becomes {"Temp1Read":21.5}. The min() keeps chopped() within a body
    // shorter than that.
    const auto pairs = body ? QJsonDocument::fromJson('{' + body->chopped(std::min(rest, body->size())) + '}')
                            : QJsonDocument();
    if (!pairs.isObject()) {
        tellSilence(unit);
        return failure("Waiting for response from chamber.");
    }
    unit.lastReply = Clock::now();
    const auto number = [&](const char *key) {
        const QJsonValue value = pairs[QLatin1String(key)];
        // A missing name, or a value that isn't a JSON number, becomes empty.
        return value.isDouble() ? std::optional(float(value.toDouble())) : std::nullopt;
    };
    // Stored before the temperature is checked, so the echo is kept even if the reply lacks a
    // reading.
    unit.echoed = {.celsius = number("TempSet"), .humidity = number("HumSet")};
    const std::optional<float> asAsked = number("HumRead"); // or by the name that goes with the temperature's
    const Reading reading{.celsius = number("Temp1Read"), .humidity = asAsked ? asAsked : number("Hum1Read")};
    if (!reading.celsius)
        return failure("The chamber tells no temperature.");
    logOf(chamber, "Temperature reads: " + platform::formatFixed(*reading.celsius, 2));
    if (unit.hasHumidity && reading.humidity)
        logOf(chamber, "Humidity reads: " + platform::formatFixed(*reading.humidity, 1) + '%');
    return reading;
}

Result<void> Type66::set(int chamber, const SetPoint &wanted)
{
    const auto hasEchoed = [&](const std::optional<float> &value, const std::optional<float> &echo,
                               const char *quantity) {
        constexpr float tenths = 10, tolerance = 0.01f;
        if (!value)
            return true;
        // The order is rounded to tenths first: 21.47 becomes 21.5, so an echo of 21.5 counts and
        // one of 21.4 doesn't. The tolerance absorbs the error of single precision.
        const bool isTaken = echo && std::abs(*echo - std::round(*value * tenths) / tenths) < tolerance;
        if (isTaken)
            logOf(chamber, QString("acknowledged %1 set value.").arg(quantity));
        return isTaken;
    };
    const SetPoint &echoed = m_units.at(chamber).echoed;
    // Worked out ahead of the condition, so that each quantity that was taken gets its line even
    // if the other wasn't.
    const bool hasCelsius = hasEchoed(wanted.celsius, echoed.celsius, "Temperature");
    if (!hasEchoed(wanted.humidity, echoed.humidity, "Humidity") || !hasCelsius)
        return failure("The chamber hasn't taken its set point yet.");
    return {};
}

} // namespace

std::unique_ptr<Driver> makeType66(const Setup &setup)
{
    return std::make_unique<Type66>(setup);
}

} // namespace chamber
