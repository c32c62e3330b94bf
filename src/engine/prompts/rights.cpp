#include "engine/prompts/rights.h"

#include "engine/api/base.h"
#include "platform/messages.h"

namespace engine::prompts {
namespace {

struct Admitted {
    records::RightFlags flags = 0;
};
constinit UnitOf<Admitted> admitted;

} // namespace

Unit &rightsUnit()
{
    return admitted;
}

extern "C" void SetOperatorRights(quint64 flags)
{
    if (admitted.isLoaded())
        admitted->flags = flags;
}

bool requireRight(records::Right right)
{
    const bool granted = admitted->flags & records::flagOf(right);
    if (!granted)
        platform::notify({records::featureDenied, "Operator Alert", platform::Severity::Information});
    return granted;
}

} // namespace engine::prompts
