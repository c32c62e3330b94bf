#pragma once

#include "formation/core/formationsystem.h"
#include "formation/core/startup.h"
#include "formation/core/traycells.h"
#include "platform/notices.h"

#include <QObject>

namespace formation {

// What every window works with: the running formation system, and the few services that they share.
// Lives longer than any window.
class Shell : public QObject
{
    Q_OBJECT

public:
    static Result<std::unique_ptr<Shell>> open(const ShellStart &start);

    FormationSystem &system() { return *m_system; }
    const TShellSettings &settings() const { return m_system->settings(); }
    const SystemState &state() const { return m_system->state(); }

    // To Events.log, and to the main window's list.
    void AddToLog(const QString &EventStr);
    // Asks for the shell's password, and tells the operator when it is wrong.
    bool askPassword();
    // The tray at that location. Tells the operator when its layout can't be read.
    std::optional<TrayData> loadTray(TrayPlace place) const;
    // One of the system's programs. It outlives the shell.
    void StartProgram(const QString &name, const QStringList &arguments = {});
    void StartTester() { StartProgram("TvkTest32"); }
    static bool isTesterThere();
    // Whatever is asked of one that is closed would begin when somebody starts it. Tells the operator then.
    bool requireTester() const;
    // At once, also while the tester is closed. Tells the operator then that the cells go on.
    void suspend(Target target);
    void stop(Target target);

    // By another window than the main one: the next scanned command is for this tray.
    void chooseTray(TrayPlace place) { Q_EMIT trayChosen(place); }
    // Scanned into a window that has no use for it.
    void passOn(const QString &code) { Q_EMIT codePassedOn(code); }

Q_SIGNALS:
    void updated(); // state() has changed
    void logged(const QString &line);
    void trayChosen(formation::TrayPlace place);
    void codePassedOn(const QString &code);
    void contactsMove(formation::TrayPlace place, int seconds);
    void outputSent(int board, formation::BoardOutput output);

private:
    Shell() = default;
    void tellWhatRunsOn(Target target); // without a tester

    std::unique_ptr<FormationSystem> m_system;
    platform::Notices m_notices;
};

QString eventLogPath(const TShellSettings &settings);

} // namespace formation
