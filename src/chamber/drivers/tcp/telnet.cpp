/*
 * Talks to chambers through commands of blank-separated fields, closing and reopening the link
 * before each one. readUnit turns the settings into a Unit per chamber, and the other methods work
 * on that Unit. Setting a chamber first sends gradients, if there are some, which takes a reading
 * to learn the direction, and then the set point with its set values and digital outputs. Stopping
 * sends the same kind of command with one output cleared. For type 46, attend may ask the user
 * about settings that look too short for humidity and store the correction.
 */
#include "chamber/core/links/telnet.h"

#include "chamber/core/driver.h"
#include "chamber/drivers/tcp/lines.h"
#include "formats/config/chambermaster.h"
#include "platform/messages.h"

// Types 23 and 46: Vötsch chambers that take ASCII-2 commands on a Telnet connection, a new one for each.
namespace chamber {
namespace {

using namespace std::chrono_literals;

struct Dialect {
    bool isSecond; // type 46: humidity only where the settings have it, and it can stop
    const char *digitalOutputs;
    int setValues;
};

constexpr Dialect type23{.isSecond = false, .digitalOutputs = "0000000000000000", .setValues = 3};
constexpr Dialect type46{.isSecond = true, .digitalOutputs = "0100000000000000", .setValues = 2};

// Lengths of the digital output string: below the first, a chamber with humidity makes attend ask;
// up to the second, commandFor fills the string with zeros.
constexpr qsizetype outputsWithHumidity = 22, leastOutputs = 21;
constexpr int valuesWithHumidity = 3;

class TelnetChambers final : public Driver
{
public:
    TelnetChambers(const Setup &setup, const Dialect &dialect);

    bool serves(int chamber) const override
    {
        return m_units.at(chamber).isActive && !m_units.at(chamber).address.isEmpty();
    }
    QString lineOf(int chamber) const override { return m_units.at(chamber).address; }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;
    void attend(int chamber) override;

private:
    struct Air {
        float celsius = 0, humidity = 0;
    };
    struct Unit {
        explicit Unit(Wire wire) : link(std::move(wire)) {}

        TcpLink link;
        QString address;
        quint16 port = 0;
        bool isActive = true, hasHumidity = true, stopsAtEnd = false;
        // Values of 0 or less mean no gradient: sendGradients clamps them to 0 and sends nothing
        // if none is above it.
        float heating = 0, cooling = 0, humidifying = 0, drying = 0; // gradients
        // Without a value the command has no field for the limit at all, which differs from a
        // limit of 0.
        std::optional<float> temperatureLimit;
        QString digitalOutputs;
        int setValues = 0;
        bool asksForOutputs = false, asksForValues = false;
    };

    void readUnit(TypeSettings &settings, int chamber);
    static Result<void> connect(Unit &unit);
    Result<Air> readAir(Unit &unit);
    Result<void> tell(Unit &unit, const QString &command);
    Result<void> sendGradients(Unit &unit, const Air &wanted);
    QString commandFor(const Unit &unit, const Air &wanted, bool stops) const;
    bool askWhetherDenied(int chamber, const QString &question);
    void store(int chamber, const QString &key, const QString &value) const;

    const Dialect &m_dialect;
    std::map<int, Unit> m_units;
};

// Six signs, so that the fields of a command are equally wide.
QString field(float value)
{
    return platform::formatMask(value < 0 ? u"000.0" : u"0000.0", value);
}

TelnetChambers::TelnetChambers(const Setup &setup, const Dialect &dialect)
    : Driver(setup, {.betweenAttendances = dialect.isSecond ? 1000ms : 0ms, .rereadsSettings = true}),
      m_dialect(dialect)
{
    for (const int chamber : chambers())
        readUnit(setup.settings, chamber);
}

void TelnetChambers::readUnit(TypeSettings &settings, int chamber)
{
    const QString section = formats::chamberSection(chamber);
    const auto gradient = [&](const QString &key) { return float(settings.decimal(section, key, 0)); };
    // The Unit is built in place from its Wire and stays at the same address in the map, so
    // references to it hold while other chambers are added. The methods look it up with at(),
    // which throws for a chamber that never came through here.
    Unit &unit = m_units.try_emplace(chamber, wireOf(chamber)).first->second;
    // The first chamber comes behind the gateway's own address.
    unit.address = configuration().ownChambers ? configuration().defaultAddressOf(chamber)
                                               : OffsetIP(configuration().mainLink.address, chamber);
    unit.port = configuration().mainLinkOf(chamber).port;
    unit.isActive = settings.flag(section, "Active", true);
    unit.heating = gradient("HeatingGradient");
    unit.cooling = gradient("CoolingGradient");
    unit.humidifying = gradient("HumGradient");
    unit.drying = gradient("DehumGradient");
    unit.digitalOutputs = settings.text(section, "DigIOstring", m_dialect.digitalOutputs);
    const bool hasLimit = settings.flag(section, "IncludeTempLimit", false);
    // The limit is read in either case but kept only if the flag is on.
    const auto limit = float(settings.decimal(section, "TempLimit", 0));
    if (hasLimit)
        unit.temperatureLimit = limit;
    unit.setValues = settings.number(section, "NumOfSetValues", m_dialect.setValues, 0, 100);
    // Type 23 ends here with the defaults of Unit: it has humidity, doesn't stop at the end and
    // has no questions for the user.
    if (!m_dialect.isSecond)
        return;
    unit.hasHumidity = settings.flag(section, "IncludeHumidity", false);
    unit.stopsAtEnd = settings.flag(section, "StopAtEnd", false);
    // Both questions arise only with humidity. With the default of 16 outputs and 2 set values, 16
    // < 22 and 2 < 3, so both are asked.
    unit.asksForOutputs = unit.hasHumidity && unit.digitalOutputs.size() < outputsWithHumidity;
    unit.asksForValues = unit.hasHumidity && unit.setValues < valuesWithHumidity;
}

bool TelnetChambers::askWhetherDenied(int chamber, const QString &question)
{
    const QString title = QString("Chamber %1").arg(chamber);
    // Title and question together identify the request to the host, so the same question for two
    // chambers stays two requests.
    const auto answer = host().ask(title + question, [title, question] {
        const auto button = platform::ask({.text = question,
                                           .title = title,
                                           .severity = platform::Severity::Question,
                                           .buttons = {platform::Button::Yes, platform::Button::No},
                                           .escape = platform::Button::Yes}); // "No" changes settings
        return QString(button == platform::Button::No ? "No" : "Yes");
    });
    // Only a plain "No" counts as a denial. Whatever else comes back leaves the settings alone.
    return answer == u"No";
}

void TelnetChambers::store(int chamber, const QString &key, const QString &value) const
{
    // If saving fails, the message goes to the status and the caller carries on with the value it
    // already holds in the Unit.
    const auto write = [&](auto &ini) { ini.writeString(formats::chamberSection(chamber), key, value); };
    if (const auto saved = changeSettings(write); !saved)
        AddCommStatus(saved.error());
}

// A chamber with humidity usually needs more outputs and set values than the settings have.
void TelnetChambers::attend(int chamber)
{
    Unit &unit = m_units.at(chamber);
    // The flag is tested first and is cleared only by a "No". After another answer, the next call
    // puts the question to the host again.
    if (unit.asksForOutputs
        && askWhetherDenied(chamber, "Are you sure the Digital IO string is not at least 22 bits?")) {
        unit.asksForOutputs = false;
        unit.digitalOutputs = "010000000000000000000";
        store(chamber, "DigIOstring", unit.digitalOutputs);
    }
    if (unit.asksForValues
        && askWhetherDenied(chamber, "Are you sure there are not at least 3 Set Values?")) {
        unit.asksForValues = false;
        unit.setValues = valuesWithHumidity;
        store(chamber, "NumOfSetValues", QString::number(unit.setValues));
    }
}

Result<void> TelnetChambers::connect(Unit &unit)
{
    // Closing first gives the command a new connection, even if the last exchange left the old one
    // open.
    unit.link.close();
    return unit.link.connect(unit.address, unit.port);
}

// The chamber needn't answer a command, but may negotiate first.
Result<void> TelnetChambers::tell(Unit &unit, const QString &command)
{
    // Success means that the connection stood and the command was sent, not that the chamber
    // carried it out. The wait of up to 500 ms leaves time for negotiation, and its outcome is
    // dropped because silence is no failure here.
    const auto sent = connect(unit).and_then([&] { return unit.link.send(command.toLatin1() + '\r'); });
    if (sent)
        (void)unit.link.await(overTelnet(unit.link, upTo("\r")), 500ms);
    return sent;
}

// The reply's fields are equally wide. The second and the fourth are the readings.
Result<TelnetChambers::Air> TelnetChambers::readAir(Unit &unit)
{
    // Temperature sits in the second field and humidity in the fourth, so without humidity the
    // first two fields are enough.
    const int needed = unit.hasHumidity ? 4 : 2;
    const auto take = [needed](QByteArray &arrived) -> std::optional<QByteArray> {
        // Line ends left in front would otherwise count into the width of the first field and
        // shift the others.
        while (arrived.startsWith('\r') || arrived.startsWith('\n'))
            arrived.remove(0, 1);
        // The first field with its blank gives the width. For "0023.0 0023.5 0050.0 0049.8" that
        // is 7, and four fields are whole at 4 * 7 - 1 = 27 characters, since the last needs no
        // blank. A CR ends the wait sooner.
        const qsizetype width = arrived.indexOf(' ') + 1;
        const bool isWhole = width > 0 && arrived.size() >= needed * width - 1;
        return isWhole || arrived.contains('\r') ? std::optional(arrived) : std::nullopt;
    };
    const auto reply =
        connect(unit).and_then([&] { return unit.link.ask("$01I\r", overTelnet(unit.link, take), 1000ms); });
    if (!reply)
        return failure(reply.error());
    const QString text = QString::fromLatin1(*reply);
    const qsizetype width = text.indexOf(u' ') + 1;
    // With a width of 7, field 1 starts at 7 and field 3 at 21; taking 6 characters leaves out the
    // blank.
    const auto fieldAt = [&](int index) { return numberIn(text.mid(index * width, width - 1)); };
    const auto celsius = fieldAt(1);
    // Covers two cases: a failed temperature passes on as the error, and a chamber without
    // humidity returns with humidity at 0.
    if (!celsius || !unit.hasHumidity)
        return celsius.map([](float value) { return Air{.celsius = value}; });
    return fieldAt(3).map([&](float humidity) { return Air{*celsius, humidity}; });
}

Result<Reading> TelnetChambers::read(int chamber)
{
    Unit &unit = m_units.at(chamber);
    return readAir(unit).map(
        [&](const Air &air) { return Reading{.celsius = air.celsius, .humidity = air.humidity}; });
}

Result<void> TelnetChambers::sendGradients(Unit &unit, const Air &wanted)
{
    // Without a gradient there is no need for a reading, which would cost a connection of its own.
    if (std::max({unit.heating, unit.cooling, unit.humidifying, unit.drying}) <= 0)
        return {};
    const auto air = readAir(unit);
    if (!air)
        return failure(air.error());
    // A gradient goes only into the field for the direction the chamber has to move in; the others
    // carry 0.
    const auto part = [](bool applies, float gradient) {
        return field(applies ? std::max(0.f, gradient) : 0);
    };
    // At 23 °C with 40 wanted and a heating gradient of 2, the temperature fields are "0002.0
    // 0000.0". Equal values give 0 both ways, as happens to the humidity of a chamber without it,
    // where both sides are 0.
    const QStringList fields{"$01U", part(wanted.celsius > air->celsius, unit.heating),
                             part(wanted.celsius < air->celsius, unit.cooling),
                             part(wanted.humidity > air->humidity, unit.humidifying),
                             part(wanted.humidity < air->humidity, unit.drying)};
    return tell(unit, fields.join(u' '));
}

// Joins the fields in a fixed order: set points, limit if there is one, set values, outputs. Type
// 46 without humidity or limit sends "$01E 0023.5 0100.0 0000.0 0100000000000000" for 23.5 °C.
QString TelnetChambers::commandFor(const Unit &unit, const Air &wanted, bool stops) const
{
    const bool isSecond = m_dialect.isSecond;
    QStringList fields{"$01E", field(wanted.celsius)};
    if (unit.hasHumidity)
        fields << field(wanted.humidity);
    if (unit.temperatureLimit)
        fields << field(*unit.temperatureLimit);

    QString outputs = unit.digitalOutputs;
    int count = unit.setValues;
    // With humidity, type 46 sends three set values whatever the settings say. Missing outputs are
    // added as zeros on the right, which keeps the position of those given; a longer string stays
    // as it is.
    if (isSecond && unit.hasHumidity) {
        outputs = outputs.leftJustified(leastOutputs, u'0');
        count = valuesWithHumidity;
    }
    static const std::map<int, QStringList> usualValues{
        {1, {"0050.0"}}, {2, {"0100.0", "0000.0"}}, {3, {"0100.0", "0000.0", "0002.0"}}};
    const auto usual = usualValues.find(count);
    // The usual values serve type 46 with a count of 1 to 3. Type 23 and other counts send that
    // many fields of "0000.0".
    fields << (isSecond && usual != usualValues.end() ? usual->second : QStringList(count, field(0)));
    constexpr qsizetype runs = 1; // this output switches the chamber on
    // The size check keeps the index within a string of one output or none, which then goes out
    // unchanged.
    if (stops && outputs.size() > runs)
        outputs[runs] = u'0';
    return (fields << outputs).join(u' ');
}

Result<void> TelnetChambers::set(int chamber, const SetPoint &wanted)
{
    Unit &unit = m_units.at(chamber);
    // The command can't leave out the temperature, so without one nothing is sent. A missing
    // humidity goes out as 0.
    const auto celsius = this->chamber(chamber).temperatureFor(wanted);
    if (!celsius)
        return failure(celsius.error());
    const Air air{*celsius, unit.hasHumidity ? wanted.humidity.value_or(0) : 0};
    // The gradients go first, and if they fail the set point isn't sent.
    return sendGradients(unit, air).and_then([&] { return tell(unit, commandFor(unit, air, false)); });
}

// The command to stop carries a set point. Where we know of none it is the chamber's own temperature.
Result<void> TelnetChambers::stop(int chamber)
{
    Unit &unit = m_units.at(chamber);
    // Only type 46 reads this setting, so a type 23 chamber reports success here without a
    // command.
    if (!unit.stopsAtEnd)
        return {};
    const SetPoint sent = this->chamber(chamber).status(Clock::now(), {}).sent;
    Air air{sent.celsius.value_or(0), sent.humidity.value_or(0)};
    // The reading replaces humidity as well as temperature, so the two belong together.
    if (!sent.celsius) {
        const auto now = readAir(unit);
        if (!now)
            return failure(now.error());
        air = *now;
    }
    return tell(unit, commandFor(unit, air, true));
}

} // namespace

std::unique_ptr<Driver> makeType23(const Setup &setup)
{
    return std::make_unique<TelnetChambers>(setup, type23);
}

std::unique_ptr<Driver> makeType46(const Setup &setup)
{
    return std::make_unique<TelnetChambers>(setup, type46);
}

} // namespace chamber
