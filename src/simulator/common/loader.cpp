/*
 * Collects a firmware image block by block, as a board without its program does, and makes images
 * that pass the same check. enter() begins the wait; receive() gathers blocks in m_blocks and ends
 * the wait once a whole image closes with footerEnd. Only then does m_image change, so it holds
 * the last image taken.
 */
#include "simulator/common/loader.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

using platform::bytesOf;
using platform::valueAt;

constexpr int lengthAt = 12, commandAt = 14, offsetAt = 15, dataAt = 17;
constexpr quint8 block = 16, lastBlock = 17;
constexpr int shortestData = 47; // a shorter block is padded with zeros

constexpr int footerSize = 55, commentSize = 32;
constexpr QByteArrayView footerEnd("\x01\x00\x36", 3); // the version, and the offset of the last byte

// The padding comes after the shift and so stays zero; longer text is cut to `size`.
QByteArray footerText(QByteArray text, int size)
{
    for (char &each : text)
        each = char(each + 128);
    return text.leftJustified(size, 0, true);
}

} // namespace

void Loader::enter(Image image)
{
    m_isActive = true;
    m_source = image;
    m_blocks.clear();
    m_firstRequest.reset();
}

void Loader::receive(QByteArrayView frame)
{
    // No timer ends this wait, only a request that comes at least `fromProcessorBoard` after the
    // first one.
    if (m_source == Image::FromProcessorBoard) {
        const auto now = std::chrono::steady_clock::now();
        m_firstRequest = m_firstRequest.value_or(now);
        m_isActive = now - *m_firstRequest < fromProcessorBoard;
        return;
    }
    const auto command = quint8(frame[commandAt]);
    const auto offset = valueAt<quint16>(frame, offsetAt);
    if (command != block && command != lastBlock)
        return;
    // The offset has 16 bits only, so a larger image passes 0 again.
    if (offset == 0 && quint16(m_blocks.size()) != 0)
        m_blocks.clear();
    // Repeated and early blocks are dropped: with 1000 bytes collected, only offset 1000 is taken.
    if (offset != quint16(m_blocks.size()))
        return;
    QByteArray data = frame.sliced(dataAt).toByteArray().left(valueAt<quint16>(frame, lengthAt));
    // A sound footer ends in 0x36, so this stops before it.
    while (command == lastBlock && data.size() <= shortestData && data.endsWith('\0'))
        data.chop(1);
    m_blocks += data;
    if (command != lastBlock)
        return;
    m_isActive = m_blocks.size() < footerSize || !m_blocks.endsWith(footerEnd);
    if (!m_isActive)
        m_image = m_blocks;
    m_blocks.clear();
}

QByteArray firmwareImage(double built, const QByteArray &comment, int size)
{
    QByteArray image;
    // By default 2500 - 55 = 2445 bytes of pattern, which alone the checksum covers.
    for (int at = 0; at < size - footerSize; ++at)
        image += char(at % 251);
    const quint32 checksum = qChecksum(image);
    return image.append(footerText("SIMULATE", 8))
        .append(footerText(comment, commentSize))
        .append(bytesOf(built))
        .append(bytesOf(checksum))
        .append(footerEnd);
}

} // namespace simulator
