/*
 * Loads a station's settings and queues and carries out what the operator does to them: queueing,
 * reordering and stopping measurements. LoadSystem comes first, because it sizes FRAStat and
 * FRAWork, which the other methods and the heartbeat index by unit. Changes to a queue end in
 * workChanged, which renumbers it, saves it and redraws the grid. Failures go through orTell,
 * which the caller acts on, or through report, after which the work goes on.
 */
#include "fralib/station/engine.h"

#include "fralib/files/config.h"
#include "fralib/station/readouts.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"

namespace fralib {
namespace {

constexpr std::chrono::milliseconds heartbeat{100};
constexpr int afterQueueingMs = 100, beforeArchivingMs = 20;
constexpr QStringView fCalName = u"$FCAL$";

// The detail goes to the log and the plain sentence to the operator, at every failure; report
// holds back repeats.
bool orTell(const Result<void> &outcome, const QString &sentence)
{
    if (!outcome) {
        qWarning().noquote() << outcome.error();
        platform::notify({.text = sentence});
    }
    return outcome.has_value();
}

// StartTest recognises an F Cal by the name's beginning, so the generated part is put behind
// fCalName and not in its place.
QString testNameFor(const QString &typed, platform::DateTime now)
{
    const QString name = platform::trim(typed);
    if (name.toUpper() == "RANDOM")
        return RandomTestName(now);
    if (name.toUpper() == fCalName)
        return fCalName.toString() + '_' + RandomTestName(now);
    return name;
}

} // namespace

QString RandomTestName(platform::DateTime now)
{
    // Times count in days, so one unit of the number is 0.864 s, and two names made within it can
    // be equal. 45000.5 gives 4500050000 and then 4500-05-0000. The later hyphen goes in first, so
    // that it does not shift the place of the earlier one.
    return QString::number(platform::roundTo(now * 100000).value_or(0)).insert(6, '-').insert(4, '-');
}

TFRAEngine::TFRAEngine(TSystemSettings &settings, TUDPForm &link, StationDisplay &display)
    : m_settings(settings), m_link(link), m_display(display)
{
    HeartBeatTimer.setInterval(heartbeat);
    HeartBeatTimer.callOnTimeout([this] { HeartBeatTimerTimer(); });
}

bool TFRAEngine::LoadSystem()
{
    // The directories must be known before the configuration is read, and a failure of either
    // leaves the queues untouched.
    if (!orTell(GetSysDirs(m_settings), "Could not get system directories")
        || !orTell(GetSysConfig(), "Could not get system configuration."))
        return false;
    report(SetSysConfig());
    report(copyChartTemplate(m_settings, m_settings.KVELTemplatePath));
    // A queue that could not be read must not be replaced by an empty one.
    const Result<void> loaded = LoadWork();
    report(loaded);
    ResetFRAStat();
    return loaded.has_value();
}

Result<void> TFRAEngine::GetSysConfig()
{
    // The tables are sized only after a successful read, since the number of units and channels
    // comes from it.
    return readSystemIni(m_settings).map([this] { SetupFRAWork(); });
}

Result<void> TFRAEngine::SetSysConfig()
{
    SetupFRAWork();
    return writeSystemIni(m_settings);
}

void TFRAEngine::SetupFRAWork()
{
    FRAStat.resize(m_settings.FRA.size(), {.PresentChannel = noSlot});
    FRAWork.resize(m_settings.FRA.size());
    for (int unit = 0; unit < m_settings.NumOfFRA(); ++unit) {
        // Slots that stay within the new size keep their contents; a smaller MUXChans drops those
        // at the end.
        FRAWork[unit].resize(m_settings.FRA[unit].MUXChans, freeSlot());
        m_display.SizeWorkGrid(unit, workGridSize(m_settings.FRA[unit].MUXChans));
    }
}

Result<void> TFRAEngine::LoadWork()
{
    for (int unit = 0; unit < m_settings.NumOfFRA(); ++unit) {
        auto table = loadWorkFile(m_settings, unit);
        if (!table)
            return failure(table.error());
        FRAWork[unit] = std::move(*table);
    }
    m_display.RefreshWorkGrid();
    return {};
}

void TFRAEngine::ResetFRAStat()
{
    std::ranges::fill(FRAStat, records::TFRAStat{.PresentChannel = noSlot});
}

void TFRAEngine::StartTest(const QString &TestFileName, const QString &ProcName, const QString &Comment,
                           int FRANum)
{
    const QString name = testNameFor(TestFileName, now());
    WorkTable &table = FRAWork.at(FRANum);
    for (int number = 0; number < std::ssize(table); ++number) {
        TFRAWork &slot = table[number];
        if (slot.Stat != SlotState::Selected)
            continue;
        slot.InFCal = name.startsWith(fCalName, Qt::CaseInsensitive);
        slot.Stat = SlotState::Queued;
        // The queue is ordered by this time, so two slots of a unit must not share one.
        slot.RequestTime = UniqueRequestTime(table, number, now());
        setText(slot.ProcName, ProcName);
        setText(slot.TestName, name);
        setText(slot.Comment, Comment);
        // The slot is filled in before filesOf is given it. Without a data file it is freed again,
        // and the loop goes on with the next selected slot.
        if (!orTell(filesOf(FRANum, number).CreateDataFile(now()), "Could not create the data file."))
            slot = freeSlot();
        workChanged(FRANum);
        platform::sleepMs(afterQueueingMs);
    }
}

void TFRAEngine::moveInQueue(int FRANum, int MuxChan, int places)
{
    WorkTable &table = FRAWork.at(FRANum);
    TFRAWork &slot = table.at(MuxChan);
    // Positions may be out of date, so they are renumbered before one is used to find the
    // neighbour. Swapping the two request times then swaps the places: QueueUp on position 2
    // trades with position 1.
    numberQueue(table);
    const auto other = queuedAt(table, slot.QueuePos + places);
    if (slot.QueuePos == 0 || !other)
        return;
    const records::DateTime time = slot.RequestTime;
    slot.RequestTime = table[*other].RequestTime;
    table[*other].RequestTime = time;
    workChanged(FRANum);
}

void TFRAEngine::StopFRA(int FRANum, int MuxChan)
{
    TFRAWork &slot = FRAWork.at(FRANum).at(MuxChan);
    m_display.CloseLiveChart();
    // Freeing any other slot leaves the controller's measurement running.
    if (MuxChan == FRAStat[FRANum].PresentChannel)
        ResetFRA(FRANum);
    slot.Stat = SlotState::Free;
    slot.RequestTime = 0;
    setText(slot.ProcName, {});
    setText(slot.TestName, {});
    workChanged(FRANum);
    platform::sleepMs(beforeArchivingMs);
    filesOf(FRANum, MuxChan).ArchiveFiles();
}

void TFRAEngine::StopAll(int FRANum)
{
    const int present = FRAStat.at(FRANum).PresentChannel;
    // The present slot goes last, when no other is left in the queue to follow it. With no present
    // slot the number is -1 and the loop stops them all.
    for (int slot = 0; slot < std::ssize(FRAWork[FRANum]); ++slot) {
        if (slot != present)
            StopFRA(FRANum, slot);
    }
    if (hasPresentSlot(FRANum))
        StopFRA(FRANum, present);
}

void TFRAEngine::workChanged(int FRANum)
{
    UpdateQueuePos(FRANum);
    report(saveWorkFile(m_settings, FRANum, FRAWork[FRANum]));
    m_display.RefreshWorkGrid();
}

// A full disk fails every point, and gets one box.
void TFRAEngine::report(const Result<void> &outcome)
{
    // Compared with the last failure shown; a success in between does not clear it, so the same
    // text stays silent until a different one has come.
    if (!outcome && std::exchange(m_lastFailure, outcome.error()) != outcome.error())
        platform::notify({.text = outcome.error(), .severity = platform::Severity::Error});
}

bool TFRAEngine::hasPresentSlot(int FRANum) const
{
    const int slot = FRAStat[FRANum].PresentChannel;
    // Covers both noSlot and a number beyond a table that has since become shorter.
    return slot >= 0 && slot < std::ssize(FRAWork[FRANum]);
}

MeasurementFiles TFRAEngine::filesOf(int FRANum, int Slot) const
{
    // Indexes without a check, so callers make sure of the slot first, with hasPresentSlot where
    // it is the present one.
    return {m_settings, FRANum, Slot, FRAWork[FRANum][Slot]};
}

} // namespace fralib
