#include "engine/start/request/confirmation.h"

#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/link/vocabulary.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/names.h"
#include "engine/start/request/options.h"
#include "engine/start/request/startflags.h"
#include "platform/texts/text.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

void apply(const StartRequest &request, const neighbours::ChannelStartData &data)
{
    if (!shared().positions.has(data.Chan))
        return;
    VBPositionData &position = shared().positions[data.Chan];
    if (position.Stat != ChannelState::Start || startFlagOf(position) != StartFlag::NewTest)
        return;
    enterCycles(data.Chan, data.StartCycle, data.TotCycles);
    position.CrateVal = data.CRate;
    SetChannelComment(data.Chan, data.Comment);

    const QString name = platform::trim(data.TestName);
    if (const Checked named = checkTestName(name); !named) {
        ReportStartError(request, named.error());
        return;
    }
    renamePreparedTest(data.Chan, name + "." + base::FormatChannelNumber(data.Chan));
}

} // namespace

bool areStartsConfirmed()
{
    return link::isOneOf(base::settings().Initialization_Screen, 1, 6);
}

void confirmStart(const StartRequest &request, bool asItStands)
{
    if (!asItStands && neighbours::remote().HasChannelStartData()) {
        for (const neighbours::ChannelStartData &data : neighbours::remote().takeChannelStartData())
            apply(request, data);
    } else if (!asItStands && areStartsConfirmed()) {
        neighbours::dialogs().showInitialDataWindow(request.ParallelR > 0);
        return;
    }
    *shared().startPending = wordTrue;
}

} // namespace engine::start
