#pragma once

#include "engine/start/waveform/levelcheck.h"
#include "platform/files/file.h"

// The waveform files of the installation.
namespace engine::start {

// Empty for a name that would lead out of their folder.
QString waveformPath(const QString &name);

// Why the file may not run on the channel; what is wrong with its levels is logged too. Raises `rates` to
// those of the file. A file that passes gets a new header; what it held before stays in a .BAK file.
Result<void> ReadWaveformFile(const QString &path, int channel, WaveformRates &rates);
// The same for what the file held when a test was started. What somebody has saved there since stays.
Result<void> checkWaveform(const QString &path, QByteArrayView file, int channel, WaveformRates &rates);

// Hands out the level lines of a file one by one. Offsets count from the first level.
class LevelReader
{
public:
    static Result<LevelReader> open(const QString &path, qint64 offset);
    static LevelReader over(QByteArray content);

    qint64 offset() const { return m_offset; }
    bool atEnd() const { return m_offset >= m_bodySize; }
    // Valid until the next call.
    Result<std::string_view> next();

private:
    Result<QByteArray> nextPiece() const;

    platform::File m_file; // closed where the content is at hand
    QByteArray m_content;
    qint64 m_headerLength = 0;
    qint64 m_bodySize = 0;
    qint64 m_offset = 0;
    QByteArray m_buffer;
    qsizetype m_used = 0;
};

} // namespace engine::start
