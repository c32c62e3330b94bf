/*
 * Reads and writes the supplies' addresses and calibration in a section of System.ini. Loading
 * begins with the defaults of the struct, replaces them by what the file holds and writes the
 * result back in the same change, so that missing keys appear in the file with their defaults.
 */
#include "engine/dialogs/firing/settings.h"

#include "engine/base/state/shared.h"
#include "platform/files/inichange.h"
#include "platform/texts/numbers.h"

namespace engine::dialogs::firing {
namespace {

using platform::IniFile;

constexpr QStringView section = u"SET-TWO-EXT-PS";
constexpr int singleDigits = 8;

// Calls use(key, value) for the slope and offset of each line, with the supplies numbered from 1:
// the current line of the second one gives I2Slope and I2Offset. Loading and storing both go
// through here, which keeps their keys alike. Settings may be const or not, so use gets a
// reference it can write to when loading.
template<typename Settings>
void forEachConstant(Settings &settings, auto use)
{
    for (int number = 1; auto &supply : settings.calibration) {
        for (const auto &[letter, line] : {std::pair('V', &supply.V), {'I', &supply.I}, {'T', &supply.T}}) {
            use(QString::asprintf("%c%dSlope", letter, number), line->slope);
            use(QString::asprintf("%c%dOffset", letter, number), line->offset);
        }
        ++number;
    }
}

void writeCalibration(IniFile &ini, const TSET_TWO_EXT_PS &settings)
{
    forEachConstant(settings, [&](const QString &key, double value) {
        ini.writeString(section, key, platform::formatGeneral(value, singleDigits));
    });
}

Result<void> changeSystemIni(const std::function<void(IniFile &)> &change)
{
    return platform::changeIni(base::systemFile(u"System.ini"), change);
}

} // namespace

Result<TSET_TWO_EXT_PS> loadSupplySettings()
{
    TSET_TWO_EXT_PS settings;
    const auto read = [&](IniFile &ini) {
        for (const auto &[key, text] :
             {std::pair(QStringView(u"AgilentIP"), &settings.AgilentIP), {u"TDK_IP", &settings.TDK_IP}})
            ini.writeString(section, key, *text = ini.readString(section, key, *text).trimmed());
        for (const auto &[key, number] :
             {std::pair(QStringView(u"TDK_Addr"), &settings.TDK_Addr), {u"Port", &settings.Port}})
            ini.writeInt(section, key, *number = ini.readInt(section, key, *number));
        forEachConstant(
            settings, [&](const QString &key, double &value) { value = ini.readFloat(section, key, value); });
        writeCalibration(ini, settings);
    };
    return changeSystemIni(read).map([&] { return settings; });
}

Result<void> storeCalibration(const TSET_TWO_EXT_PS &settings)
{
    // Touches the calibration keys alone; addresses and port stay as the file has them.
    return changeSystemIni([&](IniFile &ini) { writeCalibration(ini, settings); });
}

} // namespace engine::dialogs::firing
