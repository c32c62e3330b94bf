/*
 * Keeps a binary file per board and test: a header, then one sample after another, until the test
 * has ended and the file moves to the archive. Public calls prepare their data on the caller's
 * thread and leave the writing to a pool with a single thread, whose order guarantees that a file
 * is created before its samples arrive. The list of active files is held in memory and mirrored on
 * disk. Failures are gathered along the way and wait for takeFailures.
 */
#include "engine/devices/balancer/testfiles.h"

#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

namespace engine::devices {
namespace {

constexpr char listName[] = "\\ActiveTests.dat";

BalancerShortString shortString(const QString &text)
{
    BalancerShortString field{};
    platform::setField(field.text, text, '\0');
    // The length is that of the text, cut to the 255 characters the field can hold.
    field.length = quint8(std::min<qsizetype>(text.size(), field.text.size()));
    return field;
}

// A test may have the name of an earlier one.
QString freePath(const QString &folder, const QString &name)
{
    QString path = folder + u'\\' + name;
    // Counts up from 2 until a name is free: after "run.001" comes "run (2).001". All parts go
    // into one arg call, so a percent sign in a name isn't taken for a place marker.
    for (int copy = 2; platform::fileExists(path); ++copy)
        path =
            QString("%1\\%2 (%3)%4")
                .arg(folder, platform::baseNameOf(name), QString::number(copy), platform::extensionOf(name));
    return path;
}

} // namespace

BalancerTestFiles::BalancerTestFiles(const QString &systemFolder) : m_folder(systemFolder + "\\Balancer")
{
    m_disk.setMaxThreadCount(1);
    if (auto listed = platform::readLines(m_folder + listName)) {
        // Files that have vanished are dropped, and the shortened list is written back at once.
        listed->removeIf([](const QString &path) { return !platform::fileExists(path); });
        setActiveTests(*listed);
    }
}

void BalancerTestFiles::CreateBalancerTestFile(const QString &address, const QString &dataFileName,
                                               TBalancerFileHeader header)
{
    header.Addr = shortString(address);
    header.Filename = shortString(dataFileName);
    // Set at the call, so the header tells when the test was begun and not when the disk got to
    // it.
    header.Created = platform::now();
    m_disk.start([=, this] {
        const QString folder = m_folder + "\\Active";
        const QString path = folder + u'\\' + address + u'_' + platform::fileNameOf(dataFileName);
        const auto create = [&] { return platform::replaceFile(path, platform::bytesOf(header)); };
        // A file that is already there is only listed again if need be; a new one is listed only
        // once it has been written.
        if ((platform::fileExists(path) || check(platform::makeFolders(folder).and_then(create)))
            && !activeTests().contains(path))
            setActiveTests(activeTests() << path);
    });
}

void BalancerTestFiles::WriteBalanceDataEx(const QString &address, const TBalancerData &sample)
{
    m_disk.start([=, this] {
        // Looked up within the job, as the file may have been created by the job just before. A
        // listed file that has gone from the disk gets no sample.
        if (const QString path = FindActiveBalancerTest(address);
            !path.isEmpty() && platform::fileExists(path))
            check(platform::appendToFile(path, platform::bytesOf(sample)));
    });
}

void BalancerTestFiles::ArchiveFinishedBalancerTests(const std::function<bool(const QString &)> &hasEnded)
{
    QStringList ended = activeTests();
    ended.removeIf(std::not_fn(hasEnded));
    // One archive job at a time, or repeated calls would queue the same files again. The empty
    // list is tested first, since the flag may be raised only when a job follows to lower it.
    if (ended.isEmpty() || m_isArchiving.exchange(true))
        return;
    m_disk.start([=, this] {
        // Read anew, because jobs queued earlier may have added files. One that couldn't be moved
        // stays listed and is tried again at a later call.
        QStringList active = activeTests();
        if (active.removeIf([&](const QString &path) { return ended.contains(path) && archive(path); }) > 0)
            setActiveTests(active);
        m_isArchiving = false;
    });
}

// The newest: the file of an earlier test may still wait for the archive.
QString BalancerTestFiles::FindActiveBalancerTest(const QString &address) const
{
    const QStringList active = activeTests();
    const auto found = std::find_if(active.rbegin(), active.rend(), [&](const QString &path) {
        return platform::fileNameOf(path).startsWith(address + u'_');
    });
    return found == active.rend() ? QString() : *found;
}

QStringList BalancerTestFiles::takeFailures()
{
    const std::scoped_lock lock(m_mutex);
    return std::exchange(m_failures, {});
}

QStringList BalancerTestFiles::activeTests() const
{
    const std::scoped_lock lock(m_mutex);
    return m_active;
}

// After construction only the disk thread calls this, so its callers may read the list, change it
// and set it without holding the lock in between. The file is written before the lock is taken,
// because check locks the same mutex.
void BalancerTestFiles::setActiveTests(const QStringList &paths)
{
    check(platform::replaceFile(m_folder + listName,
                                platform::encodeLines(paths, platform::TextEncoding::Utf8)));
    const std::scoped_lock lock(m_mutex);
    m_active = paths;
}

bool BalancerTestFiles::archive(const QString &path)
{
    const QString folder = m_folder + "\\Archive";
    return platform::fileExists(path) && check(platform::makeFolders(folder).and_then([&] {
               return platform::moveFile(path, freePath(folder, platform::fileNameOf(path)));
           }));
}

bool BalancerTestFiles::check(const Result<void> &outcome)
{
    const std::scoped_lock lock(m_mutex);
    if (!outcome)
        m_failures << outcome.error();
    return outcome.has_value();
}

} // namespace engine::devices
