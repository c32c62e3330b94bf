/*
 * Reads and sets a chamber with short commands: "A0" and "A1" ask for temperature and humidity,
 * "a0" and "a1" set them. ask cuts the value out of a longer reply, while tell takes whatever
 * arrives first as the acknowledgement. Failures of reading go to a dump file, once until they
 * change, for which the last one of each chamber is kept.
 */
#include "chamber/core/logfile.h"
#include "chamber/drivers/stationdriver.h"
#include "chamber/drivers/tcp/lines.h"

// The ITC controller: short commands without an end, and replies that go on behind their value.
namespace chamber {
namespace {

using namespace std::chrono_literals;

class Type24 final : public StationDriver
{
public:
    explicit Type24(const Setup &setup);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    bool decideToGiveUp(const Silence &silence) override;

private:
    Result<float> ask(int chamber, const QByteArray &command);
    Result<void> tell(int chamber, const QString &command, float value);
    void dumpFailure(int chamber, const QString &failure);

    LogFile m_dump;
    std::map<int, QString> m_failures; // the last one of each chamber
};

Type24::Type24(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 4s, .endsWhenSilent = true}, {.pingsFirst = false, .port = 1080}),
      m_dump(configuration().dataFolder + "\\EVDump24.txt")
{
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber);
        // Creates the empty entry that dumpFailure later looks up with at(), which would throw
        // without it.
        m_failures[chamber];
    }
    m_dump.write("Started ");
}

Result<void> Type24::accept(int, SetPoint &wanted)
{
    return refuseImpossible(wanted);
}

// The blank behind the value tells that it is whole.
Result<float> Type24::ask(int chamber, const QByteArray &command)
{
    // From "A0  023.5 0" this takes "023.5": it finds the command with its blank, skips further
    // blanks and stops at the next one. Without that last blank it waits for more, because "02"
    // might be just the start of the value.
    const auto take = [sign = command + ' '](QByteArray &arrived) -> std::optional<QByteArray> {
        const qsizetype at = arrived.indexOf(sign);
        qsizetype first = at + sign.size();
        while (at >= 0 && first < arrived.size() && arrived[first] == ' ')
            ++first;
        const qsizetype end = at < 0 ? -1 : arrived.indexOf(' ', first);
        return end < 0 ? std::nullopt : std::optional(arrived.sliced(first, end - first));
    };
    const auto value = exchange(chamber, command, take);
    if (!value)
        return failure(value.error());
    return numberIn(textOf(*value));
}

// The chamber acknowledges with any text that isn't a reading.
Result<void> Type24::tell(int chamber, const QString &command, float value)
{
    // Hands over everything that has arrived and leaves the buffer empty, so nothing of it remains
    // for a later request.
    const auto take = [](QByteArray &arrived) -> std::optional<QByteArray> {
        return arrived.isEmpty() ? std::nullopt : std::optional(std::exchange(arrived, {}));
    };
    // The sign takes the place of a digit, so 25 goes out as "025.0" and -5 as "-05.0".
    const QString request = command + ' ' + platform::formatMask(value < 0 ? u"00.0" : u"000.0", value);
    const auto reply = exchange(chamber, request.toLatin1(), take);
    if (!reply)
        return failure(reply.error());
    // Such a text answers an earlier query, so it doesn't confirm the set point.
    if (reply->startsWith("A0") || reply->startsWith("A1"))
        return failure("The chamber answers with a reading to a set point.");
    return {};
}

void Type24::dumpFailure(int chamber, const QString &failure)
{
    // Remembers the new failure and writes it only if it differs from the last. The empty string
    // of a good turn isn't written but resets the memory, so the same failure is dumped again when
    // it returns.
    if (std::exchange(m_failures.at(chamber), failure) != failure && !failure.isEmpty())
        m_dump.write(failure);
}

Result<Reading> Type24::read(int chamber)
{
    beginTurn(chamber);
    // Checked before the queries so that a failed connection is told apart from a chamber that
    // connects but stays silent.
    if (const auto link = linkTo(chamber); !link) {
        const QString sentence = "Connecting to " + addressOf(chamber) + " failed";
        dumpFailure(chamber, sentence);
        return failure(sentence);
    }
    const auto reading = readAir(
        chamber, [&] { return ask(chamber, "A0"); }, [&] { return ask(chamber, "A1"); });
    // What counts is whether the chamber answered: a reply that isn't a number still clears the
    // remembered failure.
    dumpFailure(chamber, isReachable(chamber) ? QString() : "Time out");
    return reading;
}

Result<void> Type24::set(int chamber, const SetPoint &wanted)
{
    Steps steps;
    if (wanted.celsius)
        steps.emplace_back([&] { return tell(chamber, "a0", *wanted.celsius); });
    if (wanted.humidity)
        steps.emplace_back([&] { return tell(chamber, "a1", *wanted.humidity); });
    return carryOut(chamber, steps);
}

bool Type24::decideToGiveUp(const Silence &silence)
{
    // The base class decides; this only leaves a line in the dump.
    const bool gives = StationDriver::decideToGiveUp(silence);
    if (gives)
        m_dump.write("Shut down due to frozen communication");
    return gives;
}

} // namespace

std::unique_ptr<Driver> makeType24(const Setup &setup)
{
    return std::make_unique<Type24>(setup);
}

} // namespace chamber
