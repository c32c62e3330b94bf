#include "engine/instruments/drivers/drivers.h"

#include "engine/instruments/drivers/eda/edadriver.h"
#include "engine/instruments/drivers/inhouse/inhousedriver.h"

namespace engine::instruments {

std::unique_ptr<FraDriver> makeDriver(FraSettings &settings, int FRANum)
{
    const std::vector<TFRASettings> &units = settings.FRASettings;
    const FraType type = units.at(FRANum).FRAType;
    const bool isFirstOfType =
        std::ranges::find(units, type, &TFRASettings::FRAType) == units.begin() + FRANum;
    switch (type) {
    case FraType::Eda: // there is only one board number for it
        return isFirstOfType ? std::make_unique<EdaDriver>() : nullptr;
    case FraType::InHouse: // the library drives one controller
        return isFirstOfType ? makeInHouseDriver(settings, FRANum) : nullptr;
    default:
        return nullptr;
    }
}

} // namespace engine::instruments
