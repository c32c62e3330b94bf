#include "records/remote/batteries.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/exec/expressions/smbreadings.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/remote/requests/batteries/module.h"
#include "engine/remote/requests/handlers.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/remote/payload.h"
#include "records/smartbattery/scans.h"
#include "records/smartbattery/units.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using records::smbMaxFields;

// The answers of a channel without a module, and of a request that is refused.
using Refusal = void (*)(Exchange &);

template<std::size_t count>
void zeros(Exchange &exchange)
{
    putBytes(exchange.reply.message, 0, QByteArray(count, '\0'));
    exchange.setLength(count);
}

void echo(Exchange &) {}

// Byte 3 comes back as it was sent.
void noRead(Exchange &exchange)
{
    zeros<sizeof(TAsSMBGenericRead)>(exchange);
    exchange.reply.message.Data[3] = exchange.request.Data[3];
}

constexpr Refusal nothing = zeros<0>, notDone = zeros<1>, refused = zeros<3>;

template<void (*serve)(Exchange &, BatteryModule &), Refusal refuse, bool onlyWhileAvailable = false>
void withModule(Exchange &exchange)
{
    const int channel = exchange.channel();
    const auto module = exec::hasSmb4Boards() ? smb4ModuleOf(channel) : olderModuleOf(channel);
    if (module && (!onlyWhileAvailable || base::stateOf(channel) == records::ChannelState::Available))
        serve(exchange, *module);
    else
        refuse(exchange);
}

template<auto serve, Refusal refuse>
constexpr auto whileAvailable = withModule<serve, refuse, true>;

void info(Exchange &exchange, BatteryModule &module)
{
    const exec::TSetPoints &library = exec::procData(exchange.channel()).SetPoints;
    TSMBInfoStatus info = module.info();
    info.DLLVersionMajor = u8(library.DLLversion >> 24);
    info.DLLVersionMinor = u8(library.DLLversion >> 16);
    info.DLLCompileNum = u16(library.DLLversion);
    platform::setField(info.DLLversionString, library.DLLversionString, '\0');
    platform::setField(info.DLLName, library.DLLName, '\0');
    exchange.answer(info);
}

void stopScanning(Exchange &exchange, BatteryModule &module)
{
    exchange.answer(u8(module.stopScanning()));
}

void startScanning(Exchange &exchange, BatteryModule &module)
{
    exchange.answer(u8(module.startScanning()));
}

void readWord(Exchange &exchange)
{
    const bool namesDevice = exchange.request.Len == 2;
    const int addressSize = namesDevice ? 2 : 1;
    const std::optional<u16> value = exec::GetChannelSmbWord(
        exchange.channel(), namesDevice ? exchange.request.get<u8>() : smartBatteryAddress,
        exchange.request.get<u8>(addressSize - 1));
    if (value)
        exchange.reply.message.put(*value, addressSize);
    else
        exchange.reply.message.put(u32(0));
    exchange.setLength(addressSize + sizeof(u16));
}

template<ScanList list>
void scanList(Exchange &exchange, BatteryModule &module)
{
    const int skipped = exchange.request.Len == 1 ? 0 : offsetof(TAsSMBScanField, reg_addrs);
    QByteArray bytes(1, char(module.fieldCount(list)));
    for (int index = 0; index < std::min(module.fieldCount(list), smbMaxFields); ++index)
        bytes.append(platform::bytesOf(module.field(list, index)).sliced(skipped));
    exchange.setLength(putBytes(exchange.reply.message, 0, bytes));
}

template<ScanList list>
void rawData(Exchange &exchange, BatteryModule &module)
{
    exchange.setLength(putBytes(exchange.reply.message, 0, module.rawData(list)));
}

void writeBytes(Exchange &exchange, BatteryModule &module)
{
    auto bytes = exchange.request.get<TAsSMBWriteBytes>();
    bytes.NumOfBytes = std::min<u8>(bytes.NumOfBytes, sizeof bytes.Data);
    module.writeBytes(bytes);
}

void write(Exchange &exchange, BatteryModule &module)
{
    module.write(exchange.request.get<TAsSMBGenericWrite>());
}

void read(Exchange &exchange, BatteryModule &module)
{
    module.read(exchange.request.get<TAsSMBGenericWrite>());
}

void readData(Exchange &exchange, BatteryModule &module)
{
    constexpr int length = 512;
    const bool withTimes = exchange.request.Len == 1 && exchange.request.get<u8>() == 1;
    putBytes(exchange.reply.message, 0, module.lastRead(withTimes));
    exchange.setLength(length);
}

void readHeader(Exchange &, BatteryModule &module)
{
    module.readHeader();
}

void getSetup(Exchange &exchange, BatteryModule &module)
{
    exchange.answer(module.setup());
}

void setSetup(Exchange &exchange, BatteryModule &module)
{
    const auto setup = exchange.request.get<TAsSMBPosSetup>();
    const std::optional<u16> voltage = platform::roundTo<u16>(setup.BusLogicV / records::smbVoltsPerCount);
    if (!voltage)
        return nothing(exchange);
    module.changeSetup(setup, *voltage);
    exchange.setLength(exchange.request.Len);
}

void readEntry(Exchange &exchange, BatteryModule &module)
{
    const int index = exchange.request.get<u8>();
    if (index >= std::min(module.fieldCount(ScanList::Position), smbMaxFields))
        return refused(exchange);
    exchange.answer(module.entry(index));
}

void writeEntry(Exchange &exchange, BatteryModule &module)
{
    const auto entry = exchange.request.get<TSMBScanListEntry>();
    if (entry.Index >= smbMaxFields)
        return refused(exchange);
    module.putEntry(entry);
    exchange.answer(entry);
}

void clearList(Exchange &exchange, BatteryModule &module)
{
    module.clearList();
    exchange.setLength(exchange.request.Len);
}

void saveList(Exchange &exchange, BatteryModule &module)
{
    int fields = 0;
    while (fields < smbMaxFields && module.entry(fields).Len != 0)
        ++fields;
    module.saveList(fields);
    exchange.setLength(exchange.request.Len);
}

void refreshList(Exchange &exchange, BatteryModule &module)
{
    module.sendList();
    exchange.setLength(exchange.request.Len);
}

constexpr Handler handlers[] = {
    {Request::SmbInfo, withModule<info, nothing>, readsChannel},
    {Request::SmbStopScanning, withModule<stopScanning, notDone>, changesChannel},
    {Request::SmbStartScanning, withModule<startScanning, notDone>, changesChannel},
    {Request::SmbReadWord, readWord, readsChannel},
    {Request::SmbScanList, withModule<scanList<ScanList::Position>, nothing>, readsChannel},
    {Request::SmbRawData, withModule<rawData<ScanList::Position>, nothing>, readsChannel},
    {Request::SmbHeaderScanList, withModule<scanList<ScanList::Header>, nothing>, readsChannel},
    {Request::SmbHeaderRawData, withModule<rawData<ScanList::Header>, nothing>, readsChannel},
    {Request::SmbWriteBytes, withModule<writeBytes, refused>, changesChannel},
    {Request::SmbGenericWrite, withModule<write, zeros<sizeof(TAsSMBGenericRead)>>, changesChannel},
    {Request::SmbGenericRead, withModule<read, noRead>, readsChannel},
    {Request::SmbGenericReadData, withModule<readData, noRead>, readsChannel},
    {Request::SmbReadHeader, whileAvailable<readHeader, echo>, readsChannel},
    {Request::SmbGetSetup, withModule<getSetup, nothing>, readsChannel},
    {Request::SmbSetSetup, whileAvailable<setSetup, nothing>, changesChannel},
    {Request::SmbReadEntry, withModule<readEntry, refused>, readsChannel},
    {Request::SmbWriteEntry, whileAvailable<writeEntry, refused>, changesChannel},
    {Request::SmbClearList, whileAvailable<clearList, refused>, changesChannel},
    {Request::SmbSaveList, whileAvailable<saveList, refused>, changesChannel},
    {Request::SmbRefreshList, withModule<refreshList, refused>, changesChannel},
};

} // namespace

void enterBusReadings(BatteryModule::Info &info, quint16 voltage, quint16 temperature)
{
    info.BusVolt = u16(std::llrint(voltage * records::smbVoltsPerCount * 1000));
    info.Temperature = qint16(std::llrint(records::smbCelsius(temperature) * 10));
}

Handlers batteryHandlers()
{
    return handlers;
}

} // namespace engine::remote
