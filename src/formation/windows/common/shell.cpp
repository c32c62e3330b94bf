/*
 * Opens the formation system and passes its reports on to the windows, as signals and as lines in
 * the event log. The services around it show their failures to the operator themselves, so a
 * caller learns no more than whether there is a result. Orders to suspend or stop go straight to
 * the system, followed by a notice if cells run on without a tester. All but the static functions
 * need m_system, which open() sets last.
 */
#include "formation/windows/common/shell.h"

#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"

#include <QDateTime>

namespace formation {

Result<std::unique_ptr<Shell>> Shell::open(const ShellStart &start)
{
    // The constructor is private, which keeps std::make_unique out.
    std::unique_ptr<Shell> shell(new Shell);
    // The callbacks may hold the plain pointer: the Shell owns the system, and moving the
    // unique_ptr leaves the Shell where it is.
    Shell *self = shell.get();
    auto system = FormationSystem::open(
        start.settings, start.layout,
        {.updated = [self] { Q_EMIT self->updated(); },
         .logged = [self](const QString &event) { self->AddToLog(event); },
         .contactsMove = [self](TrayPlace place, int seconds) { Q_EMIT self->contactsMove(place, seconds); },
         .outputSent = [self](int board, BoardOutput output) { Q_EMIT self->outputSent(board, output); }});
    if (!system)
        return failure(system.error());
    shell->m_system = std::move(*system);
    return shell;
}

void Shell::AddToLog(const QString &EventStr)
{
    const QDateTime now = QDateTime::currentDateTime();
    const QString line =
        platform::dateText(now.date()) + u' ' + platform::timeText(now.time()) + ": " + EventStr;
    // A line that can't be written goes to the debug output, and still reaches the windows.
    if (const auto written = platform::appendToFile(eventLogPath(settings()), platform::encodeLines({line}));
        !written)
        qWarning().noquote() << written.error();
    Q_EMIT logged(line);
}

bool Shell::askPassword()
{
    const auto typed = platform::askSecret("Password Dialog", "Enter password:");
    if (!typed)
        return false;
    const Result<bool> isRight = isShellPassword(settings(), *typed);
    // A check that fails shows its own reason, and counts as a wrong password.
    if (!isRight || !*isRight)
        platform::ask({.text = isRight ? "Incorrect password" : isRight.error()});
    return isRight && *isRight;
}

std::optional<TrayData> Shell::loadTray(TrayPlace place) const
{
    const Tray *location = state().trayAt(place);
    // No tray at that place gives an empty result without a message, unlike a layout that fails to
    // load.
    if (!location)
        return {};
    Result<TrayData> tray = LoadTrayData(settings(), location->place);
    if (tray)
        return std::move(*tray);
    platform::notify({.text = tray.error(), .severity = platform::Severity::Warning});
    return {};
}

void Shell::StartProgram(const QString &name, const QStringList &arguments)
{
    if (const auto started = platform::startProgram(name, arguments); !started)
        platform::notify({.text = started.error(), .severity = platform::Severity::Warning});
}

bool Shell::isTesterThere()
{
    // Looks for the lock held under the tester's program name, not for a process.
    return platform::InstanceLock::isHeld("TvkTest32");
}

bool Shell::requireTester() const
{
    const bool isThere = isTesterThere();
    if (!isThere)
        platform::warn("The tester is closed, so that nothing can be started or resumed. Choose \"Restart "
                       "Tester\" in the menu \"File\", and try again once it runs.");
    return isThere;
}

void Shell::suspend(Target target)
{
    // The order goes first, as the notice depends on the cell states that it leaves behind.
    m_system->SuspendFormation(target);
    tellWhatRunsOn(target);
}

void Shell::stop(Target target)
{
    m_system->StopFormation(target);
    tellWhatRunsOn(target);
}

void Shell::tellWhatRunsOn(Target target)
{
    using enum ChannelState;
    const auto runs = [this](int channel) {
        return platform::isOneOf(state().cells[size_t(channel)].state, Active, Start, Starting, Waiting);
    };
    if (std::ranges::none_of(state().channelsOf(target), runs))
        return;
    // The function looks for the tester when it is called, and gives an empty text if it is there.
    m_notices.tell([] {
        return isTesterThere()
                   ? QString()
                   : "The tester is closed, and the cells go on. They are stopped as soon as it runs: "
                     "choose \"Restart Tester\" in the menu \"File\".";
    });
}

QString eventLogPath(const TShellSettings &settings)
{
    return settings.SystemPath + "\\Events.log";
}

} // namespace formation
