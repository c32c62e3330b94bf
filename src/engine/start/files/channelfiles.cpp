/*
 * Writes the names and descriptions of a channel's test into the shared position records, and
 * builds the paths of the files that go by them. A procedure copy is named after DataFileName,
 * with an extension made from the channel. The data file's name must therefore be set before
 * keepProcedureCopy is called, and be unchanged when procedureCopyOf reads the copy back. Deleting
 * goes by the extension alone and finds copies under former names too. Two exports answer
 * questions from outside through base::guarded.
 */
#include "engine/start/files/channelfiles.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/shared.h"
#include "engine/link/wire/frame.h"
#include "engine/start/events.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/system.h"

namespace engine::start {
namespace {

using base::shared;
using platform::trimmedText;

template<typename Field>
void setName(Field &field, QStringView text)
{
    platform::setField(field, text, u'\0');
}

QString procedureCopyExtension(int channel)
{
    // Channel 0 gets .501 and channel 4 gets .505; with wide boards channel 4 gets .LC0005. Both
    // the writing and the finding of copies depend on this form.
    constexpr int firstChannelsExtension = 501;
    return link::hasWideBoards() ? ".LC" + channelDigits(channel)
                                 : "." + QString::number(channel + firstChannelsExtension);
}

QString procedureCopyPath(int channel)
{
    // The data file's own extension is replaced, not extended: run.x becomes run.505 for channel
    // 4.
    const QString name = withoutExtension(trimmedText(shared().positions[channel].DataFileName));
    return activeProceduresFolder() + "\\" + name + procedureCopyExtension(channel);
}

} // namespace

QString MakeRandomTestName()
{
    constexpr int digitsOnly = 3;
    // For a now() of 45678.12345 this makes 4567812345 and then 4567-81-2345. The dash at 6 goes
    // in first, since one at 4 would shift the place of the other.
    if (base::settings().RANDOM_As_Default_Name == digitsOnly)
        return QString::number(std::llrint(platform::now() * 100000)).insert(6, u'-').insert(4, u'-');
    // The time is written with dashes because a Windows file name can't hold a colon.
    return "Arbitrary file name " + platform::formatDateTime(u"yyyy-MM-dd HH-mm-ss_zzz", platform::now());
}

void SetChannelDataFileName(int channel, const QString &name)
{
    constexpr qsizetype shortNameLength = 12;
    records::VBPositionData &position = shared().positions[channel];
    setName(position.DataFileName, name);
    setName(position.LongDref, name);
    // Dref gets the whole name or nothing: one of 13 characters leaves it empty, not cut short.
    setName(position.Dref, name.size() <= shortNameLength ? name : QString());
}

void SetChannelComment(int channel, const QString &text)
{
    setName(shared().positions[channel].TestComment, text);
}

void SetChannelProcName(int channel, const QString &fileName)
{
    records::VBPositionData &position = shared().positions[channel];
    // Here the extension stays; both ProcName fields go without it.
    setName(position.test, fileName);
    setName(position.ProcName, withoutExtension(fileName));
    setName(shared().positionExts[channel].ProcName, withoutExtension(fileName));
}

void SetChannelProcDesc(int channel, const QString &text)
{
    // Trimmed once, so that all three fields get the same text.
    const QString description = platform::trim(text);
    records::VBPositionData &position = shared().positions[channel];
    setName(position.testDef, description);
    setName(position.ProcComment, description);
    setName(shared().positionExts[channel].ProcDesc, description);
}

QString ProcFileDescription(const QString &name)
{
    // A backslash anywhere makes the name a path of its own. The extension is added where it is
    // missing, so a name works with or without it.
    const QString path = name.contains(u'\\') ? name : inProcedureFolder(name);
    const auto reader =
        formats::TReadProcFile::fromFile(path.endsWith(procedureExtension) ? path : path + procedureExtension,
                                         formats::ProcedureVariant::Engine);
    return reader ? platform::trim(reader->Description) : QString();
}

QString withoutExtension(const QString &name)
{
    return name.chopped(platform::extensionOf(name).size());
}

QString channelDigits(int channel)
{
    // Channels count from 0 in the code but from 1 in file names: channel 11 gives 012, or 0012
    // with wide boards. Changing the width would hide copies that already exist.
    return QString::asprintf(link::hasWideBoards() ? "%04d" : "%03d", channel + 1);
}

QString inProcedureFolder(const QString &name)
{
    return shared().paths.ProcPath + "\\" + name;
}

QString inWaveformFolder(const QString &name)
{
    return shared().paths.TrevikPath + "\\Waveforms\\" + name;
}

QString inArchive(const QString &name)
{
    return archiveFolder() + "\\" + name;
}

QString dataFilePath(int channel)
{
    // The name comes from the shared record at each call, so the path changes as soon as
    // SetChannelDataFileName is called.
    return base::activeDataFolder(channel) + "\\" + trimmedText(shared().positions[channel].DataFileName);
}

QString archiveFolder()
{
    return base::systemFile(u"Archive");
}

QString archivedProceduresFolder()
{
    return base::systemFile(u"Archive\\TestPro");
}

QString activeProceduresFolder()
{
    return base::systemFile(u"Active\\TestPro");
}

QString jumpProcedurePath()
{
    return activeProceduresFolder() + "\\JumpStart.9999";
}

QByteArray presentContent(const QString &path)
{
    return platform::readFile(path).value_or(QByteArray());
}

void keepProcedureCopy(int channel, const QByteArray &content)
{
    // An earlier copy under the same name then stays as it is.
    if (content.isEmpty())
        return;
    // The copy is not synced: every board would wait for the disk, once for each channel of a start.
    const Result<void> kept = platform::makeFolders(activeProceduresFolder()).and_then([&] {
        return platform::replaceFileUnsynced(procedureCopyPath(channel), content);
    });
    if (!kept)
        qCWarning(lcStart).noquote() << kept.error();
}

QByteArray procedureCopyOf(int channel)
{
    return presentContent(procedureCopyPath(channel));
}

QStringList activeProcedureCopies(int channel)
{
    // The mask leaves the name open, so copies made under another data file name are found as
    // well.
    return platform::findFiles(activeProceduresFolder(), "*" + procedureCopyExtension(channel));
}

void removeFiles(const QString &folder, const QStringList &names)
{
    // Goes on after a failure, so one file that can't be removed does not keep the others.
    for (const QString &name : names) {
        if (const Result<void> removed = platform::removeFile(folder + "\\" + name); !removed)
            qCWarning(lcStart).noquote() << removed.error();
    }
}

void DeleteActiveProcedureCopies(int channel)
{
    removeFiles(activeProceduresFolder(), activeProcedureCopies(channel));
}

extern "C" quint8 HoldsDataPoints(qint32 channel)
{
    return base::guarded(Place::HoldsDataPoints, false, [&] {
        // The order matters: the shared state is touched only once it is bound, and the channel is
        // looked up only when it is known to exist.
        return base::isBound() && shared().positions.has(channel) && base::holdsDataPoints(channel);
    });
}

extern "C" qint32 GetProcDescFastVB(const char *path, char *bufferOf256)
{
    constexpr qsizetype maxLength = 255;
    return base::guarded(Place::GetProcDescFastVB, 0, [&] {
        const QString description = formats::ReadProcDescFast(platform::fromAnsi(&base::required(path)));
        *std::ranges::copy(platform::toAnsi(description, maxLength), &base::required(bufferOf256)).out = 0;
        return int(platform::toAnsi(description).size());
    });
}

} // namespace engine::start
