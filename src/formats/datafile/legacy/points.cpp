/*
 * Walks through the records and turns them into data points, spectra and AC impedances.
 * LoadNextTimeData first hands out waiting pulse levels; otherwise readRecord fetches a record,
 * collectSpectrum gathers the frequencies that begin there, and decodeRecord decodes the record on
 * which that ended. LoadNextImpData reads on through the same stream until a spectrum is complete.
 * What must last from one record to the next is kept in m_stream, while AllTimeData holds the
 * current point and is partly overwritten in place, so the order of these steps matters.
 */
#include "formats/datafile/legacy/legacyreader.h"

#include "formats/datafile/modecodes.h"
#include "formats/waveform/zeropoint.h"
#include "records/devices/fra.h"

namespace formats {

using namespace records;

namespace {

// The numbers are the types of the entries in a record's extension block, so their order is fixed
// by the file.
enum ExtensionEntry { CanFrames = 1, SmartBatteryBytes, Variables, MoreAuxInputs, GlobalFlags };

// The digital word is one of the 48, but lies behind words 1 to 20, which hold the samples of an
// AC impedance.
constexpr size_t auxWordsInRecord = 48, digitalWord = 43;
constexpr int cycleModulus = 1 << 24;
// The step on which a channel waits for the way out of a waveform. What happens there belongs to the
// waveform.
constexpr u8 behindWaveform = 127;
constexpr double secondsPerHour = 3600;

constexpr int acSamples = 20;
constexpr float acFrequency = 1000;

// The full scales by which a record's current and its counters are read.
struct Scales {
    // Amperes at full scale. Counters have a scale of their own because they may be kept in
    // another range than the current.
    double current, counters;
    bool hasWaveformTotals = false;
};

// Boards of types 0 and 4 count charge and energy in the record's own range, the others in range 1.
int countedRange(const LegacySection &section, int range)
{
    return section.BrdInfo.brdType == 0 || section.BrdInfo.brdType == 4 ? range : 1;
}

// `before` is the mode of the last charge or discharge up to here, 0 when there was none.
Scales scalesOf(const LegacySection &section, int code, int range, const StepTraits &step, int before)
{
    const int counted = countedRange(section, range);
    const auto own = [&](bool charge) {
        return Scales{section.fullScale(charge, range), section.fullScale(charge, counted), true};
    };
    // Without a current, the counters still hold what was counted before.
    const auto idle = [&](bool charge) {
        // The inner call gets 0 for the earlier mode, so the recursion ends after one level. The
        // current's scale is 0, which makes the point's current 0 whatever its word holds.
        return Scales{0, before == 0 ? section.fullScale(charge, counted)
                                     : scalesOf(section, before, range, step, 0).counters};
    };
    switch (code) {
    case mode::charge:
    case mode::pulseCharge:
    case mode::scanCharge:
        return own(true);
    case mode::discharge:
    case mode::pulseDischarge:
    case mode::scanDischarge:
        return own(false);
    case mode::acImpedance:
    case mode::acImpedance2:
        return own(step.chargesForImpedance);
    case mode::externalCharge:
        return {section.EXT.ECCmax, section.EXT.ECCmax};
    case mode::externalDischarge:
        return {section.EXT.ELCmax, section.EXT.ELCmax};
    case mode::rest:
    case mode::inputOutput:
    case mode::chamber:
    case mode::hostStep:
    // These modes fall back on the charge scale when nothing has flowed yet, the remaining ones on
    // the discharge scale.
    case modeCodeMask:
        return idle(true);
    default:
        return idle(false);
    }
}

double acSample(const LegacySection &section, const chInfoType &record, int i)
{
    // The samples are stored backwards: sample 0 is in word 20 and sample 19 in word 1.
    return section.voltageOf(record.aux_data.AsWords[acSamples - i]);
}

int firstSettledSample(const LegacySection &section, int SystemType)
{
    // Slower hardware needs longer to settle. Starting at 14 leaves six samples for the line, at 8
    // twelve and at 3 seventeen.
    if (section.EXT.SlowChannel != 0 || SystemType == 2 || SystemType == 3)
        return 14;
    return SystemType == 1 ? 8 : 3;
}

// Sample 0 is taken under load, the others as the cell recovers. The line through those from `first` on,
// drawn back to the moment of the switch, gives the ohmic step.
double acImpedanceOf(const LegacySection &section, const chInfoType &record, int first, double current)
{
    double Sx = 0, Sy = 0, Sxx = 0, Sxy = 0;
    for (int i = first; i < acSamples; ++i) {
        const double voltage = acSample(section, record, i);
        Sx += i;
        Sy += voltage;
        Sxx += i * i;
        Sxy += i * voltage;
    }
    // The least-squares intercept, with acSamples - first as the number of points. If the line
    // meets the switch at 3.72 V, sample 0 is 3.70 V and the current 2 A, the result is 0.01 ohm.
    // Without a current it is 0, and the sign of the current has no effect.
    const double intercept = (Sy * Sxx - Sx * Sxy) / ((acSamples - first) * Sxx - Sx * Sx);
    return current == 0 ? 0 : std::abs((intercept - acSample(section, record, 0)) / current);
}

char16_t letterOf(TModeType kind)
{
    // The value of the kind is the index of its letter, so it must be below four. decodeRecord
    // puts the point's own class in place of WF before it calls this.
    return u"CDRE"[size_t(kind)];
}

} // namespace

QString GetTT32ModeString(int RF1, int RF2, int Flags)
{
    if (RF1 == mode::inputOutput) {
        if (Flags == recordkind::smartBatteryWrite)
            return QStringLiteral("SBw\t");
        return Flags == recordkind::smartBatteryRead ? QStringLiteral("SBr\t") : QStringLiteral("DIG\t");
    }
    return RF1 == mode::hostStep && Flags == recordkind::impedance ? QStringLiteral("FRA")
                                                                   : commonModeString(RF1, RF2);
}

ReadCode TTvkTest32Data::LoadNextTimeData()
{
    // Cleared for every delivery, as readRecord only adds to it.
    FollowsLoss = false;
    // One record can yield several points. The waiting ones must go out before the next record
    // replaces the state they were made from.
    if (m_stream.pulse.pending()) {
        m_stream.pulse.deliverNext(AllTimeData.TimeData);
        return Delivered;
    }
    const bool found = readRecord();
    if (found) {
        // A further record after a spectrum that seemed to end with the file means that the file
        // has grown, and that the point delivered then was premature. This has to be asked before
        // collectSpectrum sets the flag anew.
        Outdated |= m_stream.endedInSpectrum;
        collectSpectrum();
        decodeRecord();
    }
    setProgress(found ? m_walk.position() : m_input.size());
    return found ? Delivered : NothingToDeliver;
}

// Some analyzers store tenths of a second, and some whole ones. The time between two frequencies tells, as
// long as the analyzer didn't deliver all at once; that since the step's beginning includes a wait for the
// analyzer.
double TTvkTest32Data::timeUnitOfSpectrum(DateTime end) const
{
    constexpr double secondsPerDay = 86400, tenth = 0.1, between = 3;
    constexpr double mostPerSecond = 30;
    const std::vector<TFRARecord> &spectrum = AllTimeData.FRAData;
    if (spectrum.empty())
        return tenth;
    // Counted is in the analyzer's unit, measured in seconds. Over 60 s a count of 60 is below 3 *
    // 60 and means whole seconds, while 600 is above it and means tenths. More than 30 counts per
    // second fit neither unit: the records were then stored in a bunch, and the time since the
    // start has to do.
    const double counted = double(spectrum.back().TestTime) - spectrum.front().TestTime;
    const double measured = (m_stream.lastFrequency - m_stream.firstFrequency) * secondsPerDay;
    if (counted > 0 && counted <= mostPerSecond * measured)
        return counted < between * measured ? 1 : tenth;
    const double passed = (end - AllTimeData.TimeData.FRAStartTime) * secondsPerDay;
    return spectrum.back().TestTime < between * passed ? 1 : tenth;
}

ReadCode TTvkTest32Data::LoadNextImpData()
{
    TTimeData &point = AllTimeData.TimeData;
    const std::optional<TFRARecord> due = std::exchange(m_stream.dueAcImpedance, {});
    if (due) {
        // The spectrum has gone out with the call before. Without it, the start time and the time
        // unit below are taken from the point.
        m_stream.spectrumEnd.reset();
        AllTimeData.FRAData = {*due};
        describeSpectrum(point, m_halfCycle);
    }
    for (bool isNew = due.has_value(); !isNew;) {
        const quint16 OldFRACount = point.HasFRAData;
        // The point that brings a spectrum may already have moved the half cycle on. The spectrum
        // itself belongs to the one before.
        const qint32 before = m_halfCycle;
        if (!readOnForSpectra())
            return NothingToDeliver;
        // An unchanged count is taken as the spectrum seen before the read, and the loop goes on.
        isNew = point.HasFRAData != 0 && point.HasFRAData != OldFRACount;
        if (isNew && m_stream.spectrumEnd)
            describeSpectrum(*m_stream.spectrumEnd, before);
        else if (isNew)
            describeSpectrum(point, m_halfCycle);
    }
    // Not that of the spectrum's first record, behind which its cell may have waited for the analyzer.
    ImpedData.StartTime = m_stream.spectrumEnd ? m_stream.firstFrequency : point.DPtTime;
    ImpedData.timeUnit =
        timeUnitOfSpectrum(m_stream.spectrumEnd ? m_stream.spectrumEnd->DPtTime : point.DPtTime);
    // Moves the records out, so the time unit must have been worked out by now, as it looks at
    // their times. The count is reset with them, or the same spectrum would look like one still to
    // be delivered.
    ImpedData.FRARec = std::exchange(AllTimeData.FRAData, {});
    point.HasFRAData = 0;
    return Delivered;
}

RecordFacts TTvkTest32Data::recordFacts() const
{
    const chInfoType &record = m_stream.DataPoint.chInfo;
    RecordFacts facts{
        .waveform = m_stored.traits[record.Step + 1u].waveform || m_section.runsWaveform(),
        .endsStep = record.RF2 >= endcode::firstStepEnd,
        .inLastSection = !m_walk.nextHeader(),
        .OldECode = m_stream.OldECode,
    };
    // Relies on decodeRecord having run for this record: the mode and the current come from the
    // decoded point.
    if (isAcImpedance()) {
        facts.acImpedance =
            acImpedanceOf(m_section, record, firstSettledSample(m_section, header().SystemType),
                          AllTimeData.TimeData.Current);
    }
    return facts;
}

bool TTvkTest32Data::readRecord()
{
    // Both are kept from the record before, since the walk overwrites DataPoint.
    const i32 before = m_stream.DataPoint.chInfo.Rec_Number;
    const u8 stepBefore = m_stream.DataPoint.chInfo.Step;
    for (;;) {
        const RecordWalk::Found found = m_walk.next(m_stream.DataPoint);
        // Asked before the end of data is, so that a loss in front of the end is noted too.
        if (m_walk.takeLoss())
            NoBugs = RecordLost;
        if (found == RecordWalk::Found::EndOfData)
            return false;
        if (found == RecordWalk::Found::Point)
            break;
        // A header stands between two records here. Its section must be loaded before the next
        // record, whose scales and step traits depend on it.
        LoadHeader(*m_walk.nextHeader());
    }
    // A record that was torn may have been written again.
    FollowsLoss |= m_walk.takeSkip() && m_stream.DataPoint.chInfo.Rec_Number > before + 1;
    // Replaced only if the procedure has no step with that index and the step before was a
    // waveform. The replaced step is what the next call sees as stepBefore, so a run of such
    // records stays with its waveform.
    if (u8 &step = m_stream.DataPoint.chInfo.Step; step == behindWaveform && TestProcedure.ProcSteps <= step
                                                   && m_stored.traits[stepBefore + 1u].waveform)
        step = stepBefore;
    // Done for every record, including those within a spectrum, so CAN, battery and variable
    // values are up to date when the point is decoded.
    forEachEntry(m_walk.extensionBlock(),
                 [this](int type, QByteArrayView data) { applyExtension(type, data); });
    return true;
}

void TTvkTest32Data::applyExtension(int type, QByteArrayView data)
{
    TTimeData &point = AllTimeData.TimeData;
    switch (type) {
    case CanFrames:
        takeCanFrames(data);
        break;
    case SmartBatteryBytes:
        // The size of the battery's block depends on its generation, so the rest of the raw array
        // stays untouched.
        copyInto(std::span(m_smb.raw).first(smbWordCount()), data);
        break;
    case Variables:
        copyInto(AllTimeData.VarData, data);
        point.HasVarData = quint16(variableCount());
        break;
    case MoreAuxInputs:
        // The first 48 words come with the record itself through decodeAuxiliary. This entry fills
        // the places behind them.
        if (AllTimeData.RawAuxData.size() > auxWordsInRecord)
            copyInto(std::span(AllTimeData.RawAuxData).subspan(auxWordsInRecord), data);
        break;
    case GlobalFlags:
        point.GlobFlags = platform::valueAt<quint64>(data);
        point.HasGlobFlags = 32;
        break;
    }
}

void TTvkTest32Data::takeCanFrames(QByteArrayView frames)
{
    constexpr qsizetype frameSize = sizeof(quint32) + sizeof(CanData);
    m_can.payloads.resize(m_can.profile.IDlist.size()); // older subroutines don't name their test's profile
    // A frame is a four-byte ID followed by its payload. IDs that the profile doesn't list are
    // passed over, a later frame replaces an earlier one of the same ID, and an incomplete frame
    // at the end is ignored.
    for (; frames.size() >= frameSize; frames = frames.sliced(frameSize)) {
        if (CanData *payload = m_can.payloadOf(platform::valueAt<quint32>(frames)))
            *payload = platform::valueAt<CanData>(frames, sizeof(quint32));
    }
}

bool TTvkTest32Data::isSpectrumRecord() const
{
    const chInfoType &record = m_stream.DataPoint.chInfo;
    const int type = header().SystemType;
    // Type 7 also needs the mode of a host step; for types 0 and 3 the flag is enough.
    return record.Flags1 == recordkind::impedance
           && (type == 0 || type == 3 || (type == 7 && (record.RF1 & modeCodeMask) == mode::hostStep));
}

void TTvkTest32Data::beginSpectrum(DateTime time)
{
    TTimeData &point = AllTimeData.TimeData;
    point.FRAStartTime = time;
    // Whatever was gathered before is dropped here, so a finished spectrum has to be delivered
    // first.
    AllTimeData.FRAData.clear();
    point.HasFRAData = 0;
    ++point.FRAExpNum;
}

// The first record of a spectrum is a data point of its own. The others are gathered, and come with the
// record that follows them, or with the last of them when the file ends there.
void TTvkTest32Data::collectSpectrum()
{
    const chInfoType &record = m_stream.DataPoint.chInfo;
    m_stream.spectrumEnd.reset();
    m_stream.dueAcImpedance.reset();
    // The call before met this start while it still had the previous spectrum to hand out. Now
    // that one may be cleared.
    if (const auto start = std::exchange(m_stream.dueSpectrumStart, {}))
        beginSpectrum(*start);
    const auto stepNow = [&] { return isSpectrumRecord() ? std::optional(record.Step) : std::nullopt; };
    // Holds the step of the previous record's spectrum, or nothing, while the member takes over
    // that of the current record.
    const std::optional<quint8> step = std::exchange(m_stream.spectrumStep, stepNow());
    if (!m_stream.spectrumStep)
        return;
    // A spectrum on another step, or the first after ordinary records. Its first record goes on to
    // decodeRecord as a point.
    if (m_stream.spectrumStep != step)
        return beginSpectrum(m_stream.DataPoint.dt);

    do {
        // Made anew for each record, so the last one of the spectrum remains and gives its end.
        decodeState(m_stream.spectrumEnd.emplace());
        const auto in =
            platform::valueAt<TFRADataPoint>(platform::bytesOf(record), offsetof(chInfoType, aux_data));
        // Reports of the analyzer and records without a frequency aren't measurements. The limit
        // of 65535 keeps the count within HasFRAData, which has 16 bits.
        if (record.RF2 != analyzerReportReason && in.FRAFreq > 0
            && AllTimeData.FRAData.size() < std::numeric_limits<quint16>::max()) {
            AllTimeData.FRAData.push_back(
                {in.TestTime, in.FRAFreq, in.fZreal, in.fZImag, in.fVoltMag, in.fCurrMag, in.TestVoltage});
            AllTimeData.TimeData.HasFRAData = quint16(AllTimeData.FRAData.size());
            m_stream.lastFrequency = m_stream.DataPoint.dt;
            if (AllTimeData.FRAData.size() == 1)
                m_stream.firstFrequency = m_stream.lastFrequency;
        }
    } while (readRecord() && stepNow() == step);
    m_stream.spectrumStep = stepNow();
    // The loop ends at another step or at the end of the data. If the step is still the same, it
    // was the end, and DataPoint is still the spectrum's last record.
    m_stream.endedInSpectrum = m_stream.spectrumStep == step;
    // Another spectrum follows directly. Beginning it now would clear the one just gathered, so
    // its start time waits for the next call.
    if (m_stream.spectrumStep && !m_stream.endedInSpectrum)
        m_stream.dueSpectrumStart = +m_stream.DataPoint.dt;
}

// What the record alone says: its place in the test and the state of the cell.
void TTvkTest32Data::decodeState(TTimeData &point)
{
    const chInfoType &record = m_stream.DataPoint.chInfo;
    // Steps count from 0 in the record and from 1 in the traits and in StepNum.
    const StepTraits &step = m_stored.traits[record.Step + 1u];
    point.Mode = record.RF1 & modeCodeMask;
    if (header().SystemType == 0 && step.rest
        && (point.Mode == mode::charge || point.Mode == mode::discharge))
        point.Mode = mode::rest;
    // The lowest two bits count downwards: 0 is range 4 and 3 is range 1. Boards of type 0 have no
    // such choice and get 4.
    point.Range = quint8(m_section.BrdInfo.brdType == 0 ? 4 : 4 - (record.MRBstate & 3));
    point.RecNum = quint32(record.Rec_Number);
    // Drops what is stored above the lowest 24 bits: 0x01000005 becomes cycle 5.
    point.CycleNumProc = record.cycle % cycleModulus;
    point.StepNum = record.Step + 1;
    point.DPtTime = m_stream.DataPoint.dt;
    point.ModeFlags = record.Flags1;
    // The added time is in units of 0.1 ms: 25000 adds 2.5 s to both times.
    const double addedTime = step.emlp ? double(record.hc_time) / 10000 : 0;
    point.TestTime = double(record.test_time) * m_section.TickTime + addedTime;
    point.StepTime = double(record.step_time) * m_section.TickTime + addedTime;
    decodeCounters(step, point);
}

void TTvkTest32Data::decodeRecord()
{
    const chInfoType &record = m_stream.DataPoint.chInfo;
    const StepTraits &step = m_stored.traits[record.Step + 1u];
    TTimeData &point = AllTimeData.TimeData;
    // Comes first, because the pulse levels, the mode class and the test for AC impedance below
    // all use the decoded mode or current.
    decodeState(point);
    // The point is reused from record to record, so it still holds the previous end code at this
    // moment.
    m_stream.OldECode = std::exchange(point.EndCode, record.RF2);
    point.GOTO_byte1 = record.GOTO_byte1;
    m_stream.pulse.take(m_section, record, point);

    const TModeType own = modeClassOf(point.Mode);
    // Within a waveform the class is WF whatever the record's own mode is. The letter two lines on
    // still tells charge from discharge.
    m_stream.TdActualMode =
        followMode(m_stream.TdActualMode, step.waveform || m_section.runsWaveform() ? TModeType::WF : own);
    point.MainMode = letterOf(m_stream.TdActualMode == TModeType::WF ? own : m_stream.TdActualMode);

    decodeAuxiliary(step);
    m_dcir.take(point, TestProcedure.ProcArrayStr, HeaderData);
    m_loops.take(platform::valueAt<TLoop>(platform::bytesOf(record), offsetof(chInfoType, loopcount)));
    // The text seldom changes between records, so the assignment is skipped while both strings
    // share their data.
    if (const QString &levels = m_subLevels.textOf(record.Step + 1); !point.SubLevelStr.isSharedWith(levels))
        point.SubLevelStr = levels;
    // True when at most two record lengths lie between the walk's position and the end of the
    // file.
    point.IsLastDP = m_walk.position() + 2 * RecordWalk::recordSize >= m_input.size();
}

void TTvkTest32Data::decodeCounters(const StepTraits &step, TTimeData &point)
{
    const chInfoType &record = m_stream.DataPoint.chInfo;
    // Must precede scalesOf, which needs the last flow to scale the counters of a rest behind it.
    if (const TModeType own = modeClassOf(point.Mode); own == TModeType::C || own == TModeType::D)
        m_stream.lastFlow = point.Mode;
    const Scales scales = scalesOf(m_section, point.Mode, point.Range, step, m_stream.lastFlow);

    const bool external = point.Mode == mode::externalCharge && m_section.hasExternalPowerControl();
    point.Voltage =
        external ? m_section.externalVoltageOf(record.voltage) : m_section.voltageOf(record.voltage);
    const bool talksToBattery =
        point.Mode == mode::inputOutput
        && (record.Flags1 == recordkind::smartBatteryWrite || record.Flags1 == recordkind::smartBatteryRead);
    // While talking to a battery the current stays as it was before the call.
    if (!talksToBattery)
        point.Current = record.current / wordFullScale * scales.current;

    // Both per ampere of full scale.
    const double ampHours = m_section.TickTime * (1 / (wordFullScale * secondsPerHour));
    // Energy sums the product of two words, so the voltage's full scale comes in, and its word is
    // divided out as well.
    const double wattHours = ampHours * m_section.Vspan * (1 / wordFullScale);
    const auto energyOf = [&](const ChargeAndEnergy &counters) {
        const auto &[charge, energy] = counters;
        // As in nearly all of a file's millions of records.
        if (charge >= 0 && energy.Hi == 0 && qint64(energy.Lo) >= 0)
            return double(qint64(energy.Lo)) * wattHours;
        // Negative or very large counters end up here. The high part is joined in only if there is
        // one, since the low part alone converts directly.
        const auto [low, high] = energyIn(counters, header().SystemType);
        return (high != 0 ? Int80PartsToDouble(low, high) : double(low)) * wattHours;
    };
    const auto halfCycleEnergyOf = [&](quint64 charge, quint64 low, quint16 high) {
        // In waveform steps the energy may be stored with a zero point added, marked by a bit of
        // the high word. It is taken off there, or the energy would be far too large.
        const bool hasZeroPoint = step.waveform && (high & wattTicksZero.Hi) != 0;
        return energyOf({qint64(charge), {low, quint16(high - (hasZeroPoint ? wattTicksZero.Hi : 0))}});
    };

    const ChargeAndEnergy total = withoutZeroPoint(countersOf(record));
    const double halfCycleCharge = double(record.hc_amp_ticks) * ampHours;
    const double halfCycleEnergy =
        halfCycleEnergyOf(record.hc_amp_ticks, record.hc_watt_ticks, record.EXT_HC_WATT_TICKS);
    point.Capacity = double(total.amp_ticks) * ampHours * scales.counters;
    point.Energy = energyOf(total) * scales.counters;
    point.HCCapacity = float(halfCycleCharge * scales.counters);
    point.HCEnergy = float(halfCycleEnergy * scales.counters);
    if (scales.hasWaveformTotals) {
        // The waveform totals use the charge scale in both directions, unlike the point's own
        // half-cycle values. Modes without such totals leave WFData as it was.
        const double scale = m_section.fullScale(true, countedRange(m_section, point.Range));
        WFData = {
            halfCycleCharge * scale, double(record.Lhc_amp_ticks) * ampHours * scale, halfCycleEnergy * scale,
            halfCycleEnergyOf(record.Lhc_amp_ticks, record.Lhc_watt_ticks, record.EXT_LAST_HC_WATT) * scale};
    }
}

void TTvkTest32Data::decodeAuxiliary(const StepTraits &step)
{
    const chInfoType &record = m_stream.DataPoint.chInfo;
    TTimeData &point = AllTimeData.TimeData;
    // Both are stored in hundredths: 2550 is 25.5.
    AllTimeData.EVChamberData = {record.EV_Temp / 100.0f, record.EV_Hum / 100.0f};
    if (m_stream.spectrumEnd && m_stream.endedInSpectrum)
        return; // the record has a frequency's impedance in place of its inputs
    if (HeaderData.HasDigIO)
        point.DigIO = record.aux_data.AsWords[digitalWord];
    // In an AC impedance record these words are voltage samples, so the inputs keep the values of
    // an earlier record.
    if (!isAcImpedance()) {
        copyInto(AllTimeData.RawAuxData, {record.aux_data.AsChars, sizeof record.aux_data});
        return;
    }
    // Makes the current positive in the direction the step measures in. The impedance doesn't
    // depend on the sign, but fCurrMag carries it.
    const double I0 = step.chargesForImpedance ? point.Current : -point.Current;
    point.ACZ =
        float(acImpedanceOf(m_section, record, firstSettledSample(m_section, header().SystemType), I0));
    const TFRARecord impedance{.FRAFreq = acFrequency,
                               .fZreal = point.ACZ,
                               .fVoltMag = float(acSample(m_section, record, 0)),
                               .fCurrMag = float(I0)};
    ++point.FRAExpNum;
    // The point also brought a finished spectrum, which still occupies FRAData. The impedance
    // waits and is handed out by the second call of LoadNextImpData.
    if (m_stream.spectrumEnd && point.HasFRAData != 0) {
        m_stream.dueAcImpedance = impedance;
        return;
    }
    AllTimeData.FRAData = {impedance};
    point.HasFRAData = 1;
}

bool TTvkTest32Data::isAcImpedance() const
{
    const int code = AllTimeData.TimeData.Mode, type = header().SystemType;
    // The two mode codes stand for an AC impedance on different system types, so neither is enough
    // without the type.
    return (code == mode::acImpedance && (type == 0 || type == 3))
           || (code == mode::acImpedance2 && (type == 1 || type == 2));
}

} // namespace formats
