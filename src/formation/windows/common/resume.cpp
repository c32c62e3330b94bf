/*
 * Resumes suspended cells after asking about those that may not be ready for it. ResumeFormation()
 * takes the count of suspensions, builds a question from the safety suspended cells and those that
 * somebody suspended alone, and passes the answer on unless more cells were suspended meanwhile.
 */
#include "formation/windows/common/resume.h"

#include "platform/messages.h"

#include <set>

namespace formation {
namespace {

using platform::Button;

// Their trays are named, so that whoever works at them can be asked.
QString suspendedAlone(Shell &shell)
{
    const std::vector<int> channels = shell.system().suspendedAlone();
    // A set names a location once and in rising order: channels 3 and 5 in location 1 and 9 in
    // location 2 give "3 channels (tray location 1, 2)". A channel without a tray is counted but
    // adds no location.
    std::set<int> locations;
    for (const int channel : channels) {
        if (const Tray *tray = shell.state().trayOf(channel))
            locations.insert(tray->place.TrayPosNo);
    }
    QStringList names;
    for (const int location : locations)
        names << QString::number(location);
    return channels.empty()
               ? QString()
               : QString("Somebody has suspended %1 channels (tray location %2) and may still be "
                         "working at them. ")
                     .arg(channels.size())
                     .arg(names.join(", "));
}

// Empty where no cell needs one.
QString questionFor(Shell &shell, const Target &target)
{
    const int unsafe = shell.system().safetySuspended(target);
    const QString counted = unsafe > 0 ? QString("%1 channels are safety suspended").arg(unsafe) : QString();
    if (const Tray *tray = shell.state().trayAt(target.tray); tray && unsafe > 0)
        return counted
               + QString(" in tray %1. Resume all cells in this tray location?").arg(tray->place.TrayPosNo);
    // Asked only for the whole system; for a tray, cells that were suspended alone bring up no
    // question.
    const QString alone = target.kind == Target::System ? suspendedAlone(shell) : QString();
    const QString reasons = (unsafe > 0 ? counted + ". " : QString()) + alone;
    return reasons.isEmpty() ? QString() : reasons + "Resume all cells?";
}

} // namespace

void ResumeFormation(Shell &shell, const Target &target, std::optional<int> suspendsBefore)
{
    if (!shell.requireTester())
        return;
    // Taken before the question opens, or earlier by the caller, so that the check below covers
    // the time of asking.
    const int suspends = suspendsBefore.value_or(shell.system().suspends());
    const QString question = target.kind == Target::OneChannel ? QString() : questionFor(shell, target);
    // A single channel was picked on purpose and is resumed without a question. For other targets
    // this stays false unless the answer is Yes.
    bool all = target.kind == Target::OneChannel;
    if (!question.isEmpty()) {
        const Button answer = platform::ask({.text = question,
                                             .severity = platform::Severity::Question,
                                             .buttons = {Button::Yes, Button::No, Button::Cancel},
                                             .enter = Button::No}); // which resumes the others
        if (answer == Button::Cancel)
            return;
        all = answer == Button::Yes;
    }
    // Others can suspend cells while the message is open, and the answer did not take those into
    // account.
    if (shell.system().hasSuspendedSince(suspends, target))
        return platform::warn("Somebody has suspended cells since you were asked, so that none was resumed. "
                              "Please look again which ones may go on.");
    shell.system().ResumeFormation(target, all);
}

} // namespace formation
