#include "engine/start/request/confirmation.h"

#include "engine/base/neighbours/dialogs.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/vocabulary.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/names.h"
#include "engine/start/request/options.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "platform/messages.h"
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

QString description(const neighbours::ChannelStartData &data)
{
    QString text =
        QString("Channel %1: \"%2\", %3 C")
            .arg(QString::number(base::shownNumber(data.Chan)), data.TestName, QString::number(data.CRate));
    if (data.StartCycle > 0)
        text += QString(", from cycle %1").arg(data.StartCycle);
    if (data.TotCycles > 0)
        text += QString(", %1 cycles").arg(data.TotCycles);
    return data.Comment.isEmpty() ? text : text + QString(", \"%1\"").arg(data.Comment);
}

bool askWhetherMeant(const std::vector<neighbours::ChannelStartData> &left)
{
    constexpr std::size_t mostNamed = 10;
    QStringList lines;
    for (std::size_t index = 0; index < std::min(left.size(), mostNamed); ++index)
        lines << description(left[index]);
    if (left.size() > mostNamed)
        lines << QString("and %1 more").arg(left.size() - mostNamed);
    return platform::confirmCarefully("A remote program has left other values for this start:\n\n"
                                      + lines.join(u'\n')
                                      + "\n\nUse them in place of those that you have entered?");
}

} // namespace

bool areStartsConfirmed()
{
    return link::isOneOf(base::settings().Initialization_Screen, 1, 6);
}

std::vector<neighbours::ChannelStartData> confirmClientsData(const std::vector<int> &channels)
{
    std::vector<neighbours::ChannelStartData> left = neighbours::remote().startDataFor(channels);
    if (left.empty() || neighbours::remote().isServingRequest() || askWhetherMeant(left))
        return left;
    return {};
}

void confirmStart(const StartRequest &request, bool asItStands, const std::vector<int> &prepared,
                  const std::vector<neighbours::ChannelStartData> &clientsData)
{
    for (const neighbours::ChannelStartData &data : clientsData)
        apply(request, data);
    if (!asItStands && clientsData.empty() && areStartsConfirmed()) {
        for (const int channel : prepared)
            pendingStart(channel).isLeftToOperator = true;
        neighbours::dialogs().showInitialDataWindow(request.ParallelR > 0);
        return;
    }
    *shared().startPending = wordTrue;
}

} // namespace engine::start
