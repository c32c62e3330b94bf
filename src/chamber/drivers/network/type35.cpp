/*
 * Exchanges one packed record for another with each chamber over a UDP port that all of them
 * share. read and set only fill in a record and interpret the result; ask does the sending, the
 * waiting and the check of the status. Chamber numbers must come from chambers(), because m_units
 * is filled from there in the constructor and looked up with at().
 */
#include "chamber/core/driver.h"
#include "chamber/core/links/udpport.h"
#include "formats/config/chambermaster.h"
#include "platform/bytes.h"
#include "platform/time/ticker.h"

// Chambers that answer fixed records over UDP.
namespace chamber {
namespace {

using namespace std::chrono_literals;

const QString general = "General_Settings";

enum Command : quint16 { Read = 0, Write = 3 };

// Replies don't say what they answer: the next request waits until a late one has come.
constexpr std::chrono::milliseconds lateReplies = 300ms;

#pragma pack(push, 1)
struct UdpData {
    quint16 chamber;
    quint16 command; // in a reply 0 for success
    float celsius, humidity;
};
#pragma pack(pop)
// The record goes over the wire as it lies in memory, so its size and the offset of the floats
// must stay as they are.
static_assert(sizeof(UdpData) == 12 && offsetof(UdpData, celsius) == 4);

class Type35 final : public Driver
{
public:
    explicit Type35(const Setup &setup);

    bool serves(int chamber) const override { return m_units.at(chamber).isActive; }
    QString lineOf(int chamber) const override { return m_units.at(chamber).address; }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    struct Unit {
        QString address;
        bool isActive = true;
    };
    Result<UdpData> ask(const UdpData &request);

    quint16 m_chambersPort = 0;
    std::map<int, Unit> m_units;
    // Optional because it is opened in the constructor's body, once the listening port has been
    // read from the settings.
    std::optional<UdpPort> m_port;
};

Type35::Type35(const Setup &setup)
    : Driver(setup, {.takesOpenValues = true,
                     .chamberCount = setup.settings.number(general, "MaxChambers", 4, 1, 256),
                     .rereadsSettings = true})
{
    TypeSettings &settings = setup.settings;
    m_port.emplace(settings.number<quint16>(general, "ListeningPort", 8889), sharedWire());
    m_chambersPort = settings.number<quint16>(general, "SendPort", 8888);
    for (const int chamber : chambers()) {
        const QString section = formats::chamberSection(chamber);
        // A chamber without an address of its own uses that of its main link.
        const QString usual = configuration().mainLinkOf(chamber).address;
        m_units[chamber] = {settings.address(section, "IP_Address", usual),
                            settings.flag(section, "Active", true)};
    }
}

Result<UdpData> Type35::ask(const UdpData &request)
{
    const int number = request.chamber;
    // The address is parsed for each request, so a wrong one fails here before anything is sent.
    const auto address = platform::parseAddress(m_units.at(number).address);
    if (!address)
        return failure(QString("\"%1\" is no address of a chamber.").arg(m_units.at(number).address));
    // A reading needs the whole record of 12 bytes, while the reply to a write is complete with
    // the first 4, the chamber and the status.
    const qsizetype shortest = request.command == Read ? sizeof(UdpData) : offsetof(UdpData, celsius);
    const auto isReply = [shortest](QByteArrayView datagram) { return datagram.size() >= shortest; };
    const auto reply = m_port->ask({*address, m_chambersPort}, platform::bytesOf(request), 200ms, isReply);
    if (!reply) {
        // Only the length tells replies apart, so a late reading could pass for the answer to the
        // next request, even to another chamber. With the 200 ms of waiting before, the next
        // request goes out about half a second after this one. A stop cuts the pause short.
        platform::sleepUnlessStopped(lateReplies, sharedWire().stop);
        return failure(reply.error());
    }
    // Noted before the status is looked at: a chamber that refuses a request has still replied.
    chamber(number).noteReply();
    const auto data = platform::valueAt<UdpData>(*reply);
    if (data.command != 0)
        return failure(QString("The chamber answers with status %1.").arg(data.command));
    return data;
}

Result<Reading> Type35::read(int chamber)
{
    // The values left out of the request are sent as 0.
    return ask({.chamber = quint16(chamber), .command = Read})
        .and_then([](const UdpData &data) -> Result<Reading> {
            if (!std::isfinite(data.celsius) || !std::isfinite(data.humidity))
                return failure("The chamber's reading is no number.");
            return Reading{.celsius = data.celsius, .humidity = data.humidity};
        });
}

Result<void> Type35::set(int chamber, const SetPoint &wanted)
{
    // The record always carries both values, so one that isn't wanted is filled with the open
    // value. The values in the reply are dropped; only success or failure counts.
    return ask({.chamber = quint16(chamber),
                .command = Write,
                .celsius = wanted.celsius.value_or(openTemperature),
                .humidity = wanted.humidity.value_or(openHumidity)})
        .map([](const UdpData &) {});
}

} // namespace

std::unique_ptr<Driver> makeType35(const Setup &setup)
{
    return std::make_unique<Type35>(setup);
}

} // namespace chamber
