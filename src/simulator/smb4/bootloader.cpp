#include "simulator/smb4/bootloader.h"

#include "platform/bytes.h"
#include "platform/oneof.h"

namespace simulator {
namespace {

using platform::valueAt;

enum Command : char { Information = 1, Erase, Program, Crc, Start, Tag, Clients = 10 };

constexpr char frameStart = 0x01, frameEnd = 0x04, escape = 0x10;
constexpr qint64 flashStart = 0x1D000000;
constexpr int tagSize = 16;
constexpr int positions = 12;

bool isSpecial(char byte)
{
    return platform::isOneOf(byte, frameStart, frameEnd, escape);
}

quint16 crcOf(QByteArrayView bytes)
{
    quint16 crc = 0;
    for (const char byte : bytes) {
        crc ^= quint16(quint8(byte) << 8);
        for (int bit = 0; bit < 8; ++bit)
            crc = quint16(crc << 1 ^ (crc & 0x8000 ? 0x1021 : 0));
    }
    return crc;
}

int highByteFirst(QByteArrayView bytes, int at)
{
    return valueAt<quint8>(bytes, at) << 8 | valueAt<quint8>(bytes, at + 1);
}

} // namespace

QByteArray Smb4BootLoader::receive(QByteArrayView frame)
{
    QByteArray body;
    for (qsizetype at = 0; at < frame.size(); ++at) {
        if (frame[at] == escape)
            body += valueAt<char>(frame, ++at);
        else if (!isSpecial(frame[at]))
            body += frame[at];
    }
    if (!isRunning || body.size() < 3)
        return {};
    if (body[0] == Start) {
        isRunning = !hasApplication;
        m_statusRequests = 0;
        return {};
    }
    const QByteArray answer = body[0] + carryOut(body[0], body.sliced(1).chopped(2)) + QByteArray(2, '\0');
    QByteArray reply(1, frameStart);
    for (const char byte : answer)
        reply.append(isSpecial(byte), escape).append(byte);
    return reply + frameEnd;
}

QByteArray Smb4BootLoader::carryOut(char command, QByteArrayView payload)
{
    switch (command) {
    case Information:
        return QByteArray().append(char(major)).append(char(minor)).append(name);
    case Erase:
        flash.fill(char(0xFF));
        hasApplication = false;
        ++erasures;
        return {};
    case Program:
        program(payload);
        return {};
    case Crc:
        return platform::bytesOf(
                   crcOf(flash.mid(valueAt<quint32>(payload) - flashStart, valueAt<quint32>(payload, 4))))
            .toByteArray();
    case Tag:
        return flash.last(tagSize);
    case Clients:
        return clientStatus();
    default:
        return {};
    }
}

void Smb4BootLoader::program(QByteArrayView record)
{
    enum RecordType { Data = 0, End = 1, UpperAddress = 4 };
    constexpr int addressAt = 1, typeAt = 3, dataAt = 4;
    const int type = valueAt<quint8>(record, typeAt);
    hasApplication |= type == End;
    if (type == UpperAddress)
        m_upperAddress = qint64(highByteFirst(record, dataAt)) << 16;
    for (int byte = 0; type == Data && byte < valueAt<quint8>(record); ++byte) {
        const qint64 at = m_upperAddress + highByteFirst(record, addressAt) + byte - flashStart;
        if (at >= (isWornOut ? 1 : 0) && at < flash.size())
            flash[at] = valueAt<char>(record, dataAt + byte);
    }
}

// The first answers find the first client being verified; then all run.
QByteArray Smb4BootLoader::clientStatus()
{
    constexpr char working = 20, verifying = 30, running = char(200);
    constexpr int statusSize = 62;
    QByteArray status = working + QByteArray(positions, running) + QByteArray("\2\1\5").repeated(positions);
    if (++m_statusRequests <= slowAnswers)
        status[1] = verifying;
    return status.leftJustified(statusSize, '\0');
}

} // namespace simulator
