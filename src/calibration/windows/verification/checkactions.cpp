/*
 * Provides the menu entries and buttons that check calibration results and write reports on them.
 * Each one calls a function of the core with data of the session and shows the operator what
 * failed. The handlers keep a reference to the session, so it has to outlive the menu and the
 * buttons.
 */
#include "calibration/windows/verification/checkactions.h"

#include "calibration/core/reports/consolidatedlog.h"
#include "calibration/core/reports/slopechecks.h"
#include "calibration/core/reports/verifygrades.h"
#include "calibration/windows/messages.h"
#include "calibration/windows/verification/histform.h"
#include "widgets/fields/controls.h"

#include <QMenu>
#include <QPushButton>

namespace calibration {
namespace {

// Success is passed over in silence.
void tellFailure(const Result<void> &outcome)
{
    if (!outcome)
        complain(outcome.error());
}

// Hands the button back, so that a maker can create, explain and return it in one expression.
QPushButton *explained(QPushButton *button, const char *explanation)
{
    button->setToolTip(explanation);
    return button;
}

// Asks for four limits in turn and runs the check once all are given. Whoever cancels at the
// second question has no check run, and the list stays emptied.
void CheckPresentSlopesandOffsets(const Tester &tester)
{
    // An old list isn't taken for the result of a check that was cancelled.
    if (const auto emptied = emptyPresentSlopes(tester); !emptied)
        return complain(emptied.error());
    SlopeLimits limits;
    // The last item points into limits, so that each answer lands in its own member.
    for (const auto &[title, prompt, proposal, limit] :
         {std::tuple("Minimum Slope", "Enter minimum good Slope.", "1.01", &limits.minSlope),
          {"Maximum Slope", "Enter maximum good Slope.", "1.06", &limits.maxSlope},
          {"Minimum Offset", "Enter minimum good Offset.", "-600", &limits.minOffset},
          {"Maximum Offset", "Enter maximum good Offset.", "100", &limits.maxOffset}}) {
        const auto typed = platform::askText(title, prompt, proposal);
        if (!typed)
            return;
        const auto value = numberIn(*typed);
        // An entry that is no number ends the whole questioning. It isn't asked for again.
        if (!value)
            return complain("Invalid entry");
        *limit = *value;
    }
    tellFailure(checkPresentSlopes(tester, limits));
}

void mnuOutliersClick(const Tester &tester)
{
    // The question is passed in as a function, so that the core can ask the operator without
    // knowing about windows. An empty text in return means there is nothing to tell.
    const auto told = IdentifyOutliers(tester, [](const QString &question) { return confirm(question); });
    if (!told)
        complain(told.error());
    else if (!told->isEmpty())
        inform(*told);
}

} // namespace

void addCheckActions(QMenu &options, Session &session)
{
    const auto add = [&](const char *name, const char *caption, auto triggered) {
        options.addAction(widgets::action(&options, {.name = name, .caption = caption}, triggered));
    };
    add("CheckPresentSlopesandOffsets1", "Check Present Slopes and Offsets",
        [&session] { CheckPresentSlopesandOffsets(session.tester); });
    add("mnuOutliers", "Identify Calibration Outliers", [&session] { mnuOutliersClick(session.tester); });
    // The menu is kept by reference too and needs a parent widget, whose window becomes the parent
    // of the histogram.
    add("CalHistogram", "Cal Histogram", [&session, &options] {
        THistForm form(session.tester, options.parentWidget()->window());
        widgets::runModal(form);
    });
}

QPushButton *makeOutliersButton(Session &session)
{
    return explained(widgets::button("Button3", "Outliers", [&session] { mnuOutliersClick(session.tester); }),
                     "Lists slopes and offsets that lie far off the average of all channels");
}

QPushButton *makeComparisonButton(Session &session)
{
    // The doubled ampersand shows as a single one. Alone it would mark a shortcut key.
    return explained(widgets::button("CmpSlpOffButton", "Slp&&Off",
                                     [&session] { tellFailure(CompareSlopesOffsets(session.tester)); }),
                     "Writes into \"Slope and Offset Comparison.txt\" which slopes and offsets have changed");
}

QPushButton *makeTestLogButton(Session &session)
{
    return explained(widgets::button("UpdateButton", "Test Log Button",
                                     [&session] {
                                         // Unlike the update made when an accredited certificate
                                         // is set, this one doesn't depend on an accreditation
                                         // number.
                                         tellFailure(UpdateConsolidatedLog(session.tester, session.settings,
                                                                           session.verifyData));
                                     }),
                     "Writes the consolidated calibration log, which gathers all verified points");
}

QPushButton *makeTestSkipButton(Session &session)
{
    // Refuses while a run is going on, before any record is touched. The logs for voltage and
    // current are written again only if at least one record was taken over, so a click without
    // effect leaves them alone.
    const auto skip = [&session] {
        if (const auto idle = session.run.checkIdle(); !idle)
            return warn(idle.error());
        if (copySkippedRecords(session.tester, session.advancedVerify, session.verifyData) == 0)
            return;
        session.verifyLogs.write(session.verifyData, VerifyLog::Voltage);
        session.verifyLogs.write(session.verifyData, VerifyLog::Current);
    };
    return explained(widgets::button("TestSkipBtn", "TestSkipBtn", skip),
                     "Takes over as calibrated what was verified as so good that it needs no calibration");
}

} // namespace calibration
