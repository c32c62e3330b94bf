/*
 * Exchanges text frames with a PLC to read the temperature, write the set point and start or stop
 * the chamber. ask() frames each command with the chamber's address and a block check, and accepts
 * only a reply of the expected length from that address. Temperatures travel as scaled whole
 * numbers with the low byte first, and reading and setting share the scale that the constructor
 * takes from the settings.
 */
#include "chamber/drivers/mainlink/mainlinkdriver.h"
#include "chamber/drivers/mainlink/textframes.h"
#include "formats/config/chambermaster.h"

// Chambers behind a PLC, whose data registers are read and written as text from "%" to CR.
namespace chamber {
namespace {

using namespace frames;

class Type58 final : public WithoutHumidity<MainLinkDriver>
{
public:
    explicit Type58(const Setup &setup);

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;

private:
    // A reply to a write carries no value. The state adds one character, which makes 10, and a
    // register four hex digits, which makes 13.
    static constexpr qsizetype writeReplySize = 9;

    Result<QByteArray> ask(int chamber, const QByteArray &command, qsizetype length);
    Result<void> write(int chamber, const QByteArray &command)
    {
        return ask(chamber, command, writeReplySize).map([](const QByteArray &) {});
    }
    Result<bool> IsChamberRunning(int chamber) override;
    Result<void> StartChamber(int chamber) override { return write(chamber, "WDD06000060000100"); }

    std::map<int, double> m_scales;
};

Type58::Type58(const Setup &setup) : WithoutHumidity(setup, Manners{})
{
    for (const int chamber : chambers()) {
        // Only 1 selects tenths; every other number, 0 included, selects hundredths.
        const auto decimals = setup.settings.number<quint8>(formats::chamberSection(chamber), "Decimal", 2);
        m_scales[chamber] = decimals == 1 ? 10 : 100;
    }
}

Result<QByteArray> Type58::ask(int chamber, const QByteArray &command, qsizetype length)
{
    const QByteArray address = '%' + decimal(chamber, 2), message = address + '#' + command;
    return PingController(chamber, message + blockCheck(message) + '\r')
        .and_then([&](const QByteArray &reply) -> Result<QByteArray> {
            // The exact length is also what lets the callers index into the reply without a test
            // of their own.
            const bool isGood = reply.size() == length && reply.startsWith(address + '$');
            return isGood ? Result<QByteArray>(reply) : refusal(chamber);
        });
}

Result<bool> Type58::IsChamberRunning(int chamber)
{
    return ask(chamber, "RCSR2550", 10).map([](const QByteArray &reply) {
        return reply[6] == '1' && hasBlockCheck(reply, 7);
    });
}

Result<void> Type58::stop(int chamber)
{
    return write(chamber, "WDD06000060000000").map([&] {
        AddCommStatus(QString("Chamber %1 is stopped.").arg(chamber));
    });
}

Result<void> Type58::set(int chamber, const SetPoint &wanted)
{
    // Scaling comes first, so a temperature that can't be scaled fails before the chamber is
    // started. With a scale of 100, 25.5 becomes 2550, which is 0x09F6 and is sent as F6 and then
    // 09.
    return scaled(*wanted.celsius, m_scales.at(chamber)).and_then([&](quint16 value) {
        return startBeforeSetPoint(chamber).and_then(
            [&] { return write(chamber, "WDD0601206012" + hex(quint8(value), 2) + hex(value >> 8, 2)); });
    });
}

Result<Reading> Type58::read(int chamber)
{
    return ask(chamber, "RDD0602006020", 13).and_then([&](const QByteArray &reply) -> Result<Reading> {
        const auto swapped = wordAt(reply, 6); // its low byte comes first
        if (!swapped || !hasBlockCheck(reply, 10))
            return refusal(chamber);
        // The swap turns F609 back into 0x09F6, thus 2550 and 25.5 at a scale of 100. The cast to
        // qint16 keeps values below zero: 0xFF38 is -200, thus -2.
        return Reading{.celsius = float(qint16(qbswap(*swapped)) / m_scales.at(chamber))};
    });
}

} // namespace

std::unique_ptr<Driver> makeType58(const Setup &setup)
{
    return std::make_unique<Type58>(setup);
}

} // namespace chamber
