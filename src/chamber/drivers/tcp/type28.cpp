/*
 * Reads two process values and changes set points by stopping the chamber, writing what differs
 * and starting it again. Before that, set asks for the set points held, so a chamber that already
 * has the wanted ones runs on undisturbed. A mark for a halted chamber lives in memory obtained
 * from the host, not in the driver, and makes the next set finish a start that failed.
 */
#include "chamber/core/logfile.h"
#include "chamber/drivers/stationdriver.h"
#include "chamber/drivers/tcp/lines.h"
#include "formats/config/chambermaster.h"

// The Thermotron 8800. It takes a set point only between a stop of its program and a start in manual mode.
namespace chamber {
namespace {

using namespace std::chrono_literals;

class Type28 final : public StationDriver
{
public:
    explicit Type28(const Setup &setup);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    bool decideToGiveUp(const Silence &silence) override;

private:
    // Chambers that we have stopped and not yet started again, also when the settings change in between.
    struct Halted {
        // Indexed by the chamber's number, hence one slot more than there are shared chambers.
        std::array<std::atomic_bool, records::sharedChambers + 1> chambers{};
    };
    struct Unit {
        quint16 port = 0;
        int failedConnections = 0; // in a row
    };

    Result<QByteArray> say(int chamber, const QString &line);
    Result<float> ask(int chamber, const QString &question);
    Result<bool> askWhetherDifferent(int chamber, const QString &question,
                                     const std::optional<float> &wanted);

    LogFile m_log;
    std::shared_ptr<Halted> m_halted;
    std::map<int, Unit> m_units;
};

Type28::Type28(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 6s, .endsWhenSilent = true}, {.pingsFirst = false}),
      m_log(configuration().dataFolder + "\\EVType28.log"),
      m_halted(host().memory<Halted>())
{
    constexpr quint16 usualPort = 8888;
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber, usualPort);
        // This copy of the port serves only the log line in read; the station gets its own through
        // readStation.
        m_units[chamber].port =
            quint16(setup.settings.file().readInt(formats::chamberSection(chamber), u"Port", usualPort));
    }
    m_log.write("Started");
}

Result<void> Type28::accept(int, SetPoint &wanted)
{
    return refuseImpossible(wanted);
}

Result<QByteArray> Type28::say(int chamber, const QString &line)
{
    // The first line that isn't blank counts as the reply, whatever it says. Only ask looks into
    // it.
    return exchange(chamber, line.toLatin1() + '\r', fullLine("\r"));
}

Result<float> Type28::ask(int chamber, const QString &question)
{
    return say(chamber, question).and_then([](const QByteArray &reply) { return numberIn(textOf(reply)); });
}

Result<Reading> Type28::read(int chamber)
{
    constexpr int mostTold = 6;
    Unit &unit = m_units.at(chamber);
    beginTurn(chamber);
    if (const auto link = linkTo(chamber); !link) {
        // Counts on beyond the sixth failure but no longer logs, so a chamber that stays away
        // doesn't fill the file. A connection sets the count back to 0, and the next failures are
        // logged again.
        if (++unit.failedConnections <= mostTold) {
            m_log.write(QString("%1 Failed connecting to %2 at port %3")
                            .arg(unit.failedConnections)
                            .arg(addressOf(chamber))
                            .arg(unit.port));
        }
        return failure(link.error());
    }
    unit.failedConnections = 0;
    return readAir(
        chamber, [&] { return ask(chamber, "PVAR1?"); }, [&] { return ask(chamber, "PVAR2?"); });
}

Result<bool> Type28::askWhetherDifferent(int chamber, const QString &question,
                                         const std::optional<float> &wanted)
{
    // With 23.0 wanted, a held 23.1 counts as equal and 23.5 as different. Writing one decimal
    // shifts a value by less than this, so rounding alone doesn't cause another stop.
    constexpr float tolerance = 0.2f;
    // A value that isn't wanted needs no question and is never different.
    if (!wanted)
        return false;
    return ask(chamber, question).map([&](float held) { return std::abs(held - *wanted) > tolerance; });
}

Result<void> Type28::set(int chamber, const SetPoint &wanted)
{
    // Both questions come before the stop, so if one fails the chamber keeps running as it was.
    const auto newCelsius = askWhetherDifferent(chamber, "SETP1?", wanted.celsius);
    if (!newCelsius)
        return failure(newCelsius.error());
    const auto newHumidity = askWhetherDifferent(chamber, "SETP2?", wanted.humidity);
    if (!newHumidity)
        return failure(newHumidity.error());

    std::atomic_bool &isHalted = m_halted->chambers[chamber];
    // A halted chamber goes on even with equal set points, since it still has to be started; it
    // then gets just "STOP" and "RUNM".
    if (!*newCelsius && !*newHumidity && !isHalted)
        return {};
    QStringList lines{"STOP"};
    if (*newCelsius)
        lines << "SETP1," + platform::formatFixed(*wanted.celsius, 1);
    if (*newHumidity)
        lines << "SETP2," + platform::formatFixed(*wanted.humidity, 1);
    // Marked before the first line goes out, because "STOP" may take effect even if its reply is
    // lost. A failure below leaves the mark, and only an answered "RUNM" clears it.
    isHalted = true;
    for (const QString &line : lines << "RUNM") {
        if (const auto reply = say(chamber, line); !reply)
            return failure(reply.error());
    }
    isHalted = false;
    return {};
}

bool Type28::decideToGiveUp(const Silence &silence)
{
    // The base class decides; this only logs that it gives up.
    const bool gives = StationDriver::decideToGiveUp(silence);
    if (gives)
        m_log.write("Restart");
    return gives;
}

} // namespace

std::unique_ptr<Driver> makeType28(const Setup &setup)
{
    return std::make_unique<Type28>(setup);
}

} // namespace chamber
