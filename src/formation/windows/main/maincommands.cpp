#include "formation/windows/common/resume.h"
#include "formation/windows/main/dialogs/aboutbox.h"
#include "formation/windows/main/dialogs/confirmform.h"
#include "formation/windows/main/mainform.h"
#include "formation/windows/openings.h"
#include "platform/messages.h"
#include "widgets/program.h"

namespace formation {

std::vector<TMainForm::Command> TMainForm::commands()
{
    const auto program = [this](const char *name) {
        return [=, this] { guarded([=, this] { m_shell.StartProgram(name); }); };
    };
    const Openings &windows = openings();
    const auto detail = [=, this] { windows.detail(m_shell, this, m_grid->currentPlace()); };
    const auto mark = [=, this] {
        windows.markChannels(m_shell, this, m_grid->currentPlace(), Openings::Marks::BadOnly);
    };
    const auto grade = [=, this] { guarded([=, this] { windows.gradeEditor(m_shell, this); }); };
    const auto system = [=, this] { guarded([=, this] { windows.systemSetup(m_shell, this); }); };
    const auto suspend = [this] {
        command("Suspend", [this](Target target) { m_shell.system().SuspendFormation(target); });
    };
    const auto resume = [this] {
        command("Resume", [this](Target target) { ResumeFormation(m_shell, target); });
    };
    const auto showTester = [this] { guarded([this] { m_shell.system().raise(memshare::ShowTester); }); };
    const auto restartTester = [this] { guarded([this] { m_shell.StartTester(); }); };
    const auto about = [this] {
        TAboutBox box(this);
        widgets::runModal(box);
    };

    return {
        {"ViewEvents", File, "&View Events.log", {}, {}, [this] { m_events.show(); }},
        {"ShowTester", File, "&Show Tester", {}, {}, showTester},
        {"RestartTester", File, "Restart &Tester", {}, {}, restartTester},
        {"ShutDown", File, "Shut &Down", {}, {}, [this] { close(); }},
        {"Detailed", View, "&Detailed", "Detailed", "Detailed", detail, bool(windows.detail)},
        {"Suspend", Control, "S&uspend", "Suspend", "Suspend", suspend},
        {"Resume", Control, "&Resume", "Resume", "Resume", resume},
        {"Stop", Control, "&Stop/Reset", "Stop/Reset", "Stop", [this] { stop(); }},
        {"Clear", Control, "&Clear", "Clear", "Clear", [this] { clear(); }},
        {"MarkChannels", NoMenu, {}, {}, "Mark channels", mark, bool(windows.markChannels)},
        {"EditProcedure", Edit, "&Procedure", "Edit Procedure", {}, program("ProcedureWorkbenchProject")},
        {"EditGrade", Edit, "&Grade", "Edit Grade", {}, grade, bool(windows.gradeEditor)},
        {"EditRegime", Edit, "&Regime", {}, {}, program("RegimePad")},
        {"BarcodeLabels", Edit, "Barcode labels", {}, {}, program("TvkPrintBarcode")},
        {"System", View, "&System", "System", {}, system, bool(windows.systemSetup)},
        {"HelpContents", Help, "&Help", {}, {}, [] { widgets::showHelp(); }},
        {"About", Help, "&About", {}, {}, about},
    };
}

void TMainForm::command(const QString &verb, const std::function<void(Target)> &carryOut)
{
    const Tray *tray = currentTray();
    if (!tray)
        return;
    const QString question = QString("%1 tray %2?").arg(verb).arg(tray->place.TrayPosNo);
    if (const auto target = TConfirmForm(question, m_grid->currentPlace(), this).ask())
        carryOut(*target);
}

void TMainForm::stop()
{
    command("Stop", [this](Target target) {
        if (target.kind == Target::OneTray || m_shell.askPassword())
            m_shell.system().StopFormation(target);
    });
}

void TMainForm::clear()
{
    const Tray *tray = currentTray();
    if (!tray)
        return;
    if (tray->GenStatus != TrayStatus::Complete) {
        platform::ask({.text = QString("Tray location%1 is not completed.").arg(tray->place.TrayPosNo)});
        return;
    }
    command("Clear completed", [this](Target target) {
        if (target.kind == Target::OneTray)
            return m_shell.system().StopFormation(target);
        const SystemState state = m_shell.state();
        for (size_t index = 0; index < state.trays.size(); ++index) {
            if (state.trays[index].GenStatus == TrayStatus::Complete)
                m_shell.system().StopFormation(Target::of(state.places[index]));
        }
    });
}

void TMainForm::guarded(const std::function<void()> &command)
{
    if (m_shell.askPassword())
        command();
}

} // namespace formation
