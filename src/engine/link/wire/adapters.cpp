#include "engine/link/wire/adapters.h"

#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "platform/network/ethernet.h"
#include "platform/texts/text.h"

namespace engine::link {
namespace {

constexpr int descriptionPlace = 1020;
constexpr int listPlace = 1030;
constexpr uint listBufferSize = 1024;
constexpr uint descriptionBufferSize = 256;

std::vector<platform::Adapter> adapters(int place)
{
    return base::guarded(place, std::vector<platform::Adapter>(), platform::listAdapters);
}

} // namespace

QString ListCaptureAdapters()
{
    QString list;
    for (const platform::Adapter &adapter : adapters(listPlace)) {
        if (adapter.isEthernet)
            list += adapter.name + u',';
    }
    return list;
}

QString GetAdapterDescription(const QString &name, bool withDetails)
{
    for (const platform::Adapter &adapter : adapters(descriptionPlace)) {
        if (adapter.name != platform::trim(name))
            continue;
        if (!withDetails)
            return adapter.description;
        const QStringList settings = adapter.address.isEmpty() || adapter.isLeased
                                         ? QStringList{"-", "-", " "}
                                         : QStringList{adapter.address, adapter.mask, adapter.mask};
        return (QStringList{adapter.description, adapter.name} + settings).join(u'\t');
    }
    return "No description";
}

extern "C" void GetDriverNames(char *destination)
{
    base::guarded(listPlace, [&] {
        qstrncpy(&base::required(destination), platform::toAnsi(ListCaptureAdapters(), listBufferSize - 1),
                 listBufferSize);
    });
}

extern "C" void GetAdapterDescVB(const char *adapterName, char *destination)
{
    base::guarded(descriptionPlace, [&] {
        const QString description = GetAdapterDescription(platform::fromAnsi(adapterName), false);
        qstrncpy(&base::required(destination), platform::toAnsi(description, descriptionBufferSize - 1),
                 descriptionBufferSize);
    });
}

} // namespace engine::link
