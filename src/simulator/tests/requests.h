#pragma once

#include "platform/bytes.h"

// Requests to board 2, put together from their offsets.
namespace requests {

inline QByteArray words(std::initializer_list<quint16> values)
{
    QByteArray bytes;
    for (const quint16 value : values)
        bytes.append(platform::bytesOf(value));
    return bytes;
}

inline QByteArray command(int code, const QByteArray &parameters = {}, quint16 length = 64)
{
    return ("B00020MASTER" + words({length}) + char(code) + parameters).leftJustified(64, 0);
}

inline QByteArray poll()
{
    return command(255, "\xFF\x80\x02\xF0");
}

inline QByteArray write(int position, quint16 address, const QByteArray &block)
{
    return command(position, words({address}) + block, quint16(block.size()));
}

inline QByteArray read(int position, quint16 address, quint16 count)
{
    QByteArray checked = char(48 + position) + words({address, count, quint16(16384 + 2048 * position)});
    for (int i = 0; i < 7; ++i)
        checked.append(char(~checked[i]));
    return command(48 + position, checked.mid(1));
}

} // namespace requests
