#include "engine/start/request/supported.h"

#include "engine/link/unserved.h"
#include "engine/start/request/chamber.h"
#include "engine/start/request/refusal.h"

namespace engine::start {
namespace {

struct Need {
    bool present;
    const char *what;
};

Checked refuseFirstOf(std::initializer_list<Need> needs)
{
    const auto need = std::ranges::find_if(needs, &Need::present);
    return need == needs.end() ? Checked() : objection(StartResult::Unsupported, notSupported(need->what));
}

} // namespace

Checked checkSupported(const StartRequest &request)
{
    if (const Result<void> served = link::checkTesterIsServed(); !served)
        return objection(StartResult::Unsupported, served.error());
    return refuseFirstOf({
        {!request.CANprof.isEmpty(), "A test with a CAN profile"},
        {request.ChamberNum > 0 && hasCANChambers(), "A chamber on a CAN link"},
    });
}

} // namespace engine::start
