/*
 * Speaks a question-and-answer text protocol with chambers that each have a Unit with its own
 * serial link and settings. read() and set() send their commands through ask(), which repeats them
 * until an expected sign comes back, and ask() leaves the port and the tidying of the reply to
 * say(). The constructor creates the Units and writes corrected settings back. The port is opened
 * on demand in say() and closed in leave().
 */
#include "chamber/core/driver.h"
#include "chamber/core/links/seriallink.h"
#include "formats/config/chambermaster.h"
#include "platform/texts/numbers.h"

// BIA CLIMATIC: up to 16 chambers, each on a serial port of its own.
namespace chamber {
namespace {

using namespace std::chrono_literals;

constexpr int mostChambers = 16;
// The position of a name is cast to platform::Parity, so the order here must match that of its
// enumerators.
constexpr const char *parities[] = {"None", "Odd", "Even", "Mark", "Space"};

class Type38 final : public Driver
{
public:
    explicit Type38(const Setup &setup);

    bool serves(int chamber) const override { return m_units.at(chamber).isActive; }
    QString lineOf(int chamber) const override
    {
        return "COM " + QString::number(m_units.at(chamber).comPort);
    }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    void leave(int chamber) override;

private:
    struct Unit {
        explicit Unit(Wire wire) : link(std::move(wire)) {}

        SerialLink link;
        int comPort = 0;
        platform::SerialSettings settings;
        bool isActive = true;
    };

    void readUnit(TypeSettings &settings, int chamber);
    Result<QString> say(int chamber, const QString &command);
    // Repeats the command until the reply contains one of these.
    Result<QString> ask(int chamber, const QString &command, const QStringList &signs);
    Result<float> readValue(int chamber, const QString &command, const QString &sign, const QString &unit);

    std::map<int, Unit> m_units;
};

Type38::Type38(const Setup &setup) : Driver(setup, {.betweenTurns = 1400ms, .mostChambers = mostChambers})
{
    const QString general = "General_Settings", key = "MaxChambers";
    // Written back after the cut, so a stored 20 becomes 16 in the settings.
    setup.settings.file().writeInt(general, key,
                                   std::min(setup.settings.file().readInt(general, key, 1), mostChambers));
    for (const int chamber : chambers())
        readUnit(setup.settings, chamber);
}

void Type38::readUnit(TypeSettings &settings, int chamber)
{
    const QString section = formats::chamberSection(chamber);
    // The Unit is built in place around its wire. A map doesn't move its elements, so the
    // reference stays good while other chambers are added.
    Unit &unit = m_units.try_emplace(chamber, wireOf(chamber)).first->second;
    // Without a setting, chamber 3 is expected on COM 3.
    unit.comPort = settings.number(section, "COM_Port_No", chamber);
    unit.settings.baud = settings.number(section, "COM_Baud", 9600);

    const QString stored = settings.file().readString(section, u"Parity").trimmed();
    const auto known = std::ranges::find_if(parities, [&](const char *name) {
        return stored.compare(QLatin1String(name), Qt::CaseInsensitive) == 0;
    });
    // An unknown or empty name falls back to the first one, "None". A stored "even" is found at
    // position 2 in spite of its case and is written back as "Even".
    const auto parity = known == std::end(parities) ? 0 : known - std::begin(parities);
    unit.settings.parity = platform::Parity(parity);
    settings.file().writeString(section, u"Parity", parities[parity]);

    // Whatever isn't 2 counts as one stop bit, and the settings are corrected to match.
    unit.settings.twoStopBits = settings.number(section, "Stop_Bits", 1) == 2;
    settings.file().writeInt(section, u"Stop_Bits", unit.settings.twoStopBits ? 2 : 1);
    unit.isActive = settings.flag(section, "Active", true);
}

Result<QString> Type38::say(int chamber, const QString &command)
{
    // A line end anywhere completes the reply, even with more bytes behind it.
    const auto isWhole = [](QByteArrayView reply) { return reply.contains('\r') || reply.contains('\n'); };
    const SerialLink::Ending ending{
        .firstWithin = 200ms, .quiet = 200ms, .atMost = 200ms, .isWhole = isWhole};
    Unit &unit = m_units.at(chamber);
    // Blanks are removed throughout, so "TR= 23.5 C" arrives as "TR=23.5C" and the signs can be
    // searched for without regard to spacing.
    return unit.link.open(unit.comPort, unit.settings)
        .and_then([&] { return unit.link.ask(command.toLatin1() + "\r\n", ending); })
        .map([](const QByteArray &reply) { return QString::fromLatin1(reply).remove(u' ').trimmed(); });
}

Result<QString> Type38::ask(int chamber, const QString &command, const QStringList &signs)
{
    constexpr int mostTries = 5;
    // Returned as it is just when the driver ends before the first try. Later the last failure
    // takes its place.
    Result<QString> reply = failure("The driver ends.");
    // Five tries at most, with four pauses of 200 ms between them. A failed exchange and a reply
    // without a sign are both repeated, and ends() is checked before each try so that closing
    // doesn't wait for the rest.
    for (int tries = 0; tries < mostTries && !ends(); ++tries) {
        if (tries > 0)
            pause(200ms);
        reply = say(chamber, command);
        if (!reply)
            continue;
        if (std::ranges::any_of(signs, [&](const QString &sign) { return reply->contains(sign); }))
            return reply;
        reply = failure(QString("The chamber answers \"%1\" to \"%2\".").arg(*reply, command));
    }
    return reply;
}

Result<float> Type38::readValue(int chamber, const QString &command, const QString &sign, const QString &unit)
{
    return ask(chamber, command, {sign}).and_then([&](const QString &reply) -> Result<float> {
        // Cuts off everything up to the sign and then the unit: "TR=23.5C" leaves "23.5". ask()
        // has made sure that the sign is there, so indexOf() finds it. A text that isn't a number
        // fails at once, without another try.
        const QString text = reply.sliced(reply.indexOf(sign) + sign.size()).remove(unit);
        const auto value = platform::parseFloat(text);
        return value ? Result<float>(float(*value))
                     : failure(QString("The chamber gives \"%1\" in place of a number.").arg(text));
    });
}

Result<Reading> Type38::read(int chamber)
{
    const auto mode = ask(chamber, "J?", {""}); // whatever it says
    if (!mode)
        return failure(mode.error());
    if (!mode->contains("J=13")) {
        // It isn't in its manual mode yet. What it answers here says nothing.
        (void)say(chamber, "R");
        (void)say(chamber, "MS");
    }
    const auto celsius = readValue(chamber, "T?", "TR=", "C");
    if (!celsius)
        return failure(celsius.error());
    Reading reading{.celsius = *celsius};
    // A failure here leaves the humidity empty and keeps the temperature. It comes after the tries
    // in ask(), so a chamber that stays silent on this question lengthens each turn.
    if (const auto humidity = readValue(chamber, "H?", "R=", "%")) // not every chamber has one
        reading.humidity = *humidity;
    return reading;
}

Result<void> Type38::set(int chamber, const SetPoint &wanted)
{
    constexpr float tenths = 10;
    Result<void> outcome;
    if (wanted.celsius) {
        // The value goes out in tenths: 23.5 becomes 235 and fills four digits as 0235. Below zero
        // the mask has three digits, which leaves a place for the minus sign: -5 becomes -50 and
        // then -050.
        const QString value =
            platform::formatMask(*wanted.celsius < 0 ? u"000" : u"0000", *wanted.celsius * tenths);
        outcome = ask(chamber, "T" + value, {"TC="}).map([](const QString &) {});
    }
    if (!wanted.humidity)
        return outcome;
    // "ER" comes from a chamber without humidity.
    const auto humidity = ask(chamber, "H" + platform::formatMask(u"00", *wanted.humidity), {"HC=", "ER"});
    // The temperature's failure goes first. The humidity's is told when the temperature succeeded
    // or wasn't wanted.
    return humidity || !outcome ? outcome : failure(humidity.error());
}

void Type38::leave(int chamber)
{
    Unit &unit = m_units.at(chamber);
    // A chamber whose port isn't open gets no lines about closing.
    if (!unit.link.isOpen())
        return;
    AddCommStatus(QString("Closing chamber %1. Please wait....").arg(chamber));
    const auto begun = Clock::now();
    unit.link.close();
    const auto taken = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - begun);
    AddCommStatus(QString("Chamber %1 is closed. %2").arg(chamber).arg(taken.count()));
}

} // namespace

std::unique_ptr<Driver> makeType38(const Setup &setup)
{
    return std::make_unique<Type38>(setup);
}

} // namespace chamber
