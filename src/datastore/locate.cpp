/*
 * Finds a data file again after it was moved between the Active and Archive folders of its system
 * or renamed there. otherPlacesOf() lists candidates from the path alone, and placeOfTest() picks
 * the first whose header has the wanted start time. LocateDataFile() and LocateTest() are the
 * entries: the first falls back on an existing file of that name, while the second insists on the
 * start time as long as the file can be read.
 */
#include "datastore/locate.h"

#include "formats/datafile/headerdata.h"
#include "formats/datafile/readdatafile.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <QRegularExpression>

namespace datastore {

using namespace platform;

namespace {

// "T.003", and then "T(1).003" and so on, as the archive numbers a name that it has already. A regime that
// comes to the same line again renames the former pass to "T_000.003", or in the end "T_1000.003".
QStringList placesInArchive(const QString &archive, const QString &name)
{
    // The plain name leads, so it is tried before the numbered ones.
    QStringList places{archive + '\\' + name};
    for (const char *numbers : {"(*)", "_???", "_????"}) {
        for (const QString &numbered : findFiles(archive, baseNameOf(name) + numbers + extensionOf(name)))
            places << archive + '\\' + numbered;
    }
    return places;
}

// A test may go on on any channel. Its own comes first: those that were started with it have its name too.
QStringList placesInActive(const QString &active, const QString &name)
{
    QStringList folders{active}, places;
    for (const QString &block : findFolders(active, "B???"))
        folders << active + '\\' + block;
    for (const QString &folder : folders) {
        // Everything behind the first dot is left open: "T.003" also finds "T.017", the same test
        // on channel 17.
        for (const QString &found : findFiles(folder, name.section(u'.', 0, 0) + ".*"))
            places << folder + '\\' + found;
    }
    // Stable, so that within both groups the active folder itself stays ahead of its blocks.
    std::ranges::stable_partition(
        places, [&](const QString &place) { return ChannelOfFile(place) == ChannelOfFile(name); });
    return places;
}

QStringList otherPlacesOf(const QString &path)
{
    // The greedy start makes this the last Active or Archive folder in the path; what precedes it,
    // separator included, is taken as the system's folder.
    static const QRegularExpression lastFolder(R"(^(.*[\\/])(Active|Archive)[\\/])",
                                               QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = lastFolder.match(path);
    if (!match.hasMatch())
        return {};
    const QString system = match.captured(1), name = fileNameOf(path);
    const bool wasActive = match.captured(2).compare(u"Active", Qt::CaseInsensitive) == 0;
    const QStringList archived = placesInArchive(system + "Archive", name);
    // From Active a file is looked for in the archive only. From the archive the active folder
    // comes first, then the archive's other names.
    return wasActive ? archived : placesInActive(system + "Active", name) + archived;
}

Result<QString> gone(const QString &FileName)
{
    return failure(fileNameOf(FileName) + " no longer exists in Active or Archive folder.");
}

std::optional<QString> placeOfTest(const QString &FileName, DateTime StartDateTime)
{
    if (isTestStartedAt(FileName, StartDateTime))
        return FileName;
    for (const QString &place : otherPlacesOf(FileName)) {
        if (isTestStartedAt(place, StartDateTime))
            return storedPath(nativePath(place));
    }
    return std::nullopt;
}

} // namespace

std::optional<int> extensionNumber(const QString &path)
{
    bool isNumber = false;
    // Skips the dot: ".003" gives 3, while ".txt" or no extension gives nothing.
    const int number = extensionOf(path).mid(1).toInt(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

int ChannelOfFile(const QString &path)
{
    // 0 stands for no channel, be the extension ".000" or no number at all.
    return extensionNumber(path).value_or(0);
}

bool IsTvkProc(const QString &path)
{
    return extensionOf(path) == u".000";
}

bool IsTrevikFile(const QString &path)
{
    return extensionNumber(path) && !IsTvkProc(path);
}

bool isInActiveFolder(const QString &path)
{
    return QString(path).replace(u'/', u'\\').contains(u"\\Active\\", Qt::CaseInsensitive);
}

std::optional<DateTime> FileStartDate(const QString &path)
{
    formats::THeaderData header;
    if (formats::TReadDataFile(path).GetHeaderData(header) != formats::Delivered)
        return std::nullopt;
    // A NaN is equal to nothing, not even itself, so it becomes 0 here and in isTestStartedAt() to
    // stay comparable.
    return std::isnan(header.StartDateTime) ? 0 : header.StartDateTime;
}

bool isTestStartedAt(const QString &path, DateTime StartDateTime)
{
    // An unreadable file has no start date and so matches no time, not even 0.
    return FileStartDate(path) == (std::isnan(StartDateTime) ? 0 : StartDateTime);
}

DateTime startOfTest(formats::TReadDataFile &reader)
{
    formats::THeaderData header;
    reader.GetHeaderData(header);
    if (reader.FileType() != formats::NGFile) // its header keeps the time that it was written with
        return header.StartDateTime;
    formats::TTimeData first;
    const bool hasRecord = reader.LoadNextTimeData(first) == formats::Delivered;
    // Puts the reader back at the start, as looking for a first record has moved it on.
    reader.ResetFile();
    return hasRecord ? header.StartDateTime : 0;
}

Result<QString> LocateDataFile(const QString &FileName, std::optional<DateTime> StartDateTime)
{
    if (const auto place = StartDateTime ? placeOfTest(FileName, *StartDateTime) : std::nullopt)
        return *place;
    // Reached with a start time too, if no place holds that test; the file then counts although
    // its start differs.
    if (fileExists(FileName))
        return FileName;
    for (const QString &place : StartDateTime ? QStringList() : otherPlacesOf(FileName)) {
        // Leaves out numbered copies and other channels, which can't be told from another test
        // without a start time.
        if (fileNameOf(place).compare(fileNameOf(FileName), Qt::CaseInsensitive) == 0 && fileExists(place))
            return storedPath(nativePath(place));
    }
    return gone(FileName);
}

Result<QString> LocateTest(const QString &FileName, std::optional<DateTime> StartDateTime)
{
    if (!StartDateTime)
        return LocateDataFile(FileName, {});
    if (const auto place = placeOfTest(FileName, *StartDateTime))
        return *place;
    // One that can't be read may still be this test. Its reader then tells what is wrong with it.
    return fileExists(FileName) && !FileStartDate(FileName) ? FileName : gone(FileName);
}

} // namespace datastore
