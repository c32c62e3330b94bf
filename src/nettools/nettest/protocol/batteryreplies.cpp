#include "nettools/nettest/protocol/batteryreplies.h"

#include "nettools/nettest/protocol/replytexts.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/remote/payload.h"

namespace nettest {
namespace {

using namespace records;
using namespace records::remote;

constexpr int refusalSize = 3; // of zeros

QString dec(int value)
{
    return QString::number(value);
}

std::span<const TAsSMBScanField> fieldsOf(const TAsSMBScanList &list)
{
    return std::span(list.Fields).first(std::min<std::size_t>(list.NumOfRegs, list.Fields.size()));
}

bool beginsWithZeros(const TUDPData &reply)
{
    return reply.get<std::array<u8, refusalSize>>() == std::array<u8, refusalSize>{};
}

QString outcome(bool isRefused)
{
    return isRefused ? ": Fail" : ": OK";
}

QStringList word(const TUDPData &reply)
{
    const auto value = reply.get<u16>(2);
    return {"Device address   = " + hex(reply.get<u8>(0)), "Register address = " + hex(reply.get<u8>(1)),
            "Data (Hex)       = " + hex(value, 4), "Data (Dec)       =   " + dec(value)};
}

QStringList readData(const TUDPData &reply)
{
    const auto read = reply.get<TAsSMBGenericReadData>();
    QString bytes;
    for (const char byte : payloadBytes(reply, offsetof(TAsSMBGenericReadData, Data), read.NumOfBytes))
        bytes += hex(u8(byte)) + u' ';
    return {"ClientStatus = " + dec(read.ClientStatus), "Num of bytes = " + dec(read.NumOfBytes), bytes};
}

QStringList setup(const TAsSMBPosSetup &position)
{
    return {"BusType = " + dec(position.BusType),
            "DeviceAddr = " + hex(position.DeviceAddr),
            "ClockFreqDivisor = " + dec(position.ClockFreqDivisor),
            "BusLogicV = " + platform::formatMask(u"0.00", position.BusLogicV) + " V",
            "AccessDelay = " + dec(position.AccessDelay),
            "PctOfMax = " + dec(position.PctOfMax) + u'%',
            "PctOfMaxHdr = " + dec(position.PctOfMaxHdr) + u'%'};
}

QStringList listEntry(const TSMBScanListEntry &entry)
{
    return {"Index = " + dec(entry.Index),
            "DeviceAddr = " + hex(entry.dev_addrs),
            "RegAddr = " + hex(entry.reg_addrs),
            "Len = " + dec(entry.Len),
            "DataType = " + dec(entry.data_type),
            "ErrorVal = " + dec(entry.ErrorVal),
            "Designator = " + platform::trimmedText(entry.Designator),
            "FormatType = " + dec(entry.FormatType)};
}

QStringList plainLines(const TUDPData &reply, int registerAddress)
{
    const QString toRegister = " to Register address   = " + hex(registerAddress);
    const bool isRefused = reply.Len == refusalSize && beginsWithZeros(reply);
    switch (reply.request()) {
    case Request::SmbReadWord:
        return word(reply);
    case Request::SmbWriteBytes:
        return {"Write multiple bytes" + toRegister + outcome(beginsWithZeros(reply))};
    case Request::SmbGenericReadData:
        return readData(reply);
    case Request::SmbGetSetup:
        return setup(reply.get<TAsSMBPosSetup>());
    case Request::SmbReadEntry:
        return listEntry(reply.get<TSMBScanListEntry>());
    case Request::SmbWriteEntry:
        return {"Write one entry" + toRegister + outcome(isRefused)};
    case Request::SmbClearList:
    case Request::SmbSaveList:
    case Request::SmbRefreshList:
        return {"Result" + outcome(isRefused)};
    default:
        return {};
    }
}

} // namespace

QStringList BatteryReplies::TSMBScanList::take(const TUDPData &reply, int testChannel)
{
    const auto list = reply.get<TAsSMBScanList>();
    if (list.NumOfRegs != 0)
        *this = {testChannel, list};
    QStringList lines{"Num of Registers =   " + dec(list.NumOfRegs)};
    for (const TAsSMBScanField &field : fieldsOf(list)) {
        lines << " "
              << "Device address   = " + hex(field.dev_addrs) << "Register address = " + hex(field.reg_addrs)
              << "Ptr  (Dec)        =   " + dec(field.Offset) << "Len (Dec)        =   " + dec(field.Len);
    }
    return lines;
}

QStringList BatteryReplies::TSMBScanList::split(const TUDPData &rawData) const
{
    if (SMB.NumOfRegs == 0)
        return {"Number of SMB Register is 0."};
    QStringList lines{"Test Chan        =   " + dec(Chan),
                      "Device address   = " + hex(SMB.Fields[0].dev_addrs), "Format           =   2"};
    for (const TAsSMBScanField &field : fieldsOf(SMB)) {
        lines << " "
              << "Register address   = " + hex(field.reg_addrs) << "Len (Dec)          =   " + dec(field.Len)
              << "Data:";
        for (const char byte : payloadBytes(rawData, field.Offset, field.Len))
            lines << "         " + dec(u8(byte));
    }
    return lines;
}

Result<QStringList> BatteryReplies::linesFor(const TUDPData &reply, Fields fields)
{
    switch (reply.request()) {
    case Request::SmbScanList:
        return SMBScanList.take(reply, fields.testChannel);
    case Request::SmbHeaderScanList:
        return SMBHdrScanList.take(reply, fields.testChannel);
    case Request::SmbRawData:
        if (SMBScanList.Chan != fields.testChannel)
            return failure("Please use (7,5) to update ScanList first.");
        return SMBScanList.split(reply);
    case Request::SmbHeaderRawData:
        if (SMBHdrScanList.Chan != fields.testChannel)
            return failure("Please use (7,7) to update Header ScanList first.");
        return SMBHdrScanList.split(reply);
    default:
        return plainLines(reply, fields.startAddress);
    }
}

} // namespace nettest
