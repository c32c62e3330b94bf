#include "engine/start/request/objection.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/vocabulary.h"
#include "engine/start/events.h"
#include "engine/start/request/options.h"
#include "platform/files/files.h"

namespace engine::start {
namespace {

bool cameThroughRemoteFolder(const StartRequest &request)
{
    const RegimeSlot slot = regimeSlotOf(request);
    return !slot.entryName.isEmpty() && !slot.dataName.isEmpty()
           && request.kind != records::StartKind::NextInRegime;
}

void answerInRemoteFolder(int channel, const QString &text)
{
    const QString path =
        base::shared().paths.TrevikPath + QString::asprintf("\\RemoteCtrl\\RemError.%04d", channel + 1);
    if (!platform::fileExists(path))
        return;
    if (const Result<void> written = platform::replaceLines(path, {text}); !written)
        qCWarning(lcStart).noquote() << written.error();
}

} // namespace

StartResult ReportStartError(const StartRequest &request, const Objection &objection)
{
    if (request.silent || objection.code == StartResult::Cancelled)
        return objection.code;
    if (neighbours::remote().isServingRequest())
        link::ShowStatusText(objection.text);
    else if (cameThroughRemoteFolder(request)
             && !link::isOneOf(objection.code, StartResult::RegimeOnManyChannels,
                               StartResult::AdvancedRegime))
        answerInRemoteFolder(addressedChannel(request), objection.text);
    else
        base::ShowSafeMessage(objection.text);
    return objection.code;
}

} // namespace engine::start
