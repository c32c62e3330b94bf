/*
 * Checks a start before it is made and fills in values that the operator left open. checkStart()
 * goes through the procedure, the names and, depending on the barcode type, the line fields and
 * the tray folder; it returns the first refusal with the field to correct, or nothing if the start
 * may go on. Calls that depend on a server get a limited time, and in checkStart() silence doesn't
 * hold up a start. The remaining functions stand alone, but completeVolume() should run before
 * completeDensity(), which uses its result.
 */
#include "formation/core/start/startcheck.h"

#include "formation/core/files/startnotes.h"
#include "formats/formation/formationfile.h"
#include "formats/procedurename.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/patience.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <cmath>

namespace formation {
namespace {

// Holds for each call, not for a whole check: askTrayServers() with two folders can take nearly 4
// seconds.
constexpr std::chrono::seconds patience(2); // with a server, while nobody can suspend a tray in the shell

std::optional<QString> checkProcedure(const TShellSettings &settings, const QString &name)
{
    const QString invalid = "Invalid test procedure.";
    // Comes first because the name is put into a path right after it.
    if (!platform::isPlainFileName(name))
        return invalid;
    if (!platform::fileExists(settings.procedureFolder() + u'\\' + name))
        return invalid + QString(" %1 is not on this tester, or was last saved with errors.").arg(name);
    const Result<void> named = formats::checkOuterBlanks(name);
    return named ? std::nullopt : std::optional(named.error());
}

// Lines with a server behind their barcodes want these, and an operator by number.
std::optional<QString> checkLineFields(const StartInfo &info)
{
    const QString operatorName = platform::trim(info.operatorName);
    if (info.cellType.size() < 2)
        return "You must enter a Cell Type.";
    if (operatorName.isEmpty())
        return "You must enter an Operator Name.";
    // The trimmed text is parsed, so blanks around the number do no harm. 99999 is the highest
    // number accepted, and 100000 is refused.
    const auto number = platform::parseInt(operatorName);
    if (!number)
        return "The Operator Name must be a number.";
    if (*number < 0 || *number > 99999)
        return "The Operator Name must be a positive integer number of 1 to 5 digits.";
    if (platform::trim(info.manufacturingCode).isEmpty())
        return "You must enter a Manufacturing Code.";
    return std::nullopt;
}

// The tester would store the data under another name, and nobody would find them.
std::optional<QString> checkStoredName(const QString &name)
{
    // Tested ahead of the general format in checkStart(), so that the operator gets the more exact
    // message.
    if (name != name.trimmed())
        return "The file name must not begin or end with a blank.";
    if (name.compare("Random", Qt::CaseInsensitive) == 0)
        return "The tester makes up a name for \"Random\". Enter another file name, or press \"Auto name\".";
    if (!platform::canStore(name))
        return QString("The file name \"%1\" has letters that the tester can't store.").arg(name);
    return std::nullopt;
}

// Where the server doesn't answer the tray may start: no result ever takes the place of another tray's.
bool holdsResult(const QString &folder, const QString &name)
{
    // The lambda owns its path and refers to nothing of the caller, so it stays valid even if the
    // call takes longer than the wait.
    const auto isThere = [path = folder + u'\\' + name] { return platform::fileExists(path); };
    return !folder.isEmpty() && platform::answerWithin(patience, isThere).value_or(false);
}

// Takes a copy because replace() changes the text. A decimal comma is accepted, so "12,5" is read
// as 12.5.
std::optional<double> numberIn(QString text)
{
    return platform::parseFloat(text.replace(u',', u'.'));
}

} // namespace

std::optional<StartRefusal> checkStart(const TShellSettings &settings, const StartRequest &request)
{
    constexpr int longestName = 25;
    if (const auto refusal = checkProcedure(settings, request.procedure))
        return StartRefusal{*refusal, StartField::Procedure};
    if (settings.ForceOper && platform::trim(request.info.operatorName).isEmpty())
        return StartRefusal{"You must enter an Operator Name.", StartField::Procedure};
    if (const auto refusal = checkStoredName(request.fileName))
        return StartRefusal{*refusal, StartField::FileName};
    if (!platform::isPlainFileName(request.fileName) || request.fileName.size() > longestName)
        return StartRefusal{"Incorrect data file name format.", StartField::FileName};
    // Must be put together just as the result will be named later, from file name and tray
    // position, or the check would look for the wrong file.
    const QString result = formats::formationFileName(request.fileName, request.TrayPosNo) + ".XML";
    if (holdsResult(settings.XMLPushPath, result))
        return StartRefusal{
            QString("%1 already holds a result named \"%2\", maybe of another tester. Choose another name.")
                .arg(settings.XMLPushPath, result),
            StartField::FileName};
    // Type 3 passes through both this block and the next, type 2 only through this one, and type 4
    // only through the next.
    if (settings.BarcodeType == 2 || settings.BarcodeType == 3) {
        if (const auto refusal = checkLineFields(request.info))
            return StartRefusal{*refusal, StartField::Procedure};
    }
    if (settings.BarcodeType >= 3) {
        // Captures a copy of the settings, which the call can go on using after the wait has
        // ended.
        const auto prepared =
            platform::answerWithin(patience, [settings] { return prepareTrayFolder(settings); });
        // Only an answer that reports an error refuses the start. No answer within the time lets
        // it go on.
        if (prepared && !*prepared)
            return StartRefusal{prepared->error(), StartField::Cancel};
    }
    return std::nullopt;
}

Result<void> askTrayServers(const TShellSettings &settings)
{
    QStringList folders{settings.BarcodePath};
    if (settings.BarcodeType == 4)
        folders << settings.XMLPushPath; // of the last result
    for (const QString &folder : folders) {
        // Tests whether an answer came, not what it was: a server that says the folder doesn't
        // exist has answered.
        if (!platform::answerWithin(patience, [=] { return platform::folderExists(folder); }))
            return failure(
                QString("The server of %1 doesn't answer. Scan the tray again later.").arg(folder));
    }
    return {};
}

QString automaticName(platform::DateTime now)
{
    // Counts in steps of 1/100000 of the time value, so two calls within one step give the same
    // name. 45000.5 becomes 4500050000.
    QString name = QString::number(std::llround(now * 100'000));
    // The hyphen further back goes in first, so that it doesn't shift the other position:
    // "450005-0000", then "4500-05-0000".
    return name.insert(6, u'-').insert(4, u'-');
}

ArchiveCheck checkArchive(int files)
{
    // Both limits are still allowed themselves: 15000 files bring no message, 15001 a warning,
    // 18000 still a warning, and 18001 stop the start.
    constexpr int many = 15'000, tooMany = 18'000;
    const QString advice = "Consider to let the KVEL server automatically delete older files. ";
    if (files > tooMany)
        return {false, QString("There are %1 acrhived files. Clear the archive directory now. ").arg(files)
                           + advice
                           + "New formation cannot be started before some files are removed from the archive "
                             "directory."};
    if (files > many)
        return {true,
                QString("There are %1 acrhived files. Clear the archive directory as soon as possible. ")
                        .arg(files)
                    + advice.trimmed()};
    return {};
}

void completeVolume(StartInfo &info)
{
    const auto width = numberIn(info.width), thickness = numberIn(info.thickness),
               length = numberIn(info.length);
    // A volume that was typed in is kept, even if it disagrees with the measures. Width 100,
    // thickness 5 and length 40 give 20000 / 1000 = 20.
    if (info.volume.isEmpty() && width && thickness && length)
        info.volume = QString::number(*width * *thickness * *length / 1000);
}

void completeDensity(StartInfo &info)
{
    const auto weight = numberIn(info.weight), volume = numberIn(info.volume);
    // Unlike the volume, a density already entered is replaced: weight 40 and volume 20 give 2. A
    // volume of 0 clears it instead of dividing, and a weight of 0 leaves it alone.
    if (weight && volume && *weight != 0)
        info.density = *volume == 0 ? QString() : QString::number(*weight / *volume);
}

} // namespace formation
