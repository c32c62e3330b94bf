/*
 * Asks the operator about conditions that could spoil a test before it starts. Each helper
 * examines the entries and yields true when there is nothing to ask or the operator agrees.
 * confirmTest() chains them with &&, so the first refusal ends the questions and the later
 * conditions aren't even examined.
 */
#include "frontend/start/dialog/questions.h"

#include "frontend/start/rules/checks.h"
#include "frontend/start/rules/offers.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/numbers.h"

namespace frontend::start {
namespace {

using platform::confirmCarefully;

bool confirmCalls(const StartEntries &entries)
{
    const QStringList missing = missingCalls(entries);
    return missing.isEmpty()
           || confirmCarefully(
               QString("The test will call procedures that are missing, or were saved with errors: %1.\r\n"
                       "At such a call it stands until the file has been restored and somebody resumes "
                       "the test. Start nevertheless?")
                   .arg(missing.join(", ")));
}

bool confirmNoCanPosition(const StartEntries &entries)
{
    if (!lacksCanProfile(entries))
        return true;
    // The advice on where to choose a position is added only for the general screen: with one
    // channel selected it names the field, otherwise it tells the operator to start one channel at
    // a time. Elsewhere the bare sentence stands.
    QString way = "A CAN position is free.";
    if (freeCanPositions().empty())
        way = "No CAN position is free.";
    else if (isGeneralScreen(entries.screen))
        way += CountSelected() == 1 ? " Choose it under \"CAN position\"."
                                    : " To choose it, start one channel at a time.";
    return confirmCarefully(
        QString("A step of this procedure ends on a signal of the CAN bus, is limited by one, or sends a "
                "message there. Without a CAN position the signal reads 0 and the step may never end, the "
                "limit isn't kept, and the message isn't sent. %1\r\n"
                "Start without a CAN position?")
            .arg(way));
}

// A count of zero or less passes without a question.
bool confirmCycles(const StartEntries &entries)
{
    const int cycles = cyclesOfAllProcedures(entries);
    return cycles <= 0
           || confirm(QString("The number of cycles counts through the whole regime. Once %1 are done, each "
                              "further procedure ends at its first \"Advance Cycle\". Start nevertheless?")
                          .arg(cycles));
}

// A chamber heats whatever lies in it, as far as it can.
bool confirmChamber(const StartEntries &entries, int before)
{
    constexpr double hardlyAnyCellStandsMore = 85;
    // Without a chamber this is the only question: the comparison and the temperature below are
    // skipped.
    if (lacksChamber(entries))
        return confirmCarefully(
            "A step \"E-Chamber\" waits until its chamber is ready, but this window offers none to choose. "
            "The test will wait there until somebody chooses \"Force step\".\r\n"
            "Start without a chamber?");
    // Zero stands for no chamber on either side. Before 2 and now 3 asks; before 2 and now 2 or 0
    // doesn't.
    const int now = entries.page.chamber.value;
    if (before != 0 && now != 0 && now != before
        && !confirmCarefully(QString("This test was in chamber %1. Does its cell lie in chamber %2 now?")
                                 .arg(before)
                                 .arg(now)))
        return false;
    // The limit itself still passes: 85 asks nothing, 85.5 does. Where no step gives a
    // temperature, 0 is taken and nothing is asked.
    const double hottest = hottestChamber(entries).value_or(0);
    return hottest <= hardlyAnyCellStandsMore
           || confirmCarefully(
               QString("A step sets the chamber to %1 °C, which hardly any cell stands. Start nevertheless?")
                   .arg(platform::formatGeneral(hottest)));
}

} // namespace

bool confirmTest(const StartEntries &entries, int chamberBefore)
{
    return confirmCalls(entries) && confirmNoCanPosition(entries) && confirmCycles(entries)
           && confirmChamber(entries, chamberBefore);
}

} // namespace frontend::start
