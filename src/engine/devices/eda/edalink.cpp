#include "engine/devices/eda/edalink.h"

#include "engine/base/events/guard.h"
#include "engine/devices/fra/analyzerwindow.h"
#include "engine/devices/fra/datapoint.h"
#include "engine/link/polling/schedule.h"
#include "engine/link/wire/requests.h"
#include "platform/files/files.h"

namespace engine::devices::eda {
namespace {

using namespace std::chrono_literals;
using fra::Comm;
using link::Outcome;
using records::MsgType;

constexpr int heartbeatPlace = 1502;
constexpr auto heartbeat = 200ms, heartbeatOfDownload = 1000ms;
constexpr auto commandTimeOut = 200ms, pollTimeOut = 500ms;
constexpr auto stepInterval = 2s, recoveryTime = 5s, lostResetInterval = 10s, startTimeOut = 30s;
constexpr int ticksBetweenDisplays = 5;

Comm commOf(Outcome outcome)
{
    switch (outcome) {
    case Outcome::Status:
        return Comm::Ok;
    case Outcome::DataPoint:
        return Comm::DataPoint;
    case Outcome::TimeOut:
    case Outcome::BoardDown:
        return Comm::NoReply;
    case Outcome::WantsFirmware:
        return Comm::Download;
    case Outcome::TransmitFailed:
        return Comm::NotConfirmed;
    default:
        return Comm::Error;
    }
}

} // namespace

TTrevikEDAForm::TTrevikEDAForm() : CalInfo(LoadCalibration())
{
    HeartBeatTimer.callOnTimeout(
        [this] { base::guarded(heartbeatPlace, [this] { HeartBeatTimerTimer(); }); });
    link::setEdaBoardDriven(true);
}

TTrevikEDAForm::~TTrevikEDAForm()
{
    link::setEdaBoardDriven(false);
}

void TTrevikEDAForm::Init()
{
    SendResetSequence(ResetCommand::Start);
    HeartBeatTimer.start(base::paced(heartbeat));
}

void TTrevikEDAForm::CloseIt()
{
    HeartBeatTimer.stop();
    m_wire.clear();
    m_resetsUnderWay = 0;
    ResetIT();
    m_wire.finish();
}

void TTrevikEDAForm::ResetIT()
{
    SendResetSequence(ResetCommand::Reset);
}

bool TTrevikEDAForm::Resetting() const
{
    return isSendingReset() || !ResetTime.hasRun(recoveryTime);
}

void TTrevikEDAForm::SetMux(int TestChan, int MuxChan)
{
    m_isReset = false;
    PresentTestChannel = TestChan;
    PresentMuxChannel = MuxChan;
    sendStep(EDA_Cmds.select(MuxChan));
}

Result<bool> TTrevikEDAForm::LoadTest(int MuxChan, const QString &ProcName)
{
    if (!Step1Time.hasRun(stepInterval))
        return false;
    return platform::readFile(ProcName).and_then([&](const QByteArray &content) -> Result<bool> {
        if (content.size() < qsizetype(sizeof EDA_FileData))
            return failure(QString("\"%1\" is cut short. Save it again in the editor.").arg(ProcName));
        EDA_FileData = platform::valueAt<formats::EdaFile>(content);
        PresentMuxChannel = MuxChan;
        sendStep(EDA_Cmds.load(EDA_FileData.EDA_GenCmd));
        return true;
    });
}

bool TTrevikEDAForm::StartTest()
{
    if (!Step1Time.hasRun(stepInterval))
        return false;
    EDAStat.CommandedAmp = EDA_FileData.EDA_Cmd.Amplitude;
    sendStep(EDA_Cmds.startMeasurement(EDA_FileData.EDA_Cmd));
    m_wire.then([this] {
        EDAresponse_ack = isSendingReset();
        IdleTime.restart();
        m_lastPoint.reset();
    });
    return true;
}

void TTrevikEDAForm::transact(const MsgType &message, std::chrono::milliseconds timeOut,
                              std::function<void(const link::PostedReply &)> takeReply)
{
    m_wire.until([=, request = std::optional<link::PostedRequest>()]() mutable {
        if (!request)
            request.emplace(message, timeOut);
        const std::optional<link::PostedReply> reply = request->takeReply();
        if (reply && takeReply)
            takeReply(*reply);
        return reply.has_value();
    });
}

void TTrevikEDAForm::SendCommandBlock(const MsgType &message)
{
    transact(message, commandTimeOut);
}

void TTrevikEDAForm::sendStep(const MsgType &message)
{
    Step1Time.restart();
    transact(message, commandTimeOut, [this](const link::PostedReply &) { Step1Time.restart(); });
}

void TTrevikEDAForm::SendResetSequence(ResetCommand first)
{
    EDAresponse_ack = m_isReset = true;
    ++m_resetsUnderWay;
    SendCommandBlock(EDA_Cmds.reset(first));
    SendCommandBlock(EDA_Cmds.acknowledge());
    m_wire.pause(1s);
    SendCommandBlock(EDA_Cmds.continueReset());
    m_wire.pause(500ms);
    SendCommandBlock(EDA_Cmds.deselectAll());
    m_wire.then([this] {
        ResetTime.restart();
        --m_resetsUnderWay;
    });
}

void TTrevikEDAForm::HeartBeatTimerTimer()
{
    if (Timer1S++ == ticksBetweenDisplays) {
        Timer1S = 0;
        UpdateDisplay();
    }
    if (!m_wire.isIdle() || (link::isAnalyzerBusy() && !LastPing.hasRun(heartbeatOfDownload)))
        return;
    LastPing.restart();
    MsgType PollMsg;
    link::BuildPollMessage(link::edaBoardNumber, PollMsg);
    transact(PollMsg, pollTimeOut, [this](const link::PostedReply &reply) { takePollReply(reply); });
}

void TTrevikEDAForm::takePollReply(const link::PostedReply &reply)
{
    const bool carriesState = reply.outcome == Outcome::Status || reply.outcome == Outcome::DataPoint;
    if (carriesState && reply.data.size() < qsizetype(offsetof(TEDA_Recv, Raw)))
        return; // cut short; the next poll asks again

    m_status.CommStatus = commOf(reply.outcome);
    if (reply.outcome == Outcome::Status)
        HandleStatusReply(platform::valueAt<TEDA_Recv>(reply.data));
    else if (reply.outcome == Outcome::DataPoint)
        HandleDataReply(platform::valueAt<TEDA_Recv>(reply.data));
    else if (reply.outcome == Outcome::WantsFirmware)
        StartDownload();

    if (link::isAnalyzerBusy())
        m_status.CommStatus = Comm::Download;
    updateMachineStatus(m_status, EDAStat.EDA_Recv);
    if (carriesState && !link::isAnalyzerBusy())
        noticeLostCommand();
    if (fra::AnalyzerWindow *shown = window())
        shown->blink(hasReplies(m_status.CommStatus));
}

void TTrevikEDAForm::noticeLostCommand()
{
    // A board may tell of its last point until it has the next, also of one from the sweep before.
    const bool isBehindPoint = m_lastPoint && EDAStat.EDA_Recv.stat3 == BoardState::DataPointReceived;
    if (!isAtRest() || isBehindPoint || EDAresponse_ack)
        IdleTime.restart();
    if (IdleTime.hasRun(startTimeOut))
        m_status.CommStatus = Comm::NotConfirmed;
    else if (m_isReset && !isAtRest() && !isSendingReset()
             && ResetTime.hasRun(lostResetInterval)) // each reset holds back all analyzers
        ResetIT();
}

bool TTrevikEDAForm::isAtRest() const
{
    return m_status.MachineStatus == fra::Machine::Idle && EDAStat.EDA_Recv.stat3 != BoardState::Active;
}

void TTrevikEDAForm::HandleDataReply(TEDA_Recv reply)
{
    if (CalInfo)
        ApplyCalibration(reply, *CalInfo, PresentMuxChannel);
    EDAStat.EDA_Recv = reply;
    EDAStat.DataPoint = true;

    const records::TFRADataPoint point = pointOf(reply);
    // The board repeats a point whose acknowledgement it has missed.
    const bool isRepeated = m_lastPoint && platform::bytesOf(*m_lastPoint) == platform::bytesOf(point);
    if (reply.stat3 == BoardState::Complete) {
        EDAresponse_ack = true;
    } else if (reply.hasNewPoint == 1 && !EDAresponse_ack && !isRepeated) {
        fra::WriteDataPoint(PresentTestChannel, point);
        m_lastPoint = point;
    }
    UpdateDisplay();
    SendCommandBlock(EDA_Cmds.acknowledge());
}

void TTrevikEDAForm::Show()
{
    m_window.open([] { return new fra::AnalyzerWindow("TrevikEDAForm", "Trevik EDA"); }, Qt::NonModal);
    UpdateDisplay();
}

fra::AnalyzerWindow *TTrevikEDAForm::window() const
{
    return m_window.window<fra::AnalyzerWindow>();
}

void TTrevikEDAForm::UpdateDisplay()
{
    fra::AnalyzerWindow *shown = window();
    if (shown && link::isAnalyzerBusy())
        shown->showState("Downloading DSP", Qt::red);
    else if (shown)
        showReadings(*shown, EDAStat, m_status.CommStatus);
}

} // namespace engine::devices::eda
