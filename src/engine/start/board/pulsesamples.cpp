#include "engine/start/board/pulsesamples.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/channelmemory.h"
#include "engine/start/compiler/target.h"
#include "engine/start/pulses/channelprofile.h"
#include "formats/wideint.h"
#include "records/layouts.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

constexpr quint16 endPointerAddress = 14; // the samples follow it
constexpr quint16 totalsAddress = 0xFEFF;
constexpr quint64 maxSamples = (0x10000 - endPointerAddress) / sizeof(u16);

enum EndCode : u8 { FirstRecord = 0, Report = 1, EndedByTime = 129, EndedByVoltage = 133 };

StepParam stepRow(int channel, int step)
{
    const auto &rows = base::procRows(channel).legacy;
    return rows.has(step + 1) ? rows[step + 1] : StepParam{};
}

formats::T80Bit plus(u64 low, u16 high, i64 ticks)
{
    return formats::Add80({low, high}, {u64(ticks), u16(ticks < 0 ? 0xFFFF : 0)});
}

// Follows the board's counters through the pulse, sample by sample.
class PulseCounters
{
public:
    PulseCounters(int channel, const FrontPorch &porch, int samplesPerTick) : m_samplesPerTick(samplesPerTick)
    {
        const StepParam step = stepRow(channel, porch.FrontPorchStepNum + 1);
        const TVBChParm &parameters = shared().chParms[channel];
        m_side = stepKindOf(step) == StepKind::EmlpCharge ? parameters.chg : parameters.dis;
        const double ratio = rangeRatioOf(m_side, rangeCodeOf(step.Range));
        m_rangeWeight = step.Range == '1' || ratio == 0 ? 1 : m_side.Ratio1 / ratio;
        if (const double span = parameters.maxV - parameters.minV; span > 0)
            m_zeroVolts = std::llrint(-65535 * parameters.minV / span);

        records::PackStatusRecord(porch.LastFrontPorchDP, m_base);
        ++m_base.Step;
        --m_base.Rec_Number;
        if (!keepsStepTime(step))
            m_base.step_time = 0;
        if (!keepsCounters(step))
            m_base.amp_ticks = m_base.watt_ticks = m_base.EXT_WATT_TICKS = 0;
        m_now = m_base;
    }

    void measure(u16 sample)
    {
        m_now.voltage =
            u16(std::clamp(std::nearbyint(sample * double(m_side.Vslope) + m_side.Voffset), 0.0, 65535.0));
    }

    void advance(u16 current)
    {
        const i64 charge = std::llrint(current * m_rangeWeight);
        m_now.current = current;
        m_charge += charge;
        m_energy += charge * (m_now.voltage - m_zeroVolts);
        ++m_samples;
    }

    i64 ticks() const { return m_samples / m_samplesPerTick; }
    i64 ampTicks() const { return std::llrint(double(m_charge) / m_samplesPerTick); }
    i64 wattTicks() const { return m_energy / m_samplesPerTick; }
    i32 firstRecordNumber() const { return m_base.Rec_Number; }

    chInfoType record(i32 number, EndCode code) const
    {
        chInfoType point = m_now;
        point.Rec_Number = number;
        point.RF2 = code;
        point.hc_time = m_samples % m_samplesPerTick;
        point.test_time += ticks();
        point.step_time += ticks();
        point.amp_ticks += ampTicks();
        point.hc_amp_ticks += ampTicks();
        const formats::T80Bit energy = plus(point.watt_ticks, point.EXT_WATT_TICKS, wattTicks());
        const formats::T80Bit halfCycle = plus(point.hc_watt_ticks, point.EXT_HC_WATT_TICKS, wattTicks());
        point.watt_ticks = energy.Lo;
        point.EXT_WATT_TICKS = energy.Hi;
        point.hc_watt_ticks = halfCycle.Lo;
        point.EXT_HC_WATT_TICKS = halfCycle.Hi;
        return point;
    }

private:
    int m_samplesPerTick;
    CdParm m_side{};
    double m_rangeWeight = 1;
    i64 m_zeroVolts = 0;
    chInfoType m_base{}, m_now{};
    i64 m_samples = 0, m_charge = 0, m_energy = 0;
};

// `words` begins with the end pointer. Leaves `counters` at the last sample.
std::vector<dtType> makeRecords(QByteArrayView words, const EmlpProfile &profile, PulseCounters &counters)
{
    const auto planned = i64(profile.EMLPDuration);
    const i64 taken = (platform::valueAt<u16>(words) - endPointerAddress) / i64(sizeof(u16));
    const i64 count = std::min({taken, planned, i64(words.size() / sizeof(u16))});
    const platform::DateTime time = platform::now();

    std::vector<dtType> points;
    auto level = profile.Profile.begin();
    int position = 0;
    for (i64 k = 1; k < count && level != profile.Profile.end(); ++k) {
        if (k < planned - 1)
            counters.measure(platform::valueAt<u16>(words, k * sizeof(u16)));
        counters.advance(level->LevelRaw);
        const bool isDue = position % std::max<int>(level->SampleT, 1) == 0;
        const bool endsLevel = ++position >= level->Width, endsPulse = k == count - 1;
        if (isDue || endsLevel || endsPulse) {
            const EndCode end = planned <= count ? EndedByTime : EndedByVoltage;
            const auto number = i32(counters.firstRecordNumber() + 2 + points.size());
            points.push_back({time, counters.record(number, endsPulse ? end
                                                            : k == 1  ? FirstRecord
                                                                      : Report)});
        }
        if (endsLevel) {
            ++level;
            position = 0;
        }
    }
    return points;
}

PulseTotals totalsOf(const PulseCounters &counters, i32 lastRecordNumber, bool keepsCharge)
{
    return {.DeltaValues = {.Rec_Number = u32(lastRecordNumber - counters.firstRecordNumber() - 1),
                            .Test_Time = counters.ticks(),
                            .Amp_Ticks = keepsCharge ? counters.ampTicks() : 0,
                            .Watt_Ticks = keepsCharge ? counters.wattTicks() : 0,
                            .hc_amp_ticks = counters.ampTicks(),
                            .hc_watt_ticks = counters.wattTicks()},
            .LastEMLPRecNumber = lastRecordNumber - 1};
}

} // namespace

Result<PulseTotals> DumpChannelMemory(int channel, const FrontPorch &porch)
{
    constexpr int microsecondsPerSample = 100;
    const int samplesPerTick = link::boardOf(channel).minorTic / microsecondsPerSample;
    if (samplesPerTick == 0)
        return failure(
            QString("The board of channel %1 has no valid tick length.").arg(base::shownNumber(channel)));
    const EmlpProfile &profile = emlpProfileOf(channel);
    const Result<QByteArray> words =
        UploadChannelMemory(channel, MemoryArea::PulseSamples, endPointerAddress,
                            std::min<quint64>(profile.EMLPDuration, maxSamples) * sizeof(u16));
    if (!words)
        return failure(words.error());

    PulseCounters counters(channel, porch, samplesPerTick);
    const std::vector<dtType> points = makeRecords(*words, profile, counters);
    if (points.empty() || base::findActiveDataFile(channel).isEmpty())
        return PulseTotals{};
    if (!porch.Surpressed)
        base::WriteDataRecord(channel, points);

    const PulseTotals totals =
        totalsOf(counters, porch.Surpressed ? counters.firstRecordNumber() : points.back().chInfo.Rec_Number,
                 keepsCounters(stepRow(channel, shared().status[channel].Step)));
    return WriteChannelMemory(channel, platform::bytesOf(totals.DeltaValues), MemoryArea::PulseSamples,
                              totalsAddress, WriteForm::Second)
        .map([&] { return totals; });
}

} // namespace engine::start
