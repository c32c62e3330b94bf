/*
 * Talks to chambers in lines of text, each built by ask() from the chamber's number, a command
 * that begins with a comma, and a line end. set() writes the temperature, then the humidity, then
 * the relays, and stops at the first failure; tell() turns a reply of "NA" into one. read() asks
 * for temperature, humidity and relays in turn and puts them into one Reading.
 */
#include "chamber/drivers/mainlink/mainlinkdriver.h"

// Chambers with humidity control and 12 relays that answer short texts with the chamber's number before them.
namespace chamber {
namespace {

constexpr int relays = 12, inputs = 16;

class Type27 final : public MainLinkDriver
{
public:
    explicit Type27(const Setup &setup) : MainLinkDriver(setup, {.mainLink = {.knowsComPortAsAddress = true}})
    {}

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    Result<QString> ask(int chamber, const QString &command);
    Result<void> tell(int chamber, const QString &command);
    void keepConstant(int chamber);
    Result<void> SetDIG(int chamber, quint16 outputs, quint16 mask);
    Result<quint16> GetDIG(int chamber);
};

Result<QString> Type27::ask(int chamber, const QString &command)
{
    // Chamber 3 and ",TEMP?" give "3,TEMP?" with the line end.
    const QString request = QString::number(chamber) + command + "\r\n";
    return PingController(chamber, request.toLatin1()).map([](const QByteArray &reply) {
        return QString::fromLatin1(reply).trimmed();
    });
}

Result<void> Type27::tell(int chamber, const QString &command)
{
    return ask(chamber, command).and_then([&](const QString &reply) -> Result<void> {
        if (reply.startsWith("NA"))
            return failure(
                QString("Chamber %1 refuses \"%2\": %3").arg(chamber).arg(command.sliced(1), reply));
        return {};
    });
}

// It takes a set point only in the constant mode. Other answers than these are left to what follows.
void Type27::keepConstant(int chamber)
{
    const auto mode = ask(chamber, ",MODE?");
    if (mode && QStringList{"OFF", "STANDBY", "RUN"}.contains(*mode))
        ask(chamber, ",MODE,CONSTANT");
}

Result<void> Type27::SetDIG(int chamber, quint16 outputs, quint16 mask)
{
    QString on, off;
    for (int relay = 0; relay < relays; ++relay) {
        // A bit set in the mask leaves its relay alone. With outputs 5 and mask 0xFFF8, bits 0 to
        // 2 are open: relays 1 and 3 go to the ON request as ", 1, 3", relay 2 to the OFF request.
        if (!(mask >> relay & 1))
            (outputs >> relay & 1 ? on : off) += ", " + QString::number(relay + 1);
    }
    // A chamber may lack some of them, so a refusal is no failure here.
    const auto write = [&](const QString &state, const QString &list) {
        // An empty list sends nothing. Silence still fails, because ask() reports it.
        return list.isEmpty() ? Result<void>()
                              : ask(chamber, ",RELAY, " + state + list).map([](const QString &) {});
    };
    return write("ON", on).and_then([&] { return write("OFF", off); });
}

Result<void> Type27::set(int chamber, const SetPoint &wanted)
{
    if (!wanted.isEmpty())
        keepConstant(chamber);
    // Starts as a success, so a set point with only relays still reaches SetDIG().
    Result<void> taken;
    if (wanted.celsius)
        taken = tell(chamber, ",TEMP,S" + platform::formatFixed(*wanted.celsius, 1));
    if (taken && wanted.humidity)
        taken = tell(chamber, ",HUMI,S" + platform::formatFixed(*wanted.humidity, 0));
    return taken.and_then([&] { return SetDIG(chamber, wanted.outputs, wanted.outputMask); });
}

// "ON, 1, 3" names the relays that are on.
Result<quint16> Type27::GetDIG(int chamber)
{
    return ask(chamber, ",RELAY?").map([](const QString &reply) {
        quint16 bits = 0;
        // The first field is the state word, and split() yields at least one field, so sliced(1)
        // holds even for an empty reply. "ON, 1, 3" gives bits 0 and 2, that is 5; numbers outside
        // 1 to 16 are passed over, since they have no bit in the result.
        for (const QString &item : reply.split(',').sliced(1)) {
            if (const auto number = platform::parseInt(item); number && *number >= 1 && *number <= inputs)
                bits |= quint16(1 << (*number - 1));
        }
        return bits;
    });
}

// Chambers without humidity control give no number for it.
Result<Reading> Type27::read(int chamber)
{
    const auto get = [&](const QString &command) {
        return ask(chamber, command).map([](const QString &reply) {
            return platform::parseFloat(reply.section(',', 0, 0));
        });
    };
    const auto celsius = get(",TEMP?");
    // Silence passes its own error on; a reply without a number counts as a refusal. For the
    // humidity below, only silence fails.
    if (!celsius || !*celsius)
        return celsius ? refusal(chamber) : failure(celsius.error());
    const auto humidity = get(",HUMI?");
    if (!humidity)
        return failure(humidity.error());
    return GetDIG(chamber).map([&](quint16 bits) {
        Reading reading{.celsius = float(**celsius), .inputs = bits};
        if (*humidity)
            reading.humidity = float(**humidity);
        return reading;
    });
}

} // namespace

std::unique_ptr<Driver> makeType27(const Setup &setup)
{
    return std::make_unique<Type27>(setup);
}

} // namespace chamber
