#include "engine/devices/eda/edalink.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/state/shared.h"
#include "engine/devices/eda/segments.h"
#include "engine/devices/fra/analyzerwindow.h"
#include "engine/link/commands/filetransfer.h"
#include "engine/link/polling/waiting.h"
#include "platform/oneof.h"

#include <QLineEdit>

namespace engine::devices::eda {
namespace {

using namespace std::chrono_literals;

enum Event {
    BootProgramEvent = 3,
    InitializingEvent = 200,
    StartingDspEvent = 201,
    ReadyEvent = 202,
    LoadingSegmentEvent = 203,
    SendingSegmentEvent = 204,
};
enum BootState : u8 { DspStarted = 2, DspInitializing = 3 };

constexpr int downloadPlace = 1503;

platform::DateTime &EDADownloadTime()
{
    return *base::shared().analyzerHeartbeat;
}

} // namespace

void TTrevikEDAForm::HandleStatusReply(const TEDA_Recv &reply)
{
    EDAStat.EDA_Recv = reply;
    switch (DownloadStat) {
    case Download::Unknown:
        if (reply.replyClass == link::replyClassMask)
            DownloadStat = Download::Running;
        break;
    case Download::BootProgramSent:
        if (platform::isOneOf(reply.bootState, DspStarted, DspInitializing)) {
            DownloadStat = Download::Running;
        } else {
            SendCommandBlock(EDA_Cmds.loadSegments());
            DownloadStat = Download::LoadingSegments;
        }
        break;
    case Download::LoadingSegments:
        continueDownload(reply);
        break;
    case Download::Running:
        EDAStat.DataPoint = false;
        EDADownloadTime() = 0;
    }
}

void TTrevikEDAForm::StartDownload()
{
    if (!sendFile(SplitDSPImage().and_then(
            [] { return link::fileFrames(link::edaBoardNumber, bootProgramPath()); })))
        return;
    m_wire.then([this] {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = BootProgramEvent,
                              .Brd = link::edaBoardNumber});
        link::ShowStatusText("Downloading EDA PB");
        if (fra::AnalyzerWindow *shown = window()) {
            shown->showState("Downloading PB", Qt::red);
            shown->CommentEdit->clear();
        }
    });
    m_wire.pause(200ms).then([this] {
        DownloadStat = Download::BootProgramSent;
        LastSegment = 0;
        EDADownloadTime() = platform::now();
        CalInfo = LoadCalibration();
    });
}

void TTrevikEDAForm::continueDownload(const TEDA_Recv &reply)
{
    const int wanted = reply.wantedSegment, loading = reply.loadingSegment;
    if (reply.bootState == DspInitializing && LastSegment == segmentCount) {
        announce(InitializingEvent, "EDA initializing");
        DownloadStat = Download::Running;
    } else if (wanted == TEDA_Recv::noSegment && loading == 0) {
        announce(StartingDspEvent, "Downloading DSP Complete. Starting DSP");
        SendCommandBlock(EDA_Cmds.startDsp());
        m_wire.then([this] {
            announce(ReadyEvent, "EDA Ready to Send Commands");
            DeleteDSPSegments();
        });
    } else if (wanted == 0 && loading != TEDA_Recv::noSegment) {
        announce(LoadingSegmentEvent, QString("Loading DSP segment %1").arg(loading), loading);
    } else if (wanted >= 1 && wanted <= segmentCount && wanted != LastSegment) {
        sendSegment(wanted);
    }
}

void TTrevikEDAForm::sendSegment(int segment)
{
    announce(SendingSegmentEvent, QString("Downloading EDA DSP segment %1").arg(segment), segment);
    LastSegment = segment;
    sendFile(link::fileFrames(link::edaBoardNumber, segmentPath(segment)));
    m_wire.then([] { EDADownloadTime() = platform::now(); });
}

// The board goes on asking for what can't be read, which is told once.
bool TTrevikEDAForm::sendFile(const Result<std::vector<records::MsgType>> &frames)
{
    if (!frames) {
        if (std::exchange(m_lastFileFailure, frames.error()) != frames.error()) {
            const QString sentence = "The EDA board needs its programs. " + frames.error();
            base::reportFailure(downloadPlace, sentence);
            base::ShowSafeMessage(sentence);
        }
        return false;
    }
    constexpr std::chrono::milliseconds interval(link::blockIntervalMs);
    const auto block = std::make_shared<base::Stopwatch>();
    for (const records::MsgType &frame : *frames) {
        m_wire.then([block] { block->restart(); });
        transact(frame, interval);
        m_wire.until([block, interval] { return block->hasRun(interval + 1ms); });
    }
    return true;
}

void TTrevikEDAForm::announce(int event, const QString &text, int segment)
{
    link::ShowStatusText(text);
    if (fra::AnalyzerWindow *shown = window())
        shown->CommentEdit->setText(text);
    base::ReportSysEvent({.SysEventType = base::EventType::Normal, .SysEventID = event, .P1 = segment});
}

} // namespace engine::devices::eda
