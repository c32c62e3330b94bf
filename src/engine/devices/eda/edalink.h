#pragma once

#include "engine/base/timing/sequence.h"
#include "engine/devices/eda/calibration.h"
#include "engine/devices/eda/edastat.h"
#include "engine/link/wire/transport.h"
#include "records/devices/fra.h"
#include "widgets/windows/windowslot.h"

namespace engine::devices::eda {

// The link to the in-house analyzer board. It polls the board, gives it its programs when it asks, and stores
// its points. No call waits: commands go out in order, behind the exchange that is under way.
class TTrevikEDAForm
{
public:
    TTrevikEDAForm();
    ~TTrevikEDAForm();

    void Init();
    void CloseIt(); // waits until the board is reset
    // No point is stored after it.
    void ResetIT();
    void SetMux(int TestChan, int MuxChan);
    // False, and nothing is sent, within two seconds of SetMux, LoadTest or StartTest.
    Result<bool> LoadTest(int MuxChan, const QString &ProcName);
    bool StartTest();

    bool isSendingReset() const { return m_resetsUnderWay > 0; } // the cell may still be connected
    bool Resetting() const;
    bool isAtRest() const; // by its last reply
    const fra::TFRAStatus &status() const { return m_status; }

    void Show();

private:
    enum class Download { Unknown, BootProgramSent, LoadingSegments, Running };

    void transact(const records::MsgType &message, std::chrono::milliseconds timeOut,
                  std::function<void(const link::PostedReply &)> takeReply = {});
    void SendCommandBlock(const records::MsgType &message);
    void sendStep(const records::MsgType &message);
    void SendResetSequence(ResetCommand first);

    void HeartBeatTimerTimer();
    void takePollReply(const link::PostedReply &reply);
    void noticeLostCommand();
    void HandleDataReply(TEDA_Recv reply);
    void UpdateDisplay();
    fra::AnalyzerWindow *window() const;

    // In download.cpp
    void HandleStatusReply(const TEDA_Recv &reply);
    void StartDownload();
    void continueDownload(const TEDA_Recv &reply);
    void sendSegment(int segment);
    bool sendFile(const Result<std::vector<records::MsgType>> &frames);
    void announce(int event, const QString &text, int segment = 0);

    fra::TFRAStatus m_status;
    TEDAStat EDAStat;
    TEDA_Cmds EDA_Cmds;
    formats::EdaFile EDA_FileData;
    std::optional<base::TCalInfo> CalInfo;

    Download DownloadStat = Download::Unknown;
    int LastSegment = 0;
    QString m_lastFileFailure;

    bool EDAresponse_ack = true; // no measurement is under way
    bool m_isReset = true;       // and no cell was selected since
    int PresentTestChannel = -1, PresentMuxChannel = -1;
    std::optional<records::TFRADataPoint> m_lastPoint;
    int m_resetsUnderWay = 0;

    int Timer1S = 0;
    base::Stopwatch Step1Time, ResetTime, IdleTime, LastPing;
    base::Sequence m_wire;
    QTimer HeartBeatTimer;
    widgets::WindowSlot m_window;
};

} // namespace engine::devices::eda
