#include "utilities/statustray/core/traysearch.h"

#include "formats/formation/formationfile.h"
#include "formats/formation/trayload.h"
#include "formats/formation/trayxml.h"
#include "formats/rootconfig.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/files/paths.h"
#include "platform/patience.h"
#include "platform/texts/numbers.h"

#include <QLoggingCategory>

namespace statustray {
namespace {

using formats::startNoteEnding;
using labels::trayEnding;

Q_LOGGING_CATEGORY(lcStatusTray, "trevik.statustray")

constexpr char userKey[] = "KVEL_Server";
constexpr QStringView section = u"Barcode";

// Of either form; not every tray is scanned at its start.
QString barcodeIn(const QString &result)
{
    if (const auto barcode = formats::trayBarcodeIn(result))
        return *barcode;
    const auto file = formats::readFormationFile(result);
    return file ? file->TrayBarcode : QString();
}

// A barcode is stored with its ending or without.
bool isOfOtherTray(const QString &result, const QString &tray)
{
    const QString owner = barcodeIn(result);
    const bool hasEnding = owner.endsWith(trayEnding, Qt::CaseInsensitive);
    const QString name = hasEnding ? owner.chopped(trayEnding.size()) : owner;
    return !name.isEmpty() && name.compare(tray, Qt::CaseInsensitive) != 0;
}

// "T17.Tray.007.XML", but not "T170.Tray.007.XML". Of several runs the one that has ended last.
std::optional<QString> lastLocalResult(const QString &folder, const QString &barcode)
{
    const qsizetype length = barcode.indexOf(trayEnding, 0, Qt::CaseInsensitive);
    if (folder.isEmpty() || length <= 0)
        return std::nullopt;
    const QString tray = barcode.first(length);
    QStringList names = platform::findFiles(folder, tray + u'*');
    names.removeIf([&](const QString &name) {
        return (name.size() > length && name[length].isLetterOrNumber())
               || isOfOtherTray(folder + u'\\' + name, tray);
    });
    if (names.isEmpty())
        return std::nullopt;
    const auto age = [&](const QString &name) {
        return std::pair(formats::trayEndIn(folder + u'\\' + name), name.toUpper());
    };
    return folder + u'\\' + *std::ranges::max_element(names, {}, age);
}

// "T17.TRAY_BC", or of "T17.0.TRAY_BC", "T17.1.TRAY_BC" and so on the last one.
QString barcodeFileOf(const QString &folder, const QString &barcode)
{
    const QString tray = platform::baseNameOf(barcode);
    if (platform::fileExists(folder + tray + startNoteEnding))
        return tray + startNoteEnding;
    const auto numberOf = [&](const QString &name) {
        const QStringView between = QStringView(name).sliced(tray.size() + 1).chopped(startNoteEnding.size());
        return platform::parseInt(between).value_or(-1);
    };
    QStringList names = platform::findFiles(folder, tray + ".*" + startNoteEnding);
    names.removeIf(
        [&](const QString &name) { return name.count(u'.') != tray.count(u'.') + 2; }); // tray "T17.5"
    return names.isEmpty() ? QString() : *std::ranges::max_element(names, {}, numberOf);
}

// Several testers may give their trays the same name.
Result<QString> ifOfThatTray(const QString &result, const QString &barcodeFile)
{
    const auto owner = formats::trayBarcodeIn(result);
    if (owner && !barcodeFile.startsWith(platform::baseNameOf(*owner) + u'.', Qt::CaseInsensitive))
        return failure(platform::fileNameOf(result) + " is the result of another tray.");
    return result;
}

// The one that the tray's last start note names.
Result<QString> notedResult(const TrayFolders &folders, const QString &barcode)
{
    const QString &notes = folders.GlobalBarcodePath;
    const QString file = notes.isEmpty() ? QString() : barcodeFileOf(notes, barcode);
    if (file.isEmpty())
        return failure("Could not find " + barcode);
    const auto start = formats::readTrayStartFile(notes + file);
    if (!start)
        return failure(start.error());

    const QString name = platform::fileNameOf(start->fileName), &folder = folders.GlobalFormFilePath;
    if (name.isEmpty())
        return failure("Cannot find tray file.");
    if (folder.isEmpty())
        return failure("No form file path defined");
    if (!platform::folderExists(folder))
        return failure(folder + " does not exist.");
    if (!platform::fileExists(folder + name))
        return failure(name + " does not exist.");
    return ifOfThatTray(folder + name, file);
}

} // namespace

TrayFolders readFolders()
{
    TrayFolders folders;
    if (const auto ini = platform::IniFile::load(platform::userStorePath(userKey))) {
        folders.GlobalFormFilePath = ini->readString(section, u"GlobalFormFilePath");
        folders.GlobalBarcodePath = ini->readString(section, u"GlobalBarcodePath");
    } else {
        qCWarning(lcStatusTray) << ini.error();
    }
    if (const auto config = formats::readIncompleteRootConfig()) {
        const QString archive = config->systemFolder() + "\\Archive\\FormFiles";
        if (platform::folderExists(archive))
            folders.LocalFormFilePath = archive;
    }
    return folders;
}

Result<void> storeFolders(const TrayFolders &folders)
{
    return platform::changeIni(platform::userStorePath(userKey), [&](platform::IniFile &ini) {
        ini.keepAllLetters();
        ini.writeString(section, u"GlobalFormFilePath", folders.GlobalFormFilePath);
        ini.writeString(section, u"GlobalBarcodePath", folders.GlobalBarcodePath);
    });
}

Result<QString> findScannedTray(const TrayFolders &folders, const QString &barcode)
{
    if (!platform::isPlainFileName(barcode))
        return failure("Could not find " + barcode);
    const auto local = lastLocalResult(folders.LocalFormFilePath, barcode);
    const auto last = [=]() -> Result<QString> {
        const Result<QString> noted = notedResult(folders, barcode);
        const bool isLocal = local && (!noted || formats::trayEndIn(*noted) <= formats::trayEndIn(*local));
        return isLocal ? *local : noted;
    };
    constexpr std::chrono::seconds patience(2);
    if (const auto found = platform::answerWithin(patience, last))
        return *found;
    return local ? Result<QString>(*local)
                 : failure("The server of the tray folders doesn't answer. Scan the tray again later.");
}

Result<QString> resultNamedIn(const TrayFolders &folders, const QString &barcodeFile)
{
    const auto start = formats::readTrayStartFile(barcodeFile);
    if (!start)
        return failure(start.error());
    const QString &name = start->fileName;
    if (name.isEmpty())
        return failure("Cannot find tray file.");
    if (!platform::isPlainFileName(name))
        return name;
    if (folders.GlobalFormFilePath.isEmpty())
        return failure("No form file path defined");
    return ifOfThatTray(folders.GlobalFormFilePath + name, platform::fileNameOf(barcodeFile));
}

} // namespace statustray
