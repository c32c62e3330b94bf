#pragma once

#include "platform/time/moment.h"
#include "records/channelstate.h"
#include "records/status.h"

#include <QString>

#include <array>
#include <vector>

// A production line's test station: batches (kanbans) of cells are tested on the tester's first eight
// channels.
namespace engine::customer::vesk {

inline constexpr int channelCount = 8;
inline constexpr int auxInputs = 4;
inline constexpr quint8 beforeFirstStep = 127;

// In SI units.
struct Average {
    float sum = 0;
    int count = 0;
};

struct Measurements {
    Average Voltage;
    std::array<Average, auxInputs> AuxV;
    Average Chg_Cap, Dis_Cap, AC_IMP, ESR, INJ_LKG, SD_LKG;
};

struct TVESKTestData {
    QString TrackingNo;
    bool Empty = false;                // for this test
    bool Bad = false;                  // until somebody says otherwise
    QString Fail;                      // the first measurement that failed
    platform::DateTime Time_Stamp = 0; // of the test's start; 0: the program has not followed it from there
    quint8 OutB = 0;
    Measurements measured;
    // Data points. No step is finished before the first one that the program has followed.
    records::VBchInfoType StepStartChanStat{.Step = beforeFirstStep}, LastChanStat{.Step = beforeFirstStep};

    bool isUsable() const { return !Empty && !Bad; }
    bool holdsCell() const { return isUsable() && !TrackingNo.isEmpty(); }
};

enum class DigitalOutputs { Normal = 0, ByteOutput = 1 };

struct TSetupData {
    int TesterNumber = 0;
    int AB_switch_time = 15;          // minutes
    QString AdmPassword, EngPassword; // as the file keeps them; empty: the installation's default
    bool NoArchiveFile = false;
    bool EngAccess = false;
    QString XMLPath;
    DigitalOutputs DigOutOption = DigitalOutputs::Normal;
    int BarcodeWaitTime = 350; // ms
    bool isLoaded = false;
};

enum GridLayout : int { NoLayout = -1, OneRow = 0, TwoRows = 1 };

struct TTestConfig {
    QString PartNo;      // the Test Script #
    QString TestProc;    // with its extension
    QString TrackSource; // "SCAN", or the prefix of generated tracking numbers
    int Layout = NoLayout;
    bool Approved = false;
    bool Kanban = false; // needs a Kanban #
};

struct Kanban {
    QString PartNo; // the Test Script #
    QString LOTID;  // the Part #
    QString TestProc, TestProcDesc, KanbanName;
    platform::DateTime StartLOTDateTime = 0;
};

enum class Mode { Production = 0, Administrator = 1, Engineering = 2 };

inline constexpr int ticksAfterStop = 3;

struct Station {
    TSetupData SetupData;
    std::vector<TTestConfig> TestConfig;
    quint32 StatusData_StartCount = 0;
    Mode AdminMode = Mode::Production;

    Kanban ActiveLOT;
    TTestConfig ActiveTestConfig;
    std::array<TVESKTestData, channelCount> VESKTestData;
    QString summaryName; // of the test that has not been finished
    int PendingStop = 0; // ticks
    bool isFinishing = false;

    bool hasKanban() const { return !ActiveLOT.LOTID.isEmpty(); }
    bool isInProduction() const { return AdminMode == Mode::Production; }
    bool scansTrackingNumbers() const
    {
        return ActiveTestConfig.TrackSource.compare(u"SCAN", Qt::CaseInsensitive) == 0;
    }
};

records::ChannelState stateOf(int channel); // NotApplicable for one that the tester lacks
// A completed test of which a part was not followed has neither passed nor failed.
bool hasPassed(const TVESKTestData &cell, int channel);
bool AllChannelsAvailable();
bool TestFinished(const Station &station);
double LongestTestTime(); // seconds

// The next one after `channel`, all the way round; `channel` itself when there is no other.
int nextUsableChannel(const Station &station, int channel);
void ClearTestData(Station &station);

QString testerNumberText(const Station &station);
QString stampText(platform::DateTime time);

} // namespace engine::customer::vesk
