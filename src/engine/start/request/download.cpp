#include "engine/start/request/download.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/unserved.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/reload.h"
#include "engine/start/compiler/events.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/files/testfile.h"
#include "engine/start/request/supported.h"
#include "formats/procedure/reader.h"
#include "platform/files.h"
#include "platform/text.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

enum Event : int {
    NoProcedure = 10,
    InvalidChannel = 11,
    TestStillActive = 13,
    NoTestFile = 25,
    ReloadFailed = 26,
    UserLibraryRefused = 34,
};

// Read once, so that what is compiled is what the data file keeps, whoever edits the file meanwhile.
Refusable<ProcedureSource> readProcedure(const QString &path)
{
    if (!platform::fileExists(path))
        return refusal(NoProcedure);
    const Result<QByteArray> content = platform::readFile(path);
    Result<formats::TReadProcFile> reader = content.and_then([](const QByteArray &bytes) {
        return formats::TReadProcFile::fromBytes(bytes, formats::ProcedureVariant::Engine);
    });
    if (!reader)
        return refusal(CompileEvent::CouldNotCompile, reader.error());

    ProcedureSource source{.content = *content};
    for (StepParam row{}; reader->Read000(row);)
        source.rows.push_back(row);
    return source;
}

CompileTarget compileTarget(int channel)
{
    const VBPositionData &position = shared().positions[channel];
    return {.settings = base::settings(),
            .channel = shared().chParms[channel],
            .ext = shared().extParams[channel],
            .board = link::boardOf(channel),
            .rates = {.C = position.CrateVal,
                      .E = position.Erate,
                      .I = position.Irate,
                      .P = position.Prate,
                      .R = position.Rrate,
                      .V = position.Vrate}};
}

// Of a plain start.
chInfoType startingStatus(int channel)
{
    VBPositionData &position = shared().positions[channel];
    const chInfoType status{.Chan = u8(channel), .cycle = position.initCycle};
    position.initCycle = 0;
    return status;
}

Refusable<void> loadChannel(int channel, const ProcedureSource &source, const CompiledProcedure &compiled)
{
    constexpr int compiledProcedure = 1;
    // After the compiler, which names the step that breaks a limit.
    if (const Result<void> watched = link::checkLimitsAreWatched(channel); !watched)
        return refusal(CompileEvent::CouldNotCompile, watched.error());
    chInfoType status = startingStatus(channel);
    if (const Result<void> made = MakeTestFile(channel, source, compiled, status); !made)
        return refusal(NoTestFile, made.error());
    if (const Result<void> loaded = ReloadChannelProcedure(channel); !loaded)
        return refusal(ReloadFailed, loaded.error());
    if (neighbours::exec().TestStartEvent(channel, status.Step, compiledProcedure, i64(status.test_time)) > 0)
        return refusal(UserLibraryRefused);
    return {};
}

Refusable<void> LoadAndDownloadProcedure(int channel)
{
    if (!shared().positions.has(channel))
        return refusal(InvalidChannel);
    if (const Result<void> supported = checkSupported(channel); !supported)
        return refusal(CompileEvent::CouldNotCompile, supported.error());
    const Refusable<ProcedureSource> source = readProcedure(procedurePath(channel));
    if (!source)
        return tl::unexpected(source.error());
    if (const QString active = base::ActiveDataFileMask(channel); !active.isEmpty())
        return tl::unexpected(Refusal{.events = {TestStillActive}, .name = active});

    VBPositionData &position = shared().positions[channel];
    platform::setField(position.datestart, platform::formatDateTime(u"M/d/yyyy", platform::now()));
    position.Flags &= ~1;
    link::SendChannelCommand120(channel, 0);

    return compileProcedure(compileTarget(channel), std::span(source->rows).subspan(1))
        .and_then([&](const CompiledProcedure &compiled) { return loadChannel(channel, *source, compiled); });
}

void tell(const QString &text)
{
    // Nobody sits before the screen of a tester that another program drives.
    if (base::settings().R340_Enabled || IsShellRunning())
        link::ShowStatusText(text);
    else
        base::ShowSafeMessage(text);
}

void report(int channel, const Refusal &refusal)
{
    const QString place =
        QString("Channel %1").arg(channel + 1) + (refusal.step ? QString(", step %1").arg(refusal.step) : "");
    const QString sentence = refusal.sentence.isEmpty() ? QString() : place + ": " + refusal.sentence;
    for (const int &event : refusal.events) {
        reportChannelEvent(channel, {.SysEventType = EventType::Normal,
                                     .SysEventID = event,
                                     .UserID = refusal.name,
                                     .P1 = refusal.step,
                                     .P2 = refusal.detail,
                                     .WinErrorStr = &event == &refusal.events.back() ? sentence : QString(),
                                     .DisplayedEvent = true});
    }
    for (QString text; (text = base::NextRecentSysEventText()) != u"XXXX";)
        tell(text);
    if (!sentence.isEmpty())
        tell(sentence);
}

} // namespace

bool DownloadChannelProcedure(int channel)
{
    Refusable<void> result = refusal("The start failed. The system event log tells why.");
    base::guarded(Place::LoadAndDownloadProcedure, [&] { result = LoadAndDownloadProcedure(channel); });
    if (!result)
        report(channel, result.error());
    return result.has_value();
}

} // namespace engine::start
