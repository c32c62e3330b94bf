/*
 * Finds the values that a procedure names but a channel lacks, and treats them by what they are
 * needed for. For set points they refuse the step, and the walk stops at the first one; for
 * anything else they only lead to a message, for which the walk goes through the whole tree and
 * gathers them all. What a channel has is asked of neighbours::exec().
 */
#include "engine/start/procedures/missingvalues.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/start/compiler/events.h"
#include "formats/expression/statements.h"

namespace engine::start {
namespace {

QStringList missingAmong(const std::vector<formats::Item> &items, int channel)
{
    QStringList missing;
    for (const formats::Item &item : items) {
        if (!neighbours::exec().hasItem(channel, item))
            missing << item.text;
    }
    // A formula may name the same item twice, but the user should read it once.
    missing.removeDuplicates();
    return missing;
}

QStringList missingForSetPoints(const ProcedureFile &file, int row, int channel)
{
    for (const StepFormula &formula : file.formulas[row]) {
        // A rest has no set points to apply, and formulas of other uses are left to
        // neededOtherwise.
        if (formula.use != StepFormula::SetPoints || stepKindOf(file.rows[row]) == StepKind::Rest)
            continue;
        const QStringList missing =
            missingAmong(itemsOf(formula).value_or(std::vector<formats::Item>()), channel);
        const Result<QString> text = readFormula(formula);
        // A missing value alone doesn't refuse the step: the channel must also be unable to follow
        // the formula as a whole. A formula that can't be read is passed over.
        if (!missing.isEmpty() && text
            && !neighbours::exec().canFollow(channel, formats::SetPointFormula(*text)))
            return missing;
    }
    return {};
}

// Gathers what the step takes from devices and what its formulas name, apart from those for set
// points, which checkSetPointValues deals with.
std::vector<formats::Item> neededOtherwise(const ProcedureFile &file, int row)
{
    std::vector<formats::Item> needed = file.deviceValues[row];
    for (const StepFormula &formula : file.formulas[row]) {
        const auto items = itemsOf(formula);
        if (formula.use != StepFormula::SetPoints && items)
            needed.insert(needed.end(), items->begin(), items->end());
    }
    return needed;
}

// All channels of a start have the same.
void tellMissingLibrary(int channel)
{
    const QString name = neighbours::exec().missingLibrary(channel);
    if (!name.isEmpty())
        base::ShowSafeMessage(
            QString("The procedure names the library \"%1\", which is not in the folder TvkUserFunctions. "
                    "Its test runs with the library that is assigned to the channel, or stops at a step that "
                    "needs one. Check the name in the procedure's description.")
                .arg(name));
}

} // namespace

Refusable<void> checkSetPointValues(int channel, const ProcedureFile &procedure)
{
    Refusable<void> checked;
    const auto hasItsValues = [&](const ProcedureFile &file, int row) {
        const QStringList missing = missingForSetPoints(file, row, channel);
        if (missing.isEmpty())
            return true;
        Refusal refusal{.events = {CompileEvent::CouldNotCompile},
                        .step = row,
                        .sentence =
                            QString("The set points in %1 need %2, which this channel lacks. Check its "
                                    "CAN profile, chamber, battery and sensors.")
                                .arg(file.name, missing.join(", "))};
        checked = tl::unexpected(std::move(refusal));
        return false;
    };
    std::ignore = walkCallTree(procedure, hasItsValues); // the load itself tells of a file that can't be read
    return checked;
}

void tellMissingValues(const QString &name, const QByteArray &procedure, const std::vector<int> &channels)
{
    // Needs at least one channel, as front() of an empty list is undefined.
    tellMissingLibrary(channels.front());
    // The key is the whole line with step and file, so a value that is missing in two steps gives
    // two lines. The map puts them in the order of their text.
    std::map<QString, QStringList> found; // the channels for each value
    const auto take = [&](const ProcedureFile &file, int row) {
        const std::vector<formats::Item> needed = neededOtherwise(file, row);
        for (const int channel : channels) {
            for (const QString &missing : missingAmong(needed, channel))
                found[QString("Step %1 of %2: %3").arg(row).arg(file.name, missing)]
                    << QString::number(base::shownNumber(channel));
        }
        // Goes on after a find, because the message is to list everything at once.
        return true;
    };
    // What can't be read is told by the start itself.
    std::ignore =
        procedureFrom(name, procedure).and_then([&](const auto &root) { return walkCallTree(root, take); });
    if (found.empty())
        return;
    QStringList lines;
    for (const auto &[value, lacking] : found)
        lines << (lacking.size() < std::ssize(channels) ? value + " (channel " + lacking.join(", ") + ')'
                                                        : value);
    base::ShowSafeMessage(
        "These steps go by values that are missing, so that their ends may never come and their formulas be "
        "wrong. Check the CAN profile, chamber, battery and sensors.\n"
        + lines.join(u'\n'));
}

} // namespace engine::start
