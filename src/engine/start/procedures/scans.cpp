/*
 * Walks a procedure and those it calls to find out whether a channel can play its waveforms, how
 * fast it has to record, and whether it uses C rates or nests too deep. Each scan gives
 * walkCallTree a visitor for single rows, which returns true to go on and false to end the walk
 * early. The two Scan functions raise the caller's rates as they go, so these may have changed
 * even when a scan fails. The exports share askTree, which turns one of the walk's findings into a
 * number.
 */
#include "engine/start/procedures/scans.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/link/wire/frame.h"
#include "engine/start/compiler/events.h"
#include "engine/start/compiler/steptext.h"
#include "engine/start/events.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/procedures/formulachecks.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/waveform/waveformfile.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/procedures/endkinds.h"

#include <QSet>

namespace engine::start {
namespace {

using namespace records;

constexpr int badWaveformEvent = 154;

bool isCurrentInC(const Text8<8> &kind, std::span<const char> value)
{
    // The kind is compared at its full width of eight, hence the blank after "Current". A C
    // anywhere in the value counts, so "0.5C" and "c/5" both do.
    return textOf(kind) == "Current " && platform::fieldText(value).contains(u'C', Qt::CaseInsensitive);
}

// A list ends at its first blank entry.
template<typename Entry>
bool listsCRate(std::span<const Entry> entries, Text8<8> Entry::*kind)
{
    for (const Entry &entry : entries) {
        if (isBlank(entry.*kind))
            break;
        if (isCurrentInC(entry.*kind, entry.Value))
            return true;
    }
    return false;
}

bool usesCRate(const StepParam &step)
{
    // These kinds keep a formula in the value, where a C may be just a letter of some word.
    // hasCRateSteps asks namesCRate about formulas instead.
    const int kind = stepKindOf(step);
    const bool valueIsFormula = kind == StepKind::ChargeFunction || kind == StepKind::DischargeFunction
                                || kind == StepKind::SmbCharge;
    return (!valueIsFormula && isCurrentInC(step.Mode, step.Value))
           || listsCRate<LimitParam>(step.Limit, &LimitParam::Mode)
           || listsCRate<EndParam>(step.Ends, &EndParam::SType)
           || listsCRate<ReportParam>(step.Report, &ReportParam::SType);
}

bool hasCRateSteps(const ProcedureFile &file, int row)
{
    return usesCRate(file.rows[row]) || std::ranges::any_of(file.formulas[row], namesCRate);
}

qint32 askTree(const char *const *name, const RowVisitor &visit, bool TreeFindings::*answer)
{
    return base::guarded(Place::ProcedureChecks, qint32(0), [&] {
        return walkCallTree(platform::fromAnsi(base::required(name)), visit)
            .map([&](const TreeFindings &found) { return qint32(wordBool(found.*answer)); });
    });
}

// Scans the waveform as the channel's test is going to play it.
Result<void> scanWaveform(const QString &name, int channel, WaveformRates &rates)
{
    const QString path = waveformPath(name);
    // The pending start's called files come before the channel's kept copy, and that before the
    // file at waveformPath. In another order the scan could judge a waveform other than the one
    // that will play.
    const CalledFiles &asked = pendingStart(channel).calledFiles;
    if (const auto found = asked.find(name + waveformExtension); found != asked.end())
        return checkWaveform(path, found->second, channel, rates);
    const QString kept = keptWaveformPath(channel, name);
    if (kept.isEmpty())
        return ReadWaveformFile(path, channel, rates);
    return platform::readFile(kept).and_then(
        [&](const QByteArray &content) { return checkWaveform(path, content, channel, rates); });
}

} // namespace

Refusable<void> ScanProcedureWaveforms(const ProcedureFile &procedure, int channel, WaveformRates &rates)
{
    QSet<QString> accepted;
    Result<void> checked;
    const auto isAcceptable = [&](const ProcedureFile &file, int row) {
        if (stepKindOf(file.rows[row]) != StepKind::Waveform)
            return true;
        const QString name = StepDisplayName(file.rows[row]);
        // A waveform that several steps play is scanned once. A refused name enters the set too,
        // but the same visit returns false and ends the walk.
        if (!accepted.contains(name))
            checked = link::hasWideBoards() ? failure("This type of tester can't play a waveform.")
                                            : scanWaveform(name, channel, rates);
        accepted.insert(name);
        return checked.has_value();
    };
    if (const Result<TreeFindings> found = walkCallTree(procedure, isAcceptable); !found)
        return refusal(CompileEvent::CouldNotCompile, found.error());
    // A stop by the visitor is no failure of the walk, so the waveform's own error has to be
    // looked at here.
    return checked ? Refusable<void>() : refusal(badWaveformEvent, checked.error());
}

Result<void> ScanProcedureReportRate(const ProcedureFile &procedure, WaveformRates &rates)
{
    if (link::hasWideBoards())
        return {};
    const auto raiseRate = [&](const ProcedureFile &file, int row) {
        for (const ReportParam &report : file.rows[row].Report) {
            if (endKindOf(report.SType) != EndKind::StepTime)
                continue;
            // The shortest report time wins: a tenth of timeUnitsPerSecond asks for a rate of 10.
            // A time of 0 is skipped, as it would divide by zero.
            if (const double time = ParseHmsTime(platform::fieldText(report.Value)); time > 0)
                rates.RecordRate = std::max(rates.RecordRate, float(timeUnitsPerSecond / time));
        }
        return true;
    };
    return walkCallTree(procedure, raiseRate).map([](const TreeFindings &) {});
}

extern "C" qint32 HasCRateSteps(const char *const *name)
{
    // The visitor stops at the first step with a C rate, so "stopped" means that there is one.
    return askTree(
        name, [](const ProcedureFile &file, int row) { return !hasCRateSteps(file, row); },
        &TreeFindings::stopped);
}

extern "C" qint32 HasInfiniteSubLoop(const char *const *name)
{
    // No row stops this walk, so it ends when the tree is done or proves too deep, as it does for
    // procedures that call each other in a circle.
    return askTree(
        name, [](const ProcedureFile &, int) { return true; }, &TreeFindings::tooDeep);
}

} // namespace engine::start
