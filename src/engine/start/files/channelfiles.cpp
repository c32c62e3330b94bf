#include "engine/start/files/channelfiles.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/start/events.h"
#include "formats/procedure/reader.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace engine::start {
namespace {

using base::shared;
using platform::trimmedText;

template<typename Field>
void setName(Field &field, QStringView text)
{
    platform::setField(field, text, u'\0');
}

QString withoutExtension(const QString &name)
{
    return name.chopped(platform::extensionOf(name).size());
}

QString activeProceduresFolder()
{
    return base::systemFile(u"Active\\TestPro");
}

QString procedureCopyExtension(int channel)
{
    constexpr int firstChannelsExtension = 501;
    return "." + QString::number(channel + firstChannelsExtension);
}

QStringList procedureCopies(int channel)
{
    return platform::findFiles(activeProceduresFolder(), "*" + procedureCopyExtension(channel));
}

QString freeArchivePath(const QString &name)
{
    QString path = archiveFolder() + "\\" + name;
    for (int count = 1; platform::fileExists(path); ++count)
        path = archiveFolder() + "\\" + withoutExtension(name) + QString("(%1)").arg(count)
               + platform::extensionOf(name);
    return path;
}

Result<void> archiveDataFiles(int channel)
{
    FlushCloseDataFile(qint16(channel), base::closeDataFile);
    for (QString name; !(name = base::ActiveDataFileMask(channel)).isEmpty();) {
        if (Result<void> moved = platform::moveFile(base::ActiveDataFilePath(name), freeArchivePath(name));
            !moved)
            return moved;
    }
    return {};
}

Result<void> archiveProcedureCopies(int channel)
{
    for (const QString &name : procedureCopies(channel)) {
        const QString target = archivedProceduresFolder() + "\\" + name;
        const Result<void> moved = platform::removeFile(target).and_then(
            [&] { return platform::moveFile(activeProceduresFolder() + "\\" + name, target); });
        if (!moved)
            return moved;
    }
    return {};
}

} // namespace

QString MakeRandomTestName()
{
    constexpr int digitsOnly = 3;
    if (base::settings().RANDOM_As_Default_Name == digitsOnly)
        return QString::number(std::llrint(platform::now() * 100000)).insert(6, u'-').insert(4, u'-');
    return "Arbitrary file name " + platform::formatDateTime(u"yyyy-MM-dd HH-mm-ss_zzz", platform::now());
}

void SetChannelDataFileName(int channel, const QString &name)
{
    constexpr qsizetype shortNameLength = 12;
    records::VBPositionData &position = shared().positions[channel];
    setName(position.DataFileName, name);
    setName(position.LongDref, name);
    setName(position.Dref, name.size() <= shortNameLength ? name : QString());
}

void SetChannelComment(int channel, const QString &text)
{
    setName(shared().positions[channel].TestComment, text);
}

void SetChannelProcName(int channel, const QString &fileName)
{
    records::VBPositionData &position = shared().positions[channel];
    setName(position.test, fileName);
    setName(position.ProcName, withoutExtension(fileName));
    setName(shared().positionExts[channel].ProcName, withoutExtension(fileName));
}

void SetChannelProcDesc(int channel, const QString &text)
{
    const QString description = platform::trim(text);
    records::VBPositionData &position = shared().positions[channel];
    setName(position.testDef, description);
    setName(position.ProcComment, description);
    setName(shared().positionExts[channel].ProcDesc, description);
}

QString ProcFileDescription(const QString &name)
{
    const QString path = shared().paths.ProcPath + "\\" + name;
    const auto reader =
        formats::TReadProcFile::fromFile(path.endsWith(procedureExtension) ? path : path + procedureExtension,
                                         formats::ProcedureVariant::Engine);
    return reader ? platform::trim(reader->Description) : QString();
}

QString procedurePath(int channel)
{
    return shared().paths.ProcPath + "\\" + trimmedText(shared().positions[channel].ProcName)
           + procedureExtension;
}

QString dataFilePath(int channel)
{
    return base::ActiveDataFilePath(trimmedText(shared().positions[channel].DataFileName));
}

QString archiveFolder()
{
    return base::systemFile(u"Archive");
}

QString archivedProceduresFolder()
{
    return base::systemFile(u"Archive\\TestPro");
}

Result<void> copyProcedure(int channel)
{
    const QString name = withoutExtension(trimmedText(shared().positions[channel].DataFileName));
    return platform::makeFolders(activeProceduresFolder()).and_then([&] {
        return platform::copyFile(procedurePath(channel),
                                  activeProceduresFolder() + "\\" + name + procedureCopyExtension(channel));
    });
}

void DeleteActiveProcedureCopies(int channel)
{
    for (const QString &name : procedureCopies(channel)) {
        if (const Result<void> removed = platform::removeFile(activeProceduresFolder() + "\\" + name);
            !removed)
            qCWarning(lcStart).noquote() << removed.error();
    }
}

void ArchiveChannelFiles(int channel)
{
    base::guarded(Place::ArchiveChannelFiles, [&] {
        return platform::makeFolders(archivedProceduresFolder())
            .and_then([&] { return archiveDataFiles(channel); })
            .and_then([&] { return archiveProcedureCopies(channel); });
    });
}

} // namespace engine::start
