#include "engine/customer/pelmar/evaluation.h"

#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/customer/pelmar/verdict.h"
#include "engine/customer/places.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/fieldvalues.h"
#include "platform/texts/text.h"
#include "records/vocabulary.h"

#include <QScopedValueRollback>

namespace engine::customer {
namespace {

using base::shared;
using enum records::ChannelState;

constexpr int endedByFunction = 164;

struct Evaluations {
    base::Array<TPelmarData> channels;
    bool UpdatingPelmarData = false;
};

constinit UnitOf<Evaluations> state;

bool isPelmar()
{
    return base::settings().Special_GUI == records::PelmarGui;
}

std::optional<double> smbReading(int channel, const QString &name)
{
    const int board = shared().positions[channel].SMBbrd - 1;
    const int position = shared().positions[channel].SMBpos;
    if (board < 0 || link::smbGeneration(board) == 0)
        return std::nullopt;
    const auto fields = link::fieldsOf(link::smbSetupOf(board, position));
    for (int field = 0; field < std::ssize(fields); ++field) {
        if (platform::trimmedText(fields[field].FieldName).toUpper() == name)
            return link::SmbFieldValue(board, position, field);
    }
    return std::nullopt;
}

// What one data point adds to a test's evaluation. Every criterion sees it, also where their steps adjoin.
class PointEvaluation
{
public:
    PointEvaluation(int channel, TPelmarData &data) : m_channel(channel), m_data(data) {}

    Result<void> run()
    {
        followBattery();
        followResistance();
        followToStepEnd(m_data.Capacity, link::ChannelAmpHours(m_channel, m_point));
        followToStepEnd(m_data.Voltage, m_volts);
        followPassStep();
        const int endStep = m_data.FinalEndStep.Step;
        const bool isDue = m_step == endStep && !m_data.FinalEndStep.Calculated;
        if (isDue)
            giveVerdict(m_data);
        m_data.LastStep = m_step;
        m_data.LastRF2 = m_point.RF2;
        m_data.LastVoltage = m_volts;
        if (m_failed && m_step != endStep)
            ChForceStepFromToDLL(m_channel, m_step + 1,
                                 endStep == noStep ? records::maxProcedureSteps : endStep + 1,
                                 endedByFunction, 0);
        return isDue ? MakePelmarFile(m_channel, m_data) : Result<void>();
    }

private:
    void judge(PelmarCriterion &criterion)
    {
        criterion.Calculated = true;
        criterion.Passed = !(criterion.Oper == u'>' && criterion.Value > criterion.Reading)
                           && !(criterion.Oper == u'<' && criterion.Value < criterion.Reading);
        m_failed |= !criterion.Passed;
    }

    void followBattery()
    {
        // The reading that failed stays, whatever comes while the jump is under way.
        if (m_step != m_data.SMB.Step || m_data.SMB.hasFailed())
            return;
        if (const std::optional<double> reading = smbReading(m_channel, m_data.SMB.ID)) {
            m_data.SMB.Reading = float(*reading);
            judge(m_data.SMB);
        }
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
            dcir.I2 = float(link::ChannelCurrent(m_channel, m_point));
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

    const int m_channel;
    TPelmarData &m_data;
    const records::VBchInfoType m_point = shared().status[m_channel];
    const int m_step = m_point.Step;
    const float m_volts = float(link::ChannelVoltage(m_channel, m_point));
    bool m_failed = false;
};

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
    // The next test may begin before the screen's tick has seen the channel available.
    const QString name = platform::trimmedText(shared().positions[channel].DataFileName);
    if (data.Loaded && data.dataFileName == name)
        return;
    data = {};
    if (!base::hasActiveDataFile(channel))
        return;
    data = criteriaOf(base::procRows(channel).text);
    data.dataFileName = name;
    data.Loaded = true;
}

void UpdatePelmarData(int channel)
{
    if (!isPelmar() || state->UpdatingPelmarData)
        return;
    const QScopedValueRollback updating(state->UpdatingPelmarData, true);
    base::guarded(Place::PelmarEvaluation, [channel]() -> Result<void> {
        const records::ChannelState stat = shared().positions[channel].Stat;
        TPelmarData &data = PelmarData(channel);
        if (!data.Loaded && (stat == Active || stat == Suspended))
            LoadPelmarData(channel);
        // The state follows the board by its own clock: it may lag behind a point, or be ahead of the last.
        const bool isLastPoint = stat == Completed && shared().status[channel].Step == data.FinalEndStep.Step;
        if (!data.Loaded || !(stat == Active || stat == Starting || isLastPoint))
            return {};
        return PointEvaluation(channel, data).run();
    });
}

void forgetTestsOfAvailableChannels()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (shared().positions[channel].Stat == Available)
            PelmarData(channel) = {};
    }
}

} // namespace engine::customer
