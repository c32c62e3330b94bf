/*
 * Sends commands framed by "@", the chamber's number and a closing block check, and takes values
 * from fixed places in the replies. accept() swaps a value out of range for the last valid one of
 * that chamber, kept in m_lastValid; set() writes both values at once and starts a chamber that
 * wasn't running. ask() checks only the head of a reply, so the methods test the rest where they
 * need it.
 */
#include "chamber/drivers/mainlink/mainlinkdriver.h"
#include "chamber/drivers/mainlink/textframes.h"

// Chambers that take temperature and humidity in one frame, from "@" to "*".
namespace chamber {
namespace {

using namespace frames;

class Type41 final : public MainLinkDriver
{
public:
    explicit Type41(const Setup &setup) : MainLinkDriver(setup, {})
    {
        // replaceUnlessValid() dereferences these, so they must hold a value before the first set
        // point comes.
        for (const int chamber : chambers())
            m_lastValid[chamber] = {.celsius = 25, .humidity = 70};
    }

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    Result<QByteArray> ask(int chamber, const QByteArray &command);
    Result<bool> IsChamberRunning(int chamber) override;
    Result<void> StartChamber(int chamber) override;
    void replaceUnlessValid(int chamber, std::optional<float> &value, float open, float least, float most,
                            const QString &unit, std::optional<float> &lastValid) const;

    std::map<int, Reading> m_lastValid;
};

void Type41::replaceUnlessValid(int chamber, std::optional<float> &value, float open, float least, float most,
                                const QString &unit, std::optional<float> &lastValid) const
{
    // A value left open is judged as `open`. With a last valid 25, a wanted 300 fails against 250
    // and becomes 25; NaN fails the comparison and is replaced too.
    const float wanted = value.value_or(open);
    if (wanted >= least && wanted <= most) {
        lastValid = wanted;
        return;
    }
    AddCommStatus(QString("%1 is outside %2 to %3 %4 range allowed for chamber %5. Setting to %6")
                      .arg(platform::formatFixed(wanted, 2))
                      .arg(least)
                      .arg(most)
                      .arg(unit)
                      .arg(chamber)
                      .arg(platform::formatFixed(*lastValid, 2)));
    value = lastValid;
}

Result<void> Type41::accept(int chamber, SetPoint &wanted)
{
    Reading &last = m_lastValid.at(chamber);
    replaceUnlessValid(chamber, wanted.celsius, openTemperature, -200, 250, "degC", last.celsius);
    replaceUnlessValid(chamber, wanted.humidity, openHumidity, 0, 100, "%RH", last.humidity);
    return {};
}

Result<QByteArray> Type41::ask(int chamber, const QByteArray &command)
{
    // Chamber 7 and command "15" begin with "@0715", and the reply must begin alike. What it says
    // therefore starts at position 5, where the other methods look.
    constexpr qsizetype headSize = 5; // "@", the number and the command's digits
    const QByteArray message = '@' + decimal(chamber, 2) + command;
    return PingController(chamber, message + blockCheck(message) + "*\r")
        .and_then([&](const QByteArray &reply) -> Result<QByteArray> {
            return reply.startsWith(message.first(headSize)) ? Result<QByteArray>(reply) : refusal(chamber);
        });
}

Result<bool> Type41::IsChamberRunning(int chamber)
{
    return ask(chamber, "51").map([](const QByteArray &reply) {
        return reply.mid(5, 4) == "0001" && hasBlockCheck(reply, 21);
    });
}

Result<void> Type41::StartChamber(int chamber)
{
    return ask(chamber, "53011").map([](const QByteArray &) {});
}

Result<void> Type41::set(int chamber, const SetPoint &wanted)
{
    constexpr double tenths = 10;
    // Asked before the set point is written; no answer counts as not running, so the chamber is
    // started.
    const bool runs = IsChamberRunning(chamber).value_or(false);
    // 25 degC and 70 %RH become 250 and 700, each as four hex digits. If scaled() refuses either,
    // nothing is sent.
    const auto reply = scaled(*wanted.celsius, tenths).and_then([&](quint16 celsius) {
        return scaled(*wanted.humidity, tenths).and_then([&](quint16 humidity) {
            return ask(chamber, "15" + hex(celsius, 4) + hex(humidity, 4) + QByteArray(19, '0'));
        });
    });
    if (!reply)
        return failure(reply.error());
    if (reply->mid(5, 2) != "00" || !hasBlockCheck(*reply, 7))
        return refusal(chamber);
    return runs ? Result<void>() : startAfterSetPoint(chamber);
}

Result<Reading> Type41::read(int chamber)
{
    return ask(chamber, "01").and_then([&](const QByteArray &reply) -> Result<Reading> {
        // Only from F000 on is a value below zero.
        const auto value = [](quint16 word) { return float((word < 0xF000 ? word : qint16(word)) / 100.0); };
        // Replies are in hundredths, unlike what set() sends: 0x09C4 is 2500 and so 25 degC,
        // 0xFF9C is -100 and so -1 degC.
        const auto celsius = wordAt(reply, 5), humidity = wordAt(reply, 9);
        if (!celsius || !humidity)
            return refusal(chamber);
        return Reading{.celsius = value(*celsius), .humidity = value(*humidity)};
    });
}

} // namespace

std::unique_ptr<Driver> makeType41(const Setup &setup)
{
    return std::make_unique<Type41>(setup);
}

} // namespace chamber
