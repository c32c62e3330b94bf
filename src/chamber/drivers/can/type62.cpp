/*
 * Runs the coolers of all chambers over one CAN box. The attendance of the first chamber does the
 * work for the whole bus: it loads the profile, opens the box, keeps it alive, takes the frames
 * and refreshes the display. Each frame is assigned to a chamber by its ID, then checked for a
 * fault, filtered and shared with the tester, and read only returns what was stored that way. Set
 * points and halts go out through control, which records what was sent. The coolers' state is in
 * Memory, which a new driver object takes over from the one before it.
 */
#include "chamber/core/driver.h"
#include "chamber/drivers/can/chillprofile.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"

// Thermo-electric coolers on a CAN bus: cooler n belongs to chamber n and to the channel of that number.
namespace chamber {
namespace {

using namespace std::chrono_literals;
using records::EVFlag::Fault;
using records::EVFlag::ShutDownByTester;

const QString general = "General_Settings", fromProfile = "Read-only_from_CAN_Profile";
const QString stars = "***********************************************";
constexpr auto silentFor = 90s, betweenHalts = 10s;

// A jump of five degrees is believed when it stays.
struct SpikeFilter {
    // The last believed temperature, against which the next one is compared.
    double good = 0;
    // The raw bytes of that temperature, which replace those of a refused one in the frame.
    std::array<quint8, 2> bytes{};
    // Readings refused in a row; a believed one sets it back to 0.
    int hits = 0;
};

struct Cooler {
    // The last frame, in which filter may have replaced the temperature bytes.
    CanFrame frame;
    Clock::time_point received;
    Clock::duration betweenFrames{};
    std::array<SpikeFilter, 2> filters;
    bool isPrimed = false;                          // the filters know a first frame
    std::array<std::optional<double>, 2> celsius{}; // from the second frame on
    double fault = 0;
    bool wasFaulted = false;
    bool isShutDown = false; // as the tester asked
    Clock::time_point nextShutDown;
    // The last one sent with success. A halt sends it again with the cooler disabled.
    std::optional<float> setPoint;
    bool isEnabled = false;
};

// Outlives a change of the settings: the customer would lose control over his chambers.
struct Memory {
    std::map<int, Cooler> coolers;
    // One switch for all chambers: an empty set point turns it on, the command DefaultControl
    // turns it off.
    bool isCustomerInControl = false;
    bool checksData = true;
    // While it isn't 0, faults are cleared on no chamber, not just on this one.
    int simulatedFault = 0; // the chamber
    // Also the sign that an earlier driver has already set up the shared state.
    std::optional<Clock::time_point> startedAt;
};

class Type62 final : public Driver
{
public:
    explicit Type62(const Setup &setup);

    QString lineOf(int) const override { return "CAN"; }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;
    void attend(int chamber) override;
    void operate(int chamber, const QString &command) override;

private:
    // Default time points lie in the past, so each job has its first turn at once.
    struct Schedule {
        Clock::time_point files, keepAlive, display;
    };

    bool takeTurn(Clock::time_point &next, std::chrono::milliseconds period) const;
    void prepare();
    QString FindCANprofile();
    void readProfile();
    void connect();
    void awaitSpeed();
    void take(const CanFrame &frame);
    void decode(int chamber, Cooler &cooler);
    void filter(Cooler &cooler, const ChillProfile::Status &status);
    void followFault(int chamber, Cooler &cooler);
    void haltForFault(int chamber, Cooler &cooler);
    void share(int chamber, const Cooler &cooler);
    Result<void> control(int chamber, std::optional<float> celsius, bool enable);
    Result<void> halt(int chamber);
    void display();
    QString valueOf(const formats::TCANDataReq &signal, const Cooler &cooler) const;
    void tellOnce(const QString &sentence);

    std::shared_ptr<Memory> m_memory;
    CanBox m_box;
    QString m_profilePath;
    platform::DateTime m_profileTime{};
    std::optional<ChillProfile> m_profile;
    // Start with the values saved in the settings, so that frames find their chamber even before a
    // profile is read.
    quint32 m_controlId = 0, m_statusId = 0; // of the first cooler
    Schedule m_next;
    // All frames since this object was made, and how many of them the display had counted at its
    // last turn.
    qint64 m_received = 0, m_shown = 0;
    QString m_told;
};

CanBoxSettings readBox(TypeSettings &settings)
{
    settings.number(general, "CAN_Spec_External", 0);
    settings.number(general, "Int_Baud_Rate", 115200);
    settings.number(general, "Max_Channels", 1);
    return {.address = settings.address(general, "CAN_IP_Addr", "192.168.127.1"),
            .port = settings.number<quint16>(general, "Destination_Port", 57540),
            .listeningPort = settings.number<quint16>(general, "Listening_Port", 57540),
            .kilobaud = settings.number(general, "Baud_Rate_K", 500)};
}

Type62::Type62(const Setup &setup)
    : Driver(setup, {.takesOpenValues = true,
                     .betweenAttendances = 100ms,
                     .ownsExtension = true,
                     .rereadsSettings = true}),
      m_memory(setup.host.memory<Memory>()),
      m_box(readBox(setup.settings), sharedWire()),
      m_profilePath(setup.settings.text(general, "CAN_Profile", {})),
      m_controlId(quint32(setup.settings.file().readInt(fromProfile, u"Trevik_Base_ID", 0))),
      m_statusId(quint32(setup.settings.file().readInt(fromProfile, u"Chill_Base_ID", 0)))
{
    const bool isFirst = !m_memory->startedAt;
    if (isFirst)
        m_memory->startedAt = Clock::now();
    for (const int chamber : chambers()) {
        // Makes the entry, without which take drops the chamber's frames.
        m_memory->coolers[chamber];
        // Only at the first start: after a change of the settings the channels may be running.
        if (isFirst)
            host().share.extension(chamber).InUseChamber = 0;
    }
}

bool Type62::takeTurn(Clock::time_point &next, std::chrono::milliseconds period) const
{
    const auto now = Clock::now();
    if (now < next)
        return false;
    // Counted from now and not from when the turn was due, so a late turn isn't followed by a
    // burst to catch up.
    next = now + host().hurried(period);
    return true;
}

void Type62::tellOnce(const QString &sentence)
{
    // An empty sentence says nothing but forgets the last one, so that the same trouble is told
    // again when it returns. Only direct repeats are held back: two sentences that alternate are
    // told each time.
    if (std::exchange(m_told, sentence) != sentence && !sentence.isEmpty())
        AddCommStatus(sentence);
}

void Type62::attend(int chamber)
{
    if (chamber == range().first) {
        if (takeTurn(m_next.files, 5s))
            prepare();
        // The order of the conditions matters: a closed box uses up no turn, and the wait is
        // needed only when the box was told its speed again.
        if (m_box.isOpen() && takeTurn(m_next.keepAlive, 10s) && m_box.keepAlive())
            awaitSpeed();
        for (const CanFrame &frame : m_box.takeFrames())
            take(frame);
        if (takeTurn(m_next.display, 1s))
            display();
    }
    // A channel that ends must not wait for its next set point until its cooler is off.
    Cooler &cooler = m_memory->coolers[chamber];
    const bool isToShutDown = host().share.flags(chamber) & ShutDownByTester;
    // Once the request is gone everything is reset, so that the next one is acted on at once.
    if (!isToShutDown) {
        cooler.isShutDown = false;
        cooler.nextShutDown = {};
    } else if (!cooler.isShutDown && takeTurn(cooler.nextShutDown, betweenHalts)) {
        cooler.isShutDown = halt(chamber).has_value();
    }
}

void Type62::prepare()
{
    if (m_profilePath.isEmpty()) {
        m_profilePath = FindCANprofile();
        if (!m_profilePath.isEmpty()) {
            // Saved so that the question isn't asked again at the next start.
            const auto saved = changeSettings(
                [&](platform::IniFile &ini) { ini.writeString(general, u"CAN_Profile", m_profilePath); });
            if (!saved)
                AddCommStatus(saved.error());
        }
    }
    if (!m_profilePath.isEmpty())
        readProfile();
    // A box that doesn't answer is tried again at each turn, and also whenever control needs it.
    if (!m_box.isOpen())
        connect();
}

// Empty while nobody has answered, and after a refusal.
QString Type62::FindCANprofile()
{
    const QString folder = configuration().programFolder + "\\CAN", usual = folder + "\\CANTemp.CAN";
    if (platform::fileExists(usual))
        return usual;
    // The question captures copies only, as it may still be open when this call has returned.
    // Answering No yields the usual path, which below means that the standard profile is to be
    // written there.
    const auto chosen = host().ask(usual, [usual, folder, choose = host().chooseFile] {
        const platform::Message question{
            .text = "There is no CAN profile for the chambers. Do you want to choose an existing one?\r\n"
                    "Otherwise a standard profile is written.",
            .severity = platform::Severity::Question,
            .buttons = {platform::Button::Yes, platform::Button::No}};
        return platform::ask(question) == platform::Button::Yes ? choose("CAN profile", folder) : usual;
    });
    // Either another file was chosen, or there is no answer yet and the path stays empty; prepare
    // then comes back here at its next turn.
    if (chosen != usual)
        return chosen.value_or(QString());
    const auto written = platform::makeFolders(folder).and_then(
        [&] { return platform::replaceFile(usual, ChillProfile::standard()); });
    if (written)
        return usual;
    tellOnce(written.error());
    return {};
}

void Type62::readProfile()
{
    const auto time = platform::fileTime(m_profilePath);
    if (!time) {
        // The message box appears only while no profile was ever loaded and nothing else has been
        // told; tellOnce then fills m_told, which keeps it from popping up every five seconds.
        if (!m_profile && m_told.isEmpty())
            platform::notify({.text = "Error: CAN_Profile designated in EVType62.ini not found",
                              .severity = platform::Severity::Error});
        return tellOnce(m_profilePath + " not found.");
    }
    // An unchanged file isn't parsed again, while an edited one takes effect without a restart.
    if (m_profile && *time == m_profileTime)
        return;
    // When loading fails, the former profile and its time stay, so the coolers remain under
    // control and the file is tried again at the next turn.
    auto profile = ChillProfile::load(m_profilePath);
    if (!profile)
        return tellOnce(profile.error());
    tellOnce({});
    m_profileTime = *time;
    m_profile = std::move(*profile);
    for (const QString &line : m_profile->missingSignals())
        AddCommStatus(line);
    // An ID that the profile lacks is 0 and must not displace the one known from the settings.
    if (m_profile->controlId() != 0)
        m_controlId = m_profile->controlId();
    if (m_profile->statusId() != 0)
        m_statusId = m_profile->statusId();
    // The constructor reads these back at the next start.
    const auto saved = changeSettings([&](platform::IniFile &ini) {
        if (m_controlId != 0)
            ini.writeInt(fromProfile, u"Trevik_Base_ID", m_controlId);
        if (m_statusId != 0)
            ini.writeInt(fromProfile, u"Chill_Base_ID", m_statusId);
    });
    if (!saved)
        AddCommStatus(saved.error());
}

void Type62::connect()
{
    const auto opened = m_box.open();
    tellOnce(opened ? QString() : opened.error());
    if (opened)
        awaitSpeed();
}

void Type62::awaitSpeed()
{
    pause(250ms); // the box changes it
    AddCommStatus(QString("CAN device baud updated [%1].").arg(m_box.kilobaud()));
}

void Type62::take(const CanFrame &frame)
{
    ++m_received;
    // Signed and wide, so that an ID below the base gives a number below 1 instead of wrapping
    // round. With base 418, ID 420 belongs to chamber 3, while 417 gives 0 and is dropped.
    const qint64 chamber = qint64(frame.id) - m_statusId + 1;
    // Looked up with find, as the index operator would add a cooler for every foreign ID on the
    // bus.
    const auto found = m_memory->coolers.find(int(chamber));
    if (m_statusId == 0 || chamber < range().first || chamber > range().last
        || found == m_memory->coolers.end())
        return;
    Cooler &cooler = found->second;
    const auto now = Clock::now();
    // Stores the new time and measures from the old one. For the first frame that is the default
    // time point, so the gap means something only from the second on.
    cooler.betweenFrames = now - std::exchange(cooler.received, now);
    cooler.frame = frame;
    // Any frame shows that the cooler is alive, even when no profile can decode it.
    this->chamber(found->first).noteReply();
    if (m_profile)
        decode(found->first, cooler);
}

void Type62::decode(int chamber, Cooler &cooler)
{
    const auto status = m_profile->decode(cooler.frame.data);
    if (!status) {
        cooler.celsius = {}; // what was read before holds no longer
        return tellOnce(status.error());
    }
    // The fault comes first, so that a cooler is halted even when its temperatures are refused.
    // Sharing comes last, as the filter may replace bytes of the frame and a halt changes the
    // enable state that is recorded.
    cooler.fault = status->fault;
    followFault(chamber, cooler);
    filter(cooler, *status);
    share(chamber, cooler);
}

void Type62::filter(Cooler &cooler, const ChillProfile::Status &status)
{
    constexpr double jump = 5;
    constexpr int patience = 5;
    // The first frame has nothing to be compared with: it is believed as it is, but gives read no
    // temperature yet.
    const bool isFirst = !std::exchange(cooler.isPrimed, true);
    for (size_t index = 0; index < cooler.filters.size(); ++index) {
        SpikeFilter &filter = cooler.filters[index];
        const double celsius = index == 0 ? status.thermistor0 : status.thermistor1;
        quint8 *bytes = &cooler.frame.data[2 * index];
        // With 25 as the good value, 31 is refused five times and believed the sixth time in a
        // row. A reading less than five degrees from the good one in between starts the count
        // again. The command TrustData switches this off.
        const bool isSpike = !isFirst && m_memory->checksData && std::abs(celsius - filter.good) >= jump
                             && filter.hits < patience;
        if (isSpike) {
            ++filter.hits;
            AddCommStatus(QString("T%1 [ID: %2, Hits: %3]").arg(index).arg(cooler.frame.id).arg(filter.hits));
            // The frame must agree with the believed value, since its bytes are what share passes
            // on.
            std::ranges::copy(filter.bytes, bytes);
        } else {
            filter = {.good = celsius, .bytes = {bytes[0], bytes[1]}};
        }
        if (!isFirst)
            cooler.celsius[index] = filter.good;
    }
}

void Type62::followFault(int chamber, Cooler &cooler)
{
    if (cooler.fault > 0) {
        // Any value above 0 is a fault. It is cleared only by an exact 0, after a fault was
        // reported and while none is simulated.
        haltForFault(chamber, cooler);
    } else if (cooler.fault == 0 && cooler.wasFaulted && m_memory->simulatedFault == 0) {
        cooler.wasFaulted = false;
        host().reportFault(chamber, false);
        AddCommStatus(QString("Fault cleared on chamber %1").arg(chamber));
    }
}

// Again with each frame, until the fault is gone: the cooler may have missed it.
void Type62::haltForFault(int chamber, Cooler &cooler)
{
    host().reportFault(chamber, true);
    // A failure needs no handling here, because the next frame with the fault halts the cooler
    // again.
    std::ignore = halt(chamber);
    // The report and the halt are repeated, the banner is not.
    if (std::exchange(cooler.wasFaulted, true))
        return;
    AddCommStatus(stars);
    AddCommStatus(QString("          Chill Fault on chamber %1.").arg(chamber));
    AddCommStatus("      Resume the channel once Fault clears.");
    AddCommStatus(stars);
}

// What the tester records as the channel's CAN data.
void Type62::share(int chamber, const Cooler &cooler)
{
    constexpr size_t setPointAt = 5, enableAt = 7;
    // A copy, so that the stored frame keeps what the cooler sent in these places. Bytes 5 and 6
    // take the set point, low byte first, and byte 7 the enable state.
    CanBytes data = cooler.frame.data;
    // Needs a loaded profile, which decode has. Without a set point it records 0 degrees.
    const quint16 setPoint = m_profile->asStatus(cooler.setPoint.value_or(0)).value_or(0);
    data[setPointAt] = quint8(setPoint);
    data[setPointAt + 1] = quint8(setPoint >> 8);
    data[enableAt] = cooler.isEnabled;
    std::memcpy(&host().share.extension(chamber), data.data(), data.size());
}

Result<void> Type62::control(int chamber, std::optional<float> celsius, bool enable)
{
    if (!m_profile || !m_box.isOpen())
        prepare(); // at the start a set point may already wait
    if (!m_profile || m_controlId == 0)
        return failure("The coolers can't be controlled without a CAN profile.");
    return m_profile->control(celsius, enable)
        .and_then([&](const CanBytes &data) {
            // Chamber 3 with base 674 is sent ID 676.
            return m_box.send({.id = m_controlId + quint32(chamber) - 1, .data = data});
        })
        .map([&] {
            // Recorded only once the frame is sent, so after a failure the display and the next
            // halt still use the last set point that went out.
            Cooler &cooler = m_memory->coolers[chamber];
            cooler.isEnabled = enable;
            cooler.setPoint = celsius;
        });
}

// Nobody confirms a control frame, so it counts only while its cooler is heard.
Result<void> Type62::halt(int chamber)
{
    constexpr auto heardWithin = 10s;
    const Cooler &cooler = m_memory->coolers[chamber];
    // Sends the last set point again and only takes back the permission to run.
    return control(chamber, cooler.setPoint, false).and_then([&]() -> Result<void> {
        if (Clock::now() - cooler.received < heardWithin)
            return {};
        return failure(QString("Cooler %1 sends no status: it may still be running.").arg(chamber));
    });
}

Result<Reading> Type62::read(int chamber)
{
    const Cooler &cooler = m_memory->coolers[chamber];
    // The temperature is missing until the second frame and after one that couldn't be decoded.
    // Otherwise the last one stays valid through ninety seconds of silence.
    if (!cooler.celsius[0] || Clock::now() - cooler.received > host().hurried(silentFor))
        return failure(QString("Cooler %1 sends no status.").arg(chamber));
    return Reading{.celsius = float(*cooler.celsius[0])};
}

Result<void> Type62::set(int chamber, const SetPoint &wanted)
{
    constexpr float coldestSetPoint = -40, hottestSetPoint = 615.35f;
    // Only real set points are refused; an empty one goes on to the checks below.
    if (m_memory->isCustomerInControl && wanted.celsius)
        return failure("The customer controls the chambers: no set point is sent.");
    const std::atomic_ref flags = host().share.flags(chamber);
    if (flags & Fault)
        return failure("Chamber will resume once Chill_Fault clears");
    if (flags & ShutDownByTester) {
        // The flag may be cleared only after a successful halt. Otherwise it stays, and attend
        // keeps trying to switch the cooler off.
        if (const auto halted = halt(chamber); !halted)
            return halted;
        flags &= ~ShutDownByTester;
        AddCommStatus(stars);
        AddCommStatus(QString("CHILL %1 shut down due to Trevik channel.").arg(chamber));
        AddCommStatus(stars);
        // Ends as a failure although the halt worked, since the wanted set point was not sent.
        return failure({});
    }
    if (!wanted.celsius) {
        // Nothing is sent to the cooler, which keeps its last state. The exchange lets only the
        // first chamber announce the change.
        if (!std::exchange(m_memory->isCustomerInControl, true))
            AddCommStatus("*** Customer control mode enabled on all chambers. ***");
        return {};
    }
    // With the standard formula these limits fill the word exactly: -40 gives 0 and 615.35 gives
    // 65535.
    if (*wanted.celsius < coldestSetPoint || *wanted.celsius > hottestSetPoint) {
        AddCommStatus("Invalid set point:  must be within -40C to 615.35C");
        return failure("Use -500 with Proceed for external control.");
    }
    // Forgetting the old fault makes a later one show its banner again.
    return control(chamber, wanted.celsius, true).map([&] { m_memory->coolers[chamber].wasFaulted = false; });
}

Result<void> Type62::stop(int chamber)
{
    // The channel is released only when the halt succeeded; after a failure its flags and its use
    // of the chamber stay as they were.
    return halt(chamber).map([&] {
        host().share.extension(chamber).InUseChamber = 0;
        host().share.flags(chamber) &= ~ShutDownByTester;
        host().reportFault(chamber, false);
    });
}

void Type62::operate(int chamber, const QString &command)
{
    if (command == u"DefaultControl") {
        // Sends nothing by itself: the coolers change only with the next set point.
        m_memory->isCustomerInControl = false;
        AddCommStatus("** Software temperature control restored on all chambers **");
    } else if (command == u"SimulateFault") {
        if (!m_profile || !m_profile->find(ChillProfile::Fault))
            return AddCommStatus("Signal name \"CHILL_Fault\" not found.");
        // Set before the halt and kept until ClearFault, as the next normal frame would otherwise
        // clear the fault.
        m_memory->simulatedFault = chamber;
        haltForFault(chamber, m_memory->coolers[chamber]);
    } else if (command == u"ClearFault") {
        // Only lifts the hold; the next frame without a fault makes followFault clear it.
        m_memory->simulatedFault = 0;
    } else if (command == u"CheckData" || command == u"TrustData") {
        m_memory->checksData = command == u"CheckData";
    }
}

QString Type62::valueOf(const formats::TCANDataReq &signal, const Cooler &cooler) const
{
    const auto decimals = [](const auto &value) {
        return value ? platform::formatFixed(*value, 2) : QString();
    };
    // Compares addresses, so the signal must be the element inside the profile's own list; a copy
    // would match nothing. A second entry with a matching name shows no value, because find
    // returns the first.
    const auto is = [&](ChillProfile::Signal which) { return m_profile->find(which) == &signal; };
    return is(ChillProfile::Thermistor0)   ? decimals(cooler.celsius[0])
           : is(ChillProfile::Thermistor1) ? decimals(cooler.celsius[1])
           : is(ChillProfile::SetPoint)    ? decimals(cooler.setPoint)
           : is(ChillProfile::Fault)       ? platform::formatFixed(cooler.fault, 0)
           : is(ChillProfile::Enable)      ? QString::number(cooler.isEnabled)
                                           : QString();
}

void Type62::display()
{
    constexpr auto longestShown = 10s;
    const auto hex = [](quint32 value, int digits) {
        return QString::number(value, 16).rightJustified(digits, u'0').toUpper();
    };
    QList<QStringList> raw, details;
    for (const int number : chambers()) {
        const Cooler &cooler = m_memory->coolers[number];
        // Judges the gap between the last two frames, not the silence since the last one.
        const bool isRecent = cooler.isPrimed && cooler.betweenFrames <= longestShown;
        const auto between = duration_cast<std::chrono::milliseconds>(cooler.betweenFrames).count();
        QStringList cells{QString::number(number), QString::number(m_statusId + quint32(number) - 1),
                          QString::number(cooler.frame.length), isRecent ? QString::number(between) : "-"};
        for (const quint8 byte : cooler.frame.data)
            cells << "0x" + hex(byte, 2);
        raw << cells;
        if (!m_profile)
            continue;
        for (const formats::TCANDataReq &signal : m_profile->all()) {
            // The profile names the first cooler's IDs, and the others follow by number: 418 is
            // shown as 1A2 for chamber 1, and chamber 2 has 419.
            const quint32 id = signal.ID + quint32(number) - 1;
            details << QStringList{QString("%1 [ 0x%2 ]").arg(id).arg(hex(id, 3)),
                                   signal.Name,
                                   QString::number(signal.ByteNum),
                                   QString::number(signal.Bits),
                                   QString::number(signal.Bit0),
                                   signal.Calculate.text(),
                                   signal.Comment,
                                   valueOf(signal, cooler)};
        }
    }
    host().showRows("RawGrid", raw);
    host().showRows("DetailGrid", details);
    // The exchange moves the mark along, so each frame counts in one turn only. Turns are about a
    // second apart, which makes the difference a rough rate per second.
    const qint64 rate = m_received - std::exchange(m_shown, m_received);
    host().UpdateQueueStatus(QString("Traffic [ Received: %1 | Rate: ~%2/s ]").arg(m_received).arg(rate));
    host().setLamp({.text = "CAN", .color = rate > 0 ? "limegreen" : "red"});
}

} // namespace

std::unique_ptr<Driver> makeType62(const Setup &setup)
{
    return std::make_unique<Type62>(setup);
}

} // namespace chamber
