/*
 * Reads the records for a start, a restart and a check of a start into the structures the start
 * routine takes. Each record comes in two forms, with names in fixed fields or in a block of four
 * texts, and hasLongNames decides which reader applies. For a start, both readers fill the same
 * StartRequest, which startRequestIn then checks in one place. Nothing is kept between calls; only
 * findRegime looks at files.
 */
#include "engine/remote/requests/commands/startrecords.h"

#include "engine/base/state/shared.h"
#include "engine/remote/requests/exchange.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"
#include "records/remote/payload.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using formats::procedureExtension, formats::regimeExtension;
using platform::trimmedText;

// Stands in CANpos when the record brings no profile, or ends before its position.
constexpr int noCANPosition = -1;

// The order is test name, procedure, comment and a fourth text, which is the profile in a start
// and the archived name in a restart. Callers index 0 to 3 without asking for the size, so all
// four must be there.
QStringList namesAt(const TUDPData &request, qsizetype offset)
{
    constexpr int texts = 4;
    QStringList names;
    for (const QByteArray &name : nameBlock(request, offset, texts))
        names << platform::trim(platform::fromAnsi(name));
    return names;
}

// An empty name stays empty, so that "no procedure" doesn't turn into a bare extension and
// isNoneOrPlain still recognises it.
QString procedureFile(const QString &name)
{
    return name.isEmpty() ? name : name + procedureExtension;
}

bool isNoneOrPlain(const QString &name)
{
    return name.isEmpty() || platform::isPlainFileName(name);
}

bool namesOneChannel(const TUDPData &request)
{
    return base::shared().positions.has(request.Chan);
}

// What both records have under the same names.
StartRequest withOptions(StartRequest start, const auto &data)
{
    start.VDivLoR = data.VDivLoR;
    start.VDivHiR = data.VDivHiR;
    start.ParallelR = data.ParallelR;
    // Any value other than 1 counts as off.
    start.AbsTRepAlign = data.AbsTRepAlign == 1;
    start.TotCycles = data.TotCycles;
    start.StartCycle = data.StartCycle;
    return start;
}

// Filled in stages, because the shorter forms end early: SelectionMass adds only the mass,
// Selection only the profile and its position. The remaining forms go on to the regime and the
// options.
StartRequest fromFixedNames(const TUDPData &request, qsizetype size)
{
    const auto data = request.get<TStartData01>();
    StartRequest start{.TestComment = trimmedText(data.Comment),
                       .CANpos = noCANPosition,
                       .ChamberNum = data.ChamberNum,
                       .Crate = data.Crate,
                       .PName = procedureFile(trimmedText(data.ProcName)),
                       .TName = trimmedText(data.TestName)};
    if (data.StartDataType == StartForm::SelectionMass) {
        start.Mass = data.Mass;
        return start;
    }
    start.CANprof = trimmedText(data.CANprof);
    // Everything in front of CANprof must have arrived for the position to count; with a shorter
    // record it stays at -1.
    if (size >= qsizetype(headerSize + offsetof(TStartData01, CANprof)))
        start.CANpos = data.CANpos;
    if (data.StartDataType == StartForm::Selection)
        return start;
    // A regime is looked up only for a request to a single existing channel, and only from record
    // version 2 on.
    const bool namesRegime = namesOneChannel(request) && data.StartDataVersion > 1;
    // If the regime is found, its first procedure replaces the one named in the record; if not,
    // the record's procedure stands.
    if (const std::optional<Regime> regime =
            namesRegime ? findRegime(trimmedText(data.RegimeName)) : std::nullopt) {
        start.RegimeName = regime->file;
        start.PName = regime->firstProcedure;
    }
    return withOptions(start, data);
}

StartRequest fromLongNames(const TUDPData &request)
{
    const auto data = request.get<TStartData03>();
    const QStringList names = namesAt(request, offsetof(TStartData03, Names));
    const QString &procedure = names[1], &profile = names[3];
    StartRequest start{.TestComment = names[2],
                       .CANprof = profile,
                       .CANpos = profile.isEmpty() ? noCANPosition : int(data.CANpos),
                       .ChamberNum = data.ChamberNum,
                       .Mass = data.Mass,
                       .Crate = data.Crate,
                       .PName = procedureFile(procedure),
                       .TName = names[0]};
    // A regime's file name stands directly behind that of its first procedure.
    if (const qsizetype joint = procedure.indexOf(procedureExtension);
        joint >= 0 && procedure.endsWith(regimeExtension) && namesOneChannel(request)) {
        // Cut behind the first procedure extension. If the extensions were ".p" and ".r",
        // "First.pLife.r" would give the procedure "First.p" and the regime "Life.r". This also
        // replaces the PName set above, which had an extension added to the joined text.
        start.PName = procedure.left(joint + procedureExtension.size());
        start.RegimeName = procedure.mid(start.PName.size());
    }
    return withOptions(start, data);
}

// Serves start, restart and check alike, as all of them are read with the form at the front.
bool hasLongNames(const TUDPData &request)
{
    return request.get<StartForm>() == StartForm::LongNames;
}

} // namespace

std::optional<Regime> findRegime(const QString &name)
{
    // Tested before any path is built from the name.
    if (!platform::isPlainFileName(name))
        return std::nullopt;
    const auto pathOf = [](const QString &file) { return start::inProcedureFolder("RegimeFiles\\" + file); };
    // What stands behind a point may belong to the name, as in "Life 0.5C".
    QString file = name + regimeExtension;
    // "Life 0.5C" is first looked up with all of its name. Only if there is no such file is the
    // part behind the point dropped as an extension.
    if (!platform::fileExists(pathOf(file)))
        file = start::withoutExtension(name) + regimeExtension;
    // A file that can't be read counts as one without lines, which makes the first name empty.
    const QStringList lines = platform::readLines(pathOf(file)).value_or(QStringList());
    // The extension is taken off and put on again, so the line may name the procedure with or
    // without it.
    const QString first = procedureFile(start::withoutExtension(platform::trim(lines.value(0))));
    if (!platform::isPlainFileName(first) || !platform::fileExists(start::inProcedureFolder(first)))
        return std::nullopt;
    return Regime{file, first};
}

// The checks come after the reading, so they also cover names the readers have put together, such
// as the two halves of a joined regime name. One number that isn't finite refuses the whole
// record.
std::optional<StartRequest> startRequestIn(const TUDPData &request, qsizetype size)
{
    const StartRequest start = hasLongNames(request) ? fromLongNames(request) : fromFixedNames(request, size);
    if (!isNoneOrPlain(start.PName) || !isNoneOrPlain(platform::trim(start.RegimeName))
        || !areFinite({start.Crate, start.Mass, start.ParallelR, start.VDivHiR, start.VDivLoR}))
        return std::nullopt;
    return start;
}

std::optional<start::RemoteStart> restartIn(const TUDPData &request)
{
    const auto data = request.get<TRestartData>();
    if (!areFinite({data.Crate, data.TestTime, data.StepTime, data.Capacity, data.Energy}))
        return std::nullopt;
    // Here the block of names begins right behind the record, not at a field within it. Both
    // branches give the same order, so the indices below hold for either. The procedure goes on as
    // sent, without an added extension.
    const QStringList names =
        hasLongNames(request) ? namesAt(request, sizeof data)
                              : QStringList{trimmedText(data.TestName), trimmedText(data.ProcName),
                                            trimmedText(data.Comment), trimmedText(data.ArchivedTestName)};
    return start::RemoteStart{
        .channel = request.Chan,
        .testName = names[0],
        .procedure = names[1],
        .comment = names[2],
        .Crate = data.Crate,
        .chamber = data.ChamberNum,
        .options = data.Options,
        .archivedName = names[3],
        .recordsBack = data.RemoveLastDataRecords,
        .testTime = data.TestTime,
        .stepTime = data.StepTime,
        .step = data.TestStep,
        .cycle = data.Cycle,
        .loops = {data.RemainingLoop1, data.RemainingLoop2, data.RemainingLoop3, data.RemainingLoop4},
        .capacity = data.Capacity,
        .energy = data.Energy};
}

StartQuestion startQuestionIn(const TUDPData &request)
{
    // Takes either record type, as both have these fields. A rate that isn't finite becomes 0
    // here, where a restart would be refused for it.
    const auto question = [](const QString &name, const QString &procedure, const auto &data) {
        return StartQuestion{name, procedure + procedureExtension, data.ChamberNum,
                             areFinite({data.Crate}) ? +data.Crate : 0};
    };
    if (hasLongNames(request)) {
        const QStringList names = namesAt(request, offsetof(TStartData03, Names));
        return question(names[0], names[1], request.get<TStartData03>());
    }
    const auto data = request.get<TStartData01>();
    return question(trimmedText(data.TestName), trimmedText(data.ProcName), data);
}

} // namespace engine::remote
