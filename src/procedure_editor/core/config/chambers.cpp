#include "procedure_editor/core/config/chambers.h"

#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/ends.h"

namespace editor {
namespace {

using enum EndKind;

constexpr EndKinds ofEveryChamber = endsIn(EndGroup::Chamber);

constexpr int typeWithOutputs = 27;
constexpr int typeWithRamp = 50;
constexpr int ngTypeWithEverything = 127;
constexpr std::array typesWithHumidity{23, 24, 28, 29, 30, 31, 35, 36, 37, 38, 39, 41, 45, 46, 48, 49};
constexpr std::array typesWithHumidityWhenAlone{44, 51, 61};
constexpr int tgTypeWithHumidityWhenListed = 66;

EndKinds endsOfType(int type)
{
    if (type == typeWithOutputs)
        return ofEveryChamber | Humidity | DigitalOut;
    if (type == typeWithRamp)
        return ofEveryChamber | RampRate;
    return std::ranges::count(typesWithHumidity, type) ? ofEveryChamber | Humidity : ofEveryChamber;
}

} // namespace

EndKinds endsOfConfiguredChamber()
{
    const TSystemSettings &system = systemSettings();
    if (system.EVtype == severalChamberTypes
        && (system.SystemType == systems::standard || isNextGeneration()))
        return system.ChamberEndTypes;
    if (system.EVtype == ngTypeWithEverything && isNextGeneration())
        return ofEveryChamber | EndKinds{Humidity, DigitalOut, RampRate};
    if (std::ranges::count(typesWithHumidityWhenAlone, system.EVtype))
        return ofEveryChamber | Humidity;
    return endsOfType(system.EVtype);
}

EndKinds endsOfListedChambers(const platform::IniFile &chamberMaster, bool nextGeneration)
{
    constexpr int mostChambers = 999;
    const int count = std::min(chamberMaster.readInt(u"General_Settings", u"ChamberCount", 1), mostChambers);
    EndKinds ends = ofEveryChamber;
    for (int number = 1; number <= count; ++number) {
        const int type = chamberMaster.readInt(QString::asprintf("Chamber_%03d", number), u"Type", 0);
        ends |= endsOfType(type);
        if (type == tgTypeWithHumidityWhenListed && !nextGeneration)
            ends |= Humidity;
    }
    return ends;
}

} // namespace editor
