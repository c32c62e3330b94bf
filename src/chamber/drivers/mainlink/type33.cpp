/*
 * Exchanges single text lines with the controller: read() asks for the temperature and set()
 * writes the set point with two decimals, both through ask(), which adds the line end and trims
 * the reply.
 */
#include "chamber/drivers/mainlink/mainlinkdriver.h"

// A thermostat that has the link for itself: its requests name no chamber.
namespace chamber {
namespace {

class Type33 final : public WithoutHumidity<MainLinkDriver>
{
public:
    explicit Type33(const Setup &setup) : WithoutHumidity(setup, {.mainLink = {.shortestLine = 2}}) {}

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    Result<QString> ask(int chamber, const QString &request)
    {
        return PingController(chamber, request.toLatin1() + "\r\n").map([](const QByteArray &reply) {
            return QString::fromLatin1(reply).trimmed();
        });
    }
};

Result<void> Type33::set(int chamber, const SetPoint &wanted)
{
    return ask(chamber, "OUT_SP_00_" + platform::formatFixed(*wanted.celsius, 2))
        .and_then([&](const QString &reply) -> Result<void> {
            // "OK" may stand anywhere in the reply; everything else is a refusal.
            return reply.contains("OK") ? Result<void>() : refusal(chamber);
        });
}

Result<Reading> Type33::read(int chamber)
{
    return ask(chamber, "IN_PV_00").and_then([&](const QString &reply) -> Result<Reading> {
        const QString value = reply.section(u'_', -1); // the request may stand before it
        // Of "IN_PV_00_23.5" the last field is "23.5", and a bare "23.5" comes through whole. An
        // error is looked for in the entire reply, since the last field of "ERR_5" would pass for
        // 5 degrees.
        const auto celsius = reply.contains("ERR_") ? std::nullopt : platform::parseFloat(value);
        if (!celsius)
            return failure(
                QString("Chamber %1 reports \"%2\" in place of a temperature.").arg(chamber).arg(reply));
        return Reading{.celsius = float(*celsius)};
    });
}

} // namespace

std::unique_ptr<Driver> makeType33(const Setup &setup)
{
    return std::make_unique<Type33>(setup);
}

} // namespace chamber
