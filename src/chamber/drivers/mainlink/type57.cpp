/*
 * Controls a bath by short text commands that query or switch its running state, read its
 * temperature and send its set point. They all pass through ask(), which adds the CR and keeps a
 * gap after the exchange; the callers then judge the reply. A set point is sent only once the bath
 * has said that it runs or has taken the order to start. The limits of the temperature are applied
 * in accept() alone, so set() relies on a value that has been through it.
 */
#include "chamber/core/driver.h"
#include "platform/texts/numbers.h"

// A bath on the main link that answers short texts, each of which ends with CR.
namespace chamber {
namespace {

using namespace std::chrono_literals;

class Type57 final : public Driver
{
public:
    explicit Type57(const Setup &setup)
        : Driver(setup, {.mainLink = {.beforeWriting = 300ms, .afterWriting = 300ms}})
    {}

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override { return ToggleChamberRunning(chamber, false); }

private:
    Result<QByteArray> ask(int chamber, const QString &request, const QString &silence);
    tl::unexpected<QString> isWrong(const char *request, int chamber, const QByteArray &reply) const;
    Result<bool> IsChamberRunning(int chamber);
    Result<void> ToggleChamberRunning(int chamber, bool runs);
};

// `silence` tells what has failed without a reply; %1 is the chamber.
Result<QByteArray> Type57::ask(int chamber, const QString &request, const QString &silence)
{
    auto reply = PingController(chamber, request.toLatin1() + '\r');
    // The gap comes before the reply is judged, so a failed exchange is followed by it too.
    pause(200ms);
    return reply ? reply : detailedFailure("     " + silence.arg(chamber));
}

tl::unexpected<QString> Type57::isWrong(const char *request, int chamber, const QByteArray &reply) const
{
    // Trimming takes the closing CR off the reply, so that it doesn't end up in the message.
    return detailedFailure(QString("     %1 on Chamber %2 is wrong: %3")
                               .arg(request)
                               .arg(chamber)
                               .arg(QString::fromLatin1(reply).trimmed()));
}

Result<bool> Type57::IsChamberRunning(int chamber)
{
    const auto reply = ask(chamber, "RO ", "Failed to get Start/Stop  on Chamber %1");
    if (!reply)
        return failure(reply.error());
    // CR is part of both comparisons: "10\r" is neither on nor off and is reported as a wrong
    // reply.
    const bool runs = reply->startsWith("1\r");
    if (!runs && !reply->startsWith("0\r"))
        return isWrong("Get Start/Stop  ", chamber, *reply);
    AddCommStatus(QString("Chamber %1 is %2.").arg(chamber).arg(runs ? "ON" : "OFF"));
    return runs;
}

Result<void> Type57::ToggleChamberRunning(int chamber, bool runs)
{
    // The bool becomes a digit, so the command is "SO 1" to start and "SO 0" to stop.
    const auto reply = ask(chamber, "SO " + QString::number(runs), "Failed to set Start/Stop  to Chamber %1");
    if (!reply)
        return failure(reply.error());
    if (!reply->startsWith("OK\r"))
        return isWrong("Set Start/Stop  ", chamber, *reply);
    AddCommStatus(QString("Chamber %1 Start/Stop OK: %2").arg(chamber).arg(int(runs)));
    return {};
}

Result<void> Type57::accept(int, SetPoint &wanted)
{
    constexpr float coldestBath = 5, hottestBath = 95;
    // Humidity is dropped rather than refused, so a wish for humidity alone is accepted and comes
    // out empty.
    wanted.humidity.reset();
    if (!wanted.celsius)
        return {};
    // Both tests need the value as it was wished, so they stand before the clamp: 120 is reported
    // and becomes 95, while exactly 95 passes without a message.
    if (*wanted.celsius < coldestBath)
        AddCommStatus("     Out of range: Setpoint corrected to minimum temperature of 5C");
    if (*wanted.celsius > hottestBath)
        AddCommStatus("     Out of range: Setpoint corrected to maximum temperature of 95C");
    wanted.celsius = std::clamp(*wanted.celsius, coldestBath, hottestBath);
    return {};
}

Result<void> Type57::set(int chamber, const SetPoint &wanted)
{
    const auto runs = IsChamberRunning(chamber);
    if (!runs)
        return failure(runs.error());
    if (*runs) {
        pause(200ms);
    } else {
        AddCommStatus(QString("Chamber %1 is starting. Please wait a moment.").arg(chamber));
        // The caller gets the error of the start itself; the status line adds that the temperature
        // wasn't set either.
        if (const auto started = ToggleChamberRunning(chamber, true); !started) {
            AddCommStatus(
                QString("     Chamber %1 is OFF. Fail to Start it and set temperature").arg(chamber));
            return started;
        }
        // A bath that was just started gets its set point 5 s later, one that already ran after
        // 200 ms, each on top of the gap in ask().
        pause(5s);
    }
    // The bath gets two decimals, the message shows one. The temperature is joined with + so that
    // %1 stays free for the chamber, which ask() fills in.
    const auto reply =
        ask(chamber, "SS " + platform::formatFixed(*wanted.celsius, 2),
            "Failed to send Temperature SP " + platform::formatFixed(*wanted.celsius, 1) + " to Chamber %1");
    if (!reply)
        return failure(reply.error());
    if (!reply->startsWith("OK\r"))
        return isWrong("Set Temp Resp  ", chamber, *reply);
    return {};
}

Result<Reading> Type57::read(int chamber)
{
    const auto reply = ask(chamber, "RT ", "Failed to get Temperature  on Chamber %1");
    if (!reply)
        return failure(reply.error());
    // The test for "C\r" also ensures that there are two characters to chop: "37.50C\r" leaves
    // "37.50". A missing unit and an unreadable number both end as a wrong reply.
    const auto celsius =
        reply->endsWith("C\r") ? platform::parseFloat(QString::fromLatin1(reply->chopped(2))) : std::nullopt;
    if (!celsius)
        return isWrong("Get Temp Resp  ", chamber, *reply);
    return Reading{.celsius = float(*celsius)};
}

} // namespace

std::unique_ptr<Driver> makeType57(const Setup &setup)
{
    return std::make_unique<Type57>(setup);
}

} // namespace chamber
