/*
 * Turns System.ini into the list of analyzer units and back. Loading reads a numbered section for
 * each unit or, when the general section is missing, the older keys for a single one. It then
 * writes the result into the same file in memory and saves that if its bytes have changed, so a
 * load also fills in defaults and moves older files to the numbered sections. Storing a single key
 * goes past all this: it loads the file afresh, sets the key and saves.
 */
#include "engine/instruments/scheduler/settings.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/instruments/scheduler/problems.h"
#include "platform/files/inifile.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "records/system.h"

namespace engine::instruments {
namespace {

using platform::IniFile, platform::isOneOf;
using enum FraType;

constexpr QStringView generalSection = u"FRA_Settings";
constexpr int mostUnits = 1000, mostMuxChannels = 8192, shortestInHouseSettling = 10;
constexpr int wideMuxSystem = 3;

struct UnitKind {
    const char *description;
    float HiV, LoV;
};

const UnitKind &kindOf(FraType type)
{
    // Indexed by the number of the FraType, so the rows must stay in the order of that
    // enumeration.
    static constexpr UnitKind kinds[] = {{"No FRA type defined", 5, 0},
                                         {"Trevik EDA", 5, -5},
                                         {"Trevik FRA", 50, 0},
                                         {"ParSTAT 4000", 48, -48},
                                         {"Solartron 1287/1260", 12, -12},
                                         {"Solartron 1470/12xx", 10, 0},
                                         {"Modulab", 8, -8}};
    // The type comes unchecked from the file. A number outside the table, also a negative one,
    // which becomes huge as size_t, gets the first row with 5 and 0 V.
    return kinds[std::size_t(type) < std::size(kinds) ? std::size_t(type) : 0];
}

QString sectionOf(int FRANum)
{
    // Since there are at most 1000 units, counted from 0, three digits suffice: unit 7 has the
    // section FRA_007.
    return QString::asprintf("FRA_%03d", FRANum);
}

float voltsIn(const IniFile &ini, QStringView section, QStringView key, float fallback)
{
    // A decimal comma is accepted: "4,5" gives 4.5. Text that is no number gives the fallback.
    return float(platform::parseFloat(ini.readString(section, key).replace(u',', u'.')).value_or(fallback));
}

TFRASettings readUnit(const IniFile &ini, const QString &section)
{
    TFRASettings unit;
    // The value that the field already has is the default, so the defaults are those in
    // TFRASettings. The cast lets int, bool and enumeration fields share this.
    const auto number = [&](QStringView key, auto &value) {
        value = std::remove_reference_t<decltype(value)>(ini.readInt(section, key, int(value)));
    };
    const auto text = [&](QStringView key, QString &value) { value = ini.readString(section, key, value); };

    // The type must be read first, because the shortest settling time and the default voltages
    // depend on it.
    number(u"FRA_Type", unit.FRAType);
    // A count below 1 leaves the 8 channels of TFRASettings.
    if (const int count = ini.readInt(section, u"MUX_Chans", 0); count >= 1)
        unit.MUXChans = std::min(count, mostMuxChannels);
    number(u"MuxSettlingTime", unit.MuxSettlingTime);
    // For these two types a settling time of 3 becomes 10, while a ParStat keeps its 3.
    if (isOneOf(unit.FRAType, Eda, InHouse))
        unit.MuxSettlingTime = std::max(unit.MuxSettlingTime, shortestInHouseSettling);
    unit.HiV = voltsIn(ini, section, u"High_V", kindOf(unit.FRAType).HiV);
    unit.LoV = voltsIn(ini, section, u"Low_V", kindOf(unit.FRAType).LoV);
    number(u"Mux_First_Address", unit.MuxFirstAddress);
    text(u"IP_Addr", unit.TvkFRA.IPAddr);
    number(u"Port_Num", unit.TvkFRA.PortNum);
    number(u"UseFraCal", unit.TvkFRA.UseFraCal);
    number(u"MuxType", unit.TvkFRA.MuxType);
    number(u"Serial_Number", unit.SerialNumber);
    text(u"Mac_Address", unit.MacAddress);
    text(u"IPAddrOf1470", unit.IPAddrOf1470);
    text(u"PortOf1470", unit.PortOf1470);
    text(u"IP_Address", unit.Modulab.IPAddr);
    text(u"FRA_IP_Address", unit.Modulab.FRAIPAddr);
    return unit;
}

// From the time when a tester had one analyzer at most.
TFRASettings readOlderUnit(const IniFile &ini)
{
    constexpr QStringView hardware = u"Hardware_Configuration", eda = u"EDA_Settings";
    constexpr QStringView system = u"System_Settings";
    TFRASettings unit;
    // Use_FRA takes precedence when the file also tells of EDA boards.
    if (ini.readInt(hardware, u"Use_FRA", 0) == 1)
        unit.FRAType = InHouse;
    else if (ini.readInt(hardware, u"EDA_Boards", 0) >= 1)
        unit.FRAType = Eda;
    const UnitKind &kind = kindOf(unit.FRAType == InHouse ? InHouse : Eda);
    unit.HiV = voltsIn(ini, eda, u"EDA_High_V", kind.HiV);
    unit.LoV = voltsIn(ini, eda, u"EDA_Low_V", kind.LoV);
    unit.MuxSettlingTime = ini.readInt(eda, u"FRAMuxSettlingTime", unit.MuxSettlingTime);
    unit.TvkFRA.IPAddr = ini.readString(system, u"FRA_IP", unit.TvkFRA.IPAddr);
    unit.TvkFRA.PortNum = ini.readInt(system, u"FRA_Port", unit.TvkFRA.PortNum);
    unit.TvkFRA.UseFraCal = ini.readBool(system, u"UseFraCal", true);
    return unit;
}

FraSettings read(const IniFile &ini)
{
    // Writing the settings back creates the general section, so an older file comes this way just
    // once if the save succeeds.
    if (!ini.hasSection(generalSection))
        return {{readOlderUnit(ini)}};
    FraSettings settings;
    // On such a system the file's own MUX_Type doesn't count.
    settings.MuxType = base::settings().SystemType == wideMuxSystem
                           ? TMuxType::CH32MUX
                           : TMuxType(ini.readInt(generalSection, u"MUX_Type", 0));
    // A MaxFRA of 0 or less gives no units.
    for (int unit = 0; unit < std::min(ini.readInt(generalSection, u"MaxFRA", 0), mostUnits); ++unit)
        settings.FRASettings.push_back(readUnit(ini, sectionOf(unit)));
    return settings;
}

void writeUnit(IniFile &ini, const QString &section, const TFRASettings &unit)
{
    constexpr int digitsOfFloat = 7;
    // Keys that the unit's present type doesn't use would otherwise stay. A unit changed from
    // InHouse to ParStat loses its IP_Addr and Port_Num here.
    ini.removeSection(section);
    ini.writeInt(section, u"FRA_Type", int(unit.FRAType));
    ini.writeString(section, u"Description", descriptionOf(unit.FRAType));
    ini.writeInt(section, u"MUX_Chans", unit.MUXChans);
    // A unit without a known type keeps just its type, description and number of channels. The
    // comparison relies on Eda and ModuLab being the first and the last of the known types.
    if (unit.FRAType < Eda || unit.FRAType > ModuLab)
        return;
    if (unit.FRAType == InHouse) {
        ini.writeString(section, u"IP_Addr", unit.TvkFRA.IPAddr);
        ini.writeInt(section, u"Port_Num", unit.TvkFRA.PortNum);
    } else if (unit.FRAType == ParStat) {
        ini.writeInt(section, u"Serial_Number", unit.SerialNumber);
    } else if (unit.FRAType == ModuLab) {
        ini.writeString(section, u"IP_Address", unit.Modulab.IPAddr);
        ini.writeString(section, u"FRA_IP_Address", unit.Modulab.FRAIPAddr);
    } else if (unit.FRAType != Eda) {
        ini.writeString(section, u"Mac_Address", unit.MacAddress);
    }
    // Seven digits are what a float can hold, so 4.2 is written as such and not as 4.1999998.
    ini.writeString(section, u"High_V", platform::formatGeneral(unit.HiV, digitsOfFloat));
    ini.writeString(section, u"Low_V", platform::formatGeneral(unit.LoV, digitsOfFloat));
    ini.writeInt(section, u"MuxSettlingTime", unit.MuxSettlingTime);
    if (unit.FRAType == InHouse)
        ini.writeInt(section, u"MuxType", int(unit.TvkFRA.MuxType));
    if (unit.hasMuxControllers())
        ini.writeInt(section, u"Mux_First_Address", unit.MuxFirstAddress);
    if (unit.FRAType == Solartron1470) {
        ini.writeString(section, u"IPAddrOf1470", unit.IPAddrOf1470);
        ini.writeString(section, u"PortOf1470", unit.PortOf1470);
    }
}

// The other keys of the general section belong to the editor and the drivers.
void write(IniFile &ini, const FraSettings &settings)
{
    ini.writeInt(generalSection, u"MaxFRA", std::ssize(settings.FRASettings));
    // Writes back the value that it has just read, so an existing choice is kept and a missing one
    // becomes true.
    ini.writeBool(generalSection, u"Use_DHCP", ini.readBool(generalSection, u"Use_DHCP", true));
    ini.writeInt(generalSection, u"Mux_Type", int(settings.MuxType));
    for (int FRANum = 0; const TFRASettings &unit : settings.FRASettings)
        writeUnit(ini, sectionOf(FRANum++), unit);
}

} // namespace

bool TFRASettings::hasMuxControllers() const
{
    // An in-house analyzer has them when its multiplexer is external, the other makers' types in
    // any case, and Eda and None not at all.
    return FRAType == FraType::InHouse ? TvkFRA.MuxType == InHouseMux::External
                                       : FRAType >= ParStat && FRAType <= FraType::ModuLab;
}

Result<FraSettings> loadFraSettings()
{
    const QString path = base::systemFile(u"System.ini");
    return IniFile::load(path).map([&](IniFile ini) {
        FraSettings settings = read(ini);
        // Both sides of the comparison come from toBytes, so a mere difference in layout between
        // the file on disk and that form causes no save.
        const QByteArray before = ini.toBytes();
        write(ini, settings);
        // The settings are returned even when the save fails, since they are complete in memory.
        if (ini.toBytes() != before)
            base::guarded(schedulerPlace, [&] { return ini.save(path); });
        // Done after the writing, so that the file keeps its section for the unit. A unit of type
        // None among several stays in the list, because the numbers of the others depend on it.
        if (settings.FRASettings.size() == 1 && settings.FRASettings.front().FRAType == None)
            settings.FRASettings.clear();
        return settings;
    });
}

Result<void> storeFraKey(int FRANum, QStringView key, const QString &value)
{
    const QString path = base::systemFile(u"System.ini");
    // A failure to load or to save is returned to the caller. Settings that are already in memory
    // don't change.
    return IniFile::load(path).and_then([&](IniFile ini) {
        ini.writeString(sectionOf(FRANum), key, value);
        return ini.save(path);
    });
}

QString descriptionOf(FraType type)
{
    return kindOf(type).description;
}

} // namespace engine::instruments
