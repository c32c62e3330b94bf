#pragma once

#include "formation/windows/common/shell.h"
#include "formation/windows/main/dialogs/confirmform.h"
#include "formation/windows/main/dialogs/eventviewform.h"
#include "formation/windows/main/dialogs/safetysdform.h"
#include "formation/windows/main/dialogs/startwaitform.h"
#include "formation/windows/main/traygrid.h"
#include "formation/windows/start/traystarter.h"
#include "platform/processes/broadcast.h"

#include <QDeadlineTimer>
#include <QMainWindow>
#include <QTimer>

class QListWidget;
class QPushButton;

namespace formation {

// "Main Status": every tray location with its state, and the commands for them.
class TMainForm : public QMainWindow
{
    Q_OBJECT

public:
    explicit TMainForm(Shell &shell);

    // Shows the window and brings up the tester, which then hides.
    void start();
    // Somebody logs out, or switches the computer off.
    void answerLogout();

protected:
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void shutDown(const QString &question);

    enum Menu { File, View, Control, Edit, Help, NoMenu };
    // Each stands in up to three places: a menu, a button beside the grid, and the grid's pop-up menu.
    struct Command {
        const char *name;
        Menu menu = NoMenu;
        const char *caption = nullptr;
        const char *button = nullptr;
        const char *popup = nullptr;
        std::function<void()> run;
    };
    std::vector<Command> commands();
    void makeCommands();
    void allowManualStart();
    QWidget *makeGround();

    void refresh();
    void showLastEvent(const QString &line);
    bool cellsRest() const;
    bool isStopping() const;
    void takeAlarm(qint64 source, qint64 code);
    void startTester();
    void startTesterOnceFree();

    const Tray *currentTray() const { return m_shell.state().trayAt(m_grid->currentPlace()); }
    void showDetail();
    // Asks whether a command is for the current tray or for all, and carries it out.
    void command(const QString &verb, const std::function<void(Target)> &carryOut,
                 TConfirmForm::Enter enter = TConfirmForm::Enter::OneTray);
    void stop();
    void clear();                                       // with a chosen tray
    void guarded(const std::function<void()> &command); // by the shell's password
    void sendDigitalOutput();

    void hearCodes();
    void takeLostCode(const QString &code);
    void processBarcode(const QString &scanned);
    void chooseTray(const QString &label);
    void carryOut(const QString &commandLabel);

    Shell &m_shell;
    TrayGrid *m_grid;
    QListWidget *m_lastEvents;
    QWidget *m_buttons;
    QMenu *m_popup;
    TrayStarter m_starter{m_shell, this};
    TSafetySDForm m_safetyShutdown{m_shell, this};
    TStartWaitForm m_startWait{this};
    TEventViewForm m_events{m_shell, this};
    std::optional<platform::BroadcastListener> m_alarms;
    bool m_asksForShutdown = false;
    std::optional<QDeadlineTimer> m_closing; // the shell waits until the cells rest
    QString m_nextLabel;                     // was scanned beside "Detailed"
    // The tester of the last shell may still be closing its files, and a new one ends beside it.
    QDeadlineTimer m_lastTesterCloses;
    QTimer m_testerAwaited;
};

} // namespace formation
