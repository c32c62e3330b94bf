/*
 * Carries notes of started trays to the barcode server by way of a local waiting folder.
 * storeStartNote writes a note there; send later hands the waiting ones to a worker, which removes
 * each that has arrived, so an unreachable server only delays them. A note refers to a formation
 * file by name and is dropped if none of that name exists. send must therefore not run between the
 * storing of a note and that of its formation file.
 */
#include "formation/core/files/startnotes.h"

#include "formation/core/files/trayfiles.h"
#include "formats/formation/trayload.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace formation {
namespace {

Result<void> sendNote(const QString &waiting, const QString &folder, bool hasRegimes)
{
    const QString target = folder + u'\\' + platform::fileNameOf(waiting),
                  run = platform::baseNameOf(waiting);
    const Result<QByteArray> note = platform::readFile(waiting);
    if (!note)
        return failure(note.error());
    // Step 0 begins the regime anew, so the server's other notes of the tray go first. The target
    // itself is spared, as it gets replaced below.
    if (hasRegimes && platform::extensionOf(run) == u".0") {
        for (const auto &[step, old] : formats::startNotesOf(folder, run)) {
            if (old != target && !platform::removeFile(old))
                return failure("Could not delete the last tray file");
        }
    }
    // The waiting note goes only after the server has its copy. Cut off in between, it is sent
    // once more.
    return platform::replaceFile(target, *note).and_then([&] {
        const bool hasChanged = !platform::fileHolds(waiting, *note); // the tray has been started again
        return hasChanged ? Result<void>() : platform::removeFile(waiting);
    });
}

// Returns what went wrong.
QString sendNotes(const TShellSettings &settings, const QStringList &waiting)
{
    if (const auto prepared = prepareTrayFolder(settings); !prepared)
        return "The starts of trays wait to be noted. " + prepared.error();
    QString problem;
    for (const QString &note : waiting) {
        const QString folder = formats::trayFolder(settings.BarcodePath);
        // The others are still tried; the problem returned is the last one.
        if (const auto sent = sendNote(note, folder, settings.BarcodeType == 4); !sent)
            problem = QString("%1 waits to be written to %2: %3")
                          .arg(platform::fileNameOf(note), folder, sent.error());
    }
    return problem;
}

} // namespace

QString waitingNotesFolder(const QString &systemFolder)
{
    return activeFormationFolder(systemFolder) + "\\StartNotes";
}

Result<void> storeStartNote(const TShellSettings &settings, const formats::FormationFile &file,
                            const QString &fileName)
{
    const bool hasRegimes = settings.BarcodeType == 4;
    // No barcode or another type counts as success, with nothing stored.
    if (file.TrayBarcode.isEmpty() || (settings.BarcodeType != 3 && !hasRegimes))
        return {};
    if (!platform::isPlainFileName(file.TrayBarcode))
        return failure(QString("The tray barcode \"%1\" can't name a file.").arg(file.TrayBarcode));
    formats::TrayStartFile note{.fileName = fileName + ".XML", .systemId = settings.SystemID};
    QString name = file.TrayBarcode;
    if (hasRegimes) {
        note.loadDateTime = formats::decodeTrayLoadFile(file.trayLoadFile).loadDateTime;
        const int step = file.header.RegimeStep;
        // Barcode "T1" at step 2 gives "T1.2", and a step below 0 counts as 0. A later start of
        // the same step replaces the waiting note.
        name = QString("%1.%2").arg(platform::baseNameOf(name)).arg(std::max(step, 0));
    }
    const QString folder = waitingNotesFolder(settings.SystemPath);
    return platform::makeFolders(folder).and_then([&] {
        return platform::replaceFile(folder + u'\\' + name + formats::startNoteEnding,
                                     formats::encodeTrayStartFile(note));
    });
}

Result<void> prepareTrayFolder(const TShellSettings &settings)
{
    if (settings.BarcodePath.isEmpty() || !platform::folderExists(settings.BarcodePath))
        return failure("You must specify a valid barcode server folder in the system settings.");
    const QString folder = formats::trayFolder(settings.BarcodePath);
    if (!platform::makeFolders(folder))
        return failure("Could not create the required " + folder + "\\ folder");
    return {};
}

void StartNotes::send()
{
    if (m_work.isBusy())
        return;
    const QString folder = waitingNotesFolder(m_settings.SystemPath);
    QStringList waiting;
    for (const QString &name : platform::findFiles(folder, u'*' + formats::startNoteEnding)) {
        const QString path = folder + u'\\' + name;
        const auto note = formats::readTrayStartFile(path);
        // An unreadable note isn't dropped but waits for the server like the others. Taking ".XML"
        // off the name in the note gives that of the formation file.
        if (note && !hasFormationFile(m_settings.SystemPath, platform::baseNameOf(note->fileName)))
            (void)platform::removeFile(path); // the start came to nothing
        else
            waiting << path;
    }
    // The worker gets copies, so setSettings can't change them under it.
    if (!waiting.isEmpty())
        m_work.start([settings = m_settings, waiting] { return sendNotes(settings, waiting); });
}

} // namespace formation
