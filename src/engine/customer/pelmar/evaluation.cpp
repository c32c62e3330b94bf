#include "engine/customer/pelmar/evaluation.h"

#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/timing/clocks.h"
#include "engine/customer/pelmar/verdict.h"
#include "engine/customer/places.h"
#include "engine/link/polling/decoding.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/fieldvalues.h"
#include "engine/link/vocabulary.h"
#include "engine/start/request/pendingstart.h"
#include "formats/datafile/readdatafile.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/procedures/rows.h"
#include "records/procedures/stepparam.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <QScopedValueRollback>
#include <QTimer>

#include <future>

namespace engine::customer {
namespace {

using base::shared;
using enum records::ChannelState;

constexpr int endedByFunction = 164;

struct Point {
    int step = noStep; // none in a subroutine, which counts with the step that has called it
    quint8 RF2 = 0;
    double volts = 0, amperes = 0, ampHours = 0;
    std::optional<double> battery; // in the step that judges it; no number where the register gave no reading
};

// A long test's data file is read aside, one after the other. The points that come meanwhile wait for it.
struct RecordedPoints {
    ~RecordedPoints() { stop.request_stop(); }

    quint32 before = 0; // the record at which the reading ends
    std::stop_source stop;
    std::future<TPelmarData> evaluated; // valid from its turn on
    std::vector<Point> later;
};

void takeOverRecordedPoints();

struct Evaluations {
    Evaluations() { timer.callOnTimeout(takeOverRecordedPoints); }

    base::Array<TPelmarData> channels;
    std::map<int, RecordedPoints> recorded; // by channel
    QTimer timer;                           // runs while any are being read
    bool UpdatingPelmarData = false;
};

constinit UnitOf<Evaluations> state;

bool isPelmar()
{
    return base::settings().Special_GUI == records::PelmarGui;
}

// A board that was out of reach says nothing of its battery until it has replied.
bool givesNoReading(int board, int position, int field)
{
    const records::TSMBPosStatus &status = link::smbStatusOf(board, position);
    return status.FieldStat[field] == link::GoodField ? status.State != 0
                                                      : status.FieldStat[field] != link::NotYetRead;
}

std::optional<double> smbReading(int channel, const QString &name)
{
    const int board = shared().positions[channel].SMBbrd - 1;
    const int position = shared().positions[channel].SMBpos;
    if (board < 0 || link::smbGeneration(board) == 0)
        return std::nullopt;
    const auto fields = link::fieldsOf(link::smbSetupOf(board, position));
    for (int field = 0; field < std::ssize(fields); ++field) {
        if (platform::trimmedText(fields[field].FieldName).toUpper() != name)
            continue;
        if (link::isSmbFieldRead(board, position, field))
            return link::SmbFieldValue(board, position, field);
        return givesNoReading(board, position, field)
                   ? std::optional(std::numeric_limits<double>::quiet_NaN())
                   : std::nullopt;
    }
    return std::nullopt;
}

// What one data point adds to a test's evaluation. Every criterion sees it, also where their steps adjoin.
class PointEvaluation
{
public:
    PointEvaluation(const Point &point, TPelmarData &data) : m_point(point), m_data(data) {}

    void run()
    {
        followBattery();
        followResistance();
        followToStepEnd(m_data.Capacity, m_point.ampHours);
        followToStepEnd(m_data.Voltage, m_volts);
        followPassStep();
        if (m_step == m_data.FinalEndStep.Step && !m_data.FinalEndStep.Calculated)
            giveVerdict(m_data);
        m_data.LastStep = m_step;
        m_data.LastRF2 = m_point.RF2;
        m_data.LastVoltage = m_volts;
    }

private:
    void judge(PelmarCriterion &criterion)
    {
        criterion.Calculated = true;
        criterion.Passed = !(criterion.Oper == u'>' && criterion.Value > criterion.Reading)
                           && !(criterion.Oper == u'<' && criterion.Value < criterion.Reading);
        m_data.hasFailed |= !criterion.Passed;
    }

    void followBattery()
    {
        auto &battery = m_data.SMB;
        if (battery.hasFailed()) // its reading stays, whatever comes while the jump is under way
            return;
        if (m_step != battery.Step)
            return leaveBattery();
        if (!m_point.battery) {
            battery.isUnseen = true;
        } else if (std::isnan(*m_point.battery)) {
            battery.isSilent = true;
        } else {
            battery.Reading = float(*m_point.battery);
            judge(battery);
        }
    }

    // A battery that has never answered is no good one.
    void leaveBattery()
    {
        auto &battery = m_data.SMB;
        const bool wasUnseen = std::exchange(battery.isUnseen, false);
        if (std::exchange(battery.isSilent, false) && !wasUnseen && !battery.Calculated)
            battery.Calculated = m_data.hasFailed = true;
    }

    void followResistance()
    {
        enum StepsBefore { Judging, AfterLoad, UnderLoad, BeforeLoad };
        auto &dcir = m_data.DCIR;
        const int stepsBefore = dcir.Step - m_step;
        if (stepsBefore == BeforeLoad) {
            dcir.V1 = m_volts;
        } else if (stepsBefore == UnderLoad) {
            dcir.V2 = m_volts;
            dcir.I2 = float(m_point.amperes);
        } else if (stepsBefore == AfterLoad) {
            dcir.V3 = m_volts;
        } else if (stepsBefore == Judging && !dcir.Calculated) {
            dcir.Calculated = true;
            if (dcir.I2 > 0) {
                dcir.Reading = ((dcir.V1 + dcir.V3) / 2 - dcir.V2) / dcir.I2;
                judge(dcir);
            }
        }
    }

    void followToStepEnd(PelmarCriterion &criterion, double reading)
    {
        if (criterion.Step == noStep)
            return;
        if (m_step == criterion.Step)
            criterion.Reading = float(reading);
        else if (m_data.LastStep == criterion.Step && !criterion.Calculated)
            judge(criterion);
    }

    void followPassStep()
    {
        auto &pass = m_data.PassStep;
        if (m_step == pass.Step)
            pass.Passed = true;
        else if (!pass.Passed && pass.Step != noStep && pass.Step < m_step && !m_data.NotPassed.Calculated)
            m_data.NotPassed = {.Calculated = true, .RF2 = m_data.LastRF2, .Voltage = m_data.LastVoltage};
    }

    const Point &m_point;
    TPelmarData &m_data;
    const int m_step = m_point.step != noStep ? m_point.step : m_data.LastStep;
    const float m_volts = float(m_point.volts);
};

std::vector<formats::StepParamStr> rowsOf(const formats::TReadDataFile &file)
{
    std::vector<formats::StepParamStr> rows(1);
    for (formats::StepParamStr row; file.GetTestStepStr(int(rows.size()), row) == formats::Delivered;)
        rows.push_back(row);
    return rows;
}

TPelmarData withPointsIn(const QString &path, TPelmarData data, quint32 before, const std::stop_token &stop)
{
    formats::TReadDataFile file(path);
    int section = -1, failedSection = -1;
    for (formats::TTimeData point; !stop.stop_requested()
                                   && file.LoadNextTimeData(point) == formats::Delivered
                                   && point.RecNum < before;) {
        const bool isOfSubroutine = point.SubLevelStr.contains(u'.');
        if (file.headerIndex() != std::exchange(section, file.headerIndex()) && !isOfSubroutine)
            takeCriteria(data, rowsOf(file));
        PointEvaluation({.step = isOfSubroutine ? noStep : point.StepNum - 1,
                         .RF2 = point.EndCode,
                         .volts = point.Voltage,
                         .amperes = std::abs(point.Current),
                         .ampHours = point.Capacity},
                        data)
            .run();
        if (std::exchange(data.hasFailed, false))
            failedSection = section;
    }
    data.hasFailed = failedSection == file.headerIndex(); // behind a change the test goes on
    data.knowsItsFile = true;
    return data;
}

// Follows the points that an earlier run of the program has followed already. The battery's own readings are
// not judged again.
void followRecordedPoints(int channel, quint32 before)
{
    state->recorded[channel].before = before;
    state->timer.start(20);
}

// What only the program's last run has followed.
bool hasEarlierPoints(int channel, quint32 before)
{
    const TPelmarData &data = PelmarData(channel);
    return data.LastStep == noStep && before > 1 && !data.knowsItsFile && !state->recorded.contains(channel);
}

bool isInSubroutine(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    return position.SubLvl > bool(position.Flags & records::waveformRunsFlag);
}

// The test's procedure, or the step in which it stands.
bool isBeingChanged(int channel)
{
    const start::PendingStart &request = start::pendingStart(channel);
    return request.advanced.AdvStart || request.kind == records::StartKind::SuspendModifyResume;
}

// From wherever it has got to. The jump is lost where the channel has left that step, stands, or has lost its
// board.
void sendToEnd(int channel)
{
    TPelmarData &data = PelmarData(channel);
    const records::VBchInfoType &status = shared().status[channel];
    if (!data.hasFailed || !link::runs(link::modeOf(status)))
        return;
    // A subroutine returns from its own.
    const int end = isInSubroutine(channel) ? criteriaOf(base::procRows(channel).text).FinalEndStep.Step
                                            : data.FinalEndStep.Step;
    data.sentToEndUs = base::PerfCounterUs();
    ChForceStepFromToDLL(channel, status.Step + 1, end == noStep ? records::maxProcedureSteps : end + 1,
                         endedByFunction, 0);
}

Result<void> storeVerdict(int channel)
{
    const TPelmarData &data = PelmarData(channel);
    return data.FinalEndStep.Calculated ? MakePelmarFile(channel, data) : Result<void>();
}

Result<void> followLastPoint(int channel)
{
    const records::VBchInfoType status = shared().status[channel];
    TPelmarData &data = PelmarData(channel);
    const bool isOwnStep = !isInSubroutine(channel);
    const Point point{.step = isOwnStep ? status.Step : noStep,
                      .RF2 = status.RF2,
                      .volts = link::ChannelVoltage(channel, status),
                      .amperes = link::ChannelCurrent(channel, status),
                      .ampHours = link::ChannelAmpHours(channel, status),
                      .battery = isOwnStep && status.Step == data.SMB.Step ? smbReading(channel, data.SMB.ID)
                                                                           : std::nullopt};
    if (hasEarlierPoints(channel, status.Rec_Number))
        followRecordedPoints(channel, status.Rec_Number);
    if (const auto recorded = state->recorded.find(channel); recorded != state->recorded.end()) {
        recorded->second.later.push_back(point);
        return {};
    }
    const bool hadFailed = data.hasFailed, hadVerdict = data.FinalEndStep.Calculated;
    PointEvaluation(point, data).run();
    if (!hadFailed && !link::isOfThePast(channel)) // or it has long left that step
        sendToEnd(channel);
    return hadVerdict ? Result<void>() : storeVerdict(channel);
}

void readNext()
{
    auto &[channel, next] = *state->recorded.begin();
    next.evaluated = std::async(std::launch::async, withPointsIn, base::findActiveDataFile(channel),
                                PelmarData(channel), next.before, next.stop.get_token());
}

void takeOverRecordedPoints()
{
    using namespace std::chrono_literals;
    if (state->recorded.empty())
        return state->timer.stop();
    if (state->UpdatingPelmarData)
        return;
    const QScopedValueRollback updating(state->UpdatingPelmarData, true);
    const auto reading =
        std::ranges::find_if(state->recorded, [](const auto &each) { return each.second.evaluated.valid(); });
    if (reading == state->recorded.end()) {
        if (!base::guarded(Place::PelmarEvaluation, readNext))
            state->recorded.erase(state->recorded.begin());
        return;
    }
    if (reading->second.evaluated.wait_for(0s) != std::future_status::ready)
        return;
    const auto recorded = state->recorded.extract(reading);
    base::guarded(Place::PelmarEvaluation, [&]() -> Result<void> {
        const int channel = recorded.key();
        PelmarData(channel) = recorded.mapped().evaluated.get();
        LoadPelmarData(channel); // its procedure may have changed behind those points
        for (const Point &point : recorded.mapped().later)
            PointEvaluation(point, PelmarData(channel)).run();
        return recorded.mapped().later.empty() ? Result<void>() : storeVerdict(channel);
    });
}

void forget(int channel)
{
    state->recorded.erase(channel);
    PelmarData(channel) = {};
}

} // namespace

Unit &pelmarDataUnit()
{
    return state;
}

TPelmarData &PelmarData(int channel)
{
    state->channels.resize(base::channelCount());
    return state->channels[channel];
}

void LoadPelmarData(int channel)
{
    if (!isPelmar())
        return;
    TPelmarData &data = PelmarData(channel);
    const records::VBPositionData &position = shared().positions[channel];
    // The next test may begin before the screen's tick has seen the channel available.
    const QString name = platform::trimmedText(position.DataFileName);
    const bool isKnown = data.Loaded && data.dataFileName == name;
    if (!isKnown) {
        forget(channel);
        if (!base::hasActiveDataFile(channel))
            return;
        data.dataFileName = name;
        data.Loaded = true;
    }
    if (position.SubLvl == 0) // or else the rows are those of a subroutine or waveform
        takeCriteria(data, base::procRows(channel).text);
    if (isBeingChanged(channel)) {
        data.hasFailed = false;
        state->recorded.erase(channel); // or what is being read would have it fail by the old procedure
    }
    // The screen tells again what an earlier run of the program has found. The battery's readings would be
    // missing.
    if (!isKnown && position.Stat == Completed && data.SMB.Step == noStep)
        followRecordedPoints(channel, std::numeric_limits<quint32>::max());
}

void UpdatePelmarData(int channel)
{
    if (!isPelmar() || state->UpdatingPelmarData)
        return;
    const QScopedValueRollback updating(state->UpdatingPelmarData, true);
    // In whatever state: that follows the board by its own clock.
    base::guarded(Place::PelmarEvaluation, [channel] {
        if (!PelmarData(channel).Loaded)
            LoadPelmarData(channel);
        return PelmarData(channel).Loaded ? followLastPoint(channel) : Result<void>();
    });
}

void sendFailedTestsToEnd()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const TPelmarData &data = PelmarData(channel);
        // A jump holds up the others for a moment, and its board may have yet to carry out the last.
        if (!data.Loaded || shared().positions[channel].Stat != Active || link::isOfThePast(channel)
            || link::timeOfLastStatusUs(channel) <= data.sentToEndUs)
            continue;
        const quint32 next = quint32(shared().status[channel].Rec_Number) + 1;
        if (hasEarlierPoints(channel, next)) // its step may tell nothing for hours
            followRecordedPoints(channel, next);
        sendToEnd(channel);
    }
}

void forgetTestsOfAvailableChannels()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const records::VBPositionData &position = shared().positions[channel];
        if (position.Stat == Available && position.HdrPtr == 0) // or its board is back, and tells of its test
            forget(channel);
    }
}

} // namespace engine::customer
