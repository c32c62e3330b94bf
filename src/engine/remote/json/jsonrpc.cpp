/*
 * Cuts what a client sends into calls, carries them out and writes the JSON replies. A call is
 * parsed, its envelope checked, its translation looked up, its binary request filled and handled,
 * and the reply reported as JSON members. Errors travel as OrError values, so the first step that
 * fails skips the later ones and becomes the error object of the reply. Reading the order of a
 * call uses the same parsing as answering it, and text for the log has its passwords masked first.
 */
#include "engine/remote/json/jsonrpc.h"

#include "engine/base/state/shared.h"
#include "engine/remote/json/translation.h"
#include "engine/remote/server/log.h"
#include "platform/oneof.h"
#include "records/remote/payload.h"

#include <QRegularExpression>

namespace engine::remote::json {
namespace {

using namespace records::remote;

template<typename T>
using OrError = tl::expected<T, Error>;

constexpr qsizetype longestCall = 1024;
// The first is "Len" where the client gives no valid one; the second replaces the client's for
// translations with FixedLength.
constexpr u16 unspecified = 0xFFFF, fixedLength = 500;

// The first three are the codes JSON-RPC defines. The values -9 and -10 are left out because
// Params uses them for missing and illegal members.
enum ErrorCode {
    ParseError = -32700,
    MethodNotFound = -32601,
    InvalidParams = -32602,
    NoFClass = -4,
    NoFNum = -5,
    InvalidFClass = -6,
    InvalidFNum = -7,
    NoAccess = -8,
    InvalidChannel = -11,
};

tl::unexpected<Error> refusal(ErrorCode code, const char *message)
{
    return tl::unexpected(Error{code, message});
}

// Null for what is not JSON.
Value parsed(const QByteArray &arrival)
{
    // A call whose end is cut off here no longer parses and is answered with a parse error.
    QByteArray text = arrival.left(longestCall);
    std::ranges::replace_if(
        text, [](char each) { return quint8(each) > 127; }, '?');
    return Value::parse(text).value_or(Value());
}

// The zero at the end of a C string counts as a blank too.
bool isBlank(char each)
{
    return quint8(each) <= ' ';
}

// The length of the call at the front, with the blanks around it; 0 where none is whole.
qsizetype lengthOfFirstCall(QByteArrayView text)
{
    const auto begin = std::ranges::find_if_not(text, isBlank);
    // Text that doesn't start with a brace has no call to cut off; requestsIn passes it on or
    // drops it.
    if (begin == text.end() || *begin != '{')
        return 0;
    int depth = 0;
    bool isInString = false;
    // Braces count only outside strings, and a backslash inside a string skips the next character,
    // so \" doesn't end it. The blanks behind the call belong to it, so that the next one starts
    // at its brace: {"a":"}"} with a space behind it gives 10.
    for (auto each = begin; each != text.end(); ++each) {
        if (*each == '"')
            isInString = !isInString;
        else if (isInString)
            each += *each == '\\' && each + 1 != text.end();
        else if (*each == '{')
            ++depth;
        else if (*each == '}' && --depth == 0)
            return std::find_if_not(each + 1, text.end(), isBlank) - text.begin();
    }
    return 0;
}

// Some clients send all their calls before they read the replies.
QByteArrayList requestsIn(const QByteArray &arrival, QByteArray &rest)
{
    QByteArrayList calls;
    QByteArray text = rest + arrival;
    // Must follow the line above, which still needs the old rest. The flag remembers that there
    // was one, as what is left over is treated differently behind an earlier piece.
    bool isBehindCall = !std::exchange(rest, {}).isEmpty();
    // The kept piece is given up only if joining doesn't complete it while the new arrival holds a
    // whole call by itself. It then goes out as a call of its own, ahead of the new ones.
    if (isBehindCall && lengthOfFirstCall(text) == 0 && lengthOfFirstCall(arrival) > 0) {
        calls << text.chopped(arrival.size()); // its end never came
        text = arrival;
    }
    while (const qsizetype length = lengthOfFirstCall(text)) {
        calls << text.first(length);
        text.remove(0, length);
        isBehindCall = true;
    }
    // An unfinished call is kept only behind another piece and while it is shorter than
    // longestCall, so the rest can't grow without bound. An unfinished first arrival is passed on
    // at once.
    if (isBehindCall && text.startsWith('{') && text.size() < longestCall)
        rest = text;
    else if (!text.isEmpty() && !(isBehindCall && calls.value(calls.size() - 1).contains('\0')))
        calls << text; // other than what a client's buffer still holds behind the end of its text
    return calls;
}

bool says(const Value &envelope, QStringView key, QStringView text)
{
    return envelope.find(key) && envelope.find(key)->text() == text;
}

// The order of the checks decides which error a client sees. Params keeps a reference into the
// envelope, so the envelope must outlive the returned call.
OrError<Call> callIn(const Value &envelope)
{
    if (envelope.kind() != Value::Kind::Object)
        return refusal(ParseError, "Parse error");
    if (!says(envelope, u"jsonrpc", u"2.0") || !says(envelope, u"method", u"TvkNet") || !envelope.find(u"id"))
        return refusal(MethodNotFound, "Method TvkNet, jsonrpc 2.0 or id not found");
    const Value *params = envelope.find(u"params");
    if (!params || params->kind() != Value::Kind::Object)
        return refusal(InvalidParams, "Invalid params");

    // A key that is absent and one whose value isn't an integer both give nothing, hence the
    // shared wording of the errors.
    const std::optional<int> group = integerIn(params->find(u"FClass")),
                             number = integerIn(params->find(u"FNum"));
    if (!group)
        return refusal(NoFClass, "'FClass' key does not exist or value syntax error");
    if (!number)
        return refusal(NoFNum, "'FNum' key does not exist or value syntax error");
    // A channel that is absent or out of range becomes allChannels. isChannelMissing looks at the
    // member again to tell the two apart.
    const std::optional<int> channel = integerIn(params->find(u"Chan"), {0, base::channelCount() - 1.0});
    return Call{Params(*params),
                {.DataType = u16(*group),
                 .SubType = u16(*number),
                 .Chan = u16(channel.value_or(allChannels)),
                 .Len = u16(integerIn(params->find(u"Len")).value_or(unspecified))}};
}

// Looks through all the tables before refusing, because the error depends on whether any entry
// shares the group: if one does, only the number is wrong.
OrError<const Translation *> translationOf(Request request)
{
    bool hasGroup = false;
    for (const Translations some : {statusTranslations(), commandTranslations(), startTranslations(),
                                    batteryTranslations(), systemTranslations()}) {
        for (const Translation &each : some) {
            if (each.request == request)
                return &each;
            hasGroup |= groupOf(each.request) == groupOf(request);
        }
    }
    return hasGroup ? refusal(InvalidFNum, "Invalid FNum") : refusal(InvalidFClass, "Invalid FClass");
}

// True for no "Chan", null, -1 or allChannels itself. A number beyond the last channel is not
// meant as the selection, although callIn turned it into allChannels as well.
bool meansSelection(const Params &params)
{
    const Value *channel = params.find("Chan");
    return !channel || channel->kind() == Value::Kind::Null
           || platform::isOneOf(integerIn(channel), -1, allChannels);
}

bool isChannelMissing(const Translation &translation, const Call &call)
{
    return call.request.Chan == allChannels
           && ((translation.form & ChannelTest)
               || ((translation.form & ChannelOrSelection) && !meansSelection(call.params)));
}

// The channel is tested before NoChannel overwrites it, and channel and length are set before the
// fill function, which may change the header once more. Nothing has taken effect when one of the
// early refusals returns.
OrError<Reply> carryOut(const Translation &translation, Call &call, const Client &client, Treatment treatment)
{
    if (isChannelMissing(translation, call))
        return refusal(InvalidChannel, "Invalid channel no");
    if (translation.form & NoChannel)
        call.request.Chan = 0;
    if (translation.form & FixedLength)
        call.request.Len = fixedLength;
    if (translation.fill)
        translation.fill(call);
    // The request now holds zeros or blanks in place of bad values, so it must not be handled.
    if (call.params.error())
        return tl::unexpected(*call.params.error());

    // The names are stored apart from the request, and only for a client whose request would be
    // served. A taken name doesn't stop the request; the result stays in the call for
    // startDataStored.
    if (call.testNames && admit(call.request, client) == Verdict::Served)
        call.isNameTaken = setTestNames(*call.testNames, call.request, client);
    const std::optional<Reply> reply =
        HandleRemoteRequest(call.request, client, sizeof call.request, treatment);
    // A client that is not logged in isn't refused here: its verdict goes on to resultOf, which
    // blanks the members.
    if (!reply || reply->verdict == Verdict::ReadOnly)
        return refusal(NoAccess, "TvkNet error");
    return *reply;
}

// A client that is not logged in gets the members that it will look for, but nothing in them.
Value resultOf(const Translation &translation, const Call &call, const Reply &reply)
{
    const bool isAdmitted = reply.verdict != Verdict::NotLoggedIn;
    // The report functions run on an empty record for such a client, while "FClass" and "FNum"
    // still come from the real reply.
    const TUDPData told = isAdmitted ? reply.message : TUDPData();
    Value result = objectOf({{"FClass", reply.message.DataType}, {"FNum", reply.message.SubType}});
    if (translation.form & TellsChannel)
        result.add("Chan", told.Chan);
    const QByteArrayView payload = payloadBytes(told, 0, isAdmitted ? reply.length - headerSize : 0);
    for (const Member &member : translation.report({call, told, payload, isAdmitted})) {
        // Goes before the blanking, so "Result" reads "Fail" even for a client that is not logged
        // in.
        if (member.key == u"Result" && reply.verdict != Verdict::Served)
            result.add(member.key, "Fail");
        else
            result.add(member.key, isAdmitted ? member.value : member.value.blanked());
    }
    return result;
}

// An error from either step passes through unchanged, and the later steps are skipped.
OrError<Value> serve(Call &call, const Client &client, Treatment treatment)
{
    return translationOf(call.request.request()).and_then([&](const Translation *translation) {
        return carryOut(*translation, call, client, treatment).map([&](const Reply &reply) {
            return resultOf(*translation, call, reply);
        });
    });
}

QByteArray answer(const QByteArray &arrival, const Client &client, Treatment treatment)
{
    // Has to live as long as the call below, which refers into it.
    const Value envelope = parsed(arrival);
    OrError<Call> call = callIn(envelope);
    // Calls of this group are echoed as they came, cut to longestCall, with no translation looked
    // up.
    if (call && groupOf(call->request.request()) == Group::Link)
        return arrival.left(longestCall);

    const OrError<Value> result = call ? serve(*call, client, treatment) : tl::unexpected(call.error());
    // The client's id goes back even with an error; where there is none, an empty Value is written
    // instead.
    const QByteArray id = (envelope.find(u"id") ? *envelope.find(u"id") : Value()).written();
    if (result)
        return R"({"jsonrpc":"2.0","result": )" + result->written() + R"(,"id":)" + id + "}\r\n";
    return R"({"jsonrpc": "2.0", "error": {"code": )" + QByteArray::number(result.error().code)
           + R"(,"message": ")" + result.error().message.toLatin1() + R"("},"id": )" + id + "}\r\n";
}

// Gives the channel as callIn read it, before a translation changes it. A call that can't be read
// gives an empty Order.
Order orderIn(const QByteArray &arrival)
{
    const Value envelope = parsed(arrival);
    const OrError<Call> call = callIn(envelope);
    return call ? Order{call->request.request(), call->request.Chan} : Order();
}

// Where the end of the password can't be told, in broken JSON or behind a key with escapes, the whole rest
// goes.
QByteArray withoutPassword(QByteArray text)
{
    const QRegularExpression secret(
        R"re((?:password\b["']?\s*:?|"(?=[a-z]*\\u)(?:[a-z]|\\u00[4-7][0-9a-f]){8}"\s*:)\s*)re"
        R"re((?|"((?:\\.|[^"\\])*+)"(?=\s*(?:,\s*"\w+"\s*:|\}\s*(?:,\s*"|\}|$)))|(.*)))re",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    // Latin-1 gives one character per byte, so positions in the string are positions in the bytes.
    // The stars keep the length, so later matches stay in place.
    for (const QRegularExpressionMatch &match : secret.globalMatch(QString::fromLatin1(text)))
        std::fill_n(text.begin() + match.capturedStart(1), match.capturedLength(1), '*');
    return text;
}

// Cutting comes before masking: a password that loses its closing quote to the cut is then masked
// up to the end.
QByteArray logText(const QByteArray &bytes, bool)
{
    return printableForLog(withoutPassword(bytes.left(mostLoggedBytes)));
}

constexpr Protocol jsonRpc{requestsIn, orderIn, answer, logText};

} // namespace

const Protocol &protocol()
{
    return jsonRpc;
}

} // namespace engine::remote::json
