/*
 * Carries the calls of the simulated libraries to their Potentiostat as lines of text over TCP.
 * askInstrument() makes a new connection for each request and returns one line, which numberFrom()
 * and pointFrom() parse. Errors travel as results until errorText() turns them into C strings.
 */
#include "simulator/libraries/remote.h"

namespace simulator {

using namespace std::chrono_literals;

Result<QByteArray> askInstrument(quint32 address, const QByteArray &request)
{
    // Applies to each step by itself, so an answer that trickles in may take longer altogether.
    constexpr auto patience = 1s;
    auto socket = platform::Socket::open(platform::Socket::Kind::Tcp);
    if (!socket || !socket->connect({address, Potentiostat::port}, patience)
        || !socket->send(request + '\n', patience))
        return failure("There is no instrument at " + platform::addressText(address) + '.');
    QByteArray answer;
    // TCP may split the line, so pieces are gathered until its end arrives.
    for (std::array<char, 1024> buffer; !answer.endsWith('\n');) {
        const auto received = socket->receive(buffer, patience).value_or(std::nullopt);
        if (!received || received->size == 0)
            return failure("The instrument does not answer.");
        answer.append(buffer.data(), received->size);
    }
    // An exclamation mark announces a refusal: "!No cell" becomes the error "No cell".
    if (answer.startsWith('!'))
        return failure(QString::fromUtf8(answer.mid(1).trimmed()));
    return answer.trimmed();
}

Result<int> numberFrom(quint32 address, const QByteArray &request)
{
    // An answer that is not a number counts as 0, without an error.
    return askInstrument(address, request).map([](const QByteArray &answer) { return answer.toInt(); });
}

Result<PointValues> pointFrom(quint32 address, int index)
{
    return askInstrument(address, "Point " + QByteArray::number(index)).map([](const QByteArray &answer) {
        const QByteArrayList fields = answer.split(',');
        PointValues values;
        // Missing fields become 0 and surplus ones are ignored.
        for (qsizetype field = 0; double &value : values)
            value = fields.value(field++).toDouble();
        return values;
    });
}

const char *errorText(const QString &error)
{
    // All callers share this buffer, so a returned text is valid only until the next error and
    // must be copied to be kept.
    static QByteArray last;
    return (last = error.toUtf8()).constData();
}

} // namespace simulator
