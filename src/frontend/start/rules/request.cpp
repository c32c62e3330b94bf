/*
 * Translates the checked entries of the start window into the one request that the engine takes.
 * Most values are copied or converted from the options and the page; a test that goes on then has
 * some of them replaced by what its position holds now. It refuses nothing itself, so the page's
 * checks must come first.
 */
#include "frontend/start/rules/request.h"

#include "frontend/start/rules/folders.h"
#include "frontend/start/rules/pagechecks.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/numbers.h"
#include "records/position.h"

namespace frontend::start {

StartRequest requestFor(const StartEntries &entries, const QString &procedure)
{
    using records::StartKind;
    using records::wordBool;
    const StartOptions &options = entries.options;
    // The procedure must be the one given to checkPage, or on Screen6 the file would get a name
    // that was never checked.
    const QString name = dataFileIdentifier(entries, procedure);
    // Without a suspended channel, subChNr is -1 and the selected channels are meant. A cycle
    // number that roundTo can't give as a qint16 becomes 0. RegimeName stays empty for a plain
    // procedure.
    StartRequest request{.subChNr = options.suspendedChannel ? entries.aim.channel : -1,
                         .StartOption = options.suspendedChannel ? StartKind::SuspendModifyResume
                                                                 : StartKind::SelectedChannels,
                         .TName = name.isEmpty() ? "Random" : name,
                         .PName = procedure,
                         .StartCycle = platform::roundTo<qint16>(options.startCycle).value_or(0),
                         .TotCycles = platform::roundTo<qint16>(options.cycles).value_or(0),
                         .Crate = float(options.cRate),
                         .UseSpecCap = wordBool(options.specificCapacity),
                         .ChamberNum = entries.page.chamber.value,
                         .VGain = options.vGain,
                         .Lost2ndBoardsFlags = options.ignoreLostSmb,
                         .AbsTRepAlign = wordBool(options.absoluteReportTimes),
                         .RegimeName = isRegime(entries.procedure) ? entries.procedure : QString(),
                         .ParallelR = float(options.parallelR),
                         .VDivHiR = float(options.vDivHiR),
                         .VDivLoR = float(options.vDivLoR),
                         .CANpos = options.canPosition,
                         .CANprof = options.canProfile,
                         .TestComment = entries.page.comment.value};

    // A test that goes on keeps its own, and there the engine counts the CAN positions from 1.
    if (entries.isOfRunningTest()) {
        const records::VBPositionData &position = state().positions[entries.aim.channel];
        request.VGain = position.VGain;
        request.CANpos = position.CANpos;
        // A test that already has a chamber, say 3, sends 0 in place of the page's choice. One
        // without a chamber sends what the page chose.
        if (position.EVchamber != 0)
            request.ChamberNum = 0;
    }
    return request;
}

} // namespace frontend::start
