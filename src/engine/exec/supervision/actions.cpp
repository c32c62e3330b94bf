#include "engine/exec/supervision/actions.h"

#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/shared.h"
#include "engine/base/values/numbertexts.h"
#include "engine/exec/expressions/channelitems.h"
#include "engine/exec/expressions/smbreadings.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionext.h"

namespace engine::exec {
namespace {

using neighbours::TSMB4ReadWriteParams;

constexpr quint8 plainI2C = 1;

QStringList fieldsOf(const QString &text)
{
    QStringList fields = text.mid(text.indexOf(u':') + 1).split(u'|');
    for (QString &field : fields)
        field = platform::trim(field);
    return fields;
}

qint32 decimal(const QStringList &fields, qsizetype index, qint32 fallback = 0)
{
    return platform::parseInt(fields.value(index)).value_or(fallback);
}

Result<float> userVariable(int channel, std::optional<qint32> number)
{
    if (!number || *number < 1 || *number > formats::userVariableCount)
        return failure("A smart-battery write names a variable other than VAR1 to VAR15.");
    return base::shared().positionExts[channel].VarF[*number - 1];
}

Result<void> send(int channel, TSMB4ReadWriteParams write)
{
    const int board = base::shared().positions[channel].SMBbrd - 1;
    const int position = base::shared().positions[channel].SMBpos;
    if (board < 0)
        return {};
    if (hasSmb4Boards()) {
        write.BusType = neighbours::devices().GetPosStatus(board, position).settings.bus_type;
        if (!neighbours::batteries().WriteGeneric(board, position, write))
            return failure("The SMB4 module did not take the step's write to the battery.");
        return {};
    }
    link::SendSmbWrite({.smbBoard = board,
                        .position = position,
                        .busAddress = quint8(write.dev_addrs),
                        .startRegister = quint8(write.start_reg_addrs),
                        .endRegister = quint8(write.end_reg_addrs),
                        .count = quint8(write.NumOfBytes),
                        .busType = link::smbSetupOf(board, position).bus_type,
                        .data = platform::bytesOf(write.Data).toByteArray()});
    return {};
}

Result<quint8> dataByte(int channel, const QString &value, const QString &qualifier)
{
    constexpr QStringView variable = u"VAR";
    if (!value.startsWith(variable))
        return quint8(HexTextToInt(value));
    return userVariable(channel, platform::parseInt(value.mid(variable.size(), 2)).value_or(1))
        .map([&](float x) {
            const qint64 whole = platform::roundTo(std::abs(x)).value_or(0);
            return quint8(qualifier == u"HIGH" ? whole >> 8 : whole);
        });
}

} // namespace

Result<void> SendStepCanMessage(int channel, const QString &text)
{
    enum Field { Kind, Identifier, Length, FirstByte };
    if (canPositionOf(channel) < 0)
        return {};
    const QStringList fields = fieldsOf(text);
    neighbours::CanMessage message{.isExtended = !fields[Kind].startsWith(u"NORMM"),
                                   .identifier = quint32(decimal(fields, Identifier))};
    message.length = quint8(std::clamp(decimal(fields, Length), 0, int(message.data.size())));
    for (std::size_t i = 0; i < message.data.size(); ++i)
        message.data[i] = quint8(decimal(fields, FirstByte + qsizetype(i)));
    if (!neighbours::devices().SendCANmessage(canPositionOf(channel), message))
        return failure("The step's CAN message was not sent. Check the CAN gateway.");
    return {};
}

Result<void> WriteSmbVariable(int channel, const QString &text)
{
    enum Field { Register, Width, ByteOrder, Variable };
    const QStringList fields = fieldsOf(text);
    const Result<float> variable = userVariable(channel, platform::parseInt(fields.value(Variable)));
    if (!variable)
        return failure(variable.error());

    const qint32 address = decimal(fields, Register);
    const bool isWord = fields.value(Width).startsWith(u'W'), isByte = fields.value(Width).startsWith(u'B');
    const double largest = isWord ? 0xFFFF : isByte ? 0xFF : 0;
    const quint16 value = platform::roundTo<quint16>(std::clamp<double>(*variable, 0, largest)).value_or(0);
    TSMB4ReadWriteParams write{.dev_addrs =
                                   quint16(address > 0xFF ? address >> 8 : formats::smartBatteryDevice),
                               .start_reg_addrs = quint8(address),
                               .end_reg_addrs = quint8(address),
                               .NumOfBytes = quint16(isWord ? 2 : 1),
                               .Options = plainI2C,
                               .Data = {quint8(value), quint8(value >> 8)}};
    if (isWord && fields.value(ByteOrder).startsWith(u'B'))
        std::swap(write.Data[0], write.Data[1]);
    return send(channel, write);
}

Result<void> WriteSmbGeneric(int channel, const QString &text)
{
    enum Field { Device, Register, Addressing, Count, FirstValue };
    constexpr qsizetype mostBytes = 16;
    const QStringList fields = fieldsOf(text);
    TSMB4ReadWriteParams write{.dev_addrs = quint16(HexTextToInt(fields[Device])),
                               .start_reg_addrs = quint16(HexTextToInt(fields.value(Register))),
                               .NumOfBytes = quint16(std::clamp(decimal(fields, Count, 1), 0, 0xFF)),
                               .Options = plainI2C};
    const bool isOneRegister = fields.value(Addressing) == u"SA" || write.NumOfBytes == 0;
    write.end_reg_addrs = write.start_reg_addrs + (isOneRegister ? 0 : write.NumOfBytes - 1);

    for (qsizetype i = 0; i <= mostBytes && FirstValue + 2 * i < fields.size(); ++i) {
        const QString &value = fields[FirstValue + 2 * i];
        if (value == u"SMBWR" || value == u"STDWR")
            write.Options = 0;
        if (value == u"I2CWR" || write.Options == 0 || i == mostBytes)
            break;
        const Result<quint8> byte = dataByte(channel, value, fields.value(FirstValue + 2 * i + 1));
        if (!byte)
            return failure(byte.error());
        write.Data[std::size_t(i)] = *byte;
    }
    return send(channel, write);
}

qint32 HexTextToInt(QStringView text)
{
    if (text.startsWith(u"0x", Qt::CaseInsensitive))
        text = text.sliced(2);
    const auto isHexDigit = [](QChar c) { return c.unicode() < 0x80 && std::isxdigit(c.unicode()); };
    return base::HexStrToIntDef(QStringView(text.begin(), std::ranges::find_if_not(text, isHexDigit)), 0);
}

} // namespace engine::exec
