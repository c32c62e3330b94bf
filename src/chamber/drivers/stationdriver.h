#pragma once

#include "chamber/core/driver.h"
#include "chamber/core/modbus/tcp.h"

namespace chamber {

// What the types have in common whose chambers each have a controller of their own on the network, which
// speaks Modbus TCP or has its own protocol on TCP. One request goes out on each tick.
class StationDriver : public Driver
{
public:
    bool serves(int chamber) const override;
    QString lineOf(int chamber) const override { return m_stations.at(chamber).address; }

protected:
    struct Station {
        QString address;
        quint16 port = 0;
        bool isActive = true;
        TcpLink *link = nullptr;
        QString humidityComplaint; // the last one that was told
        bool hasToldHumidity = false;
    };
    struct Pace {
        std::chrono::milliseconds tick{1000};
        std::chrono::milliseconds replyLimit = chamber::replyLimit;
        bool pingsFirst = true;
        bool keepsConnection = false; // from one turn to the next
        std::chrono::milliseconds betweenConnections{0};
        quint16 port = 502;           // where the settings have none
        QString cannotConnect = TcpLink::cannotConnect;
    };
    struct Limit {
        float value = 0;
        QString line; // tells that a set point was corrected to it
    };

    StationDriver(const Setup &setup, const Manners &manners, const Pace &pace);

    // Reads where the chamber is. Without a default port the settings have none.
    void readStation(TypeSettings &settings, int chamber, std::optional<quint16> defaultPort = {});
    // How many ticks the chamber's turn takes: those of its requests and `TCPOpenDelay` idle ones.
    int readTicks(TypeSettings &settings, int chamber) const;

    void beginTurn(int chamber);
    Result<QByteArray> exchange(int chamber, QByteArrayView request, const TakeReply &take);
    bool hasAsked() const { return m_hasAsked; } // any chamber anything
    Result<QByteArray> ask(int chamber, const modbus::Request &request, std::optional<quint16> id = {});
    Result<void> tell(int chamber, const modbus::Request &request, std::optional<quint16> id = {});
    // Before a request that needs more than ask().
    Result<TcpLink *> linkTo(int chamber);
    // A chamber that only refused a request can be asked for the next thing.
    bool isReachable(int chamber) const { return m_stations.at(chamber).link->isConnected(); }

    // All steps in turn, also after one that the chamber has refused. Fails as the first of them that does.
    using Steps = std::vector<std::function<Result<void>()>>;
    Result<void> carryOut(int chamber, const Steps &steps) const;

    // A humidity that the chamber refuses to tell is only missing. Without a function it has none.
    using ReadValue = std::function<Result<float>()>;
    Result<Reading> readAir(int chamber, const ReadValue &readCelsius, const ReadValue &readHumidity = {});
    // Sends a set point, with its lines in the list.
    Result<void> sendSetPoint(int chamber, const QString &quantity, float value, quint16 address,
                              const std::function<Result<void>()> &send) const;

    void keepWithin(std::optional<float> &value, const Limit &least, const Limit &most) const;
    // Strikes out what the chamber must not get.
    static Result<void> refuseBeyond(std::optional<float> &value, float least, float most,
                                     const QString &sentence);
    static Result<void> refuseImpossible(SetPoint &wanted); // beyond -100 to 200 °C or 0 to 110 %RH
    const QString &addressOf(int chamber) const { return m_stations.at(chamber).address; }
    void logOf(int chamber, const QString &what) const; // only with "Debug.ini"

private:
    Pace m_pace;
    TcpLinks m_links;
    std::atomic_bool m_hasAsked = false;
    std::map<int, Station> m_stations;
};

} // namespace chamber
