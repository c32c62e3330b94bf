#include "nettools/nettest/protocol/requests.h"

#include "nettools/filenames.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"
#include "records/remote/payload.h"

namespace nettest {

using platform::bytesOf, platform::toAnsi;

void setText(std::span<char> field, const QString &text)
{
    platform::setField(field, text, '\0');
}

void setFileName(std::span<char> field, const QString &name)
{
    setText(field, nettools::fileNameThatFits(name, std::ssize(field)));
}

Result<void> checkFileName(const QString &name, qsizetype longest)
{
    if (nettools::fileNameThatFits(name, longest) == name)
        return {};
    return failure(
        QString("The name \"%1\" is too long for this request. It has room for %2 letters, of which "
                "those of other scripts count as two or three.")
            .arg(name)
            .arg(longest));
}

QByteArray sizedRequest(Request kind, int channel, int length, int size, QByteArrayView payload)
{
    TUDPData sent = message(kind, u16(channel), u16(length));
    putBytes(sent, 0, payload);
    return wireBytes(sent, size).toByteArray();
}

QByteArray request(Request kind, int channel, QByteArrayView payload)
{
    const int length = int(std::min<qsizetype>(payload.size(), payloadSize));
    return sizedRequest(kind, channel, length, headerSize + length, payload);
}

QByteArray rangeRequest(Request kind, int count)
{
    return sizedRequest(kind, 0, count, headerSize);
}

QByteArray logIn(const QString &user, const QString &password)
{
    TUDPData sent = message(Request::LogIn);
    sent.Len = u16(putNameBlock(sent, 0, {toAnsi(user), toAnsi(password)}));
    return wireBytes(sent, headerSize + sent.Len).toByteArray();
}

Result<QByteArray> setGlobalFlags(const QString &typed, bool isNextGen)
{
    const QString text = typed.trimmed();
    const bool isHex = !isNextGen || text.startsWith(u"0x", Qt::CaseInsensitive);
    bool isNumber = false;
    const u64 flags = text.toULongLong(&isNumber, isHex ? 16 : 10);
    if (!isNumber || (!isNextGen && !std::in_range<u32>(flags)))
        return failure("Invalid global flags input, please retry.");
    return request(Request::SetGlobalFlags, 0, bytesOf(flags).first(isNextGen ? sizeof(u64) : sizeof(u32)));
}

QByteArray selectChannels(const QString &list)
{
    constexpr int maskSize = 256, singleSize = 8;
    std::array<u8, maskSize> mask{};
    std::vector<int> channels;
    for (const QString &part : list.split(u',')) {
        const int number = platform::parseInt(part).value_or(0);
        if (number >= 1 && number <= 8 * maskSize)
            channels.push_back(number - 1);
    }
    for (const int channel : channels)
        mask[channel / 8] |= u8(1 << channel % 8);
    return channels.size() == 1 ? request(Request::Select, channels.front(), bytesOf(mask).first(singleSize))
                                : request(Request::Select, allChannels, bytesOf(mask));
}

qsizetype roomForProcedure(const TestNames &names)
{
    // The request is as long as the older start record, which leaves the names 160 bytes.
    constexpr qsizetype room = sizeof(TStartData01) - offsetof(TStartData03, Names), lengths = 2;
    return std::max<qsizetype>(room - lengths - toAnsi(names.test).size(), 0);
}

QByteArray startTest(Request kind, int channel, const TestNames &names)
{
    TUDPData sent = message(kind, u16(channel), sizeof(TStartData01));
    sent.put(TStartData03{.StartDataType = StartForm::LongNames, .Crate = 1});
    const QString procedure = nettools::fileNameThatFits(names.procedure, roomForProcedure(names));
    putNameBlock(sent, offsetof(TStartData03, Names),
                 {toAnsi(names.test), toAnsi(procedure), toAnsi(names.comment)});
    return wireBytes(sent, headerSize + sent.Len).toByteArray();
}

QByteArray startRegime(int channel, const TestNames &names)
{
    TStartData01 start{
        .StartDataType = StartForm::Single, .StartDataVersion = 2, .Crate = 1, .Mass = 1, .CANpos = -1};
    setText(start.TestName, names.test);
    setText(start.Comment, names.comment);
    setFileName(start.RegimeName, names.procedure);
    start.CANprof.fill(' ');
    return request(Request::StartTest, channel, bytesOf(start));
}

Result<QByteArray> setStartData(int channel, const QString &test, const QString &comment,
                                std::optional<float> cRate)
{
    constexpr int longestText = 254, cycles = 1000;
    const QByteArray name = toAnsi(platform::trim(test));
    const QByteArray remark = toAnsi(platform::trim(comment));
    if (name.isEmpty() || name.size() > longestText)
        return failure("Not a valid file name");
    if (remark.size() > longestText)
        return failure("Not a valid comment");
    if (!cRate)
        return failure("Not a legal channel value");
    if (*cRate <= 0)
        return failure("C Rate must be larger than 0");
    TAsChannelStartData data{.TotCycles = cycles,
                             .CRate = *cRate,
                             .TestNameLen = u8(name.size()),
                             .CommentLen = u8(remark.size())};
    std::ranges::copy(name + remark, data.NameComment.begin());
    return request(Request::SetStartData, channel, bytesOf(data));
}

} // namespace nettest
