#include "chamber/drivers/mainlink/mainlinkdriver.h"
#include "chamber/drivers/mainlink/textframes.h"

// Temperature controllers whose frames go from STX to CR LF: types 30, 34 and 36.
namespace chamber {
namespace {

using namespace frames;
using namespace std::chrono_literals;

constexpr double tenths = 10, hundredths = 100;
const QByteArray stx = "\x02", etx = "\x03", lineEnd = "\r\n";

class Type30 final : public MainLinkDriver
{
public:
    explicit Type30(const Setup &setup)
        : MainLinkDriver(
            setup, {.mainLink = {.afterWriting = 300ms, .shortestLine = 11, .knowsComPortAsAddress = true}})
    {}

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    Result<QByteArray> ask(int chamber, const QByteArray &command, qsizetype length);
    Result<float> get(int chamber, const QByteArray &reg, double scale);
    Result<void> write(int chamber, const QByteArray &reg, const std::optional<float> &value, double scale);
};

Result<QByteArray> Type30::ask(int chamber, const QByteArray &command, qsizetype length)
{
    const QByteArray message = decimal(chamber, 2) + command;
    return PingController(chamber, stx + message + hex(sumOf(message), 2) + lineEnd)
        .and_then([&](const QByteArray &reply) -> Result<QByteArray> {
            const bool isWhole = reply.size() == length && reply.mid(1, 2).toInt() == chamber;
            return isWhole && reply.mid(7, 2) == "OK" ? Result<QByteArray>(reply) : refusal(chamber);
        });
}

Result<float> Type30::get(int chamber, const QByteArray &reg, double scale)
{
    constexpr qsizetype length = 18, value = 10;
    return ask(chamber, "RRD,01," + reg, length).and_then([&](const QByteArray &reply) -> Result<float> {
        const auto steps = wordAt(reply, value);
        return steps ? Result<float>(float(qint16(*steps) / scale)) : refusal(chamber);
    });
}

Result<Reading> Type30::read(int chamber)
{
    return get(chamber, "0001", hundredths).and_then([&](float celsius) {
        return get(chamber, "0005", tenths).map([&](float humidity) {
            return Reading{.celsius = celsius, .humidity = humidity};
        });
    });
}

Result<void> Type30::write(int chamber, const QByteArray &reg, const std::optional<float> &value,
                           double scale)
{
    constexpr qsizetype length = 13;
    if (!value)
        return {};
    return scaled(*value, scale).and_then([&](quint16 steps) {
        return ask(chamber, "WRD,01," + reg + ',' + hex(steps, 4), length).map([](const QByteArray &) {});
    });
}

Result<void> Type30::set(int chamber, const SetPoint &wanted)
{
    return write(chamber, "0102", wanted.celsius, hundredths).and_then([&] {
        return write(chamber, "0103", wanted.humidity, tenths);
    });
}

class Type34 final : public WithoutHumidity<MainLinkDriver>
{
public:
    explicit Type34(const Setup &setup)
        : WithoutHumidity(setup, {.mainLink = {.knowsComPortAsAddress = true}})
    {}

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    Result<QByteArray> ask(int chamber, const QByteArray &command, const QByteArray &rest);
};

// The reply's text after "002,RRD,OK,".
Result<QByteArray> Type34::ask(int chamber, const QByteArray &command, const QByteArray &rest)
{
    const QByteArray message = decimal(chamber, 3) + ',' + command + rest;
    return PingController(chamber, stx + message + hex(sumOf(message), 2) + lineEnd)
        .and_then([&](const QByteArray &reply) -> Result<QByteArray> {
            const QByteArray good = decimal(chamber, 3) + ',' + command + ",OK";
            const auto text = std::ranges::find_if(reply, [](char sign) { return quint8(sign) > ' '; });
            const QByteArray fields = reply.sliced(text - reply.begin());
            return fields.startsWith(good) ? Result<QByteArray>(fields.mid(good.size() + 1))
                                           : refusal(chamber);
        });
}

Result<void> Type34::set(int chamber, const SetPoint &wanted)
{
    return scaled(*wanted.celsius, tenths).and_then([&](quint16 steps) {
        return ask(chamber, "WRD", ",02,1000," + hex(steps, 4) + ",0152,0001,").map([](const QByteArray &) {
        });
    });
}

Result<Reading> Type34::read(int chamber)
{
    return ask(chamber, "RRD", ",01,0126,").and_then([&](const QByteArray &value) -> Result<Reading> {
        const auto steps = wordAt(value, 0);
        return steps ? Result<Reading>({.celsius = float(qint16(*steps) / tenths)}) : refusal(chamber);
    });
}

// Its values are bytes, not text.
class Type36 final : public MainLinkDriver
{
public:
    explicit Type36(const Setup &setup)
        : MainLinkDriver(setup, {.mainLink = {.afterWriting = 100ms, .knowsComPortAsAddress = true}})
    {}

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    static constexpr double coldest = 100; // below zero, where the temperatures begin

    Result<QByteArray> ask(int chamber, const QByteArray &command);
    Result<bool> write(int chamber, const QByteArray &reg, quint16 value);
    Result<bool> IsChamberRunning(int chamber) override;
    Result<void> StartChamber(int chamber) override;
};

// Empty when something else has come than the reply to this request.
Result<QByteArray> Type36::ask(int chamber, const QByteArray &command)
{
    constexpr qsizetype headSize = 7; // STX, the number and the command's letters
    const QByteArray frame = stx + decimal(chamber, 3) + command + etx + lineEnd;
    return PingController(chamber, frame + modbus::registerBytes(quint16(sumOf(frame))))
        .map([&](const QByteArray &reply) {
            return reply.startsWith(frame.first(headSize) + ",OK,") ? reply : QByteArray();
        });
}

Result<bool> Type36::write(int chamber, const QByteArray &reg, quint16 value)
{
    constexpr qsizetype repeated = 11;
    return ask(chamber, "WRP," + reg + ',' + modbus::registerBytes(value)).map([&](const QByteArray &reply) {
        return reply.mid(repeated, reg.size()) == reg;
    });
}

Result<bool> Type36::IsChamberRunning(int chamber)
{
    constexpr qsizetype state = 17;
    return ask(chamber, "RRP,0001").map([](const QByteArray &reply) {
        return reply.size() > state && reply[state] == 1;
    });
}

Result<void> Type36::StartChamber(int chamber)
{
    return write(chamber, "0001", 1).map([](bool) {});
}

Result<void> Type36::set(int chamber, const SetPoint &wanted)
{
    const bool runs = IsChamberRunning(chamber).value_or(false);
    if (wanted.celsius) {
        const auto taken =
            scaled<quint16>(*wanted.celsius + coldest, hundredths).and_then([&](quint16 value) {
                return write(chamber, "0012", value);
            });
        if (!taken || !*taken)
            return taken ? refusal(chamber) : failure(taken.error());
    }
    Result<void> outcome;
    if (wanted.humidity) {
        const auto taken = scaled<quint16>(*wanted.humidity, tenths).and_then([&](quint16 value) {
            return write(chamber, "0013", value);
        });
        if (taken && !*taken)
            return refusal(chamber);
        if (!taken) // a chamber that has its temperature is started all the same
            outcome = failure(taken.error());
    }
    const Result<void> started = runs ? Result<void>() : startAfterSetPoint(chamber);
    return outcome ? started : outcome;
}

Result<Reading> Type36::read(int chamber)
{
    constexpr qsizetype temperature = 13, humidity = 19, length = 21;
    return ask(chamber, "RCV").and_then([&](const QByteArray &reply) -> Result<Reading> {
        if (reply.size() < length)
            return refusal(chamber);
        const auto at = [&](qsizetype place) { return qFromBigEndian<quint16>(reply.data() + place); };
        return Reading{.celsius = float(at(temperature) / hundredths - coldest),
                       .humidity = float(at(humidity) / tenths)};
    });
}

} // namespace

std::unique_ptr<Driver> makeType30(const Setup &setup)
{
    return std::make_unique<Type30>(setup);
}

std::unique_ptr<Driver> makeType34(const Setup &setup)
{
    return std::make_unique<Type34>(setup);
}

std::unique_ptr<Driver> makeType36(const Setup &setup)
{
    return std::make_unique<Type36>(setup);
}

} // namespace chamber
