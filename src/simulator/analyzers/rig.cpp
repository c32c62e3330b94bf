/*
 * Starts the simulated devices of one analyzer type and describes them to the programs that use
 * them, as settings and as client records. Addresses and board numbers follow from type and place
 * alone, so the devices, the settings and the records agree. The analyzer gets a function that
 * looks up the connected cell from the relays of the mux controllers each time it is called. That
 * is how switching a relay changes what is measured.
 */
#include "simulator/analyzers/rig.h"

#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"
#include "simulator/addresses/addressserver.h"

namespace simulator {
namespace {

using formats::FraType, records::ClientKind;
using enum FraType;

constexpr quint32 network = 0xC0A87F00; // 192.168.127.0
constexpr int controllerCount = 2;

// The last byte of a device's address, which is also its board address: 120 to 129 are those of type 2.
enum Place { FirstMux = 0, Analyzer = 5, CellTestUnit = 6 };
// Type 2 has its analyzer at 100 + 10 * 2 + 5 = 125. A place above 9 would run into the numbers of
// the next type.
int boardOf(FraType type, int place)
{
    return 100 + 10 * int(type) + place;
}

quint32 addressOf(FraType type, int place)
{
    // Only the analyzer of a ParStat lies outside the network; its mux controllers have ordinary
    // addresses.
    return type == ParStat && place == Analyzer ? Potentiostat::firstUsbAddress
                                                : network + boardOf(type, place);
}

bool hasConverter(FraType type)
{
    return platform::isOneOf(type, Solartron1260, Solartron1470);
}

records::TClient clientAt(FraType type, int place, ClientKind kind)
{
    return ipClient(kind, boardOf(type, place), addressOf(type, place));
}

template<typename Host, typename... Arguments>
Result<void> startAs(std::unique_ptr<Host> &host, Arguments... arguments)
{
    // The host is assigned only on success; otherwise the pointer stays empty and the error is
    // passed on.
    return Host::start(arguments...).map([&](std::unique_ptr<Host> started) { host = std::move(started); });
}

} // namespace

Result<std::unique_ptr<AnalyzerRig>> AnalyzerRig::start(FraType type, MuxController::Kind muxes)
{
    // Owns the devices as they start, so a failure further down also drops those that are already
    // running.
    std::unique_ptr<AnalyzerRig> rig(new AnalyzerRig(type, muxes));
    for (int index = 0; index < controllerCount; ++index) {
        const Result<void> started =
            startAs(rig->muxControllers.emplace_back(), addressOf(type, FirstMux + index), muxes);
        if (!started)
            return failure(started.error());
    }
    // The rig is handed over only after its analyzer has started too.
    return rig->startAnalyzer().map([&] { return std::move(rig); });
}

Result<void> AnalyzerRig::startAnalyzer()
{
    // Captures the rig itself. Moving the unique_ptr that owns it doesn't move the rig, so the
    // pointer stays valid after start has returned.
    const CellSource cells = [this] { return connectedCell(); };
    const quint32 address = addressOf(m_type, Analyzer);
    if (m_type == InHouse)
        return startAs(inHouse, address).map([&] {
            // This host takes its source of cells after the start, the others as an argument of
            // it.
            inHouse->with([&](FraController &fra) { fra.outsideCell = cells; });
        });
    if (!hasConverter(m_type))
        return startAs(potentiostat, address, cells);
    // A Solartron1260 needs no more than the converter; a Solartron1470 goes on to its own unit.
    if (const Result<void> started = startAs(converter, address, cells); !started || m_type == Solartron1260)
        return started;
    return startAs(unit1470, addressOf(m_type, CellTestUnit), cells).map([this] {
        converter->with([this](GpibConverter &gpib) {
            // Set only once unit1470 has started, because the function uses it without a check.
            gpib.through1470 = [this](double hertz) {
                return unit1470->with([&](Unit1470 &unit) { return unit.outputsAt(hertz); });
            };
        });
    });
}

QMap<QString, QString> AnalyzerRig::settingsOf(FraType type)
{
    const QString analyzer = platform::addressText(addressOf(type, Analyzer));
    QMap<QString, QString> keys{{"FRA_Type", QString::number(int(type))},
                                {"MUX_Chans", QString::number(cellCount)},
                                {"MuxSettlingTime", "2"},
                                {"Mux_First_Address", QString::number(boardOf(type, FirstMux))}};
    if (type == InHouse)
        keys.insert({{"IP_Addr", analyzer}, {"MuxType", "2"}});
    if (type == ParStat)
        keys["Serial_Number"] = QString::number(Potentiostat::usualId);
    if (hasConverter(type)) {
        // Taken from the same record that clients() gives out, so the key and the record name the
        // same device. Board address 125 would give a last pair of 7D.
        const records::MacAddress mac = clientAt(type, Analyzer, ClientKind::GpibConverter).ClientMACAddr;
        keys["Mac_Address"] = platform::bytesOf(mac).toByteArray().toHex('-').toUpper();
    }
    if (type == Solartron1470)
        keys["IPAddrOf1470"] = platform::addressText(addressOf(type, CellTestUnit));
    if (type == ModuLab)
        keys.insert({{"IP_Address", analyzer}, {"FRA_IP_Address", analyzer}});
    return keys;
}

Result<void> AnalyzerRig::installLibraries(const QString &rootFolder)
{
    // A library that is already there is kept, and the second is tried only if the first
    // succeeded.
    const auto install = [&](const char *simulated, const char *name) {
        const QString path = rootFolder + u'\\' + name;
        return platform::isMissing(path)
                   ? platform::copyFile(platform::programFolder() + u'/' + simulated, path)
                   : Result<void>();
    };
    return install("libSimulatedVersaStat.so", "VersaSTATwrapper.so").and_then([&] {
        return install("libSimulatedModuLab.so", "ModuLabAPI.so");
    });
}

CellImpedance AnalyzerRig::cell(int MuxChan)
{
    // Differs from channel to channel, so a result tells which cell was connected: 0.02 for
    // channel 0, 0.035 for channel 3.
    return {.series = 0.02 + 0.005 * MuxChan};
}

std::vector<records::TClient> AnalyzerRig::clients() const
{
    std::vector<records::TClient> all;
    for (int index = 0; index < std::ssize(muxControllers); ++index)
        all.push_back(
            clientAt(m_type, FirstMux + index,
                     m_muxes == MuxController::Kind::ThirtyTwo ? ClientKind::Mux32 : ClientKind::Mux8));
    // Other analyzers aren't listed here; settingsOf says how to reach them.
    if (hasConverter(m_type))
        all.push_back(clientAt(m_type, Analyzer, ClientKind::GpibConverter));
    return all;
}

std::vector<PeerHost *> AnalyzerRig::devices() const
{
    // A type has one or two of these four, so the empty ones are removed. The pointers remain the
    // rig's and are valid only as long as it lives.
    std::vector<PeerHost *> all{inHouse.get(), potentiostat.get(), unit1470.get(), converter.get()};
    std::erase(all, nullptr);
    for (const auto &each : muxControllers)
        all.push_back(each.get());
    return all;
}

quint64 AnalyzerRig::relays() const
{
    const int width = m_muxes == MuxController::Kind::ThirtyTwo ? 32 : 8;
    quint64 all = 0;
    // The first controller has the lowest bits. Relay 0 of the second becomes bit 8 or bit 32, so
    // the value is widened to 64 bits before the shift.
    for (int index = 0; const auto &controller : muxControllers)
        all |= quint64(controller->with([](MuxController &each) { return each.relays; })) << width * index++;
    return all;
}

std::optional<CellImpedance> AnalyzerRig::connectedCell()
{
    const quint64 closed = relays();
    // Several closed relays would join cells. That is remembered, and this method never resets it.
    if (std::popcount(closed) > 1)
        m_hasJoinedCells = true;
    // Relay 3 alone gives the value 8 and so cell 3. With no relay closed, or with several, there
    // is no cell.
    return std::has_single_bit(closed) ? std::optional(cell(std::countr_zero(closed))) : std::nullopt;
}

bool AnalyzerRig::isMeasuring() const
{
    if (inHouse)
        return inHouse->with([](FraController &fra) { return fra.state == records::FraState::Active; });
    if (potentiostat)
        return potentiostat->with([](Potentiostat &each) { return each.state == Potentiostat::Running; });
    // A Solartron1470 has a converter too, so its unit must be asked first. What remains below is
    // the Solartron1260.
    if (unit1470)
        return unit1470->with([](Unit1470 &unit) { return unit.isRunning(); });
    return converter->with([](GpibConverter &gpib) { return gpib.isPolarising; });
}

void AnalyzerRig::allowPoints(std::size_t count)
{
    // Generic, because the analyzers share the name of this member but not a type. A Solartron1470
    // is limited through its converter, not its unit.
    const auto allow = [&](auto &analyzer) { analyzer.pointsAllowed = count; };
    if (inHouse)
        inHouse->with(allow);
    else if (potentiostat)
        potentiostat->with(allow);
    else
        converter->with(allow);
}

} // namespace simulator
