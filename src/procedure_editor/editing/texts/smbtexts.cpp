/*
 * Converts a step's smart battery writes between text and structs, and also handles the address in
 * front of a voltage limit and typed lists of bytes. Both fromText functions remove the moment
 * with fieldsAfterMoment and read the other fields mostly by position; an empty text gives the
 * defaults. SetSmb keeps device and register in one decimal word, SetSmbExt as two hexadecimal
 * bytes.
 */
#include "procedure_editor/editing/texts/smbtexts.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "procedure_editor/editing/texts/moment.h"

using platform::parseInt;

namespace editor {
namespace {

constexpr char withI2c[] = "I2CWR", withoutI2c[] = "SMBWR";

QString twoDigits(int byte)
{
    return QString("%1").arg(byte, 2, 16, QChar(u'0')).toUpper();
}

bool isHex(QStringView digits)
{
    // std::isxdigit is defined only for values of an unsigned char, so other characters must be
    // sorted out first. Empty text passes, and callers that need a digit check for that
    // themselves.
    return std::ranges::all_of(digits,
                               [](QChar c) { return c.unicode() < 0x80 && std::isxdigit(c.unicode()); });
}

// Digits are hexadecimal with or without "0x": "22" gives 34. Empty text, more than two digits or
// another character give the fallback.
int byteOf(QString text, int fallback)
{
    if (text.startsWith("0x", Qt::CaseInsensitive))
        text.remove(0, 2);
    return !text.isEmpty() && text.size() <= 2 && isHex(text) ? text.toInt(nullptr, 16) : fallback;
}

QStringList fieldsAfterMoment(const QString &text, bool &atEnd)
{
    // The prefix is compared without its final space, so "atEnd:22" is understood too. Any other
    // text must begin with "atStart:", because that many characters are cut off.
    atEnd = text.startsWith(momentPrefix(true).trimmed());
    return platform::trim(text.mid(momentPrefix(atEnd).trimmed().size())).split(u'|');
}

} // namespace

QString hexByteText(int byte)
{
    return "0x" + twoDigits(byte);
}

QString smbVoltPrefix(SmbAddress address)
{
    return (hexByteText(address.device) + hexByteText(address.reg)).toUpper() + u'|';
}

SmbAddress smbVoltAddress(const QString &limitText)
{
    // Each address takes exactly four characters, as hexByteText writes them. One that can't be
    // read becomes 0.
    return {byteOf(limitText.left(4), 0), byteOf(limitText.mid(4, 4), 0)};
}

SetSmb SetSmb::fromText(const QString &text)
{
    enum Field { Address, Width, ByteOrder, Variable, WriteOption };
    SetSmb write;
    if (text.isEmpty())
        return write;
    const QStringList fields = fieldsAfterMoment(text, write.atEnd);
    const int word = parseInt(fields[Address]).value_or(SmbAddress().word());
    // A word above 0xFF holds both parts: 5641 is 0x1609, device 0x16 and register 0x09. A smaller
    // one is only a register and keeps the default device.
    write.address = word > 0xFF ? SmbAddress::fromWord(word) : SmbAddress{.reg = word & 0xFF};
    write.isByte = fields.value(Width) == u"B";
    write.bigEndian = fields.value(ByteOrder) == u"B";
    write.variable = parseInt(fields.value(Variable)).value_or(1);
    write.i2cWrite = fields.value(WriteOption) == withI2c;
    return write;
}

QString SetSmb::text() const
{
    const QStringList fields = {QString::number(address.word()), isByte ? "B" : "W", bigEndian ? "B" : "L",
                                QString::number(variable), i2cWrite ? withI2c : withoutI2c};
    return momentPrefix(atEnd) + fields.join(u'|');
}

SetSmbExt SetSmbExt::fromText(const QString &text)
{
    enum Field { Device, Register, Addressing, Count, FirstValue };
    SetSmbExt write;
    if (text.isEmpty())
        return write;
    const QStringList fields = fieldsAfterMoment(text, write.atEnd);
    write.address = {byteOf(fields[Device], noAddress), byteOf(fields.value(Register), noAddress)};
    write.sameAddress = fields.value(Addressing) == u"SA";
    // The count is held between 1 and 16 before it sizes the vector, so a negative or huge number
    // in the text can't do harm there.
    write.bytes.resize(size_t(std::clamp(parseInt(fields.value(Count)).value_or(1), 1, mostBytes)));
    for (qsizetype at = FirstValue; at < fields.size(); at += 2) {
        // The write option is recognised by its text and not by its place, so it is found even if
        // the number of pairs differs from the count.
        if (fields[at] == withI2c || fields[at] == withoutI2c) {
            write.i2cWrite = fields[at] == withI2c;
            break;
        }
        // Field 8 belongs to row (8 - 4) / 2 = 2. Pairs beyond the count are dropped.
        if (const auto row = size_t(at - FirstValue) / 2; row < write.bytes.size())
            write.bytes[row] = {fields[at], fields.value(at + 1)};
    }
    return write;
}

QString SetSmbExt::text() const
{
    QStringList fields = {hexByteText(address.device), hexByteText(address.reg), sameAddress ? "SA" : "CA",
                          QString::number(bytes.size())};
    for (const Byte &byte : bytes)
        fields << byte.value << byte.half;
    fields << (i2cWrite ? withI2c : withoutI2c);
    return momentPrefix(atEnd) + fields.join(u'|') + u'|';
}

std::optional<QString> normalisedByteList(QString typed)
{
    constexpr qsizetype mostBytes = 24;
    typed = platform::trim(typed).toUpper();
    // Has to be asked before "0X" is removed below.
    const bool isNumber = typed.contains("0X");
    typed.remove(u'-').remove(u' ').remove("0X");
    if (typed.size() % 2 != 0)
        typed.prepend(u'0');
    if (typed.size() > 2 * mostBytes || !isHex(typed))
        return {};
    QStringList bytes;
    // A number is typed with its highest byte first but sent with the lowest first, so each byte
    // goes to the front: "0x1234" becomes "34-12". Other lists keep their order.
    for (qsizetype at = 0; at < typed.size(); at += 2)
        bytes.insert(isNumber ? 0 : bytes.size(), typed.sliced(at, 2));
    return bytes.join(u'-');
}

} // namespace editor
