/*
 * Writes a zip file with libzip from texts in memory and files on disk. Each entry gets a Source
 * that libzip calls back for size and data, mostly while zip_close runs, so sources and entries
 * have to live until then. Source::read asks the watch before each piece and notes why it stopped.
 * As libzip passes on only its own error codes, writeArchive looks into the sources after a failed
 * close to tell a stop from a read error.
 */
#include "utilities/problemreport/core/archive.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/time/datetime.h"

#include <QFile>

#include <zip.h>

#include <deque>

namespace problemreport {
namespace {

// What libzip reads an entry from. It does so only when the archive is closed.
class Source
{
public:
    // Keeps references only: entry and watch must outlive the source.
    Source(const ArchiveEntry &entry, const ArchiveWatch &watch) : m_entry(entry), m_watch(watch)
    {
        zip_error_init(&m_error);
    }
    ~Source() { zip_error_fini(&m_error); }
    Q_DISABLE_COPY_MOVE(Source)

    Result<void> measure()
    {
        const auto *file = std::get_if<platform::File>(&m_entry.content);
        // Fixes the length once, before the entry is added. It is what libzip is told, and read()
        // never goes beyond it.
        const Result<qint64> size = file ? file->size() : std::get<QByteArray>(m_entry.content).size();
        return size.map([this](qint64 bytes) { m_size = bytes; });
    }

    bool isStopped() const { return m_isStopped; }
    const QString &problem() const { return m_problem; }

    // The callback libzip uses for everything, with `self` being the Source given to
    // zip_source_function. A negative result makes libzip ask for the reason with
    // ZIP_SOURCE_ERROR.
    static zip_int64_t serve(void *self, void *data, zip_uint64_t length, zip_source_cmd_t command)
    {
        Source &source = *static_cast<Source *>(self);
        switch (command) {
        case ZIP_SOURCE_SUPPORTS:
            return ZIP_SOURCE_SUPPORTS_READABLE;
        case ZIP_SOURCE_STAT: {
            auto *status = static_cast<zip_stat_t *>(data);
            zip_stat_init(status);
            status->size = zip_uint64_t(source.m_size);
            // Declares that only the size is known, so libzip relies on no other field.
            status->valid = ZIP_STAT_SIZE;
            return sizeof(zip_stat_t);
        }
        case ZIP_SOURCE_OPEN:
            // Starts from the beginning each time, in case the entry is opened more than once.
            source.m_position = 0;
            return 0;
        case ZIP_SOURCE_READ:
            return source.read({static_cast<char *>(data), size_t(length)});
        // Nothing to free: the deque in writeArchive owns the source.
        case ZIP_SOURCE_CLOSE:
        case ZIP_SOURCE_FREE:
            return 0;
        case ZIP_SOURCE_ERROR:
            return zip_error_to_data(&source.m_error, data, length);
        default:
            zip_error_set(&source.m_error, ZIP_ER_OPNOTSUPP, 0);
            return -1;
        }
    }

private:
    qint64 read(std::span<char> buffer)
    {
        // Reports what has been handed over so far, 300 of 1200 bytes as 0.25. An empty entry
        // reports 0, which avoids dividing by zero.
        if (!m_watch(m_entry, m_size > 0 ? double(m_position) / double(m_size) : 0)) {
            m_isStopped = true;
            return refuse(ZIP_ER_CANCELLED);
        }
        // Cuts the request to what is left of the measured size. At position 900 of 1000 a buffer
        // of 8192 takes 100 bytes, and the next call gets 0, which means the end to libzip.
        buffer = buffer.first(std::min(buffer.size(), size_t(m_size - m_position)));
        if (const auto *text = std::get_if<QByteArray>(&m_entry.content)) {
            std::ranges::copy(QByteArrayView(*text).sliced(m_position, qsizetype(buffer.size())),
                              buffer.begin());
            m_position += qint64(buffer.size());
            return qint64(buffer.size());
        }
        const Result<qint64> count = std::get<platform::File>(m_entry.content).readAt(m_position, buffer);
        if (!count) {
            // Kept for writeArchive, because ZIP_ER_READ alone does not say what went wrong with
            // the file.
            m_problem = count.error();
            return refuse(ZIP_ER_READ);
        }
        m_position += *count;
        return *count;
    }

    qint64 refuse(int reason)
    {
        zip_error_set(&m_error, reason, 0);
        return -1;
    }

    const ArchiveEntry &m_entry;
    const ArchiveWatch &m_watch;
    qint64 m_size = 0, m_position = 0;
    bool m_isStopped = false;
    QString m_problem;
    zip_error_t m_error{};
};

bool add(zip_t *archive, const ArchiveEntry &entry, Source &source)
{
    zip_source_t *reader = zip_source_function(archive, &Source::serve, &source);
    if (!reader)
        return false;
    const zip_int64_t added = zip_file_add(archive, entry.name.toUtf8(), reader, ZIP_FL_ENC_UTF_8);
    if (added < 0) {
        // libzip takes over the reader only when zip_file_add succeeds; after a failure it must be
        // freed here.
        zip_source_free(reader);
        return false;
    }
    const auto index = zip_uint64_t(added);
    const QDateTime written(platform::dateOf(entry.written), platform::timeOf(entry.written));
    // Unpackers take a backslash for a separator only in archives of that system.
    return zip_set_file_compression(archive, index, ZIP_CM_DEFLATE, 0) == 0
           && zip_file_set_mtime(archive, index, written.toSecsSinceEpoch(), 0) == 0
           && zip_file_set_external_attributes(archive, index, 0, ZIP_OPSYS_DOS, 0) == 0;
}

} // namespace

Result<bool> writeArchive(const QString &path, const std::vector<ArchiveEntry> &entries,
                          const ArchiveWatch &watch)
{
    const auto cannot = [&](zip_error_t *error) {
        return failure(QString("Cannot write \"%1\": %2").arg(path, zip_error_strerror(error)));
    };
    // A deque, because libzip holds the address of each source: growing at the end moves none of
    // them, and Source could not be moved anyway.
    std::deque<Source> sources; // outlives the archive, which calls it to the end
    int reason = 0;
    // An early return discards the archive and writes nothing. ZIP_EXCL makes an existing file an
    // error instead of changing it. A successful zip_close frees the handle itself, which is why
    // it is released afterwards.
    std::unique_ptr<zip_t, decltype(&zip_discard)> archive(
        zip_open(QFile::encodeName(platform::nativePath(path)), ZIP_CREATE | ZIP_EXCL, &reason),
        &zip_discard);
    if (!archive) {
        zip_error_t error;
        zip_error_init_with_code(&error, reason);
        return cannot(&error);
    }
    for (const ArchiveEntry &entry : entries) {
        Source &source = sources.emplace_back(entry, watch);
        if (const Result<void> measured = source.measure(); !measured)
            return failure(measured.error());
        if (!add(archive.get(), entry, source))
            return cannot(zip_get_error(archive.get()));
    }
    // Writes beside the path, and gives the file its name when it is whole.
    if (zip_close(archive.get()) != 0) {
        // A stop by the watch is not an error and gives false. Otherwise the source's own problem
        // says more than libzip's code.
        for (const Source &source : sources) {
            if (source.isStopped())
                return false;
            if (!source.problem().isEmpty())
                return failure(source.problem());
        }
        return cannot(zip_get_error(archive.get()));
    }
    (void)archive.release();
    // zip_close has closed the file, so it is opened again to have its data forced to the disk
    // before success is reported.
    const Result<void> kept =
        platform::File::open(path, platform::File::Mode::Update).and_then([](const platform::File &file) {
            return file.sync();
        });
    // An archive that may not have reached the disk is removed, so a failure leaves no file
    // behind.
    if (!kept) {
        (void)platform::removeFile(path);
        return failure(kept.error());
    }
    return true;
}

} // namespace problemreport
