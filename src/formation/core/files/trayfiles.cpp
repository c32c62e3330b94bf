/*
 * Turns a chosen procedure, layout and regime into a formation file, stores it, and later moves it
 * from the active folder to the unprocessed one. composeTray only reads and builds; storeNewTray
 * then writes, and the formation file comes last because its presence makes the tray active.
 * findActiveTrays rebuilds the running trays from those files, so the folders are the state that
 * survives a restart. channelsInUse and copyChannelData also look at the tester's data files,
 * whose channels count from 0 where trays count from 1.
 */
#include "formation/core/files/trayfiles.h"

#include "formation/core/files/startlist.h"
#include "formation/core/files/startnotes.h"
#include "formats/formation/gradeprofile.h"
#include "formats/formation/traylayout.h"
#include "formats/formation/trayload.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

#include <set>

namespace formation {
namespace {

constexpr char gradeMark[] = "GRADE PROFILE:";
constexpr char gradeExtension[] = ".QGF";

// No file would have the name if "ß", "µ" or "ı" became the capital of another letter.
QString inCapitals(QString text)
{
    for (QChar &letter : text) {
        // A letter changes only if its capital leads back to it. "ı" would become "I", whose small
        // letter is "i", so it stays as it is.
        if (const QChar capital = letter.toUpper(); capital.toLower() == letter)
            letter = capital;
    }
    return text;
}

Result<void> addProcedure(formats::FormationFile &file, const QString &path)
{
    if (!platform::fileExists(path))
        return failure(QString("The procedure %1 does not exist.").arg(path));
    Result<formats::TReadProcFile> procedure = formats::TReadProcFile::fromFile(path);
    if (!procedure)
        return failure(procedure.error());
    for (records::StepParam row; procedure->Read000(row);)
        file.procedure.push_back(row);
    // The first row isn't counted as a step, so one row alone is refused. addGrading relies on
    // there being two.
    if (file.procedure.size() < 2)
        return failure(QString("The procedure %1 has no steps.").arg(path));
    return {};
}

// The note behind the graded step names its profile. Of several notes the last one counts.
QString addGrading(formats::FormationFile &file, const QString &profileFolder)
{
    // Starts at the last row and leaves out row 0. With no rows the unsigned index would wrap, so
    // addProcedure has to have succeeded first.
    for (size_t row = file.procedure.size() - 1; row >= 1; --row) {
        const QString note = inCapitals(platform::fieldText(file.procedure[row].Listing));
        if (!note.startsWith(gradeMark))
            continue;
        QString name = platform::trim(QStringView(note).sliced(qsizetype(std::strlen(gradeMark))));
        // "GRADE PROFILE: A.QGF, new" gives "A.QGF": what follows the extension is dropped.
        // Without the extension the whole rest is the name.
        if (const qsizetype extension = name.indexOf(gradeExtension); extension >= 0)
            name.truncate(extension + qsizetype(std::strlen(gradeExtension)));
        const QString path = profileFolder + u'\\' + name;
        // The name comes from free text, so it has to be a plain file name before the disk is
        // asked for it.
        if (!platform::isPlainFileName(name) || !platform::fileExists(path))
            return QString("The cells get no grade: %1 does not exist.").arg(path);
        // A note in row 4 gives step 3. Step and name stay set even if the profile then can't be
        // read; only description and limits are missing.
        file.header.GradeStep = records::u16(row - 1);
        file.GradeName = name;
        const Result<formats::GradeProfile> profile = formats::readGradeProfile(path);
        if (!profile)
            return QString("The cells get no grade: %1 %2").arg(path, profile.error());
        file.GradeDesc = profile->description;
        file.gradeLimits = profile->limits;
        return {};
    }
    return {};
}

// Another tray's cells must never start with this one's.
Result<std::vector<int>> addLayout(formats::FormationFile &file, const TShellSettings &settings,
                                   const formats::TTrayPos &place)
{
    const auto layout =
        formats::readTrayLayout(formats::trayLayoutPath(settings.SystemPath, place.TrayLayoutName));
    if (!layout)
        return failure(layout.error());
    std::vector<int> channels;
    for (const quint16 cell : layout->cells) {
        if (cell == 0)
            continue;
        if (cell > place.Channels)
            return failure(
                QString("The tray layout %1 has a cell %2, but the tray location has only %3 channels.")
                    .arg(place.TrayLayoutName)
                    .arg(cell)
                    .arg(place.Channels));
        // Cells count from 1: cell 5 of a location that starts at channel 33 is channel 37. With
        // 16 channels there, cell 17 would be 49, the first beyond them.
        channels.push_back(place.StartChannel + cell - 1);
    }
    file.TrayDefName = place.TrayLayoutName;
    file.trayLayout = formats::layoutText(*layout);
    file.header.TrayDefVersion = layout->hasVersion;
    file.header.TrayColumns = layout->columns;
    file.header.TrayRows = layout->rows;
    // 0 where the layout says nothing of combining; readActiveTray then leaves Combined at its
    // default.
    file.header.TrayCombined = records::u16(layout->combined.value_or(0));
    file.header.TrayFirstChan = place.StartChannel;
    return channels;
}

void addRegime(formats::FormationFile &file, const TrayStart &start)
{
    if (start.run.RegimeName.isEmpty())
        return;
    file.RegimeName = start.run.RegimeName;
    file.header.RegimeStep = start.run.RegimeStep;
    for (const QString &procedure : formats::decodeTrayLoadFile(start.trayLoadFile).regimeProcedures)
        file.regimeProcedures += inCapitals(procedure) + u'\t';
}

ActiveTray readActiveTray(const QString &folder, const QString &name, int TrayPosNo)
{
    ActiveTray tray;
    // The name made for an empty test name is just the suffix, so its length is what to cut. That
    // happens before the file is read, so that a damaged file still tells its test.
    tray.run.TestName = name.chopped(formats::formationFileName({}, TrayPosNo).size());
    const Result<formats::FormationFile> file = formats::readFormationFile(folder + u'\\' + name);
    if (!file) {
        tray.problem = QString("%1: %2").arg(name, file.error());
        return tray;
    }
    const formats::TFormFileHdr &header = file->header;
    // The new value is complete before it is assigned, so TestName can be taken from the old one.
    tray.run = {.TestName = tray.run.TestName,
                .ProcName = file->ProcName,
                .ProcDesc = file->ProcDesc,
                .ProcSteps = file->stepCount(),
                .TrayBarcode = file->TrayBarcode,
                .RegimeName = file->RegimeName,
                .RegimeStep = header.RegimeStep,
                .Weight = header.CellWeight,
                .Volume = header.CellVolume,
                .Length = header.CellLength,
                .Thickness = header.CellThickness,
                .Width = header.CellWidth,
                .LoadDateTime = header.LoadDateTime,
                .StartDateTime = header.StartDateTime,
                .MfgCode = file->MfgCode,
                .CellType = file->CellType,
                .Comment = file->Comment};
    // Read as one higher than the value, with 0 for none: 1 gives 0 and 3 gives 2.
    if (header.TrayCombined > 0)
        tray.Combined = quint16(header.TrayCombined - 1);
    tray.firstChannel = header.TrayFirstChan;
    tray.cells = file->cellStatus;
    return tray;
}

// `extension`: of the formation file.
ChannelRange channelsOf(const formats::TSystemLayout &layout, const QString &extension)
{
    // The way back from a file's name to its channels, for a file whose content can't tell them.
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            const formats::TTrayPos &place = layout.at(column, row);
            if (place.inUse() && formats::trayNumberExtension(place.TrayPosNo) == extension)
                return {place.StartChannel, place.endChannel()};
        }
    }
    // No location has this number, so the tray may lie anywhere: the range takes in every channel.
    return {1, std::numeric_limits<int>::max()};
}

std::vector<ChannelRange> channelsWithData(const TShellSettings &settings)
{
    const formats::ActiveFolder active = settings.activeFolder();
    std::set<QString> folders;
    for (int channel = 0; channel < settings.MaxChannels; ++channel)
        folders.insert(active.folderOf(channel));
    std::vector<ChannelRange> ranges;
    for (const QString &folder : folders) {
        for (const QString &name : platform::findFiles(folder, "*")) {
            // A range ends before its second number: channel 4, counted from 0, gives 5 to 6,
            // which is channel 5 alone.
            if (const auto channel = active.channelOf(name))
                ranges.push_back({*channel + 1, *channel + 2});
        }
    }
    return ranges;
}

bool hasDataFiles(const TShellSettings &settings, const QString &testName)
{
    const QString active = settings.SystemPath + "\\Active";
    QStringList folders{active, settings.SystemPath + "\\Archive"};
    for (const QString &group : platform::findFolders(active, "B*"))
        folders << active + u'\\' + group;
    return std::ranges::any_of(folders, [&](const QString &folder) {
        // The dot ends the test name, so that "Run1" isn't held up by a file of "Run10".
        return std::ranges::any_of(platform::findFiles(folder, "*"), [&](const QString &file) {
            return file.startsWith(testName + u'.', Qt::CaseInsensitive);
        });
    });
}

// In the order in which a formation file passes through them.
QStringList formationFolders(const QString &systemFolder)
{
    // hasFormationFile searches in this order too: a file that moves on during the search turns up
    // in a later folder, while the reverse order could miss it.
    return {activeFormationFolder(systemFolder), unprocessedFormationFolder(systemFolder),
            archivedFormationFolder(systemFolder)};
}

} // namespace

QString activeFormationFolder(const QString &systemFolder)
{
    return systemFolder + "\\Active\\FormFiles";
}

bool hasActiveTrays(const QString &systemFolder)
{
    return !platform::findFiles(activeFormationFolder(systemFolder), "*.Tray.*").isEmpty();
}

QString unprocessedFormationFolder(const QString &systemFolder)
{
    return archivedFormationFolder(systemFolder) + "\\Unprocessed";
}

QString archivedFormationFolder(const QString &systemFolder)
{
    return systemFolder + "\\Archive\\FormFiles";
}

bool hasFormationFile(const QString &systemFolder, const QString &fileName)
{
    return std::ranges::any_of(formationFolders(systemFolder), [&](const QString &folder) {
        return platform::fileExists(folder + u'\\' + fileName);
    });
}

QString stoppedDataFolder(const QString &systemFolder)
{
    // Below the active folder, unlike the unprocessed formation files, which lie below the
    // archive.
    return activeFormationFolder(systemFolder) + "\\Unprocessed\\DataFiles";
}

Result<ComposedTray> composeTray(const TShellSettings &settings, const formats::TTrayPos &place,
                                 const TrayStart &start)
{
    const TrayRun &run = start.run;
    ComposedTray tray{.file = {.CellType = run.CellType,
                               .SystemID = settings.SystemID,
                               .MfgCode = run.MfgCode,
                               .Comment = run.Comment,
                               .ProcName = run.ProcName,
                               .ProcDesc = run.ProcDesc,
                               .TrayBarcode = run.TrayBarcode,
                               .trayLoadFile = start.trayLoadFile}};
    formats::TFormFileHdr &header = tray.file.header;
    header.CellWeight = run.Weight;
    header.CellVolume = run.Volume;
    header.CellLength = run.Length;
    header.CellThickness = run.Thickness;
    header.CellWidth = run.Width;
    header.LoadDateTime = run.LoadDateTime;
    header.StartDateTime = run.StartDateTime;
    header.TrayNo = place.TrayPosNo;
    header.CellInfoLevel = records::u16(settings.SafetySettings.CellInfoLevel);

    if (!platform::isPlainFileName(run.ProcName))
        return failure("Invalid test procedure.");
    if (const auto added = addProcedure(tray.file, settings.procedureFolder() + u'\\' + run.ProcName); !added)
        return failure(added.error());
    // A grading problem only warns, unlike a bad procedure or layout. The rows must be there by
    // now, as the notes are looked up in them.
    tray.warning = addGrading(tray.file, settings.gradeProfileFolder());
    addRegime(tray.file, start);
    auto cells = addLayout(tray.file, settings, place);
    if (!cells)
        return failure(cells.error());
    tray.cells = std::move(*cells);
    return tray;
}

StartOutcome storeNewTray(const TShellSettings &settings, const formats::FormationFile &file,
                          const QString &testName, const std::vector<CellStart> &cells)
{
    if (!platform::isPlainFileName(testName))
        return {StartResult::Failed, "Incorrect data file name format."};
    const QString name = formats::formationFileName(testName, file.header.TrayNo);
    for (const QString &folder : formationFolders(settings.SystemPath)) {
        // Made even for the folders that the file reaches later: one that can't be made refuses
        // the start now and not at the end of the test.
        if (const auto made = platform::makeFolders(folder); !made)
            return {StartResult::Failed, made.error()};
    }
    // Neither the lists nor the formation file are written until both checks have passed. A test
    // name counts as used even if only its data or only its formation file is left, in the archive
    // too.
    if (hasFormationFile(settings.SystemPath, name))
        return {StartResult::FormationFileExists, {}};
    if (hasDataFiles(settings, testName))
        return {StartResult::DataFileExists, {}};
    const QString path = activeFormationFolder(settings.SystemPath) + u'\\' + name;
    // The formation file has to come last. Cut off before it, the list isn't looked at and send
    // drops the note; written first, it could leave an active tray whose unstarted cells nobody
    // knows.
    const auto stored =
        storeStartList(settings.SystemPath, name, cells)
            .and_then([&] { return storeStartNote(settings, file, name); })
            .and_then([&] { return platform::replaceFile(path, formats::encodeFormationFile(file)); });
    return stored ? StartOutcome() : StartOutcome{StartResult::Failed, stored.error()};
}

std::vector<ActiveTray> findActiveTrays(const TShellSettings &settings, const formats::TSystemLayout &layout)
{
    const QString folder = activeFormationFolder(settings.SystemPath);
    std::vector<ActiveTray> active;
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            const int number = layout.at(column, row).TrayPosNo;
            const QStringList names =
                platform::findFiles(folder, "*.Tray" + formats::trayNumberExtension(number));
            // A place with number 0 is passed over. Of several files for one number only the first
            // found counts.
            if (number == 0 || names.isEmpty())
                continue;
            ActiveTray &tray = active.emplace_back(readActiveTray(folder, names.first(), number));
            tray.place = {column, row};
            tray.unstarted = readStartList(settings, names.first());
        }
    }
    return active;
}

std::vector<ChannelRange> channelsInUse(const TShellSettings &settings, const formats::TSystemLayout &layout)
{
    const QString folder = activeFormationFolder(settings.SystemPath);
    std::vector<ChannelRange> ranges = channelsWithData(settings);
    for (const QString &name : platform::findFiles(folder, "*.Tray.*")) {
        const auto file = formats::readFormationFile(folder + u'\\' + name);
        // Without a readable file, cells or first channel, 0 makes the next line ask the layout
        // instead. A tray from channel 17 with 16 cells gives 17 to 33, the end excluded.
        const int first = file && !file->cellStatus.empty() ? file->header.TrayFirstChan : 0;
        ranges.push_back(first > 0 ? ChannelRange{first, first + int(file->cellStatus.size())}
                                   : channelsOf(layout, platform::extensionOf(name)));
    }
    return ranges;
}

Result<void> finishFormationFile(const QString &systemFolder, const QString &fileName,
                                 const std::vector<formats::TFormCellStatus> &cells)
{
    const QString path = activeFormationFolder(systemFolder) + u'\\' + fileName;
    const QString unprocessed = unprocessedFormationFolder(systemFolder);
    // Checked first, so that a refusal leaves the start list and the file as they are.
    if (platform::fileExists(archivedFormationFolder(systemFolder) + u'\\' + fileName))
        return failure(QString("%1 is already in the archive.").arg(fileName));
    // Goes before the file does: a shell ending in between would otherwise leave a finished tray
    // with cells still to start.
    removeStartList(systemFolder, fileName);
    // A damaged file goes on too: whoever grades it reports it.
    (void)formats::writeCellStatus(path, cells);
    return platform::makeFolders(unprocessed).and_then([&] {
        return platform::moveFile(path, unprocessed + u'\\' + fileName);
    });
}

Result<void> copyChannelData(const TShellSettings &settings, int channel, const QString &testName)
{
    const formats::ActiveFolder active = settings.activeFolder();
    const QString target = stoppedDataFolder(settings.SystemPath);
    if (const auto made = platform::makeFolders(target); !made)
        return made;
    const QStringList names = active.filesOf(channel - 1);
    for (const QString &name : names) {
        const auto copied =
            platform::copyFile(active.folderOf(channel - 1) + u'\\' + name, target + u'\\' + name);
        if (!copied)
            return copied;
    }
    // The test's own file may have been archived already. It is fetched from there only if the
    // active folder lacks it, so an archived one never replaces the active data just copied. An
    // empty test name has nothing to look for and succeeds.
    const QString ofTest = testName + u'.' + active.extensionOf(channel - 1);
    const QString archived = settings.SystemPath + "\\Archive\\" + ofTest;
    if (testName.isEmpty() || names.contains(ofTest, Qt::CaseInsensitive) || !platform::fileExists(archived))
        return {};
    return platform::copyFile(archived, target + u'\\' + ofTest);
}

} // namespace formation
