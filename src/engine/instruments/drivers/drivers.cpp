#include "engine/instruments/drivers/drivers.h"

#include "engine/base/state/shared.h"
#include "engine/instruments/drivers/eda/edadriver.h"
#include "engine/instruments/drivers/inhouse/inhousedriver.h"
#include "engine/instruments/drivers/modulab/modulab.h"
#include "engine/instruments/drivers/outside/outsidedriver.h"
#include "engine/instruments/drivers/parstat/parstat.h"
#include "engine/instruments/drivers/solartron/solartron1260.h"
#include "engine/instruments/drivers/solartron/solartron1470.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

template<typename Kind, typename... Arguments>
std::unique_ptr<FraDriver> drive(TMuxType muxType, std::chrono::milliseconds selectTimeOut,
                                 const UnitContext &unit, Arguments... arguments)
{
    return std::make_unique<OutsideDriver>(std::make_unique<Kind>(unit, arguments...),
                                           Multiplexer(unit.settings, unit.FRANum, muxType, selectTimeOut));
}

} // namespace

std::unique_ptr<FraDriver> DriverFactory::operator()(FraSettings &settings, int FRANum)
{
    using enum TMuxType;
    const std::vector<TFRASettings> &units = settings.FRASettings;
    const FraType type = units.at(FRANum).FRAType;
    const bool isFirstOfType =
        std::ranges::find(units, type, &TFRASettings::FRAType) == units.begin() + FRANum;
    const auto unit = [&](const WindowLook &look) { return contextOf(settings, FRANum, look); };
    switch (type) {
    case FraType::Eda: // there is only one board number for it
        return isFirstOfType ? std::make_unique<EdaDriver>() : nullptr;
    case FraType::InHouse: // the library drives one controller
        return isFirstOfType ? makeInHouseDriver(settings, FRANum) : nullptr;
    case FraType::ParStat:
        return drive<ParStat>(settings.MuxType, 500ms, unit(parStatLook()), library("VersaSTATwrapper.so"));
    case FraType::Solartron1260:
        return drive<TSolartronSocket>(settings.MuxType, 1s, unit(TSolartronSocket::look()));
    case FraType::Solartron1470:
        return drive<TSolartron1470Socket>(CH08MUX, 1s, unit(TSolartron1470Socket::look()));
    case FraType::ModuLab:
        return drive<TModuLabBox>(settings.MuxType == CH08MUX ? CH08MUX : CH32MUX, 500ms, unit(moduLabLook()),
                                  library("ModuLabAPI.so"));
    default:
        return nullptr;
    }
}

UnitContext DriverFactory::contextOf(FraSettings &settings, int FRANum, const WindowLook &look)
{
    const FraType type = settings.FRASettings[FRANum].FRAType;
    std::shared_ptr<InstrumentDisplay> &display = m_displays[type];
    if (!display)
        display = std::make_shared<InstrumentDisplay>(look);
    display->addUnit(FRANum);
    return {settings, FRANum, display};
}

std::shared_ptr<InstrumentLibrary> DriverFactory::library(const QString &name)
{
    std::shared_ptr<InstrumentLibrary> &library = m_libraries[name];
    if (!library)
        library = std::make_shared<InstrumentLibrary>(base::shared().paths.TrevikPath + u'\\' + name);
    return library;
}

} // namespace engine::instruments
