#include "chamber/windows/typecontrols.h"

#include "chamber/windows/coolercontrols.h"
#include "chamber/windows/defrostcontrols.h"
#include "chamber/windows/stepped/steppedform.h"
#include "records/devices/chambermode.h"

#include <functional>
#include <map>

namespace chamber {
namespace {

using AddControls = std::function<void(TTrevikEVcontrollerForm &form)>;

// A function for each type with controls of its own.
const std::map<int, AddControls> &controlsByType()
{
    constexpr int defrostedType = 22;
    static const std::map<int, AddControls> controls{
        {defrostedType, addDefrostControls},
        {records::CanChamberPerChannel, addCoolerControls},
        {stepped::Tcp, addTcpControls},
        {stepped::Serial, addSerialControls},
    };
    return controls;
}

} // namespace

void addTypeControls(int type, TTrevikEVcontrollerForm &form)
{
    if (const auto own = controlsByType().find(type); own != controlsByType().end())
        own->second(form);
}

} // namespace chamber
