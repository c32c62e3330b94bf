/*
 * Reads version numbers out of texts and image files, and sends an image to a boot loader with a
 * TFTP write request. load opens the local port and runs one Loader to its end, so it blocks until
 * the transfer is over. In run each block is sent, await fetches the reply, and blockIn takes from
 * it the block that the loader has, which decides what is sent next. await also moves m_peer to
 * the port that the loader answers from, so the first reply must come before any data is sent.
 */
#include "chamber/drivers/network/firmware.h"

#include "platform/files/files.h"
#include "platform/texts/numbers.h"

#include <QStringList>
#include <QtEndian>

namespace chamber::firmware {

using namespace std::chrono;

namespace {

const QString marker = "Trevik EV Version ";
constexpr qsizetype blockSize = 512, headerSize = 4;
constexpr quint16 tftpPort = 69;

enum Operation : quint16 { WriteRequest = 2, Data = 3, Acknowledgement = 4, Error = 5 };

// Gives 3 and 8 for "3.8", and 3 and 0 for a plain "3". A part that is no number becomes -1, and
// parts after the second are ignored.
Version versionOf(const QString &text)
{
    const QStringList parts = text.trimmed().split(u'.');
    return {platform::parseInt(parts[0]).value_or(-1),
            parts.size() > 1 ? platform::parseInt(parts[1]).value_or(-1) : 0};
}

// TFTP puts the high byte first: a WriteRequest becomes the bytes 00 02.
QByteArray word(quint16 value)
{
    const quint16 wire = qToBigEndian(value);
    return {reinterpret_cast<const char *>(&wire), sizeof(wire)};
}

// The caller must have checked that two bytes are there, as blockIn does with isWhole.
quint16 wordAt(const QByteArray &bytes, qsizetype at)
{
    return qFromBigEndian<quint16>(bytes.constData() + at);
}

// A conversation with the boot loader, which answers from a port of its own.
class Loader
{
public:
    Loader(const Download &download, platform::UdpSocket socket)
        : m_download(download), m_socket(std::move(socket)), m_peer{download.address, tftpPort}
    {}

    Result<void> run();

private:
    Result<void> send(const QByteArray &packet) { return m_socket.sendTo(m_peer, packet); }
    std::optional<QByteArray> await();
    static Result<quint16> blockIn(const QByteArray &reply, quint16 lastSent);

    const Download &m_download;
    platform::UdpSocket m_socket;
    platform::Endpoint m_peer;
};

// The next datagram of this chamber; nothing within 1.5 seconds.
std::optional<QByteArray> Loader::await()
{
    constexpr auto limit = 1500ms, look = 100ms;
    std::array<char, 1032> buffer;
    // Waits in slices of 100 ms, so that a stop is noticed soon. Datagrams from other addresses
    // are passed over without extending the limit.
    for (const auto end = steady_clock::now() + limit; steady_clock::now() < end;) {
        if (m_download.stop.stop_requested())
            return std::nullopt;
        const auto datagram = m_socket.receive(buffer, look);
        if (!datagram || !*datagram || (*datagram)->from.address != m_peer.address)
            continue;
        m_peer.port = (*datagram)->from.port;
        return QByteArray(buffer.data(), (*datagram)->size);
    }
    return std::nullopt;
}

// The block that an acknowledgement names, which must be one that was sent.
Result<quint16> Loader::blockIn(const QByteArray &reply, quint16 lastSent)
{
    const bool isWhole = reply.size() >= headerSize;
    if (isWhole && wordAt(reply, 0) == Acknowledgement && wordAt(reply, 2) <= lastSent)
        return wordAt(reply, 2);
    const bool isError = isWhole && wordAt(reply, 0) == Error;
    // An error packet carries its text after the four header bytes, up to a zero. Other unexpected
    // replies are shown as hex.
    return failure(
        "The boot loader refuses the download: "
        + QString::fromLatin1(isError ? QByteArray(reply.constData() + headerSize) : reply.toHex(' ')));
}

Result<void> Loader::run()
{
    constexpr int mostLost = 3;
    const QByteArray &image = m_download.image;
    // An array of one zero byte, because appending the literal "\0" would add nothing.
    const QByteArray zero(1, '\0');
    const auto asked = send(word(WriteRequest) + "TvkEV.bin" + zero + "octet" + zero + "tsize" + zero
                            + QByteArray::number(image.size()) + zero);
    if (!asked)
        return asked;
    auto reply = await();
    if (!reply)
        return failure("The boot loader doesn't answer.");

    quint16 acknowledged = 0, lastSent = 0;
    // Three losses in a row end the transfer; an acknowledgement of the newest block sets the
    // count back to 0. After a silence acknowledged is unchanged, so the same block goes out
    // again.
    for (int lost = 0; lost < mostLost;) {
        if (reply) {
            const auto block = blockIn(*reply, lastSent);
            if (!block)
                return failure(block.error());
            lost = *block == lastSent ? 0 : lost + 1; // it asks again for what it has lost
            acknowledged = *block;
        }
        // Block numbers start at 1, so the data of block n begins at (n - 1) * 512. With 1000
        // bytes, block 1 carries 512 and block 2 the other 488.
        const qsizetype offset = acknowledged * blockSize;
        const QByteArray bytes = image.mid(offset, blockSize);
        lastSent = quint16(acknowledged + 1);
        if (const auto sent = send(word(Data) + word(lastSent) + bytes); !sent)
            return sent;
        reply = await();
        // An empty block closes the transfer, even after a short one: in the example of 1000 bytes
        // it is block 3. Its reply is awaited but doesn't change the outcome.
        if (bytes.isEmpty()) {
            m_download.tell("Download complete");
            return {};
        }
        const double percent = 100.0 * double(offset + bytes.size()) / double(image.size());
        m_download.tell(QString("Downloading %1%").arg(platform::formatFixed(percent, 1)));
        if (!reply) {
            ++lost;
            m_download.tell("Lost it");
        }
    }
    return failure("The boot loader has stopped answering.");
}

} // namespace

std::optional<Version> versionIn(const QString &text)
{
    return text.startsWith(marker) ? std::optional(versionOf(text.sliced(marker.size()))) : std::nullopt;
}

QString imagePath(const QString &programFolder, int major)
{
    // Major version 3 gives TvkEVv3.bin. Everything up to 1 gives TvkEV.bin, also the -1 of an
    // unknown version, so callers must check major themselves.
    return programFolder + (major <= 1 ? QString("\\TvkEV.bin") : QString("\\TvkEVv%1.bin").arg(major));
}

int minorOfImage(const QString &programFolder, int major)
{
    const auto image = platform::readFile(imagePath(programFolder, major));
    const qsizetype at = image ? image->indexOf(marker.toLatin1()) : -1;
    if (at < 0)
        return -1;
    QString text;
    // Collects the characters after the first marker until one can't belong to a version, since
    // binary data may follow directly.
    for (const char sign : QByteArrayView(*image).sliced(at + marker.size())) {
        if (!QByteArrayView("0123456789.,:;").contains(sign))
            break;
        text += QLatin1Char(sign);
    }
    const Version version = versionOf(text);
    // An image that names another major version than its file counts as missing.
    return version.major == major ? version.minor : -1;
}

Result<void> load(const Download &download)
{
    auto socket = platform::UdpSocket::open({.port = download.localPort});
    if (!socket)
        return failure(socket.error());
    return Loader(download, std::move(*socket)).run();
}

} // namespace chamber::firmware
