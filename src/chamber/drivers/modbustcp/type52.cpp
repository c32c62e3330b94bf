/*
 * Polls, sets, starts and stops chambers that share a few Modbus TCP controllers, with whole
 * register values in tenths of a degree. The constructor works out the controller and register
 * addresses for each chamber and gives chambers at the same controller the same link. Reads and
 * writes then pass through ask, which spaces the requests, matches the reply by its id and notes
 * that the chamber is alive. A set depends on state kept from earlier calls: it is refused while
 * the chamber is silent, and it starts the chamber first unless runs is set.
 */
#include "chamber/core/driver.h"
#include "chamber/core/modbus/tcp.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"

// Many small chambers on a few controllers, each with six channels of up to 36 devices.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr double tenths = 10;
constexpr quint16 port = 502;
// A chamber's number goes out as a one-byte unit id, so 255 is the most that fits. A controller
// takes 6 * 36 = 216 devices.
constexpr int mostChambers = 255, channelsEach = 6, devicesEach = 36;
const QString general = "General_Settings";
const QString tooManyDevices =
    "Error: Each Controller has 6 channels. Each channel can have no more than 36 "
    "devices.\r\n* Please refer to hardware connections, and update assignments in "
    "EVType52.ini accordingly.*";

class Type52 final : public Driver
{
public:
    explicit Type52(const Setup &setup);

    // One channel with too many devices takes all chambers out of service, not just those of its
    // controller.
    bool serves(int chamber) const override { return !m_hasTooManyDevices && !lineOf(chamber).isEmpty(); }
    QString lineOf(int chamber) const override { return m_units.at(chamber).address; }
    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;

private:
    struct Unit {
        QString address; // of its controller
        TcpLink *link = nullptr;
        quint16 readAddress = 0, setAddress = 0, startStopAddress = 0;
        bool runs = false; // since we have started it
    };

    std::vector<QString> readControllers(TypeSettings &settings);
    static Unit readUnit(TypeSettings &settings, int chamber, const std::vector<QString> &controllers);
    void logVerbose(const QString &line) const
    {
        if (m_isVerbose)
            AddCommStatus(line);
    }
    Result<QByteArray> ask(int chamber, Request request);
    Result<void> write(int chamber, quint16 address, quint16 value);
    Result<void> startOrStop(int chamber, bool stops);

    std::map<int, Unit> m_units;
    TcpLinks m_links; // one to each controller
    bool m_hasTooManyDevices = false, m_isVerbose = false;
};

Type52::Type52(const Setup &setup)
    : Driver(setup, {.betweenTurns = 45s, .mostChambers = mostChambers}),
      m_links(sharedWire(), "Cannot connect to address")
{
    setup.settings.file().writeInt(general, u"PortNumber", port); // for the user's information
    m_isVerbose = setup.settings.file().readInt(general, u"Verbose_Mode", 0) == 1;
    const std::vector<QString> controllers = readControllers(setup.settings);
    for (const int chamber : chambers()) {
        Unit &unit = m_units[chamber] = readUnit(setup.settings, chamber, controllers);
        unit.link = m_links.to(unit.address, port);
    }
    if (!m_hasTooManyDevices)
        return;
    AddCommStatus(tooManyDevices);
    platform::notify({.text = tooManyDevices, .severity = platform::Severity::Error});
    if (!configuration().ownChambers) // otherwise nobody starts us again when the settings are right
        host().endProgram();
}

// Also sets m_hasTooManyDevices, so it must run before the constructor looks at that flag.
std::vector<QString> Type52::readControllers(TypeSettings &settings)
{
    const int count = settings.number(general, "Controller_Count", 1, 1, mostChambers);
    std::vector<QString> addresses;
    for (int controller = 1; controller <= count; ++controller) {
        const QString section = QString("Controller_%1").arg(controller);
        addresses.push_back(settings.address(section, "IP_Addr", configuration().mainLink.address));
        for (int channel = 1; channel <= channelsEach; ++channel) {
            const QString key = QString("Channel_%1_Device_Count").arg(channel);
            // A missing entry counts as 1 device on the first channel and 0 on the others. 36
            // passes, 37 sets the flag, and the loop goes on so that the remaining addresses are
            // still read.
            if (settings.number(section, key, channel == 1 ? 1 : 0, 0) > devicesEach)
                m_hasTooManyDevices = true;
        }
    }
    return addresses;
}

Type52::Unit Type52::readUnit(TypeSettings &settings, int chamber, const std::vector<QString> &controllers)
{
    constexpr int registersEach = 1000, startStopOffset = 62;
    const QString section = QString("Chamber_%1").arg(chamber, 2, 10, QLatin1Char('0'));
    // With the defaults, chamber 40 has 39 before it, so it gets controller 1, channel 39 / 36 + 1
    // = 2 and device 39 % 36 + 1 = 4. That makes first 1 * 1000 + 4 - 1 = 1003, and the start and
    // stop register 1003 + 62 + 1 = 1066.
    const int before = chamber - 1;
    const int controller = settings.number(section, "Controller", before / (channelsEach * devicesEach) + 1);
    const int channel = settings.number(section, "Channel", before / devicesEach + 1, 1, 60);
    const int device = settings.number(section, "Device", before % devicesEach + 1, 1, 900);
    // The largest channel and device, 60 and 900, give 59899, which still fits 16 bits.
    const auto first = quint16((channel - 1) * registersEach + device - 1);
    const auto word = [&](const QString &key, int fallback) {
        return settings.number<quint16>(section, key, quint16(fallback));
    };
    Unit unit;
    // A controller number outside the list leaves the address empty, and serves then turns the
    // chamber down.
    if (controller >= 1 && controller <= int(controllers.size()))
        unit.address = controllers[controller - 1];
    unit.readAddress = word("Read_Temp_Value_From", first);
    unit.setAddress = word("Write_Temp_Setpoint_To", first);
    unit.startStopAddress = word("Start_Stop_Chamber_Register", first + startStopOffset + 1);
    return unit;
}

Result<void> Type52::accept(int, SetPoint &wanted)
{
    constexpr float coldestChamber = 5, hottestChamber = 120;
    wanted.humidity.reset();
    if (!wanted.celsius)
        return {};
    // The messages need the value as it was asked for, so they come before the clamp: 130 is
    // reported and becomes 120.
    if (*wanted.celsius < coldestChamber)
        AddCommStatus("Out of range: Setpoint corrected to chamber minimum: 5.0 degC");
    if (*wanted.celsius > hottestChamber)
        AddCommStatus("Out of range: Setpoint corrected to chamber maximum: 120 degC");
    wanted.celsius = std::clamp(*wanted.celsius, coldestChamber, hottestChamber);
    logVerbose("MainEVU initiated Check Chamber, Set Temp");
    return {};
}

Result<QByteArray> Type52::ask(int chamber, Request request)
{
    TcpLink &link = *m_units.at(chamber).link;
    // Leaves a second between requests on a link that is already open; a fresh connection is used
    // at once.
    if (link.isConnected())
        pause(1s);
    if (const auto connected = link.CheckConnection(m_units.at(chamber).address, port); !connected) {
        const QString what = request.function == ReadInput ? "Read request" : "Write command";
        return failure(connected.error() + "\r\nUnable to send temperature " + what);
    }
    request.unit = quint8(chamber);
    const quint16 id = newId();
    const QByteArray frame = encode(request, id);
    logVerbose(' ' + QString::fromLatin1(frame.toHex(' ').toUpper()));
    // A dead device must not make the readings of all the others old.
    const auto limit = request.function == ReadInput ? 1000ms : replyLimit;
    return link.ask(frame, replyTo(id), limit).and_then([&](const QByteArray &reply) {
        this->chamber(chamber).noteReply(); // a refusal is a sign of life too
        return contentOf(reply);
    });
}

// The controllers expect a frame that announces two registers and has one.
Result<void> Type52::write(int chamber, quint16 address, quint16 value)
{
    constexpr int announced = 2;
    // Count and byte count say two registers and 4 bytes while data holds 2 bytes; byteCount is
    // given explicitly because it can't follow from the data.
    return ask(chamber, {.function = WriteSeveral,
                         .first = address,
                         .count = announced,
                         .data = registerBytes(value),
                         .byteCount = announced * int(sizeof(quint16))})
        .map([](const QByteArray &) {});
}

Result<Reading> Type52::read(int chamber)
{
    const auto data = ask(chamber, {.function = ReadInput, .first = m_units.at(chamber).readAddress});
    if (!data)
        return failure(data.error());
    const auto value = registerAt(*data, 0);
    if (!value)
        return failure("The chamber answers without a value.");
    const auto celsius = float(*value / tenths);
    AddCommStatus(
        QString("Received: %1 from Chamber %2").arg(platform::formatFixed(celsius, 1)).arg(chamber));
    return Reading{.celsius = celsius};
}

Result<void> Type52::startOrStop(int chamber, bool stops)
{
    Unit &unit = m_units.at(chamber);
    // Without a register there is nothing to send, and that counts as success.
    if (unit.startStopAddress == 0)
        return {};
    // Cleared before the write, so that a command without a good answer leaves the chamber as not
    // started and the next set tries again.
    unit.runs = false;
    // The bool is the value written: 1 stops, 0 starts.
    return write(chamber, unit.startStopAddress, stops).map([&] { unit.runs = !stops; });
}

Result<void> Type52::set(int chamber, const SetPoint &wanted)
{
    const Unit &unit = m_units.at(chamber);
    // Fails before any request, so a silent chamber doesn't hold up the controller it shares with
    // others.
    if (this->chamber(chamber).silentSince())
        return failure(QString("Chamber %1 gets its set point when it answers.").arg(chamber));
    // The flag knows only of starts by this driver, so the first set after the driver is created
    // sends the command even to a running chamber.
    if (!unit.runs) {
        if (const auto started = startOrStop(chamber, false); !started)
            return started;
        AddCommStatus(QString("Chamber %1 Starting").arg(chamber));
    }
    const auto value = platform::roundTo<quint16>(*wanted.celsius * tenths).value_or(0); // it is in range
    return write(chamber, unit.setAddress, value).map([&] {
        AddCommStatus(QString("Chamber %1 responded to Set Value").arg(chamber));
    });
}

Result<void> Type52::stop(int chamber)
{
    const quint16 address = m_units.at(chamber).startStopAddress;
    // Sent whatever the runs flag says, as that flag doesn't know of chambers started otherwise.
    const Result<void> stopped = startOrStop(chamber, true);
    const QString what = stopped ? "Stopping" : "Failed to stop";
    logVerbose(QString("     %1 chamber %2 at address %3").arg(what).arg(chamber).arg(address));
    return stopped;
}

} // namespace

std::unique_ptr<Driver> makeType52(const Setup &setup)
{
    return std::make_unique<Type52>(setup);
}

} // namespace chamber
