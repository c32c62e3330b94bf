/*
 * Gives network drivers their connections, request pacing and common handling of set points and
 * readings. A derived class calls readStation() for each chamber first, as the other methods look
 * the Station up with at() and use its link. A request then runs from ask() through exchange() to
 * linkTo(), which waits for the tick and connects. A refusal and a lost connection are kept apart
 * by isReachable(): after the first the turn goes on, after the second it stops.
 */
#include "chamber/drivers/stationdriver.h"

#include "formats/config/chambermaster.h"
#include "platform/texts/numbers.h"

namespace chamber {

StationDriver::StationDriver(const Setup &setup, const Manners &manners, const Pace &pace)
    : Driver(setup, manners), m_pace(pace), m_links(sharedWire(), pace.cannotConnect)
{}

void StationDriver::readStation(TypeSettings &settings, int chamber, std::optional<quint16> defaultPort)
{
    const QString section = formats::chamberSection(chamber);
    Station &station = m_stations[chamber];
    station.address = settings.address(section, "IP_Address", configuration().defaultAddressOf(chamber));
    // The settings are asked for a port just when the caller names a default. Otherwise the one
    // from the pace holds.
    station.port = defaultPort ? settings.number(section, "Port", *defaultPort) : m_pace.port;
    station.isActive = settings.number(section, "Active", 1) == 1;
    station.link = m_links.to(station.address, station.port);
}

int StationDriver::readTicks(TypeSettings &settings, int chamber) const
{
    constexpr int mostIdle = 10, ownTicks = 2;
    const QString section = formats::chamberSection(chamber), key = "TCPOpenDelay";
    // A stored 40 is cut to 10 and written back, which makes 12 ticks with the two of the
    // requests. The default of 2 makes 4.
    const int idle = std::min(settings.number(section, key, 2, 0), mostIdle);
    settings.file().writeInt(section, key, idle);
    return ownTicks + idle;
}

bool StationDriver::serves(int chamber) const
{
    const Station &station = m_stations.at(chamber);
    return station.isActive && !station.address.isEmpty();
}

void StationDriver::beginTurn(int chamber)
{
    // Unless the type keeps its connections, a turn starts by closing the one left from the turn
    // before. The pause follows a real close, so a chamber that wasn't connected costs no time.
    if (m_pace.keepsConnection || !isReachable(chamber))
        return;
    m_stations.at(chamber).link->close();
    pause(m_pace.betweenConnections);
}

Result<TcpLink *> StationDriver::linkTo(int chamber)
{
    const Station &station = m_stations.at(chamber);
    // The tick separates requests on a standing connection. The first request after connecting
    // goes out without it.
    if (station.link->isConnected())
        pause(m_pace.tick);
    const auto connected = m_pace.pingsFirst ? station.link->CheckConnection(station.address, station.port)
                                             : station.link->connect(station.address, station.port);
    return connected.map([&] { return station.link; });
}

Result<QByteArray> StationDriver::exchange(int chamber, QByteArrayView request, const TakeReply &take)
{
    const auto link = linkTo(chamber);
    if (!link)
        return failure(link.error());
    // Set once there is a link, so failed attempts to connect don't count as having asked.
    m_hasAsked = true;
    return (*link)->ask(request, take, m_pace.replyLimit).map([&](const QByteArray &reply) {
        this->chamber(chamber).noteReply(); // a refusal is a sign of life too
        return reply;
    });
}

Result<QByteArray> StationDriver::ask(int chamber, const modbus::Request &request, std::optional<quint16> id)
{
    const quint16 number = id.value_or(modbus::newId());
    // The same number goes into the request and into the test for its reply, which ties the two
    // together. contentOf() comes after exchange() has noted the reply, so a refusal it reports
    // doesn't look like silence.
    return exchange(chamber, encode(request, number), modbus::replyTo(number)).and_then(modbus::contentOf);
}

Result<void> StationDriver::tell(int chamber, const modbus::Request &request, std::optional<quint16> id)
{
    return ask(chamber, request, id).map([](const QByteArray &) {});
}

Result<void> StationDriver::carryOut(int chamber, const Steps &steps) const
{
    Result<void> outcome;
    for (const auto &step : steps) {
        const Result<void> done = step();
        // Keeps the first failure. If the first of three steps is refused and the others succeed,
        // all three have run and the first one's error is returned.
        if (!done && outcome)
            outcome = done;
        // Without a connection the remaining steps are given up, as each would have to connect
        // anew.
        if (!done && !isReachable(chamber))
            break;
    }
    return outcome;
}

void StationDriver::keepWithin(std::optional<float> &value, const Limit &least, const Limit &most) const
{
    if (!value)
        return;
    // The lines are told before the value is changed, since afterwards nothing shows that it was
    // out of range. With limits of 10 and 95, a 5 is told and becomes 10.
    if (*value < least.value)
        AddCommStatus(least.line);
    if (*value > most.value)
        AddCommStatus(most.line);
    value = std::max(least.value, std::min(*value, most.value));
}

Result<void> StationDriver::refuseBeyond(std::optional<float> &value, float least, float most,
                                         const QString &sentence)
{
    // Both limits are allowed themselves. Not-a-number fails both comparisons and is refused.
    if (!value || (*value >= least && *value <= most))
        return {};
    // Just this quantity is emptied, so the other one of the set point can still be sent.
    value.reset();
    return failure(sentence);
}

Result<void> StationDriver::refuseImpossible(SetPoint &wanted)
{
    const auto celsius =
        refuseBeyond(wanted.celsius, -100, 200, "A temperature outside -100 to 200 °C can't be set.");
    // Checked before the temperature's result is looked at, so that both quantities are struck out
    // when both are impossible. The temperature's sentence is then the one returned.
    const auto humidity =
        refuseBeyond(wanted.humidity, 0, 110, "A humidity outside 0 to 110 %RH can't be set.");
    return celsius ? humidity : celsius;
}

Result<Reading> StationDriver::readAir(int chamber, const ReadValue &readCelsius,
                                       const ReadValue &readHumidity)
{
    const Result<float> celsius = readCelsius();
    if (!celsius)
        return failure(celsius.error());
    logOf(chamber, "Temperature reads: " + platform::formatFixed(*celsius, 2));
    if (!this->chamber(chamber).setPointToSend())
        logDetail(QString("     No new setpoints for Chamber %1").arg(chamber));
    Reading reading{.celsius = *celsius};
    if (!readHumidity)
        return reading;

    // One that has no sensor for it may end the connection over that question.
    const Result<float> humidity = readHumidity();
    // A lost connection fails the reading just if this chamber has told a humidity before. For one
    // that never has, the loss is taken as its way of refusing, and the temperature is still
    // returned.
    if (!humidity && !isReachable(chamber) && m_stations.at(chamber).hasToldHumidity)
        return failure(humidity.error());
    const QString complaint = humidity ? QString() : "Humidity: " + humidity.error();
    // The same complaint is told once, not on each turn. A success stores an empty one, so the
    // complaint is told again if it comes back later.
    if (std::exchange(m_stations.at(chamber).humidityComplaint, complaint) != complaint && !humidity)
        AddCommStatus(complaint);
    if (humidity) {
        logOf(chamber, "Humidity reads: " + platform::formatFixed(*humidity, 1) + "%");
        reading.humidity = *humidity;
        m_stations.at(chamber).hasToldHumidity = true;
    }
    return reading;
}

void StationDriver::logOf(int chamber, const QString &what) const
{
    logDetail(QString("     Chamber %1 %2").arg(chamber).arg(what));
}

Result<void> StationDriver::sendSetPoint(int chamber, const QString &quantity, float value, quint16 address,
                                         const std::function<Result<void>()> &send) const
{
    // The address serves the text alone; send() knows by itself where to write. The value is
    // rounded to one decimal for the line, not for the chamber.
    const QString what = QString("%1 SP %2 to Chamber %3 at address %4")
                             .arg(quantity, platform::formatFixed(value, 1))
                             .arg(chamber)
                             .arg(address);
    logDetail("     Sending " + what);
    const Result<void> taken = send();
    if (taken)
        logOf(chamber, "acknowledged " + quantity + " set value.");
    else
        logDetail("     Failed to send " + what);
    return taken;
}

} // namespace chamber
