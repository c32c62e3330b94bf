/*
 * Turns a procedure into its compiled form for one channel, or into the first refusal. The pulse,
 * analyzer and CAN checks run first, on a snapshot of the channel and an image of the steps. Only
 * then are the called waveforms and subroutines opened, to learn the mode and range with which
 * each begins. The compiler gets these as a table keyed by the step's index. A called file that
 * can't be read doesn't refuse anything here: it counts as a discharge in the full range.
 */
#include "engine/start/preparation/channelcompile.h"

#include "engine/base/state/shared.h"
#include "engine/start/compiler/events.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/preparation/analyzersteps.h"
#include "engine/start/preparation/channeltarget.h"
#include "engine/start/preparation/startchecks.h"
#include "engine/start/pulses/channelprofile.h"
#include "engine/start/pulses/pulsesteps.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/waveform/livelimits.h"
#include "engine/start/waveform/waveformfile.h"

namespace engine::start {
namespace {

constexpr CallStart unknownStart{StepKind::Discharge, fullRangeCode};

std::optional<CallStart> startOfLevel(QByteArrayView line)
{
    constexpr int rangeColumn = 11;
    // Only a line with one character in each of its first two columns is taken for a level. Other
    // lines give nothing, and the reader goes on to the next one.
    if (line.size() <= 10 || line[1] != '\t' || line[3] != '\t')
        return {};
    const QByteArray range = line.toByteArray().split('\t').value(rangeColumn);
    const char type = char(std::toupper(uchar(line[0])));
    // Letters other than C and R count as a discharge, in either case of the letter. An absent or
    // empty range column gives the full range.
    return CallStart{type == 'C'   ? StepKind::Charge
                     : type == 'R' ? StepKind::Rest
                                   : StepKind::Discharge,
                     range.isEmpty() ? fullRangeCode : rangeCodeOf(range[0])};
}

CallStart ReadWaveformModeRange(int channel, const QString &name)
{
    const CalledFiles &asked = pendingStart(channel).calledFiles;
    const auto found = asked.find(name + waveformExtension);
    // A file that came with the pending start goes before the one in the channel's own waveform
    // path, which may still be that of an earlier start.
    Result<LevelReader> reader = found != asked.end()
                                     ? LevelReader::over(found->second)
                                     : LevelReader::open(playedWaveformPath(channel, name), 0);
    while (reader && !reader->atEnd()) {
        const Result<std::string_view> line = reader->next();
        if (!line)
            break;
        if (const std::optional<CallStart> start = startOfLevel(*line))
            return *start;
    }
    return unknownStart;
}

CallStart ReadSubProcModeRange(int channel, const QString &fileName)
{
    // Absent content is parsed as an empty file, so it ends at unknownStart like a file without
    // steps.
    const Result<ProcedureFile> file = calledFile(channel, fileName).and_then([&](const auto &content) {
        return procedureFrom(fileName, content.value_or(QByteArray()));
    });
    if (!file || file->steps().empty())
        return unknownStart;
    const records::StepParam &first = file->steps().front();
    // A first step of unknown kind takes only the mode from unknownStart; its range is still its
    // own.
    return {stepKindOf(first) == StepKind::Unknown ? unknownStart.mode : stepKindOf(first),
            rangeCodeOf(first.Range)};
}

CallTable callTableOf(int channel, const ProcedureFile &procedure)
{
    CallTable calls;
    // Row 0 isn't a step. The table counts steps from 0, so the call in row 1 gets the key 0.
    for (int row = 1; row < std::ssize(procedure.rows); ++row) {
        const int kind = stepKindOf(procedure.rows[row]);
        if (kind == StepKind::Waveform)
            calls[row - 1] = ReadWaveformModeRange(channel, StepDisplayName(procedure.rows[row]));
        else if (kind == StepKind::Subroutine)
            calls[row - 1] = ReadSubProcModeRange(channel, procedure.calls[row]);
    }
    return calls;
}

Refusable<void> checkCanLimits(const CompileTarget &target, const ProcedureFile &procedure)
{
    // The board is asked in the loop's condition, so one that keeps the voltage passes without a
    // look at the rows.
    for (int row = 0; row < std::ssize(procedure.rows) && !keepsDischargeVoltage(target.board); ++row) {
        if (platform::trim(ExtractTagValue(u"VDis:", procedure.canLimits[row])).isEmpty())
            continue;
        Refusal refusal{.events = {CompileEvent::LimitNotInHyperSwitching},
                        .step = row,
                        .sentence = "This channel can't keep a lowest voltage in the waveform's discharges. "
                                    "Remove the CAN signal for it."};
        return tl::unexpected(std::move(refusal));
    }
    return {};
}

} // namespace

Refusable<CompiledProcedure> compileForChannel(int channel, const ProcedureFile &procedure)
{
    const CompileTarget target = compileTarget(channel);
    const StepImage steps(procedure.steps());
    // Each check runs only if those before it passed, so the operator sees the first refusal
    // alone. The call table is built inside the last link, so no called file is read for a
    // procedure that is refused anyway.
    return CheckMultiLevelPulses(target, steps)
        .and_then([&] { return CheckPulseSteps(target, steps); })
        .and_then([&] { return CheckOneMsPulseShare(channel, procedure); })
        .and_then([&] { return CheckEmlpSteps(target, procedure); })
        .and_then([&] { return checkAnalyzerIsDriven(channel, procedure); })
        .and_then([&] { return checkCanLimits(target, procedure); })
        .and_then([&] {
            return compileProcedure(target, procedure.steps(), callTableOf(channel, procedure),
                                    procedure.formulaTargetsOfSteps());
        });
}

} // namespace engine::start
