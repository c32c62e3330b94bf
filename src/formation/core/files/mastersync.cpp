/*
 * Brings the local procedures up to date with a master folder, in one direction. Both sides are
 * listed with name, description, time and size; master files without an equal local one are copied
 * over, and the rest is left alone. The lists cover the procedure folder itself and its
 * RegimeFiles folder. A file that fails to copy is reported and the others go on, while a missing
 * master folder ends the call.
 */
#include "formation/core/files/mastersync.h"

#include "formats/procedure/reader.h"
#include "platform/files/files.h"

namespace formation {
namespace {

struct ProcedureData {
    QString folder; // below that of the procedures
    QString FileName, FileDesc;
    qint64 seconds = 0; // of the last write
    qint64 Size = 0;

    bool isSameAs(const ProcedureData &other) const
    {
        // The folder isn't compared. Names may differ in case, descriptions may not.
        return FileName.compare(other.FileName, Qt::CaseInsensitive) == 0 && FileDesc == other.FileDesc
               && seconds == other.seconds && Size == other.Size;
    }
};

std::vector<ProcedureData> GetDataList(const QString &root, const std::function<void(int percent)> &show)
{
    std::vector<ProcedureData> files;
    for (const auto &[folder, mask] :
         {std::pair("\\", "*.000"), std::pair("\\", "*.999"), std::pair("\\RegimeFiles\\", "*.QRF")}) {
        for (const QString &name : platform::findFiles(root + folder, mask))
            files.push_back({.folder = folder, .FileName = name});
    }
    constexpr qint64 secondsPerDay = 86400;
    for (size_t index = 0; index < files.size(); ++index) {
        ProcedureData &file = files[index];
        const QString path = root + file.folder + file.FileName;
        file.FileDesc = formats::ReadProcDescFast(path);
        // The time comes in days, as 0.5 for 43200 seconds. Whole seconds keep tiny differences in
        // the fraction from making equal files look changed. A file without a readable time gets
        // 0.
        file.seconds = std::llround(platform::fileTime(path).value_or(0) * secondsPerDay);
        file.Size = platform::fileSize(path).value_or(0);
        // Three files give 33, 66 and 100.
        show(int((index + 1) * 100 / files.size()));
    }
    return files;
}

Result<void> copyFromMaster(const ProcedureData &file, const QString &master, const QString &procedures,
                            const std::vector<ProcedureData> &local)
{
    const QString name = file.folder + file.FileName, path = procedures + name;
    // A file of the same second isn't newer, so it is overwritten without an .OLD copy.
    const bool isNewerHere = std::ranges::any_of(local, [&](const ProcedureData &known) {
        return known.FileName.compare(file.FileName, Qt::CaseInsensitive) == 0
               && known.seconds > file.seconds;
    });
    // Each step runs only if the one before succeeded: where the .OLD copy fails, the local file
    // isn't overwritten.
    return platform::makeFolders(procedures + file.folder)
        .and_then([&] {
            // It was edited here, and nothing else holds that work.
            return isNewerHere ? platform::copyFile(path, path + ".OLD") : Result<void>();
        })
        .and_then([&] { return platform::copyFile(master + name, path); });
}

} // namespace

Result<QStringList> UpdateFromMaster(const TShellSettings &settings, const SyncProgress &show)
{
    const QString &master = settings.ProcMasterFolder;
    const auto list = [&](const QString &step, const QString &root) {
        show(step, 0);
        return GetDataList(root, [&](int percent) { show(step, percent); });
    };
    const std::vector<ProcedureData> local =
        list("Connecting to local directory...", settings.procedureFolder());
    show("Connecting to master directory...", 0);
    if (!platform::folderExists(master))
        return failure(master + "Master location does not exist.");
    std::vector<ProcedureData> changed = list("Connecting to master directory...", master);
    std::erase_if(changed, [&](const ProcedureData &file) {
        return std::ranges::any_of(local, [&](const ProcedureData &known) { return known.isSameAs(file); });
    });

    QStringList problems;
    for (size_t index = 0; index < changed.size(); ++index) {
        // Shown before the copy, so four files give 0, 25, 50 and 75.
        show("Copying procedure from master...", int(index * 100 / changed.size()));
        if (const auto copied = copyFromMaster(changed[index], master, settings.procedureFolder(), local);
            !copied)
            problems << copied.error();
    }
    return problems;
}

} // namespace formation
