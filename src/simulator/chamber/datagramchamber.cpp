/*
 * Simulates two chambers that speak in datagrams. One answers with records of a fixed length after
 * it has set or read its climate. The other is either in its command state or in its boot loader,
 * and hears only the port of that state. A restart command leads into the loader, and the last
 * block of an image leads out of it with a new version.
 */
#include "simulator/chamber/datagramchamber.h"

#include "platform/bytes.h"

#include <QtEndian>

namespace simulator {
namespace {

constexpr qsizetype versionAt = 8, errorAt = 12;

QByteArray bytesOf(float value)
{
    return platform::bytesOf(value).toByteArray();
}

QByteArray word(quint16 value)
{
    return platform::bytesOf(value).toByteArray();
}

} // namespace

QByteArray RecordChamber::answer(QByteArrayView bytes)
{
    constexpr quint16 write = 3;
    heard << bytes.toByteArray();
    if (platform::valueAt<quint16>(bytes, 2) == write) {
        climate.set({platform::valueAt<float>(bytes, 4), platform::valueAt<float>(bytes, 8)});
        // As long as the reply to a reading, 12 bytes, with zeros in place of the two floats.
        return bytes.first(2).toByteArray() + word(status) + QByteArray(2 * sizeof(float), '\0');
    }
    const Climate::Air air = climate.now();
    return bytes.first(2).toByteArray() + word(status) + bytesOf(float(air.celsius))
           + bytesOf(float(air.humidity));
}

QByteArray BootingChamber::receive(quint16 port, QByteArrayView bytes, platform::Endpoint)
{
    if ((port == loaderPort) != isInLoader)
        return {};
    return isInLoader ? answerLoading(bytes) : answerCommand(bytes);
}

QByteArray BootingChamber::answerCommand(QByteArrayView bytes)
{
    enum Command { Status, SetCelsius, Celsius, Error, Stop, Rate = 11, Restart = 18, Version = 19 };
    if (!bytes.startsWith("TREVIK") || bytes.size() != 12)
        return {};
    const auto command = platform::valueAt<quint16>(bytes, 6);
    const auto value = platform::valueAt<float>(bytes, versionAt);
    QByteArray reply = "KIVERT" + word(command);
    switch (command) {
    case SetCelsius:
        climate.set({value});
        climate.setRunning(true);
        break;
    case Celsius:
        reply += bytesOf(float(climate.now().celsius));
        break;
    case Error:
        // The text starts at byte 12, so the 8 bytes of head and command are first padded with
        // four zeros.
        reply = reply.leftJustified(errorAt, '\0') + error + '\0';
        break;
    case Stop:
        climate.setRunning(false);
        break;
    case Rate:
        rampRate = value;
        break;
    case Restart:
        isInLoader = true;
        // No reply: from here on the command port is silent until an image is loaded.
        return {};
    case Version:
        reply += "Trevik EV Version " + version + '\0';
        break;
    default:
        break;
    }
    // Pads short replies to 16 bytes; longer ones, such as an error text, stay whole.
    return reply.leftJustified(16, '\0');
}

// TFTP. It starts the image that ends with a short block.
QByteArray BootingChamber::answerLoading(QByteArrayView bytes)
{
    constexpr char writeRequest = 2, data = 3;
    constexpr qsizetype headerSize = 4, blockSize = 512;
    const auto number = qFromBigEndian<quint16>(bytes.data() + 2);
    if (bytes[1] == writeRequest) {
        image.clear();
        m_block = 0;
    } else if (bytes[1] == data && number == m_block + 1) {
        // A repeated block does not get here, so it is acknowledged again but not appended twice.
        ++m_block;
        image += bytes.sliced(headerSize);
        // An image of 1024 bytes needs an empty third block to end it.
        isInLoader = bytes.size() - headerSize == blockSize;
        version = image.sliced(image.indexOf("Version ") + 8).left(3);
    }
    return QByteArray("\0\4", 2) + char(m_block >> 8) + char(m_block);
}

} // namespace simulator
