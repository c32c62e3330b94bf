/*
 * Chooses and creates the folder that receives the results of a ModuLab experiment. The program's
 * own experiments use a fixed place for each unit, while imported ones get a name beside their
 * experiment file that is not yet taken by a folder.
 */
#include "engine/instruments/drivers/modulab/resultpath.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <QRegularExpression>

namespace engine::instruments {
namespace {

using platform::baseNameOf;

constexpr char extension[] = ".data";

QString wishedName(const Measurement &measurement, const QString &DataFileName)
{
    QString name = measurement.ResultFile;
    if (name.isEmpty())
        return baseNameOf(measurement.FRAProcName) + extension;
    // This special name stands for the test's data file, whose base name is used. Spaces then
    // become underscores: "My Run.data" gives "My_Run.data".
    if (name.compare(formats::ModuLabImport::nameOfTest, Qt::CaseInsensitive) == 0)
        name = (DataFileName.contains("Arbitrary file name") ? "Arbitrary Name" : baseNameOf(DataFileName))
               + extension;
    return name.replace(u' ', u'_');
}

// "a_Chan_3" is followed by "a_Chan_3(4)", and that by "a_Chan_3(5)".
QString nextName(const QString &name)
{
    const QString stem = baseNameOf(name);
    // At most nine digits, so the number and its successor fit an int. Without brackets only the
    // last character counts: "a_Chan_12" leads to "a_Chan_12(3)", and a letter there leads to
    // "(1)".
    const auto numbered = QRegularExpression(R"(^(.*)\((\d{1,9})\)$)").match(stem);
    const int last = (numbered.hasMatch() ? numbered.captured(2) : stem.right(1)).toInt();
    return (numbered.hasMatch() ? numbered.captured(1) : stem) + QString("(%1)").arg(last + 1) + extension;
}

} // namespace

Result<QString> makeResultPath(const Measurement &measurement, const QString &DataFileName,
                               const QString &TrevikPath)
{
    if (!measurement.ExtFile) {
        const QString folder = TrevikPath + "\\TempFraFiles";
        // FRANum counts from 0, so the first unit gets "Result.01.data", the same for every run.
        return platform::makeFolders(folder).map(
            [&] { return folder + QString::asprintf("\\Result.%02d", measurement.FRANum + 1) + extension; });
    }

    QString name = wishedName(measurement, DataFileName);
    // Checked before the name is joined to the folder, so a name cannot lead elsewhere.
    if (!platform::isPlainFileName(name))
        return failure(QString("The result file \"%1\" must be a name without a folder.").arg(name));
    // The channel goes before the last dot: "My_Run.data" on TestChan 2 becomes
    // "My_Run_Chan_3.data". Without a dot it goes to the end.
    const qsizetype dot = name.lastIndexOf(u'.');
    name.insert(dot < 0 ? name.size() : dot, QString("_Chan_%1").arg(measurement.TestChan + 1));

    QString folder = platform::folderOf(measurement.FRAProcName);
    if (!folder.endsWith(u'\\') && !folder.endsWith(u'/'))
        folder += folder.startsWith(u'/') ? u'/' : u'\\';
    // Ends at the first free name, as each round raises the number by one.
    while (platform::folderExists(folder + name))
        name = nextName(name);
    return platform::makeFolders(folder + name).map([&] { return folder + name; });
}

} // namespace engine::instruments
