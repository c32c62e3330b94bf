#include "engine/prompts/rights.h"

#include "engine/api/base.h"
#include "platform/messages.h"

namespace engine::prompts {
namespace {

struct Admitted {
    records::RightFlags flags = 0;
    StartCheck mayStart = nullptr;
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

extern "C" void SetMayStartCallBack(StartCheck procedure)
{
    if (admitted.isLoaded())
        admitted->mayStart = procedure;
}

bool requireRight(records::Right right)
{
    const bool granted = admitted->flags & records::flagOf(right);
    if (!granted)
        platform::notify({records::featureDenied, "Operator Alert", platform::Severity::Information});
    return granted;
}

bool mayStart(const std::vector<qint32> &channels)
{
    return admitted->mayStart && admitted->mayStart(channels.data(), qint32(channels.size()));
}

} // namespace engine::prompts
