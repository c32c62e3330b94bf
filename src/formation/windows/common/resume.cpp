#include "formation/windows/common/resume.h"

#include "platform/messages.h"

namespace formation {

using platform::Button;

void ResumeFormation(Shell &shell, const Target &target)
{
    const int suspended = shell.system().safetySuspended(target);
    bool all = target.kind == Target::OneChannel;
    if (suspended > 0 && !all) {
        const Tray *tray = shell.state().trayAt(target.tray);
        const QString question =
            tray ? QString("%1 channels are safety suspended in tray %2. Resume all cells in this tray "
                           "location?")
                       .arg(suspended)
                       .arg(tray->place.TrayPosNo)
                 : QString("%1 channels are safety suspended. Resume all cells?").arg(suspended);
        const Button answer = platform::ask({.text = question,
                                             .severity = platform::Severity::Question,
                                             .buttons = {Button::Yes, Button::No, Button::Cancel},
                                             .enter = Button::No}); // which resumes the others
        if (answer == Button::Cancel)
            return;
        all = answer == Button::Yes;
    }
    shell.system().ResumeFormation(target, all);
}

} // namespace formation
