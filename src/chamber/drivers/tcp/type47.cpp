/*
 * Starts a thermostat, sends its set point and reads its temperature, or acts out the same without
 * a connection when simulating. Requests go through say, which turns a reply with "ERR_" into an
 * explained failure; order also wants an "OK". Whether a chamber runs is never asked: set and stop
 * note it once the controller confirms, and read reports it as the reading's inputs. A new driver
 * takes it over from the last reading.
 */
#include "chamber/core/logfile.h"
#include "chamber/drivers/stationdriver.h"
#include "chamber/drivers/tcp/lines.h"
#include "formats/config/chambermaster.h"

// LAUDA Proline thermostats, which start before each set point. A chamber with a `DebugTemp` is simulated.
namespace chamber {
namespace {

using namespace std::chrono_literals;

const QString general = "General_Settings";

class Type47 final : public StationDriver
{
public:
    explicit Type47(const Setup &setup);

    std::chrono::milliseconds betweenTurnsOf(int chamber) const override
    {
        return m_units.at(chamber).betweenTurns;
    }
    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;
    // Thermostats that could never be asked are no reason to start afresh.
    bool decideToGiveUp(const Silence &silence) override
    {
        return hasAsked() && StationDriver::decideToGiveUp(silence);
    }

private:
    struct Unit {
        std::chrono::milliseconds betweenTurns{0};
        float simulated = 0; // °C
        bool runs = false;   // as last heard
    };
    struct Memory {
        // Kept in memory from the host, so the log is removed only for the first driver that uses
        // this memory. Later ones add to it.
        std::once_flag logBegun;
    };

    void trace(const QString &line) const
    {
        if (host().isVerbose())
            m_log.write(line);
    }
    Result<QString> say(int chamber, const QString &command, const QString &what);
    Result<void> order(int chamber, const QString &command, const QString &what);

    LogFile m_log;
    bool m_isSimulation = false;
    std::map<int, Unit> m_units;
};

// Adds a meaning to the controller's error. The number may stand anywhere in the reply and the
// first match in the table wins: "ERR_39" gets the line about the data timeout, an unlisted one
// the general sentence.
QString explain(const QString &reply)
{
    struct Code {
        const char *number, *meaning;
    };
    for (const Code &code :
         {Code{"38", "Lauda controller cannot connect to TCP."}, Code{"39", "Lauda TCP data timeout"},
          Code{"40", "Lauda controller found TCP disconnected."},
          Code{"50", "Lauda controller detects IP address conflict."}}) {
        if (reply.contains(code.number))
            return reply + "\r\n" + code.meaning;
    }
    return reply + "\r\nCommand not accepted; retrying...";
}

// A free function because it runs while the base class is still being constructed, when no member
// of Type47 exists yet.
quint16 readPort(const Setup &setup)
{
    constexpr int usual = 54321, least = 49152, most = 65535;
    const int port = setup.settings.number(general, "Port", usual);
    if (port >= least && port <= most)
        return quint16(port);
    setup.host.journal.AddCommStatus(
        QString("Port number %1 is illegal. Port in EVType47.ini must be from 49152 to 65535. "
                "Using 54321....")
            .arg(port));
    // Writing the usual port back means that the next start finds a legal one and doesn't complain
    // again.
    setup.settings.file().writeInt(general, u"Port", usual);
    return usual;
}

Type47::Type47(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 5s, .endsWhenSilent = true, .stopsAtMinus99 = true},
                    {.pingsFirst = false,
                     .betweenConnections = 500ms,
                     .port = readPort(setup),
                     .cannotConnect = "Timed out connecting to EV controller socket at"}),
      m_log(configuration().dataFolder + "\\EVType47 Log.txt")
{
    constexpr int ownTicks = 3;
    std::call_once(host().memory<Memory>()->logBegun,
                   [this] { platform::removeFile(configuration().dataFolder + "\\EVType47 Log.txt"); });
    for (const int number : chambers()) {
        readStation(setup.settings, number);
        const QString section = formats::chamberSection(number);
        Unit &unit = m_units[number];
        const int delay = setup.settings.number(section, "TCPOpenDelay", 2, 0, 3600);
        // The default delay of 2 gives (2 + 3) * 1000 ms, which is 5 s.
        unit.betweenTurns = (delay + ownTicks) * 1000ms;
        unit.simulated = float(setup.settings.file().readFloat(section, u"DebugTemp", 0));
        const auto last = chamber(number).status(Clock::now(), Clock::duration::max()).reading;
        // Without an earlier reading the chamber counts as not running.
        unit.runs = last && last->inputs != 0;
        m_isSimulation = unit.simulated > 0; // the last one decides for all
    }
}

Result<void> Type47::accept(int, SetPoint &wanted)
{
    // Humidity is dropped rather than refused, so a set point with both values still goes through
    // with its temperature.
    wanted.humidity.reset();
    return {};
}

Result<QString> Type47::say(int chamber, const QString &command, const QString &what)
{
    trace(what + command);
    const auto reply = exchange(chamber, zeroEnded(command), fullLine("\r"));
    if (!reply)
        return failure(reply.error());
    const QString text = textOf(*reply);
    AddCommStatus("received " + text);
    trace("received " + text);
    // Checked here so that queries and commands alike fail with the explanation. The chamber has
    // answered, though, and stays reachable, which read uses to tell a refusal from silence.
    if (text.contains("ERR_"))
        return failure(explain(text));
    return text;
}

Result<void> Type47::order(int chamber, const QString &command, const QString &what)
{
    // Reports success without sending, so set and stop go on to change runs just as with a real
    // controller.
    if (m_isSimulation) {
        const QString line = QString("Simulating %1 command to chamber %2").arg(command).arg(chamber);
        AddCommStatus("    " + line);
        trace(line);
        return {};
    }
    const auto reply = say(chamber, command, what);
    if (!reply)
        return failure(reply.error());
    if (!reply->contains("OK"))
        return failure(QString("%1\r\nUnexpected response instead of OK confirming %2; retrying...")
                           .arg(*reply, command));
    return {};
}

Result<Reading> Type47::read(int chamber)
{
    const QString query = "IN_PV_00";
    const Unit &unit = m_units.at(chamber);
    // Returns before beginTurn, so a simulated chamber isn't connected to.
    if (m_isSimulation) {
        trace(QString("Simulating %1 query to chamber %2").arg(query).arg(chamber));
        return Reading{.celsius = unit.simulated, .inputs = unit.runs};
    }
    beginTurn(chamber);
    const auto readCelsius = [&]() -> Result<float> {
        const auto reply = say(chamber, query, "Sending temp. query: ");
        if (!reply && isReachable(chamber)) // it has refused
            return failure(reply.error() + "\r\nQuery not accepted; retrying...");
        if (!reply)
            return failure(reply.error());
        // Takes what follows the last underscore: "IN_PV_00_23.45" gives "23.45", and a bare
        // "23.45" stays whole.
        return numberIn(reply->section(u'_', -1)); // the request may stand before it
    };
    return readAir(chamber, readCelsius).map([&](Reading reading) {
        // Added afterwards because the inputs come from the driver's own notes, not from the
        // reply.
        reading.inputs = unit.runs;
        return reading;
    });
}

// wanted must hold a temperature. The start comes first, and if it isn't confirmed no set point is
// sent.
Result<void> Type47::set(int chamber, const SetPoint &wanted)
{
    if (const auto started = order(chamber, "START", "Commanding "); !started)
        return started;
    // Noted before the set point goes out: if that fails, the thermostat is running all the same.
    m_units.at(chamber).runs = true;
    AddCommStatus("Chamber Start Command confirmed by controller.");
    const QString command = "OUT_SP_00_" + platform::formatFixed(*wanted.celsius, 2);
    return order(chamber, command, "Commanding temp.: ").map([&] {
        AddCommStatus("Set Temp Command confirmed by controller.");
    });
}

Result<void> Type47::stop(int chamber)
{
    // runs changes only after the "OK", so a failed stop leaves the chamber reported as it was.
    return order(chamber, "STOP", "Commanding ").map([&] {
        m_units.at(chamber).runs = false;
        AddCommStatus("Chamber Stop Command confirmed by controller.");
    });
}

} // namespace

std::unique_ptr<Driver> makeType47(const Setup &setup)
{
    return std::make_unique<Type47>(setup);
}

} // namespace chamber
