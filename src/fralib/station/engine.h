#pragma once

#include "fralib/files/datafile.h"
#include "fralib/link/udpform.h"
#include "fralib/station/display.h"
#include "platform/time/datetime.h"

#include <QTimer>

namespace fralib {

QString RandomTestName(platform::DateTime now);

// The measurement manager of a stand-alone station. All of it runs on the thread of its heartbeat, which
// waits for the controllers. Units and slots count from 0.
class TFRAEngine
{
public:
    TFRAEngine(TSystemSettings &settings, TUDPForm &link, StationDisplay &display);

    bool LoadSystem();
    Result<void> GetSysConfig();
    Result<void> SetSysConfig();
    void SetupFRAWork();

    void HeartBeatTimerTimer();

    // Queues a measurement on every selected slot.
    void StartTest(const QString &TestFileName, const QString &ProcName, const QString &Comment, int FRANum);
    void UpdateQueuePos(int FRANum) { numberQueue(FRAWork.at(FRANum)); }
    void QueueUp(int FRANum, int MuxChan) { moveInQueue(FRANum, MuxChan, -1); }
    void QueueDown(int FRANum, int MuxChan) { moveInQueue(FRANum, MuxChan, +1); }

    void ResetFRA(int FRANum);
    // Frees the slot and archives its files.
    void StopFRA(int FRANum, int MuxChan);
    void StopAll(int FRANum);
    Reply SuspendFRA(int FRANum) { return m_link.Suspend(FRANum); }
    Reply ResumeFRA(int FRANum) { return m_link.Resume(FRANum); }

    std::vector<records::TFRAStat> FRAStat;
    std::vector<WorkTable> FRAWork;
    QTimer HeartBeatTimer; // the station starts it
    std::function<platform::DateTime()> now = platform::now;

private:
    enum StartStep { Load = 0, Start = 1 };
    static constexpr int noSlot = -1;

    Result<void> LoadWork();
    void ResetFRAStat();
    void moveInQueue(int FRANum, int MuxChan, int places);
    // Renumbers the queue, saves it and shows it.
    void workChanged(int FRANum);
    void report(const Result<void> &outcome);

    void ProcessDataPoint(int FRANum);
    void StoreDataPoint(int FRANum);
    void UploadWaveform(int FRANum);
    void Requeue(int FRANum);

    void Supervise(int FRANum);
    void finishMeasurement(int FRANum);
    void recoverFromProblem(int FRANum);
    void StartNext(int FRANum);
    bool takeStartStep(int FRANum);

    bool hasPresentSlot(int FRANum) const;
    void setPresentSlot(int FRANum, SlotState state);
    MeasurementFiles filesOf(int FRANum, int Slot) const;

    TSystemSettings &m_settings;
    TUDPForm &m_link;
    StationDisplay &m_display;
    int Timer1S = 0;
    QString m_lastFailure;
};

} // namespace fralib
