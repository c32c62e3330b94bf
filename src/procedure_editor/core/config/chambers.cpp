#include "procedure_editor/core/config/chambers.h"

#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/ends.h"
#include "records/devices/chambermode.h"
#include "records/devices/chambertypes.h"

namespace editor {
namespace {

using enum EndKind;
using records::ChamberType;

constexpr EndKinds ofEveryChamber = endsIn(EndGroup::Chamber);
constexpr int ngTypeWithEverything = 127;

EndKinds endsOfType(int number)
{
    const ChamberType type = records::chamberType(number);
    EndKinds ends = ofEveryChamber;
    if (type.humidity != ChamberType::Humidity::None)
        ends |= Humidity;
    if (type.hasOutputs)
        ends |= DigitalOut;
    if (type.hasRampRate)
        ends |= RampRate;
    return ends;
}

} // namespace

EndKinds endsOfConfiguredChamber()
{
    const TSystemSettings &system = systemSettings();
    if (system.EVtype == records::SeveralChamberTypes
        && (system.SystemType == systems::standard || isNextGeneration()))
        return system.ChamberEndTypes;
    if (system.EVtype == ngTypeWithEverything && isNextGeneration())
        return ofEveryChamber | EndKinds{Humidity, DigitalOut, RampRate};
    return endsOfType(system.EVtype);
}

EndKinds endsOfListedChambers(const platform::IniFile &chamberMaster)
{
    constexpr int mostChambers = 999;
    const int count = std::min(chamberMaster.readInt(u"General_Settings", u"ChamberCount", 1), mostChambers);
    EndKinds ends = ofEveryChamber;
    for (int number = 1; number <= count; ++number)
        ends |= endsOfType(chamberMaster.readInt(QString::asprintf("Chamber_%03d", number), u"Type", 0));
    return ends;
}

} // namespace editor
