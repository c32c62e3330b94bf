/*
 * Finds, reads and lists the analyzer files in the configured FRA folder and tells which kind of
 * analyzer the system has. Listing reads every candidate file for its comment and follows a
 * reference to the experiment behind it. Read and parse failures come back as a Result, except in
 * the listing, where a file that cannot be read still appears with an empty comment.
 */
#include "procedure_editor/fra/frafolder.h"

#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/fra/frasetup.h"

#include <QFileInfo>

using namespace formats;

namespace editor {
namespace {

// Zero, negative numbers and those above ModuLab become None, so a number from a configuration is
// not cast unchecked.
FraType typeOf(int number)
{
    return number > 0 && number <= int(FraType::ModuLab) ? FraType(number) : FraType::None;
}

// Nothing for a reference whose experiment is gone.
std::optional<QString> commentOf(const QString &path)
{
    Result<FraFile> file = readFraFile(path);
    if (const auto *reference = file ? std::get_if<ModuLabImport>(&*file) : nullptr) {
        // This has to be a copy: the assignment to file below destroys the object that reference
        // points to.
        const QString experiment = reference->experimentPath;
        if (!platform::fileExists(experiment))
            return {};
        file = readFraFile(experiment);
    }
    // No system type is passed, so the file is read as the type it was made for.
    return file ? setupFrom(*file, {}).comment : QString();
}

} // namespace

// A negative setting stands for mixed analyzers, while 0 or an unknown number gives None.
std::optional<FraType> systemFraType()
{
    return systemSettings().FRAType < 0 ? std::nullopt : std::optional(typeOf(systemSettings().FRAType));
}

Result<FraType> firstUnitType()
{
    constexpr qsizetype firstRecord = 10; // behind the count, the size of a record and a spare number
    const TSystemSettings &system = systemSettings();
    if (!system.NG_Mode || !system.FRAInUse)
        return FraType::None;
    const QString path = system.SystemPath + "\\FRASettings.cfg";
    if (!platform::fileExists(path))
        return failure(QString("FRA configuration file is missing!\n[%1]").arg(path));
    // The count at the start must be above 0 before the first record means anything. In that
    // record, the first byte has to be 0 and the second is the type.
    return platform::readFile(path).map([](const QByteArray &content) {
        const auto [unused, type] = platform::valueAt<std::array<quint8, 2>>(content, firstRecord);
        return platform::valueAt<qint16>(content) > 0 && unused == 0 ? typeOf(type) : FraType::None;
    });
}

Result<void> checkIsInFraFolder(const QString &path)
{
    const QString folder = systemSettings().FRAProcPath;
    // Comparing QFileInfo objects asks whether both paths lead to the same place, so a different
    // spelling of one folder still matches.
    const auto placeOf = [](const QString &each) { return QFileInfo(platform::nativePath(each)); };
    if (placeOf(platform::folderOf(path)) == placeOf(folder))
        return {};
    return failure(QString("The tester would not use \"%1\": it looks for \"%2\" in the folder \"%3\". Save "
                           "the setup there.")
                       .arg(path, platform::fileNameOf(path), folder));
}

Result<FraFile> readFraFile(const QString &path)
{
    return platform::readFile(path).and_then([&](const QByteArray &content) {
        // A parse error gets the path put in front, since the parser sees the content alone.
        return parseFraFile(content).map_error([&](const QString &reason) { return path + u'\n' + reason; });
    });
}

std::vector<FraListEntry> listFraFiles()
{
    const QString folder = systemSettings().FRAProcPath;
    QStringList names = platform::findFiles(folder, "*.EDA") + platform::findFiles(folder, "*.FRA");
    // With mixed analyzers the type is empty and counts as ModuLab here, so the experiments are
    // listed too.
    if (systemFraType().value_or(FraType::ModuLab) == FraType::ModuLab)
        names << platform::findFiles(folder, "*.modulab");
    names.sort();
    std::vector<FraListEntry> entries;
    for (const QString &name : names) {
        // Leaves out references whose experiment no longer exists.
        if (const auto comment = commentOf(folder + u'\\' + name))
            entries.push_back({name, *comment});
    }
    return entries;
}

Result<ModuLabImport> importFrom(const QString &folder)
{
    if (!platform::folderExists(folder))
        return failure("Invalid test directory: " + folder);
    const QStringList names = platform::findFiles(folder, "*.info");
    if (names.isEmpty())
        return failure("ModuLab Test File not found in selected directory!");
    // The data file takes its name from the .info file, so "run1.info" goes with "run1.data". It
    // is stored without a folder, and its existence is not checked here.
    return ModuLabImport{folder + u'\\' + names.front(), platform::baseNameOf(names.front()) + ".data"};
}

} // namespace editor
