/*
 * Starts the separate programs that belong to the system. The launches end in one function, which
 * reports a missing program or a failed start to the operator. The editors for procedures,
 * waveforms and regimes need a right; the other programs open without one. The two data programs
 * also get the channel's active file and run inside RunButtonAction, so that an error while the
 * file is looked up ends in a message.
 */
#include "frontend/status/commands/launchers.h"

#include "frontend/maintenance/users/rights.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/mainwindow.h"
#include "platform/processes/programs.h"

namespace frontend {
namespace {

void start(const QString &program, const QString &whenMissing, const QStringList &arguments = {})
{
    // Neither failure returns early, so the usual status text comes back in each case.
    mainWindow().showStatus("Please Wait");
    if (!platform::programExists(program))
        alert(whenMissing);
    else if (const Result<qint64> started = platform::startProgram(program, arguments); !started)
        alert(started.error());
    mainWindow().showStatus("Messages");
}

QString cannotFind(const QString &program)
{
    return QString("Cannot find %1.exe.").arg(program);
}

void start(const QString &program)
{
    start(program, cannotFind(program));
}

bool mayEdit()
{
    // The editors take no channel, so the right is asked for channel 0.
    return IsAllowed(Right::UseProcedureWorkbench, 0);
}

void RunButtonAction(const std::function<void()> &action)
{
    if (const std::optional<RuntimeError> error = trapped(action))
        alert("Button error " + error->text());
}

QString activeFileOf(std::optional<int> channel)
{
    // No channel gives the same empty name as a channel without a file, and the callers then start
    // the program without arguments.
    return channel ? FindActiveFile(*channel) : QString();
}

} // namespace

void startProcedureEditor()
{
    if (mayEdit())
        start("ProcedureWorkbenchProject", "Cannot find Procedure Workbench.");
}

void startWaveformEditor()
{
    if (mayEdit())
        start("TvkWaveForm");
}

void startRegimeEditor()
{
    if (mayEdit())
        start("RegimePad");
}

void startCanProfileEditor()
{
    start("TvkCANEdit");
}

void startLabelPrinter()
{
    start("TvkPrintBarcode");
}

void startDataClient(std::optional<int> channel)
{
    RunButtonAction([&] {
        QStringList arguments;
        // A name that isn't empty can come only from a channel that was given, which makes
        // *channel valid here.
        if (const QString name = activeFileOf(channel); !name.isEmpty())
            arguments = {settings().hasWideBoards() ? ChannelBlockFolder(*channel) + u'\\' + name : name,
                         "Default.QCT"};
        start("KVELclient2", "KVEL Client not installed.", arguments);
    });
}

void startDataViewer(std::optional<int> channel)
{
    RunButtonAction([&] {
        const QString viewer = "DataScope2", olderViewer = "qdata";
        const QString name = activeFileOf(channel);
        // The older viewer steps in when the newer one is missing. With neither there, the message
        // names the newer one.
        start(platform::programExists(viewer) ? viewer : olderViewer, cannotFind(viewer),
              name.isEmpty() ? QStringList() : QStringList(LocateActiveFile(name)));
    });
}

} // namespace frontend
