#include "engine/base/events/eventfiles.h"

#include "engine/base/neighbours/link.h"
#include "engine/base/state/shared.h"
#include "engine/base/values/numbertexts.h"
#include "events/eventtext.h"
#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "platform/uithread.h"
#include "records/position.h"
#include "records/sysevent.h"

namespace engine::base {
namespace {

using platform::File;
using records::TSysEventStruct;

constexpr int lastSlot = records::sysEventSlots - 1;
constexpr int decimals = 7;

// A text file that has grown beyond `limit` bytes is cut to its last `kept`.
struct TextLog {
    QStringView name;
    qint64 limit;
    qint64 kept;
};
constexpr TextLog freeTextLog{u"WinEvent.txt", 100'000, 80'000};
constexpr TextLog fullTextLog{u"SysEvent.txt", 11'999'999, 9'999'900};

QString detailFolder()
{
    return systemFile(u"TempSysEventFiles");
}

QString detailFile(int slot)
{
    return detailFolder() + QString::asprintf("\\%06d.dat", slot);
}

// Each new file costs a look through all of them.
void removeOldDetailFile(int slot)
{
    constexpr int kept = 5000;
    (void)platform::removeFile(detailFile((slot + records::sysEventSlots - kept) % records::sysEventSlots));
}

// Unlike replaceFile it doesn't wait for the disk.
Result<void> writeNewFile(const QString &path, QByteArrayView content)
{
    return File::open(path, File::Mode::Create)
        .and_then([&](File file) { return file.writeAt(0, content); })
        .or_else([&](const QString &) { (void)platform::removeFile(path); });
}

Result<int> nextSlot(const File &log)
{
    qint32 index = 0;
    return log.readAt(0, platform::writableBytesOf(index)).map([&](qint64 read) {
        return read == sizeof index && index >= 0 && index < lastSlot ? index + 1 : 0;
    });
}

void backUp(const File &log)
{
    const QString time = platform::formatDateTime(u"yyyy-MM-dd hh-mm-ss_zzz", platform::now());
    if (const auto content = log.readAt(0, records::sysEventOffset(records::sysEventSlots)))
        (void)writeNewFile(systemFile(QString("SysEvent Backup %1.log").arg(time)), *content);
}

Result<int> putIntoSlot(File &log, qint32 slot, const TSysEventStruct &record)
{
    // The index last, so that it never names a record that isn't there.
    return log.writeAt(records::sysEventOffset(slot), platform::bytesOf(record))
        .and_then([&] { return log.writeAt(0, platform::bytesOf(slot)); })
        .map([&] {
            if (slot == lastSlot)
                backUp(log);
            return slot;
        });
}

Result<void> appendLine(const TextLog &log, const QStringList &fields)
{
    const QString path = systemFile(log.name);
    return platform::appendToFile(path, platform::encodeLines({fields.join(u'\t')}))
        .and_then([&] { return platform::fileSize(path); })
        .and_then([&](qint64 size) {
            return size > log.limit ? TrimTextFileTail(path, log.kept) : Result<void>();
        });
}

} // namespace

Result<int> appendToEventLog(const TSysEventStruct &record)
{
    auto log = File::open(systemFile(u"SysEvent.log"), File::Mode::UpdateOrCreate);
    if (!log)
        return failure(log.error());
    return nextSlot(*log).and_then([&](qint32 slot) {
        return putIntoSlot(*log, slot, record).or_else([&](const QString &error) -> Result<int> {
            // On a full disk the ring turns early: the newest record takes the place of the oldest.
            const bool isBehindLast = log->size().value_or(0) < records::sysEventOffset(slot + 1);
            return slot > 0 && isBehindLast ? putIntoSlot(*log, 0, record) : failure(error);
        });
    });
}

Result<void> appendFreeText(const TSysEventStruct &record, const QString &freeText)
{
    // The event viewer finds a record's line by this time.
    return appendLine(freeTextLog, {platform::formatFixed(record.TimeStamp, decimals), freeText});
}

Result<void> appendToTextLog(const TSysEventStruct &record, const QString &freeText)
{
    return appendLine(fullTextLog,
                      {platform::formatDateTime(u"MM/dd/yyyy  hh:mm:ss.zzz  AP", record.TimeStamp),
                       events::numberFromOne(record.Info.Brd), events::numberFromOne(record.Info.Chan),
                       platform::trimmedText(record.Info.UserID), QString::number(record.SysEventType),
                       QString::number(record.SysEventID), events::SysEventText(record, events::forPrograms),
                       freeText});
}

Result<void> WriteSysEventDetailFile(int slot, const TSysEventStruct &record)
{
    removeOldDetailFile(slot);
    const int channel = record.Info.Chan;
    if (!platform::isUiThread() || !shared().status.has(channel) || !shared().positions.has(channel))
        return {};
    const records::VBchInfoType &status = shared().status[channel];
    const records::VBPositionData &position = shared().positions[channel];
    const QStringList lines = {
        "RF1\t" + QString::number(status.RF1),
        "RF2\t" + QString::number(status.RF2),
        "Stat\t" + QString::number(int(position.Stat)),
        "Cycle\t" + QString::number(status.cycle),
        "Step\t" + QString::number(status.Step + 1),
        "Current\t" + platform::formatFixed(neighbours::link().ChannelCurrent(channel, status), decimals),
        "Voltage\t" + platform::formatFixed(neighbours::link().ChannelVoltage(channel, status), decimals),
        "ProcName\t" + platform::trimmedText(position.ProcName),
        "DataFileName\t" + platform::trimmedText(position.DataFileName),
    };
    return writeNewFile(detailFile(slot), platform::encodeLines(lines));
}

Result<void> emptyDetailFolder()
{
    const QString folder = detailFolder();
    Result<void> outcome = platform::makeFolders(folder);
    for (const QString &name : platform::findFiles(folder, "*.*")) {
        if (name.startsWith(u'.'))
            continue;
        if (const auto removed = platform::removeFile(folder + u'\\' + name); !removed)
            outcome = removed;
    }
    return outcome;
}

} // namespace engine::base
