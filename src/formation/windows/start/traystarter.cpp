/*
 * Takes a tray location from the request to start up to the started formation. start() checks the
 * location and lets the system prepare it; the answer opens the dialog, and what the dialog
 * returns goes to run() and then into the stored settings. Waiting spans all of this up to the end
 * of the dialog's handling, so two starts can't overlap. A location label scanned in the dialog
 * ends it and is passed on as a signal.
 */
#include "formation/windows/start/traystarter.h"

#include "formation/windows/start/startform.h"
#include "formation/windows/start/syncprogressform.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/messages.h"

#include <QScopeGuard>

namespace formation {
namespace {

using platform::Severity;

std::vector<datawindows::ProcedureFile> procedures(const TShellSettings &settings)
{
    std::vector<datawindows::ProcedureFile> files;
    for (const QString &name : platform::findFiles(settings.procedureFolder(), "*.000"))
        files.push_back({name, formats::ReadProcDescFast(settings.procedureFolder() + u'\\' + name)});
    // Upper case makes "a.000" come before "B.000", which a plain comparison would turn round.
    std::ranges::stable_sort(files, {}, [](const auto &file) { return file.name.toUpper(); });
    return files;
}

QString beforeTab(const QString &text)
{
    return text.section(u'\t', 0, 0);
}

} // namespace

TrayStarter::TrayStarter(Shell &shell, QWidget *parent) : QObject(parent), m_shell(shell), m_parent(parent) {}

// The archive check may warn and still allow the start; only its mayStart refuses.
bool TrayStarter::mayStart(TrayPlace place) const
{
    if (!m_shell.requireTester())
        return false;
    if (m_shell.settings().SafetySettings.CheckNumOfFiles) {
        const auto archived = platform::findFiles(m_shell.settings().SystemPath + "\\Archive", "*.*");
        const ArchiveCheck check = checkArchive(int(archived.size()));
        if (!check.warning.isEmpty())
            platform::warn(check.warning);
        if (!check.mayStart)
            return false;
    }
    const Tray *tray = m_shell.state().trayAt(place);
    if (!tray || !tray->isReady()) {
        platform::warn(tray ? "Tray location must be ready." : noTrayChosen);
        return false;
    }
    return true;
}

void TrayStarter::start(TrayPlace place)
{
    if (Waiting || !mayStart(place))
        return;
    // Set before the call, so that an answer that comes at once still finds it set and clears it
    // afterwards. The guard holds it through the modal dialog too.
    Waiting = true;
    m_shell.system().prepareStart(place, [this, place](bool looked) {
        const auto done = qScopeGuard([this] { Waiting = false; });
        if (looked)
            askOperator(place);
        else
            platform::warn("Tray location must be ready.");
    });
}

void TrayStarter::askOperator(TrayPlace place)
{
    // This comes before the procedures are listed, so that the dialog offers the updated files.
    if (!m_shell.settings().ProcMasterFolder.isEmpty())
        TSyncProgressForm(m_parent).update(m_shell.settings());
    TStartForm form(m_shell, place, procedures(m_shell.settings()), m_parent);
    const std::optional<TrayStart> start = form.ask();
    // Queued, so that it arrives after the guard has cleared Waiting; emitted directly, it would
    // make start() for the other location return without doing anything.
    if (const QString label = form.otherLocation(); !label.isEmpty())
        QMetaObject::invokeMethod(
            this, [this, label] { Q_EMIT leftFor(label); }, Qt::QueuedConnection);
    if (!start)
        return;
    run(place, *start);

    TShellSettings settings = m_shell.settings();
    settings.CurrentProc = start->run.ProcName;
    settings.CurrentStartInfo = form.info();
    // A text of "A12", a tab and "B" is stored as "A12"; one without a tab stays whole. The start
    // itself has already been given the full text.
    for (QString StartInfo::*text : {&StartInfo::manufacturingCode, &StartInfo::comment})
        settings.CurrentStartInfo.*text = beforeTab(settings.CurrentStartInfo.*text);
    if (const auto stored = m_shell.system().SetIni(settings); !stored)
        platform::warn(stored.error());
}

void TrayStarter::run(TrayPlace place, const TrayStart &start)
{
    // A tray label scanned in the dialog may have chosen the location where that tray is already
    // running, so the choice returns to this one.
    m_shell.chooseTray(place);
    if (!m_shell.requireTester())
        return;
    m_shell.system().StartFormation(place, start, [name = start.run.TestName](const StartOutcome &outcome) {
        switch (outcome.result) {
        case StartResult::Started:
            if (!outcome.problem.isEmpty())
                platform::warn(outcome.problem);
            break;
        case StartResult::FormationFileExists:
        case StartResult::DataFileExists:
            platform::warn(
                QString("The file name \"%1\" has already been used. Formation not started.").arg(name));
            break;
        case StartResult::Failed:
            platform::warn(QString("Could not start formation\n%1").arg(outcome.problem).trimmed());
        }
    });
}

} // namespace formation
