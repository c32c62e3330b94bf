/*
 * Checks the entries of the start window and answers with the first refusal, together with the
 * field that it concerns. Control comes in through checkPage, which treats a test that goes on
 * apart from a new one and chains the small checks with and_then, so that none runs once an
 * earlier one has refused. The order therefore decides which message the operator sees, and the
 * archive is searched only for a name that has passed the checks of its form. Nothing is stored
 * here: what a running test is doing is read from state() at each call, and the data file's name
 * comes from dataFileIdentifier.
 */
#include "frontend/start/rules/pagechecks.h"

#include "formats/storedtexts.h"
#include "frontend/start/rules/folders.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/files/procedurechecks.h"
#include "frontend/startup/state/state.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionflags.h"

namespace frontend::start {
namespace {

constexpr qsizetype maxNameLength = 25, maxSerialLength = 16;
constexpr qsizetype maxLotLength = 25, maxShortLotLength = 20, maxBatchLength = 25;

// The engine loads what runs, whatever was chosen.
Verdict checkCalledProcedure(const StartEntries &entries)
{
    // Read afresh, since the test may have called or left a subroutine while the window was open.
    const records::VBPositionData &position = state().positions[entries.aim.channel];
    const QString running = platform::trimmedText(position.ProcName);
    const bool isCalled = position.SubLvl != 0 && !(position.Flags & records::waveformRunsFlag);
    // The engine's name is compared without the extension and without regard to case, as the entry
    // may carry either.
    if (isCalled && withoutExtension(entries.procedure.trimmed()).compare(running, Qt::CaseInsensitive) != 0)
        return refusal(QString("The test is in \"%1\", which its procedure has called. Only that one can be "
                               "changed now.")
                           .arg(running),
                       "ProcGrid");
    return {};
}

Verdict checkRunningTest(const StartEntries &entries, const ProcedureFindings &found)
{
    const records::VBPositionData &position = state().positions[entries.aim.channel];
    // The test's own position is left out by its address, as it would always match itself. One
    // other channel with the same chamber number is enough to refuse.
    const auto sharesChamber = [&](const auto &other) {
        return &other != &position && other.EVchamber == position.EVchamber;
    };
    if (found.usesChamber && std::ranges::any_of(state().positions, sharesChamber))
        return refusal(
            "Multiple channels in environmental chambers are incompatible with Suspend-Modify-Resume.",
            entries.page.chamber.field);
    // A depth of 1 is the procedure alone. A jump is exempt from this check, but not from the one
    // for regimes below.
    if (found.deepest > 1 && !entries.advanced.JumpStart)
        return refusal("Subroutines are incompatible with Suspend-Modify-Resume");
    if (position.RegimePos > 0)
        return refusal("Regimes are incompatible with Suspend-Modify-Resume");
    return {};
}

// The longest name that the identifier can lead to, so that a limit on length is met before the
// test runs. For a regime, "AB" is measured as "AB_0000." plus the extension of channel 0,
// otherwise as "AB." plus that extension.
QString longestFileName(const StartEntries &entries, const QString &identifier)
{
    if (entries.advanced.AppendToArchive) // the file is there
        return identifier;
    // A regime's line has four digits behind its pass 1000.
    return identifier + (isRegime(entries.procedure) ? "_0000." : ".") + ChannelFileExtension(0);
}

// What can't be stored would turn into "?". A name may have been copied with its line end.
Verdict checkName(const StartEntries &entries, const QString &identifier)
{
    const auto &[typed, field] = entries.page.name;
    const QString name = typed.trimmed();
    // The limit is for the typed name alone. On Screen6 the identifier also holds the procedure's
    // name, which counts only towards the file name's length below.
    const qsizetype limit = isGeneralScreen(entries.screen) ? maxGeneralNameLength
                            : entries.screen == Screen6     ? maxSerialLength
                                                            : maxNameLength;
    const bool isUsable =
        name.isEmpty() || platform::isPlainFileName(platform::fromAnsi(platform::toAnsi(name)));
    // An empty field is refused, but one with blanks passes: its trimmed name is empty, which is
    // usable and within the limit.
    if (typed.isEmpty() || name.size() > limit || !isUsable)
        return refusal("You must enter a valid filename.", field);
    // Here the whole identifier is measured, not just what was typed.
    if (!name.isEmpty() && platform::isTooLongFileName(longestFileName(entries, identifier)))
        return refusal(formats::withByteCount("The file name is too long.", name), field);
    return {};
}

Verdict checkChartType(const Entry<int> &chartType)
{
    // A negative value means that nothing is chosen; 0 is a choice.
    if (chartType.value < 0)
        return refusal("You must select a chart type.", chartType.field);
    return {};
}

Verdict checkLength(const Entry<QString> &entry, const QString &what, qsizetype limit)
{
    const QString text = QString("The %1 must not be more than %2 characters.").arg(what).arg(limit);
    // The shared check knows nothing of the page, so its text is given the field here.
    return formats::checkLength(entry.value, limit, text).map_error([&](const QString &error) {
        return Refusal{error, entry.field};
    });
}

Verdict checkOtherFields(const StartEntries &entries)
{
    const PageEntries &page = entries.page;
    // It may come from the procedure's description, where no field has checked it.
    return formats::checkComment(page.comment.value)
        .map_error([&](const QString &text) {
            return Refusal{text, page.comment.field};
        })
        .and_then([&] {
            // Screen5 takes 20 characters, the others 25.
            return checkLength(page.lot, "LOT no.",
                               entries.screen == Screen5 ? maxShortLotLength : maxLotLength);
        })
        .and_then([&] { return checkLength(page.batch, "batch name", maxBatchLength); });
}

Verdict checkNameIsFree(const StartEntries &entries, const QString &identifier, const ArchiveSearch &search)
{
    // The pattern takes in every extension, so a file of another channel also occupies the name.
    // Appending needs the existing file and must not be refused for it.
    if (identifier.isEmpty() || entries.advanced.AppendToArchive || search(identifier + ".*").isEmpty())
        return {};
    const QString limit = isGeneralScreen(entries.screen) ? "" : "max. 25 character ";
    const QString advice = entries.screen == Screen11 ? "" : "  Use 'Random' if don't care.";
    return refusal("Filename is not unique, Enter another " + limit + "data file identifier." + advice,
                   entries.page.name.field);
}

// A regime's data files are called IDENTIFIER_000, IDENTIFIER_001 and so on.
Verdict checkRegimeNames(const StartEntries &entries, const QString &identifier, const ArchiveSearch &search)
{
    const QString &field = entries.page.name.field;
    if (identifier.contains(u'.'))
        return refusal("'.' is not a legal character. Enter another character data file identifier.", field);
    // The pattern alone is not relied on for the length. For "AB" a base name must have six
    // characters, as "AB_000" has; a longer or shorter one is no obstacle.
    const auto isOfRegime = [&](const QString &file) {
        return platform::baseNameOf(file).size() == identifier.size() + qsizetype(std::strlen("_000"));
    };
    if (std::ranges::any_of(search(identifier + "_???.*"), isOfRegime))
        return refusal("Filename is not unique. Enter another data file identifier.", field);
    return {};
}

} // namespace

Verdict checkIsAsItWas(const StartEntries &entries)
{
    const bool jumps = entries.advanced.JumpStart;
    // An empty text means no change. A jump asks only for the same procedure, any other change for
    // the same test.
    if (const QString change = changeSince(entries.aim, jumps ? Needed::SameProcedure : Needed::SameTest);
        !change.isEmpty())
        return refusal(change + " If you still mean it, close this window and open it again.");
    if (!jumps)
        return checkCalledProcedure(entries);
    // A jump may leave a called procedure, so checkCalledProcedure is passed over, but no waveform
    // may be playing. The refusal names no field, since no entry would cure it.
    return checkPlaysNoWaveform(entries.aim.channel).map_error([](const QString &text) {
        return Refusal{text, {}};
    });
}

QString dataFileIdentifier(const StartEntries &entries, const QString &procedure)
{
    const QString name = entries.page.name.value.trimmed();
    // On Screen6, procedure "Life" and name "12" give "Life_12"; elsewhere the name stands alone.
    return entries.screen == Screen6 ? withoutExtension(procedure.trimmed()) + u'_' + name : name;
}

Verdict checkChamberIsChosen(const PageEntries &page)
{
    // Chambers count from 1, so 0 is no choice. An empty field name tells that the page has no
    // such entry.
    if (page.chamber.value == 0 && !page.chamber.field.isEmpty())
        return refusal("You must select a chamber.", page.chamber.field);
    return {};
}

Verdict checkPage(const StartEntries &entries, const QString &procedure, const ArchiveSearch &search)
{
    const ProcedureFindings found = examineProcedure(withoutExtension(procedure));
    const auto checkChamber = [&] {
        // Either the procedure or the page can call for a chamber. A suspended channel that is
        // being changed need not choose one.
        const bool needsOne =
            (found.usesChamber || entries.page.needsChamber) && !entries.options.suspendedChannel;
        return needsOne ? checkChamberIsChosen(entries.page) : Verdict();
    };
    // A test that goes on has its data file already, so name and chart type are not checked.
    // Whether it is still the same test comes first, because the checks behind it read its
    // position.
    if (entries.isOfRunningTest()) {
        return checkIsAsItWas(entries)
            .and_then([&] { return checkRunningTest(entries, found); })
            .and_then([&] { return checkOtherFields(entries); })
            .and_then(checkChamber);
    }
    // A page without a name field passes as a whole, with no check of chart type, comment or
    // chamber.
    if (entries.page.name.field.isEmpty())
        return {};

    const QString identifier = dataFileIdentifier(entries, procedure);
    return checkName(entries, identifier)
        .and_then([&] { return checkChartType(entries.page.chartType); })
        .and_then([&] { return checkOtherFields(entries); })
        .and_then([&] { return checkNameIsFree(entries, identifier, search); })
        .and_then(checkChamber)
        .and_then([&] {
            // A regime must pass both searches: the one for the bare identifier above and this one
            // for its numbered files.
            return isRegime(entries.procedure) ? checkRegimeNames(entries, identifier, search) : Verdict();
        });
}

} // namespace frontend::start
