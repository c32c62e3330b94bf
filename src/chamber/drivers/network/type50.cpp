/*
 * Controls temperature chambers with short UDP records and watches over their firmware. read, set
 * and stop send commands through ask, and replies push back a unit's nextCheck. When that time has
 * passed, attend calls makeReady, which pings the chamber, asks its version and compares it with
 * the image in the program folder. A chamber with another version is restarted into its boot
 * loader, where it no longer tells a version, and that silence leads a later attendance to
 * download. m_units holds what is known of each chamber between these calls.
 */
#include "chamber/core/driver.h"
#include "chamber/core/links/udpport.h"
#include "chamber/drivers/network/firmware.h"
#include "formats/config/chambermaster.h"
#include "passwords/passwords.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/network/hosts.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"

// The maker's own chambers of the new generation, on UDP. One that has been silent is looked after: it gets
// new firmware where the program folder has another version than the chamber.
namespace chamber {
namespace {

using namespace std::chrono_literals;

const QString general = "General_Settings";

// A reply repeats the command it answers. The underlying type is fixed, so set may also send
// numbers that have no name here.
enum Command : quint16 {
    GetStatus = 0,
    SetTemperature = 1,
    GetTemperature = 2,
    GetError = 3,
    Stop = 4,
    SetRampRate = 11,
    Restart = 18, // into its boot loader
    GetVersion = 19
};

#pragma pack(push, 1)
struct UdpData {
    char header[6]; // "TREVIK", in replies "KIVERT"
    quint16 command;
    float value;
};
#pragma pack(pop)
// Records are sent as they lie in memory, so the packing must hold.
static_assert(sizeof(UdpData) == 12 && offsetof(UdpData, value) == 8);

// Offsets in a reply: the version text begins where other replies have their value, the error text
// four bytes later.
constexpr qsizetype versionAt = 8, errorAt = 12, longestText = 37;

// The text ends at a zero byte, after 37 bytes or with the reply, whichever comes first. A reply
// that ends before the offset gives an empty text.
QString textAt(const QByteArray &reply, qsizetype at)
{
    const QByteArray text = reply.mid(at, longestText);
    return QString::fromLatin1(text.first(qsizetype(qstrnlen(text.constData(), text.size()))));
}

class Type50 final : public Driver
{
public:
    explicit Type50(const Setup &setup);

    // A chamber without a usable address isn't served. ask, pingChamber and download rely on this,
    // since they use ip without a test.
    bool serves(int chamber) const override { return m_units.at(chamber).isActive && m_units.at(chamber).ip; }
    QString lineOf(int chamber) const override { return m_units.at(chamber).address; }
    Result<void> accept(int, SetPoint &wanted) override
    {
        // These chambers take a temperature only, so a wanted humidity is dropped without a
        // failure.
        wanted.humidity.reset();
        return {};
    }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;
    void attend(int chamber) override;

private:
    struct Unit {
        QString address;
        std::optional<quint32> ip;
        bool isActive = true;
        // Starts at the clock's epoch, so the first attendance checks the chamber at once.
        Clock::time_point nextCheck; // unless it answers before
        // Learned from the chamber's version or from the operator, and kept because a chamber in
        // its boot loader can't be asked for it.
        int major = -1;              // of its firmware
        QStringList told;            // since it was ready
    };

    void readUnit(TypeSettings &settings, int chamber);
    Result<QByteArray> ask(int chamber, Command command, float value = 0,
                           std::chrono::milliseconds limit = 200ms);
    void renew(Unit &unit) const { unit.nextCheck = Clock::now() + host().hurried(15s); }
    void tell(int chamber, const QString &line) const
    {
        AddCommStatus(QString("EV controller %1%2").arg(chamber).arg(line));
    }
    // A chamber that stays away is looked for every second, but told of once: false when it was before.
    bool tellOnce(int chamber, const QString &line);

    bool makeReady(int chamber);
    bool pingChamber(int chamber);
    bool checkVersion(int chamber, const QString &text);
    bool download(int chamber);
    int askMajorVersion(int chamber);

    quint16 m_chambersPort = 0, m_downloadPort = 0;
    std::optional<UdpPort> m_port;
    std::map<int, Unit> m_units;
    std::mutex m_loading; // there is one port for downloads
};

Type50::Type50(const Setup &setup)
    : Driver(setup, {.betweenAttendances = 1s,
                     .chamberCount = setup.settings.number(general, "MaxChambers", 4, 1, 256),
                     .rereadsSettings = true})
{
    TypeSettings &settings = setup.settings;
    const quint16 usual = configuration().mainLink.port;
    const auto listeningPort = settings.number<quint16>(general, "ListeningPort", quint16(usual + 1));
    m_chambersPort = settings.number<quint16>(general, "SendPort", usual);
    // The default lies above both other ports, so a download doesn't collide with them. With a
    // usual port of 5000 the chambers are addressed on 5000, replies come in on 5001 and downloads
    // use 5002.
    m_downloadPort =
        settings.number<quint16>(general, "DLSendPort", quint16(std::max(m_chambersPort, listeningPort) + 1));
    m_port.emplace(listeningPort, sharedWire());
    for (const int chamber : chambers())
        readUnit(settings, chamber);
}

void Type50::readUnit(TypeSettings &settings, int chamber)
{
    const QString section = formats::chamberSection(chamber);
    Unit &unit = m_units[chamber];
    unit.address = settings.address(section, "IP_Address", configuration().defaultAddressOf(chamber));
    unit.ip = platform::parseAddress(unit.address);
    unit.isActive = settings.flag(section, "Active", true);
}

Result<QByteArray> Type50::ask(int chamber, Command command, float value, std::chrono::milliseconds limit)
{
    UdpData request{.header = {}, .command = command, .value = value};
    // Copies six characters without the closing zero, for which the header has no room.
    std::ranges::copy_n("TREVIK", sizeof(request.header), request.header);
    // A datagram must be long enough for header and command before the command is compared. A late
    // reply to a different command is thus not taken for this one.
    const auto isReply = [command](QByteArrayView datagram) {
        return datagram.size() >= versionAt && datagram.startsWith("KIVERT")
               && platform::valueAt<UdpData>(datagram).command == command;
    };
    return m_port->ask({*m_units.at(chamber).ip, m_chambersPort}, platform::bytesOf(request), limit, isReply)
        .map([&](const QByteArray &reply) {
            this->chamber(chamber).noteReply();
            return reply;
        });
}

Result<Reading> Type50::read(int chamber)
{
    Unit &unit = m_units.at(chamber);
    const auto reply = ask(chamber, GetTemperature);
    const auto error = ask(chamber, GetError);
    // An empty text and "No Error!" both mean that all is well. A chamber that doesn't answer this
    // request is reported as a fault too.
    host().reportFault(chamber, !error || !platform::isOneOf(textAt(*error, errorAt), u"", u"No Error!"));
    // One answer of the two is enough to show that the chamber is there, and puts off the next
    // check.
    if (reply || error)
        renew(unit);
    if (!reply)
        return failure(reply.error());
    const auto celsius = platform::valueAt<UdpData>(*reply).value;
    if (reply->size() < qsizetype(sizeof(UdpData)) || !std::isfinite(celsius))
        return failure("The chamber's reading is no number.");
    return Reading{.celsius = celsius, .humidity = 0};
}

Result<void> Type50::set(int chamber, const SetPoint &wanted)
{
    constexpr qsizetype eventsAt = 14;
    constexpr float secondsPerMinute = 60;
    // Events that the chamber reports are acknowledged before the new set point is sent. The
    // replies to this are ignored, and so is a status that doesn't come.
    if (const auto status = ask(chamber, GetStatus);
        status && platform::valueAt<quint16>(*status, eventsAt) != 0) {
        for (const int acknowledgement : {5, 7})
            (void)ask(chamber, Command(acknowledgement));
    }
    const auto celsius = ask(chamber, SetTemperature, *wanted.celsius);
    // The chamber takes its rate per second: 3 degrees a minute are sent as 0.05. A negative rate
    // is sent as 0.
    const auto rate = ask(chamber, SetRampRate, std::max(0.f, wanted.rampRate) / secondsPerMinute);
    if (celsius || rate)
        renew(m_units.at(chamber));
    if (!celsius)
        return failure(celsius.error());
    // A lost rate is a failure only if a ramp was wanted. The temperature has been set by then.
    if (!rate && wanted.rampRate > 0)
        return failure("The chamber hasn't taken its ramp rate: " + rate.error());
    return {};
}

Result<void> Type50::stop(int chamber)
{
    return ask(chamber, Stop).map([&](const QByteArray &) { renew(m_units.at(chamber)); });
}

// Lines are compared by their full text, so each different line is told once until attend clears
// the list.
bool Type50::tellOnce(int chamber, const QString &line)
{
    QStringList &told = m_units.at(chamber).told;
    if (told.contains(line))
        return false;
    told << line;
    tell(chamber, line);
    return true;
}

void Type50::attend(int chamber)
{
    Unit &unit = m_units.at(chamber);
    // When makeReady fails, nextCheck stays in the past, so the next attendance tries again. Only
    // success clears the told lines and starts a new waiting time.
    if (Clock::now() < unit.nextCheck || !makeReady(chamber))
        return;
    unit.told.clear();
    renew(unit);
}

bool Type50::pingChamber(int chamber)
{
    constexpr int pings = 3;
    const Unit &unit = m_units.at(chamber);
    tellOnce(chamber, ". Pinging " + unit.address);
    for (int ping = 0; ping < pings; ++ping) {
        // Every echo must succeed, and the first that fails ends the check. If the ping gives no
        // result at all, the chamber counts as present and the version request decides.
        if (!platform::echo(*unit.ip, 10ms).value_or(true)) {
            tellOnce(chamber, " at " + unit.address + " not present.");
            return false;
        }
    }
    return true;
}

bool Type50::makeReady(int chamber)
{
    if (!pingChamber(chamber))
        return false;
    // Also limits the log line below: while a chamber stays silent, only the first attempt is
    // logged, but a reply is logged each time.
    const bool isFirst = tellOnce(chamber, ". Checking firmware.");
    const auto begun = Clock::now();
    const auto reply = ask(chamber, GetVersion, 0, 500ms);
    const auto taken = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - begun);
    if (reply || isFirst)
        AddCommStatus(QString("GotData = %1; TDiff = %2").arg(reply ? -1 : 0).arg(taken.count()));
    if (reply) {
        tell(chamber, ": " + textAt(*reply, versionAt));
        return checkVersion(chamber, textAt(*reply, versionAt));
    }
    // The chamber answers pings but not the version request, so it is taken to be in its boot
    // loader.
    return !ends() && download(chamber);
}

bool Type50::checkVersion(int chamber, const QString &text)
{
    // A text without the version marker leaves the chamber not ready, and the next attendance asks
    // again.
    const auto version = firmware::versionIn(text);
    if (!version)
        return false;
    m_units.at(chamber).major = version->major;
    const int minor = firmware::minorOfImage(configuration().programFolder, version->major);
    AddCommStatus(QString("Bin version: %1.%2").arg(version->major).arg(minor));
    AddCommStatus(QString("FW version: %1.%2").arg(version->major).arg(version->minor));
    // Without a matching image there is nothing to load, so the chamber is used with the firmware
    // it has.
    const bool isUnknown = version->major < 0 || minor < 0;
    if (isUnknown)
        tell(chamber, " version conflict. Using existing version.");
    // Any difference in the minor version leads to a download, also to a lower one: a chamber with
    // 3.9 is restarted for an image of 3.8.
    if (isUnknown || version->minor == minor) {
        tell(chamber, " ready");
        return true;
    }
    tell(chamber, " resetting to initiate download.");
    (void)ask(chamber, Restart, 0, 500ms); // the next check finds it in its boot loader
    return false;
}

// What the operator says of a chamber that hasn't told its version; -1 until there is an answer.
int Type50::askMajorVersion(int chamber)
{
    const QString systemIni = configuration().systemFolder + "\\System.ini";
    // The question holds its own copy of the path, so it doesn't depend on this call. A cancelled
    // or wrong password gives an empty text, which ends as -1 like a missing answer.
    const auto answer = host().ask("firmware of chamber " + QString::number(chamber), [systemIni] {
        const auto password =
            platform::askSecret("Please contact Trevik Customer Service for a password", "Enter password");
        if (!password
            || !passwords::matchesSetting(systemIni, passwords::chamberFirmware, *password).value_or(false))
            return QString();
        return platform::askText("Chamber Major Version", "Enter the Major version", "-1").value_or("");
    });
    return platform::parseInt(answer.value_or("")).value_or(-1);
}

bool Type50::download(int chamber)
{
    Unit &unit = m_units.at(chamber);
    // Doesn't wait for another download but leaves this chamber to a later attendance. The lock is
    // held until the function returns, as all downloads use the same local port.
    const std::unique_lock lock(m_loading, std::try_to_lock);
    if (!lock) // another chamber is being loaded
        return false;
    tellOnce(chamber, " is not responding. Download it.");
    // Only an unknown version is asked for; once given, it serves for later attempts as well.
    if (unit.major == -1)
        unit.major = askMajorVersion(chamber);
    const QString path = firmware::imagePath(configuration().programFolder, unit.major);
    const auto image = platform::readFile(path);
    // The version must be tested along with the file, because imagePath gives TvkEV.bin for -1
    // too, and that file may exist.
    if (unit.major < 1 || !image) {
        tellOnce(chamber, ": " + path + " not found.");
        return false;
    }
    tellOnce(chamber, ". Download initiated.");
    // load returns only when the transfer is over, so the function for its lines may refer to
    // locals. Progress goes through tell, because each line of it should appear.
    const auto loaded = firmware::load({.address = *unit.ip,
                                        .localPort = m_downloadPort,
                                        .image = *image,
                                        .tell = [&](const QString &line) { tell(chamber, ". " + line); },
                                        .stop = sharedWire().stop});
    if (!loaded)
        tellOnce(chamber, ". " + loaded.error());
    // After a success attend renews the check time, which gives the chamber time to start before
    // it is asked for its version.
    return loaded.has_value();
}

} // namespace

std::unique_ptr<Driver> makeType50(const Setup &setup)
{
    return std::make_unique<Type50>(setup);
}

} // namespace chamber
