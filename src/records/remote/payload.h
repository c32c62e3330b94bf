#pragma once

#include "records/remote/message.h"

#include <QByteArray>
#include <QList>

// The parts of a message whose length varies. No length from the wire leads outside the record.
namespace records::remote {

// Missing bytes are zero; what is too much is ignored.
inline TUDPData messageFrom(QByteArrayView bytes)
{
    TUDPData result;
    std::copy_n(bytes.data(), std::min(bytes.size(), qsizetype(sizeof result)),
                reinterpret_cast<char *>(&result));
    return result;
}

// The first `size` bytes of the message, header included.
inline QByteArrayView wireBytes(const TUDPData &message, qsizetype size)
{
    return {reinterpret_cast<const char *>(&message), std::clamp<qsizetype>(size, 0, sizeof message)};
}

inline QByteArrayView payloadBytes(const TUDPData &message, qsizetype offset, qsizetype count)
{
    offset = std::clamp<qsizetype>(offset, 0, payloadSize);
    return {message.Data.data() + offset, std::clamp<qsizetype>(count, 0, payloadSize - offset)};
}

// Gives the offset behind the bytes.
inline int putBytes(TUDPData &message, qsizetype offset, QByteArrayView bytes)
{
    offset = std::clamp<qsizetype>(offset, 0, payloadSize);
    const qsizetype count = std::min(bytes.size(), payloadSize - offset);
    std::copy_n(bytes.data(), count, message.Data.data() + offset);
    return int(offset + count);
}

// A name block: texts one after the other, each a length byte and its characters.
inline QList<QByteArray> nameBlock(const TUDPData &message, qsizetype offset, int texts)
{
    QList<QByteArray> result;
    while (result.size() < texts) {
        const u8 length = message.get<u8>(std::size_t(offset));
        result << payloadBytes(message, offset + 1, length).toByteArray();
        offset += 1 + length;
    }
    return result;
}

// Cuts each text to 255 bytes, and gives the offset behind the block.
inline int putNameBlock(TUDPData &message, int offset, const QList<QByteArray> &texts)
{
    for (const QByteArray &whole : texts) {
        const QByteArray text = whole.left(255);
        offset = putBytes(message, offset, char(text.size()) + text);
    }
    return offset;
}

} // namespace records::remote
