#include "engine/start/request/request.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/supported.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/numbers.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QRegularExpression>

namespace engine::start {
namespace {

using namespace records;
using base::shared;

constexpr qsizetype maxTestNameLength = 256;

struct Objection {
    StartResult code;
    QString text;
};

StartResult ReportStartError(const StartRequest &request, const Objection &objection)
{
    if (!request.silent)
        base::ShowSafeMessage(objection.text);
    return objection.code;
}

std::optional<Objection> checkProcedureName(const QString &name)
{
    if (name.isEmpty())
        return Objection{StartResult::NoProcedure,
                         "No test procedure was selected, please select a test procedure"};
    // The channel keeps the name without its extension: any other one would run a namesake of the file.
    const QStringList components = name.split(QRegularExpression(R"([\\/])"));
    if (!std::ranges::all_of(components, platform::isPlainFileName) || !name.endsWith(procedureExtension))
        return Objection{StartResult::InvalidName,
                         QString("\"%1\" is not the name of a %2 file in the procedure folder.")
                             .arg(name, procedureExtension)};
    return std::nullopt;
}

std::optional<Objection> checkTestName(const QString &name)
{
    if (name.size() > maxTestNameLength)
        return Objection{StartResult::NameTooLong,
                         "The maximum length of the data file name is 256 characters."};
    if (!platform::isPlainFileName(name))
        return Objection{StartResult::InvalidName,
                         R"(Enter a data file name that holds none of the characters \ / : * ? " < > |.)"};

    const QString advice =
        R"(Enter another max. 25 character data file identifier. Use "Random" if you do not care.)";
    if (!platform::findFiles(archiveFolder(), name + ".*").isEmpty())
        return Objection{StartResult::NameInArchive, name + " is not a unique filename. " + advice};
    if (!platform::findFiles(archivedProceduresFolder(), name + ".*").isEmpty())
        return Objection{StartResult::NameInTestPro,
                         name + " is not a unique filename. Look in TestPro. " + advice};
    return std::nullopt;
}

bool isSelected(int channel)
{
    const VBPositionData &position = shared().positions[channel];
    return position.Stat == ChannelState::Selected && position.RegimePos == 0;
}

std::optional<Objection> checkRequest(const StartRequest &request)
{
    Result<void> supported = checkSupported(request);
    for (int channel = 0; supported && channel < base::channelCount(); ++channel) {
        if (isSelected(channel))
            supported = checkSupported(channel);
    }
    if (!supported)
        return Objection{StartResult::Unsupported, supported.error()};
    if (auto objection = checkProcedureName(request.PName))
        return objection;
    return checkTestName(request.TName);
}

// Nothing when the operator's answer is no mass.
std::optional<float> massFor(const StartRequest &request)
{
    if (!request.UseSpecCap)
        return std::max(request.Mass, 0.0f);
    if (request.silent)
        return 0;
    const QString proposal = "1";
    const QString answer =
        platform::askText("Specific capacity", "Enter Mass in grams for specific capacity", proposal)
            .value_or(proposal);
    const double mass = platform::parseFloat(answer).value_or(-1);
    return mass > 0 ? std::optional(float(mass)) : std::nullopt;
}

void enterOptions(const StartRequest &request, VBPositionData &position, VBPositionDataExt &extension)
{
    position.initCycle = u16(std::max(request.StartCycle, 0));
    position.EndCycle = u16(request.TotCycles > 0 ? position.initCycle + request.TotCycles + 1 : 0);
    position.VGain = request.VGain;
    position.AbsTRepAlign = request.AbsTRepAlign;
    position.CrateVal = std::max(request.Crate, 0.0f);
    position.AddInitInfo = 0;
    extension.ParallelR = extension.VDivHiR = extension.VDivLoR = 0;

    const int option = base::settings().LostSMBOption;
    const bool lostSecondBoard =
        option == 3 || ((option == 1 || option == 2) && (request.Lost2ndBoardsFlags & 1));
    position.Spare16 = u8((position.Spare16 & ~1) | lostSecondBoard);
}

void prepareChannel(const StartRequest &request, int channel, const QString &description, float mass)
{
    VBPositionData &position = shared().positions[channel];
    neighbours::remote().ClearDirectMode(channel);
    position.Mass = mass;
    position.SMRFlag = 0;
    position.ID = *shared().userId;
    link::SleepSeconds(0.012f);
    link::SendRelayDefault(channel);

    enterOptions(request, position, shared().positionExts[channel]);
    SetChannelProcName(channel, request.PName);
    SetChannelProcDesc(channel, description);
    SetChannelDataFileName(channel, request.TName + "." + base::FormatChannelNumber(channel));
    SetChannelComment(channel, request.TestComment);
    // The test can do without this copy: its data file holds another.
    if (const Result<void> copied = copyProcedure(channel); !copied)
        qCWarning(lcStart).noquote() << copied.error();
    position.Stat = ChannelState::Start;
}

StartResult startSelectedChannels(const StartRequest &request)
{
    const QString description = ProcFileDescription(request.PName);
    StartResult result = StartResult::Accepted;
    int prepared = 0;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!isSelected(channel))
            continue;
        if (shared().positions[channel].ID != 0)
            return ReportStartError(
                request, {StartResult::ChannelInUse, QString("Channel %1 is in use.").arg(channel + 1)});
        const std::optional<float> mass = massFor(request);
        if (!mass) {
            result = ReportStartError(request, {StartResult::InvalidMass, "Invalid entry."});
            break;
        }
        // The tester went on while the operator was being asked.
        if (!isSelected(channel))
            continue;
        prepareChannel(request, channel, description, *mass);
        ++prepared;
    }
    if (prepared == 0)
        return ReportStartError(request,
                                {StartResult::NoChannels, "No Channels were selected to be started."});
    *shared().startPending = wordTrue;
    return result;
}

StartRequest unpack(const TStartTestParams &params)
{
    using platform::fieldText;
    return {.channel = params.subChNr,
            .kind = params.StartOption,
            .subName = fieldText(params.subName),
            .TestComment = fieldText(params.TestComment),
            .CANprof = fieldText(params.CANprof),
            .CANpos = params.CANpos,
            .VDivLoR = params.VDivLoR,
            .VDivHiR = params.VDivHiR,
            .ParallelR = params.ParallelR,
            .RegimeProcName = fieldText(params.RegimeProcName),
            .RegimeName = fieldText(params.RegimeName),
            .AbsTRepAlign = params.AbsTRepAlign != 0,
            .Lost2ndBoardsFlags = params.Lost2ndBoardsFlags,
            .VGain = params.VGain,
            .ChamberNum = params.ChamberNum,
            .UseSpecCap = params.UseSpecCap != 0,
            .Mass = params.Mass,
            .Crate = params.Crate,
            .TotCycles = params.TotCycles,
            .StartCycle = params.StartCycle,
            .PName = fieldText(params.PName),
            .TName = fieldText(params.TName)};
}

} // namespace

StartResult StartTestOnChannels(StartRequest request)
{
    for (QString *text : {&request.subName, &request.TestComment, &request.CANprof, &request.RegimeProcName,
                          &request.RegimeName, &request.PName, &request.TName})
        *text = platform::trim(*text);
    if (request.TName.compare("RANDOM", Qt::CaseInsensitive) == 0)
        request.TName = MakeRandomTestName();

    if (const std::optional<Objection> objection = checkRequest(request))
        return ReportStartError(request, *objection);
    return startSelectedChannels(request);
}

extern "C" void StartTestDLL(const TStartTestParams *params)
{
    base::guarded(Place::StartTestDLL, [&]() -> Result<void> {
        if (!params)
            return failure("StartTestDLL was called without a start record.");
        StartTestOnChannels(unpack(*params));
        return {};
    });
}

} // namespace engine::start
