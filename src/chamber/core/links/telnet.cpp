#include "chamber/core/links/telnet.h"

namespace chamber {
namespace {

enum Sign : quint8 { End = 240, Begin = 250, Will = 251, Wont = 252, Do = 253, Dont = 254, Command = 255 };
constexpr quint8 terminalType = 24, is = 0;

QByteArray signs(std::initializer_list<quint8> bytes)
{
    return {reinterpret_cast<const char *>(bytes.begin()), qsizetype(bytes.size())};
}

QByteArray answerTo(quint8 sign, quint8 option)
{
    if (sign == Do)
        return signs({Command, option == terminalType ? Will : Wont, option});
    return sign == Will ? signs({Command, Dont, option}) : QByteArray();
}

// Takes the negotiation at `at` out of the text; false when its end is still to come.
bool takeNegotiation(QByteArray &text, qsizetype at, QByteArray &answer)
{
    if (text.size() < at + 2)
        return false;
    const auto sign = quint8(text[at + 1]);
    if (sign == Begin) {
        const qsizetype end = text.indexOf(signs({Command, End}), at);
        if (end < 0)
            return false;
        if (end > at + 2 && quint8(text[at + 2]) == terminalType)
            answer += signs({Command, Begin, terminalType, is}) + "dumb" + signs({Command, End});
        text.remove(at, end + 2 - at);
        return true;
    }
    const bool hasOption = sign >= Will && sign <= Dont;
    if (hasOption && text.size() < at + 3)
        return false;
    if (hasOption)
        answer += answerTo(sign, quint8(text[at + 2]));
    text.remove(at, hasOption ? 3 : 2);
    return true;
}

} // namespace

TakeReply overTelnet(TcpLink &link, TakeReply take)
{
    return [&link, take = std::move(take)](QByteArray &arrived) -> std::optional<QByteArray> {
        QByteArray answer;
        qsizetype at = arrived.indexOf(char(Command));
        while (at >= 0 && takeNegotiation(arrived, at, answer))
            at = arrived.indexOf(char(Command), at);
        if (!answer.isEmpty() && !link.send(answer))
            return std::nullopt; // the connection is lost
        return at < 0 ? take(arrived) : std::nullopt;
    };
}

} // namespace chamber
