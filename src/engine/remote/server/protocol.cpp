#include "engine/remote/server/protocol.h"

#include "engine/remote/server/log.h"
#include "platform/bytes.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"
#include "records/remote/payload.h"
#include "records/remote/status.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using records::u16;

// Without a payload a request is its header. Other groups have such bytes in their payloads too.
bool needsNoPayload(Request request)
{
    using enum Request;
    return platform::isOneOf(groupOf(request), Group::ChannelInfo, Group::ChannelStatus)
           || platform::isOneOf(request, Suspend, Resume, Reset, Archive);
}

// With their headers alone. There are none where one of them needs a payload.
QByteArrayList bareRequestsIn(const QByteArray &arrival)
{
    QByteArrayList requests;
    for (qsizetype at = 0; at < arrival.size(); at += headerSize) {
        requests << arrival.mid(at, headerSize);
        if (requests.back().size() < headerSize || !needsNoPayload(messageFrom(requests.back()).request()))
            return {};
    }
    return requests;
}

// A client may give any `Len`, and parts of a payload then look like requests: these must start nothing.
bool isServedBehindPayload(const QByteArray &bytes)
{
    const TUDPData message = messageFrom(bytes);
    return message.request() == Request::Suspend
           || (message.request() == Request::SetDirectOutput
               && message.Len == sizeof(TAsSetOutputDirectMode));
}

// Each a header with `Len` bytes behind it, or alone where it needs none. There are none unless the last one
// ends exactly with the arrival.
QByteArrayList requestsWithPayloadsIn(const QByteArray &arrival)
{
    constexpr u16 highestNumber = 0xFF;
    const qsizetype size = arrival.size();
    std::vector<qsizetype> lengths(size); // of the request at each byte, 0 where none leads to the end
    const auto leadsToEnd = [&](qsizetype at) { return at == size || (at < size && lengths[at] > 0); };
    for (qsizetype at = size - headerSize; at >= 0; --at) {
        const auto [group, number, channel, length] = platform::valueAt<std::array<u16, 4>>(arrival, at);
        if (group > u16(Group::Session) || number > highestNumber)
            continue;
        const qsizetype whole = headerSize + length;
        if (leadsToEnd(at + headerSize) && needsNoPayload(Request(requestNumber(group, number))))
            lengths[at] = headerSize;
        else if (leadsToEnd(at + whole))
            lengths[at] = whole;
    }
    QByteArrayList requests;
    for (qsizetype at = 0; at < size && lengths[at] > 0; at += lengths[at])
        requests << arrival.mid(at, lengths[at]);
    return requests;
}

// There is no framing: a client waits for each reply. But some send a stop or a question for each channel at
// one go, and others stop waiting after a second and send a stop next.
QByteArrayList requestsIn(const QByteArray &arrival, QByteArray &)
{
    if (const QByteArrayList bare = bareRequestsIn(arrival); !bare.isEmpty())
        return bare;
    QByteArrayList served;
    for (const QByteArray &request : requestsWithPayloadsIn(arrival)) {
        if (served.isEmpty() || isServedBehindPayload(request))
            served << request;
        else if (messageFrom(request).request() == Request::StartTest)
            served << request.first(headerSize); // which is refused, without a reply as if it were dropped
    }
    return served.size() > 1 ? served : QByteArrayList{arrival}; // which may be padded
}

Order orderIn(const QByteArray &bytes)
{
    const TUDPData message = messageFrom(bytes);
    const bool isOfSelection =
        message.request() == Request::StartTest
        && platform::isOneOf(message.get<StartForm>(), StartForm::Selection, StartForm::SelectionMass);
    return {message.request(), isOfSelection ? allChannels : message.Chan};
}

QByteArray answer(const QByteArray &bytes, const Client &client, Treatment treatment)
{
    const TUDPData request = messageFrom(bytes);
    const std::optional<Reply> reply = HandleRemoteRequest(request, client, bytes.size(), treatment);
    const bool isAwaited = request.request() != Request::StartTest || bytes.size() > headerSize;
    return reply && isAwaited ? wireBytes(reply->message, reply->length).toByteArray() : QByteArray();
}

QByteArray hexDump(const QByteArray &bytes, const TUDPData &message, bool isReply)
{
    const int userLength = message.get<quint8>();
    const int secretBegin = headerSize + 1 + userLength + 1;
    const bool hasSecret = !isReply && message.request() == Request::LogIn;
    const int secretEnd = hasSecret ? secretBegin + message.get<quint8>(1 + userLength) : 0;
    QByteArray dump;
    for (int index = 0; index < std::min(bytes.size(), mostLoggedBytes); ++index) {
        if (index % 8 == 0)
            dump += "  ";
        dump +=
            (index >= secretBegin && index < secretEnd ? "**" : bytes.mid(index, 1).toHex().toUpper()) + ' ';
    }
    return dump;
}

QString numberText(float value)
{
    return platform::formatMask(u"0.000", value);
}

QStringList setPointCells(const char *title, const auto &point)
{
    return {title,
            "Current=" + numberText(point.Current),
            "Voltage=" + numberText(point.Voltage),
            "Power=" + numberText(point.Power),
            "Resistance=" + numberText(point.Resistance),
            "CurrentRange=" + QString::number(point.CurrentRange),
            "ChMode=" + platform::fromAnsi(printableForLog(QByteArray(1, point.ChMode)))};
}

QStringList requestCells(const TUDPData &request)
{
    if (request.request() == Request::StartDirectMode)
        return setPointCells("Start direct mode", request.get<TAsStartDirectMode>());
    if (request.request() == Request::SetDirectOutput)
        return setPointCells("Set direct mode output", request.get<TAsSetOutputDirectMode>());
    return {};
}

template<typename Entry>
QStringList rangeCells(const char *title, const TUDPData &reply, QString (*textOf)(Entry))
{
    QStringList cells{title};
    for (int index = 0; index < reply.Len; ++index)
        cells << textOf(reply.get<Entry>(index * sizeof(Entry)));
    return cells;
}

QString flagsText(TChannelStatus01 flags)
{
    return QString("%1/%2/%3").arg(flags.RF1).arg(flags.RF2).arg(flags.Stat);
}

QStringList replyCells(const TUDPData &reply)
{
    switch (reply.request()) {
    case Request::StatusFlags:
        return rangeCells("Channel status RF1/RF2/Stat", reply, flagsText);
    case Request::Voltages:
        return rangeCells("Voltages", reply, numberText);
    case Request::Currents:
        return rangeCells("Currents", reply, numberText);
    default:
        return {};
    }
}

QByteArray logText(const QByteArray &bytes, bool isReply)
{
    constexpr int columnsBeforeData = 10;
    const TUDPData message = messageFrom(bytes);
    const QStringList header{(isReply ? "TxType=" : "RxType=") + QString::number(message.DataType),
                             "SubType=" + QString::number(message.SubType),
                             "Chan=" + QString::number(message.Chan), "Len=" + QString::number(message.Len)};
    const QStringList cells = header + (isReply ? replyCells(message) : requestCells(message));
    return hexDump(bytes, message, isReply) + "\r\n" + QByteArray(columnsBeforeData, '\t')
           + platform::toAnsi(cells.join(u'\t')) + '\t';
}

constexpr Protocol binary{requestsIn, orderIn, answer, logText};

} // namespace

const Protocol &binaryProtocol()
{
    return binary;
}

} // namespace engine::remote
