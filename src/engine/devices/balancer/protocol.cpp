/*
 * Writes the balancers' JSON-RPC requests and reads their replies. Requests are put together as
 * text, member by member, while replies go through Qt's JSON parser and are then checked from the
 * outside in: the text, the envelope, the parameters. Nothing is thrown for a bad reply; what is
 * wrong with it is returned as event numbers in its faults, which a caller has to look at before
 * using the other fields. No state is kept between calls.
 */
#include "engine/devices/balancer/protocol.h"

#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRandomGenerator>
#include <charconv>

namespace engine::devices {
namespace {

// The values are the numbers of the system events that go into BalancerReply::faults.
enum Fault {
    NoObject = 1305,
    NoParams = 1307,
    NoFClass = 1308,
    NoFNum = 1309,
    UnknownClass = 1310,
    UnknownNumber = 1311,
    NoId = 1312,
    NoMethod = 1314,
    WrongMethod = 1315,
    NoVersion = 1316,
    WrongVersion = 1317,
    EmptyReply = 1318,
};

// The boards want their members in order and their numbers without an exponent, which no JSON writer
// promises.
QByteArray member(const char *name, const QByteArray &value)
{
    // Starts with a comma, so it can't be the first member of an object.
    return QByteArray(",\"") + name + "\":" + value;
}

QByteArray decimal(float value)
{
    // In fixed notation the shortest text of any float fits into 64 characters, even that of the
    // smallest ones with their row of zeros. Infinity and NaN have no form in JSON and go out as
    // 0.
    std::array<char, 64> text;
    const auto written =
        std::to_chars(text.begin(), text.end(), std::isfinite(value) ? value : 0, std::chars_format::fixed);
    return QByteArray(text.data(), written.ptr - text.data());
}

QByteArray whole(double value)
{
    return QByteArray::number(platform::roundTo(value).value_or(0));
}

QByteArray request(BalancerFunction function, const QByteArray &members)
{
    constexpr int ids = 32767;
    // The first brace closes the params, the last one the message. A poll reads
    // {"jsonrpc":"2.0","method":"TvkBalance","params":{"FClass":0,"FNum":1},"id":7}, with a random
    // id from 0 to 32766.
    return R"({"jsonrpc":"2.0","method":"TvkBalance","params":{"FClass":)" + whole(function.FClass)
           + member("FNum", whole(function.FNum)) + members + '}'
           + member("id", whole(QRandomGenerator::global()->bounded(ids))) + '}';
}

// A board may put any value in quotes.
QString textOf(const QJsonValue &value)
{
    return value.isDouble() ? platform::formatGeneral(value.toDouble()) : value.toVariant().toString();
}

// Collects the faults instead of stopping at the first: a message without a version and with a
// foreign method yields 1316 and 1315. The id has to be there, but its value isn't compared with
// that of the request.
std::vector<int> faultsOfEnvelope(const QJsonObject &message)
{
    std::vector<int> faults;
    if (!message.contains("jsonrpc"))
        faults.push_back(NoVersion);
    else if (message["jsonrpc"] != "2.0")
        faults.push_back(WrongVersion);
    if (!message.contains("method"))
        faults.push_back(NoMethod);
    else if (message["method"] != "TvkBalance")
        faults.push_back(WrongMethod);
    if (!message.contains("id"))
        faults.push_back(NoId);
    return faults;
}

BalancerReply readParams(const QJsonObject &params)
{
    using namespace BalancerCall;
    const auto FClass = platform::parseInt(textOf(params["FClass"]));
    const auto FNum = platform::parseInt(textOf(params["FNum"]));
    // With both missing, only the class is reported.
    if (!FClass || !FNum)
        return {{FClass ? NoFNum : NoFClass}};

    BalancerReply reply{.function = {*FClass, *FNum}};
    // An unknown function is noted as a fault and the reading goes on. Numbers are checked for the
    // class of Poll alone; in the other two classes any number passes.
    if (!platform::isOneOf(*FClass, Poll.FClass, Start.FClass, Voltages.FClass))
        reply.faults = {UnknownClass};
    else if (*FClass == Poll.FClass && !platform::isOneOf(reply.function, Poll, Information, Clear))
        reply.faults = {UnknownNumber};

    if (params.contains("balState"))
        reply.balState = textOf(params["balState"]).toLower() == u"true";
    if (params.contains("Error")) {
        const int error = platform::parseInt(textOf(params["Error"])).value_or(-1);
        // Text that is no number becomes -1 and so, like 256, falls outside quint8 and reads as
        // errorUnknown.
        reply.Error = std::in_range<quint8>(error) ? quint8(error) : TBalancerBoard::errorUnknown;
    }
    if (params["Vcells"].isArray()) {
        reply.Vcells.emplace();
        for (const QJsonValue cell : params["Vcells"].toArray()) {
            // Cells beyond the eighth are dropped. A shorter list stays short, so its size has to
            // be checked before indexing.
            if (reply.Vcells->size() < cellsPerBalancer)
                reply.Vcells->push_back(float(platform::parseFloat(textOf(cell)).value_or(-1)));
        }
    }
    return reply;
}

} // namespace

QByteArray balancerRequest(BalancerFunction function)
{
    return request(function, {});
}

QByteArray balancerStart(const exec::TCellBalanceData &step, int activeCells, const std::vector<quint8> &gbip)
{
    // Iset is a thousand times the step's current, so 0.5 goes out as 500, and Timeout a sixtieth
    // of its time-out, so 600 goes out as 10.
    const QByteArray members =
        member("activeCells", whole(activeCells)) + member("Vset", decimal(step.Voltage))
        + member("Iset", decimal(step.Current * 1000)) + member("Timeout", whole(step.TimeOut / 60.0))
        + member("sampleTime", whole(step.SampleTime)) + member("finishTime", whole(step.FinishTime))
        + member("Tolerance", decimal(step.Tolerance));
    if (gbip.empty())
        return request(BalancerCall::Start, members);

    QByteArrayList addresses;
    for (const quint8 address : gbip)
        addresses << whole(address);
    // The group's own members come first. For addresses 3 and 4 they are "noB":2,"gbip":[3,4].
    return request(BalancerCall::GroupStart, member("noB", whole(double(gbip.size())))
                                                 + member("gbip", '[' + addresses.join(',') + ']') + members);
}

BalancerReply parseBalancerReply(QByteArrayView text)
{
    // Each byte is taken as one Latin-1 character and encoded again, so the parser gets valid
    // UTF-8 whatever the board sends.
    const QString trimmed = platform::trim(QString::fromLatin1(text));
    if (trimmed.isEmpty())
        return {{EmptyReply}};
    const QJsonDocument document = QJsonDocument::fromJson(trimmed.toUtf8());
    if (!document.isObject())
        return {{NoObject}};
    if (const std::vector<int> faults = faultsOfEnvelope(document.object()); !faults.empty())
        return {faults};
    const QJsonValue params = document["params"];
    return params.isObject() ? readParams(params.toObject()) : BalancerReply{{NoParams}};
}

} // namespace engine::devices
