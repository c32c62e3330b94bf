/*
 * Finishes the trays whose formation files lie in the unprocessed folder. For each one process()
 * has finishTray() grade the cells, store the results, delete the data files and move the
 * formation file to the archive; push() then hands the XML files on to the push folder in the
 * background. The order of the steps lets a tray that fails or is broken off halfway be taken up
 * again by a later call. The XML file in the archive marks that the results are stored, and the
 * formation file moves last.
 */
#include "formation/core/results/unprocessed.h"

#include "formation/core/files/trayfiles.h"
#include "formation/core/results/trayresults.h"
#include "formats/formation/trayxml.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/programs.h"
#include "platform/texts/text.h"

#include <ranges>

namespace formation {
namespace {

constexpr double secondsPerDay = 86400;
constexpr double settlingSeconds = 30; // a file may still be on its way into the folder
constexpr QLatin1StringView trayPart(".Tray."), xmlExtension(".XML");

// "CELLS1.Tray.007"
bool isFormationFile(const QString &name)
{
    // The search pattern finds XML files as well, and their extension converts to 0:
    // "CELLS1.Tray.007" gives 7, "CELLS1.Tray.007.XML" gives 0.
    return platform::extensionOf(name).mid(1).toInt() != 0;
}

enum class Use { Rest, Check, Charge };

// In a subroutine and a waveform a charge may lie.
Use useOf(const records::StepParam &step)
{
    // Compared exactly; a type that fits nothing here falls through to Charge, so that
    // isStepDone() looks for current that has flowed.
    static const QStringList checks{"AC Imp", "AC Imp C", "Set SMB", "Get SMB"},
        rests{"", "Rest", "Pause", "End", "EnvChmbr", "AdvCycle", "EndOnCyc", "I/O Out"};
    const QString type = platform::trim(platform::fieldText(step.SType));
    if (checks.contains(type))
        return Use::Check;
    return rests.contains(type) || type.startsWith("Do ") || type.startsWith("Loop ") ? Use::Rest
                                                                                      : Use::Charge;
}

// A tray that was stopped in the wrong place, or with bad contacts, has yet to get what its procedure gives.
// A check counts whenever it was ended, but not while its cells still rest before it: they may be dry.
bool isStepDone(const formats::FormationFile &tray, const QStringList &dataFiles)
{
    const auto uses = tray.procedure | std::views::drop(1) | std::views::transform(useOf);
    const bool charges = std::ranges::find(uses, Use::Charge) != uses.end();
    // The number of the first check, or one past the last step without one: Rest, AC Imp, End
    // gives 1 + 1 = 2. Entry 0 of the procedure is no step, hence the drop above.
    const auto firstCheck = 1 + std::ranges::distance(uses.begin(), std::ranges::find(uses, Use::Check));
    // Done without a look at the files if a check comes first and nothing charges, or if there are
    // no steps. Otherwise one cell that got far enough speaks for the tray.
    return (firstCheck == 1 && !charges) || std::ranges::any_of(dataFiles, [&](const QString &file) {
               return !file.isEmpty() && (charges ? hasBeenFormed(file) : hasRested(file, int(firstCheck)));
           });
}

Result<void> replaceByMoving(const QString &from, const QString &to)
{
    return platform::removeFile(to).and_then([&] { return platform::moveFile(from, to); });
}

Result<void> pushFile(const QString &from, const QString &to)
{
    if (!platform::fileExists(to))
        return platform::moveFile(from, to); // fails if another tester is faster
    // A result of the same run may be replaced; the source goes only after the copy has succeeded,
    // so a failed copy leaves it waiting.
    if (!formats::areOfOneRun(from, to))
        return failure("The result of another tray lies there under this name. Move that one elsewhere.");
    return platform::copyFile(from, to).and_then([&] { return platform::removeFile(from); });
}

// The network may keep it waiting for good. Returns what went wrong.
QString pushFiles(const QString &from, const QStringList &names, const QString &to)
{
    QString problem;
    if (!platform::folderExists(to))
        return QString("Tray files wait, since the folder %1 can't be reached.").arg(to);
    for (const QString &name : names) {
        if (const auto pushed = pushFile(from + u'\\' + name, to + u'\\' + name); !pushed)
            problem = QString("%1 waits to be copied to %2: %3").arg(name, to, pushed.error());
    }
    return problem;
}

} // namespace

UnprocessedTrays::UnprocessedTrays(TShellSettings settings, const std::function<void(const QString &)> &log)
    : m_settings(std::move(settings)), m_log(log), m_pushes(log)
{}

void UnprocessedTrays::process(platform::DateTime now)
{
    const QString folder = unprocessedFormationFolder(m_settings.SystemPath);
    bool hasFinished = false;
    for (const QString &name : platform::findFiles(folder, u'*' + trayPart + u'*')) {
        // A file whose time can't be read gets the age 0 and is passed over for now.
        const auto written = platform::fileTime(folder + u'\\' + name);
        // The clock may have been set back since.
        const double age = written ? std::abs(now - *written) * secondsPerDay : 0;
        if (m_isStopping || !isFormationFile(name) || age <= settlingSeconds)
            continue;
        if (const auto result = finishTray(name, now); result)
            hasFinished = true;
        else if (!m_isStopping)
            logOnce(QString("The results of %1 are missing: %2").arg(name, result.error()));
    }
    push();
    if (hasFinished && m_settings.BarcodeType == 4)
        tellSpreadsheet();
}

Result<void> UnprocessedTrays::finishTray(const QString &name, platform::DateTime now)
{
    const QString path = unprocessedFormationFolder(m_settings.SystemPath) + u'\\' + name;
    const QString archived = archivedFormationFolder(m_settings.SystemPath) + u'\\' + name;
    Result<formats::FormationFile> tray = formats::readFormationFile(path);
    if (!tray)
        return failure(tray.error());
    // "CELLS1.Tray.007" gives "CELLS1", which the data files carry before their extension.
    const QString testName = name.left(name.lastIndexOf(trayPart, -1, Qt::CaseInsensitive));
    const QStringList dataFiles = dataFilesOf(m_settings, *tray, testName);
    // With its XML file in the archive a tray has been graded, and its data may be gone already.
    if (tray->header.EndDateTime == 0 || !platform::fileExists(archived + xmlExtension)) {
        if (const auto stored = storeResults(*tray, dataFiles, path, archived + xmlExtension, now); !stored)
            return stored;
    }
    // Only behind the stored results, as these can't be made again without the data.
    for (const QString &dataFile : dataFiles) {
        if (!dataFile.isEmpty())
            (void)platform::removeFile(dataFile);
    }
    // Last, because the file's presence here is what brings process() back to it and makes push()
    // hold back its XML file.
    return replaceByMoving(path, archived);
}

Result<void> UnprocessedTrays::storeResults(formats::FormationFile &tray, const QStringList &dataFiles,
                                            const QString &path, const QString &archivedXml,
                                            platform::DateTime now) const
{
    const auto places = cellPlacesOf(tray);
    if (!places)
        return failure(places.error());
    tray.cellData = gradeTray(tray, dataFiles, *places, [this] { return !m_isStopping; });
    // gradeTray() returns an empty list when it is stopped, which must not be stored as the tray's
    // result.
    if (m_isStopping)
        return failure("The shell ends.");
    // EndDateTime is stored along with the regime step, so a second pass after a later failure
    // doesn't advance the regime twice.
    if (tray.header.EndDateTime == 0 && !tray.regimeProcedures.isEmpty() && isStepDone(tray, dataFiles))
        tray.header.RegimeStep += 1;
    tray.header.EndDateTime = now;

    formats::TXMLTrayFile xml(path);
    xml.WriteHeader(tray, now);
    for (size_t cell = 0; cell < tray.cellData.size(); ++cell)
        xml.WriteData((*places)[cell].column, (*places)[cell].row, tray.cellData[cell]);
    if (const auto stored = platform::replaceFile(path, formats::encodeFormationFile(tray)); !stored)
        return stored;
    // The XML file may reach the archive only after both files are written, since finishTray()
    // then skips the grading.
    if (const auto written = xml.WriteAndDeactive(); !written)
        return written;
    // One that stays behind waits to be copied to the push folder.
    return m_settings.XMLPushPath.isEmpty() ? replaceByMoving(xml.FileName, archivedXml)
                                            : platform::copyFile(xml.FileName, archivedXml);
}

void UnprocessedTrays::push()
{
    if (m_pushes.isBusy())
        return;
    const QString folder = unprocessedFormationFolder(m_settings.SystemPath);
    QStringList waiting = platform::findFiles(folder, u'*' + trayPart + u'*' + xmlExtension);
    waiting.removeIf([&](const QString &name) {
        return platform::fileExists(folder + u'\\' + name.chopped(xmlExtension.size())); // not finished yet
    });
    if (waiting.isEmpty() || m_settings.XMLPushPath.isEmpty())
        return;
    // The task gets copies of all it needs and so doesn't touch the members while it runs.
    m_pushes.start([folder, waiting, to = m_settings.XMLPushPath] { return pushFiles(folder, waiting, to); });
}

void UnprocessedTrays::logOnce(const QString &problem)
{
    // The text from process() holds file and reason, so a tray that fails at each call is logged
    // once, and again only for a new reason.
    if (m_logged.insert(problem).second)
        m_log(problem);
}

void UnprocessedTrays::tellSpreadsheet() const
{
    if (platform::isProgramRunning("TvkFormXLS"))
        platform::broadcast("TvkFormXLSMessage", 1, 0);
    else
        (void)platform::startProgram(m_settings.TrevikPath + "\\TvkFormXLS.exe");
}

} // namespace formation
