/*
 * Serves chambers behind a gateway that answers in lines of text on TCP port 9000. The constructor
 * looks up two CAN identifiers for each chamber, one to read and one to write. read and set build
 * a request from them and hand it to askFor, which sends it and judges the reply. Both convert
 * between the program's Celsius and the kelvin of the wire.
 */
#include "chamber/drivers/stationdriver.h"
#include "chamber/drivers/tcp/lines.h"
#include "formats/config/chambermaster.h"

// Binder BCW: a gateway that reads and writes values of the chamber's CAN bus by their identifiers.
namespace chamber {
namespace {

using namespace std::chrono_literals;

constexpr double zeroCelsius = 273.15; // the gateway counts in kelvin

class Type54 final : public StationDriver
{
public:
    explicit Type54(const Setup &setup);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    struct Identifiers {
        QString reading, setPoint;
    };
    Result<QString> askFor(const QString &sign, int chamber, const QString &request);

    // Filled in the constructor. read and set look chambers up with at(), which throws for a
    // number that isn't among chambers().
    std::map<int, Identifiers> m_identifiers;
};

Type54::Type54(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 2s, .endsWhenSilent = true}, {.port = 9000})
{
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber);
        const QString section = formats::chamberSection(chamber);
        m_identifiers[chamber] = {setup.settings.text(section, "Read_Addr", "11400080"),
                                  setup.settings.text(section, "Set_Addr", "114000C0")};
    }
}

Result<void> Type54::accept(int, SetPoint &wanted)
{
    logDetail("MainEVU initiated Check Chamber, Set Temp");
    // set sends a temperature alone, so a wanted humidity is dropped here.
    wanted.humidity.reset();
    keepWithin(wanted.celsius, {-10, "Out of range: Setpoint corrected to minimum Set-point of: -10 degC"},
               {100, "Out of range: Setpoint corrected to maximum Set-point of: 100 degC"});
    return {};
}

Result<QString> Type54::askFor(const QString &sign, int chamber, const QString &request)
{
    // Numbers on their own answer nothing.
    const auto take = [next = fullLine("\r\n")](QByteArray &arrived) {
        auto line = next(arrived);
        // With "12" and then "GetValue:298.15" waiting, the first line is dropped and the second
        // is the reply. Without a further full line the result is empty.
        while (line && platform::parseInt(textOf(*line)))
            line = next(arrived);
        return line;
    };
    const auto reply = exchange(chamber, zeroEnded(request), take);
    if (!reply)
        return failure(reply.error());
    const QString text = textOf(*reply);
    // The sign counts wherever it stands in the line, and it is looked for before "Err", so a line
    // with both is a success.
    if (text.contains(sign))
        return text;
    if (text.contains("Err"))
        return failure(text + "\r\nQuery not accepted; retrying...");
    return failure(QString("The chamber answers \"%1\" to \"%2\".").arg(text, request));
}

Result<Reading> Type54::read(int chamber)
{
    beginTurn(chamber);
    return readAir(chamber, [&]() -> Result<float> {
        const auto text = askFor("GetValue:", chamber, "CANIDGetValue:" + m_identifiers.at(chamber).reading);
        if (!text)
            return failure(text.error());
        // "GetValue:11400080:298.15" gives 298.15, hence 25 degC. askFor has found the sign, which
        // has a colon itself, so there is a last colon to cut at.
        const auto kelvin = platform::parseFloat(text->sliced(text->lastIndexOf(u':') + 1));
        if (!kelvin)
            return detailedFailure(*text + "\r\nis not a valid temperature value; retrying...");
        return float(*kelvin - zeroCelsius);
    });
}

Result<void> Type54::set(int chamber, const SetPoint &wanted)
{
    // 25 degC goes out as "298.15".
    const QString kelvin = platform::formatFixed(*wanted.celsius + zeroCelsius, 2);
    const QString request = QString("CANIDWriteValue:%1:%2").arg(m_identifiers.at(chamber).setPoint, kelvin);
    return askFor("WriteValue:", chamber, request).map([&](const QString &) {
        logOf(chamber, "acknowledged Temperature set value.");
    });
}

} // namespace

std::unique_ptr<Driver> makeType54(const Setup &setup)
{
    return std::make_unique<Type54>(setup);
}

} // namespace chamber
