/*
 * Serves chambers by sending one short text command over TCP and reading one text back, filling in
 * the steps that SteppedDriver leaves open. Questions and orders both go through ask, which sends,
 * gathers the reply and logs both ways. On top of it askNumber turns the reply into a float and
 * tell demands a plain confirmation. Each chamber has a Unit with its address and link, made in
 * the constructor, and connect must have opened that link before a command can go out.
 */
#include "chamber/core/links/tcplink.h"
#include "chamber/drivers/stepped/steppeddriver.h"
#include "platform/network/hosts.h"
#include "platform/texts/numbers.h"

// Each chamber has a controller on the network that takes short texts.
namespace chamber {
namespace {

using std::chrono::milliseconds;

// Nobody says how a reply ends: mostly with its line, but perhaps only by a silence.
constexpr milliseconds silence(100);
// The size is given because the zero is one of the ends; without it the view would stop before the
// zero and hold two characters.
constexpr QByteArrayView lineEnds("\r\n\0", 3);

// Hands over everything that has arrived and leaves the buffer empty, whether or not the text is
// complete; ask puts the pieces together. Blank bytes alone stay in the buffer and count as
// nothing yet.
std::optional<QByteArray> takeText(QByteArray &arrived)
{
    if (arrived.trimmed().isEmpty()) // the rest of an earlier line end
        return std::nullopt;
    return std::exchange(arrived, {});
}

class Type63 final : public SteppedDriver
{
public:
    explicit Type63(const Setup &setup);

    QString lineOf(int chamber) const override { return m_units.at(chamber).address; }
    // An active chamber without an address is left out too, since there would be nothing to
    // connect to.
    bool serves(int chamber) const override
    {
        return SteppedDriver::serves(chamber) && !m_units.at(chamber).address.isEmpty();
    }
    Result<void> accept(int chamber, SetPoint &wanted) override;
    void noteDelivery(int chamber, const Reading &reading) override;
    void leave(int chamber) override { m_units.at(chamber).link.close(); }

private:
    struct Unit {
        QString address;
        TcpLink link;
    };

    bool isConnected(int chamber) const override { return m_units.at(chamber).link.isConnected(); }
    Result<void> connect(int chamber, bool isAgain) override;
    Result<bool> GetRunState(int chamber) override;
    Result<void> SetRunState(int chamber, bool runs) override;
    Result<float> GetTemp(int chamber) override { return askNumber(chamber, "[GetTemperature]", "? C1\r"); }
    Result<float> GetHum(int chamber) override { return askNumber(chamber, "[GetHumidity]", "? C2\r"); }
    void lookAfter(int chamber) override;
    Result<void> SetTemp(int chamber, float celsius) override;
    Result<void> SetHum(int chamber, float humidity) override;

    Result<QByteArray> ask(int chamber, const QString &name, const QByteArray &command);
    Result<float> askNumber(int chamber, const QString &name, const QByteArray &command);
    Result<void> tell(int chamber, const QString &name, const QByteArray &command);
    // The bracket stays open on purpose: the log texts that take this in close it themselves.
    QString placeOf(int chamber) const
    {
        return QString("[C%1-%2").arg(chamber).arg(m_units.at(chamber).address);
    }

    // Filled once in the constructor for every number in chambers(); the methods use at(), which
    // throws for any other number.
    std::map<int, Unit> m_units;
};

Type63::Type63(const Setup &setup)
    : SteppedDriver(setup, readSettings(stepped::Tcp, setup.settings.file(), setup.host.journal))
{
    // A chamber gets a Unit even when its address stays empty, because serves looks it up here to
    // find that out. The default address steps in only if the configuration has chambers of its
    // own.
    for (const int number : chambers()) {
        QString address = settingsOf(number).address;
        if (address.isEmpty() && configuration().ownChambers)
            address = configuration().defaultAddressOf(number);
        m_units.emplace(number, Unit{address, TcpLink(wireOf(number))});
    }
}

Result<void> Type63::connect(int chamber, bool isAgain)
{
    Unit &unit = m_units.at(chamber);
    if (isAgain)
        log(QString("%1 Chamber %2, reconnect attempt %3").arg(now()).arg(chamber).arg(triesOf(chamber)));
    // The name is looked up at every attempt, not once at the start. If that yields no host, the
    // link isn't touched and the failure names the address as it was set.
    const auto host = platform::resolveHost(unit.address);
    const Result<void> connected =
        host ? unit.link.connect(platform::addressText(*host), settings().port)
             : failure(
                 QString("The address of chamber %1, \"%2\", is not known.").arg(chamber).arg(unit.address));
    log(QString("%1 Chamber %2 @ %3 %4")
            .arg(now())
            .arg(chamber)
            .arg(unit.address, connected ? "connected!" : "failed to connect!"));
    return connected;
}

// Returns the reply without its line end, or the link's failure if nothing came within the
// timeout. An empty answer can't be told from silence here, because takeText doesn't accept blank
// text.
Result<QByteArray> Type63::ask(int chamber, const QString &name, const QByteArray &command)
{
    TcpLink &link = m_units.at(chamber).link;
    log(QString("%1 sent[Dst: %2], Data:%3 Func: %4]")
            .arg(now(), placeOf(chamber), QString::fromLatin1(command.trimmed()), name));
    const Result<QByteArray> reply = link.ask(command, takeText, timeout());
    if (!reply) {
        log(QString("%1 %2, Func: %3] : No response!").arg(now(), placeOf(chamber), name));
        return reply;
    }
    QByteArray text = *reply;
    // A reply may come in pieces: after "12." there is no line end yet, so "5\r" is still fetched
    // and the text becomes "12.5\r", which ends the loop. A reply without any line end is complete
    // once nothing more comes for 100 ms.
    while (!std::ranges::any_of(lineEnds, [&](char end) { return text.contains(end); })
           && link.hasMore(silence)) {
        const Result<QByteArray> more = link.await(takeText, silence);
        // Not a failure of the request: what has arrived so far is the reply, for instance when
        // only a line end followed.
        if (!more)
            break;
        text += *more;
    }
    log(QString("%1 recv[Src: %2], Data: %3, Len: %4]")
            .arg(now(), placeOf(chamber), QString::fromLatin1(text.trimmed()))
            .arg(text.size()));
    // Building the array from a bare pointer is what cuts at the zero. The trimming lets callers
    // compare with "OK" or "1" exactly.
    return QByteArray(text.constData()).trimmed(); // up to the first zero
}

Result<float> Type63::askNumber(int chamber, const QString &name, const QByteArray &command)
{
    // A failed request passes through and_then unchanged, so the caller sees the link's own
    // message and the one below only for a reply that can't be read as a number.
    return ask(chamber, name, command).and_then([&](const QByteArray &text) -> Result<float> {
        if (const auto number = platform::parseFloat(QString::fromLatin1(text)))
            return float(*number);
        return failure(QString("Chamber %1 answers %2 without a number.").arg(chamber).arg(name));
    });
}

// For orders, which count as carried out only if the chamber answers exactly "OK"; another text,
// even "ok", is a refusal.
Result<void> Type63::tell(int chamber, const QString &name, const QByteArray &command)
{
    return ask(chamber, name, command).and_then([&](const QByteArray &text) -> Result<void> {
        if (text == "OK")
            return {};
        return failure(QString("Chamber %1 refuses %2.").arg(chamber).arg(name));
    });
}

Result<bool> Type63::GetRunState(int chamber)
{
    // Any reply other than "1" counts as off, even one that makes no sense. Only a missing reply
    // is a failure.
    return ask(chamber, "[GetRunState]", "? ON\r").map([](const QByteArray &text) { return text == "1"; });
}

Result<void> Type63::SetRunState(int chamber, bool runs)
{
    return tell(chamber, "[SetRunState]", runs ? "= ON\r" : "= OFF\r");
}

Result<void> Type63::SetTemp(int chamber, float celsius)
{
    // One decimal is sent, so 25 goes out as "= SP1 25.0\r".
    return tell(chamber, "[SetTemperature]", "= SP1 " + platform::formatFixed(celsius, 1).toLatin1() + '\r');
}

Result<void> Type63::SetHum(int chamber, float humidity)
{
    return tell(chamber, "[SetHumidity]", "= SP2 " + platform::formatFixed(humidity, 1).toLatin1() + '\r');
}

// Only checks the form of the answer: "2,1,5" has three parts and passes silently, while "0" has
// one and is logged. A missing reply has already been logged by ask, and nothing here reaches the
// caller.
void Type63::lookAfter(int chamber)
{
    constexpr int counters = 3; // how many alarms there were, how many there are, and which
    const Result<QByteArray> alarms = ask(chamber, "[GetAlarms]", "? ALM\r");
    if (alarms && alarms->split(',').size() != counters)
        log(QString("%1 invalid alarms format! %2").arg(now(), QString::fromLatin1(*alarms)));
}

// Only logs what is wanted, neither changes nor refuses it. The last branch also takes a set point
// with no value at all, which then appears as 0.00.
Result<void> Type63::accept(int chamber, SetPoint &wanted)
{
    const auto text = [](const std::optional<float> &value) {
        return platform::formatFixed(value.value_or(0), 2);
    };
    const auto write = [&](const QString &what, const QString &values) {
        log(QString("%1 Write%2: Chamber: %3, Value: %4 @ %5")
                .arg(now(), what)
                .arg(chamber)
                .arg(values, m_units.at(chamber).address));
    };
    if (wanted.celsius && wanted.humidity)
        write("[Temp/Humd]", '[' + text(wanted.celsius) + ", " + text(wanted.humidity) + ']');
    else if (wanted.celsius)
        write("[Temp.]", text(wanted.celsius));
    else
        write("[Humd.]", text(wanted.humidity));
    return {};
}

void Type63::noteDelivery(int chamber, const Reading & /*reading*/)
{
    log(QString("%1 Read[Temp/Humd]: Chamber %2 @ %3")
            .arg(now())
            .arg(chamber)
            .arg(m_units.at(chamber).address));
}

} // namespace

std::unique_ptr<Driver> makeType63(const Setup &setup)
{
    return std::make_unique<Type63>(setup);
}

} // namespace chamber
