/*
 * Checks waveform files against a channel's limits and hands out their level lines. A check splits
 * the file into header and body, has the levels judged, renews the header if the result gives
 * another one, and raises the caller's rates. LevelReader works on an open file or on content in
 * memory; both go through the same piecewise buffer, with offsets that leave the header out, so a
 * place in the levels stays valid when the header changes its length.
 */
#include "engine/start/waveform/waveformfile.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/events.h"
#include "engine/start/preparation/channeltarget.h"
#include "formats/filenames.h"
#include "formats/waveform/levelline.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace engine::start {
namespace {

using formats::TWaveformSummary;

constexpr int badWaveformEvent = 153;

WaveformTarget waveformTarget(int channel)
{
    return {compileTarget(channel), link::ChannelTickSeconds(channel), link::IsSecondGenBoard(channel),
            base::ReadDebugIniBool(u"General", u"IgnoreShortWFDuration", false)};
}

void report(int channel, const LevelError &error)
{
    reportChannelEvent(channel, {.SysEventType = EventType::Normal,
                                 .SysEventID = badWaveformEvent,
                                 .UserID = error.text,
                                 .P2 = error.code,
                                 .P3 = error.line,
                                 .WinErrorStr = error.text,
                                 .DisplayedEvent = true});
}

// A view into the same bytes, so the file's content must outlive it.
QByteArrayView bodyOf(QByteArrayView file)
{
    return file.sliced(formats::waveformHeaderLength(file));
}

// The header only saves time, so a file that can't be written, or that somebody has saved since `file` was
// read, is no obstacle to a test.
void rewrite(const QString &path, QByteArrayView file, QByteArrayView header, QByteArrayView body)
{
    const QString backupPath = path.chopped(platform::extensionOf(path).size()) + ".BAK";
    // The size is the cheap test, made before any long work. Equal size doesn't prove equal
    // content, so the bytes are compared as well before anything is written.
    if (platform::fileSize(path) != file.size()) // as with each call in a test that has its own copy
        return;
    const Result<void> written = link::whilePolling([&]() -> Result<void> {
        if (!platform::fileHolds(path, file))
            return {};
        // The file that is about to be replaced can itself become the backup.
        const bool isKept = body.size() == file.size() && platform::linkFile(path, backupPath);
        // Without a link the backup is written from the body, so it holds the levels but no
        // header. The file itself is replaced only once the backup is there.
        return (isKept ? Result<void>() : platform::replaceFileUnsynced(backupPath, body)).and_then([&] {
            return platform::replaceUnchangedFile(path, file, {header, body});
        });
    });
    if (!written)
        qCInfo(lcStart).noquote() << written.error();
}

void WriteWaveformFileCRC(const QString &path, QByteArrayView file, QByteArrayView body,
                          const TWaveformSummary &summary)
{
    const QByteArray header = formats::waveformHeader(summary, body);
    // What precedes the body is the old header: of 1000 bytes with a body of 900, the first 100.
    // If it is already right, neither the file nor its backup is touched, so repeated starts write
    // nothing.
    if (header != file.chopped(body.size()))
        rewrite(path, file, header, body);
}

} // namespace

QString waveformPath(const QString &name)
{
    const QString file = name + formats::waveformExtension;
    return platform::isPlainFileName(file) ? base::shared().paths.TrevikPath + "\\Waveforms\\" + file
                                           : QString();
}

Result<void> ReadWaveformFile(const QString &path, int channel, WaveformRates &rates)
{
    // A missing file is only returned as a failure, while one that exists but can't be read is
    // logged for the channel too.
    if (!platform::fileExists(path))
        return failure(QString("The waveform file \"%1\" is missing.").arg(path));
    const Result<QByteArray> file = platform::readFile(path);
    if (!file) {
        // The line is -1 because no level line is to blame.
        report(channel, {.line = -1, .text = "QWF file is locked."});
        return failure(file.error());
    }
    return checkWaveform(path, *file, channel, rates);
}

Result<void> checkWaveform(const QString &path, QByteArrayView file, int channel, WaveformRates &rates)
{
    const QByteArrayView body = bodyOf(file);
    // The check may take long, so it gets the function that polls the boards that are due.
    const auto checked = checkLevels(body, waveformTarget(channel), link::pollDueBoards);
    if (!checked) {
        report(channel, checked.error());
        return failure(
            QString("The waveform file \"%1\" does not fit the channel. %2").arg(path, checked.error().text));
    }
    WriteWaveformFileCRC(path, file, body, *checked);
    // The rates only rise, so one object can gather those of several files: 10 and then 4 leaves
    // 10. A file that fails doesn't change them.
    rates.LevelRate = std::max(rates.LevelRate, checked->LevelRate);
    rates.RecordRate = std::max(rates.RecordRate, checked->RecordRate);
    return {};
}

// Each stage runs only if the one before succeeded, and the first error is returned. The offset
// isn't compared with the size here: one at or behind the end makes atEnd() true from the start.
Result<LevelReader> LevelReader::open(const QString &path, qint64 offset)
{
    LevelReader reader;
    reader.m_offset = offset;
    return platform::File::open(path, platform::File::Mode::Read)
        .and_then([&](platform::File &&file) {
            reader.m_file = std::move(file);
            return reader.m_file.readAt(0, formats::waveformHeaderLead);
        })
        .and_then([&](const QByteArray &lead) {
            reader.m_headerLength = formats::waveformHeaderLength(lead);
            return reader.m_file.size();
        })
        .map([&](qint64 size) {
            reader.m_bodySize = size - reader.m_headerLength;
            return std::move(reader);
        });
}

LevelReader LevelReader::over(QByteArray content)
{
    LevelReader reader;
    reader.m_headerLength = formats::waveformHeaderLength(content);
    reader.m_bodySize = content.size() - reader.m_headerLength;
    // Moved last, since the header's length and the body's size are taken from `content`.
    reader.m_content = std::move(content);
    return reader;
}

Result<QByteArray> LevelReader::nextPiece() const
{
    constexpr qint64 pieceSize = 8192; // a block of the longest lines
    // With a header of 100 bytes, offset 8000 is read at byte 8100. In memory, a place behind the
    // end gives an empty piece, which next() turns into a failure.
    const qint64 place = m_headerLength + m_offset;
    return m_file.isOpen() ? m_file.readAt(place, pieceSize) : m_content.mid(place, pieceSize);
}

Result<std::string_view> LevelReader::next()
{
    // A piece usually ends within a line. That rest is dropped and read again from m_offset, which
    // stands at the line's beginning: if the last line begins at byte 8180 of 8192, the next piece
    // starts there. A line must therefore fit into one piece.
    if (m_buffer.indexOf('\n', m_used) < 0) {
        const Result<QByteArray> piece = nextPiece();
        if (!piece)
            return failure(piece.error());
        if (piece->isEmpty())
            return failure(QString("The waveform file \"%1\" ends too soon.").arg(m_file.path()));
        m_buffer = *piece;
        m_used = 0;
    }
    std::string_view rest(m_buffer.constData() + m_used, m_buffer.size() - m_used);
    const std::string_view line = formats::takeLine(rest);
    // Measured by how much the rest has shrunk, not by the line's length, so whatever takeLine
    // removes besides the line is counted and m_offset lands on the next line.
    const qsizetype taken = m_buffer.size() - m_used - qsizetype(rest.size());
    m_used += taken;
    m_offset += taken;
    return line;
}

} // namespace engine::start
