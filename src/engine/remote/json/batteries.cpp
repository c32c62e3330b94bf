/*
 * Translates smart battery requests between named JSON values and the binary records of the remote
 * protocol. The table at the end ties a request to a function that fills its payload from the
 * parameters, where it has one, and to another that turns the reply into JSON members. Success is
 * not signalled uniformly: depending on the request it is a first byte of 1, a minimum length, any
 * content at all, or a reply that doesn't begin with zeros. Raw scan data and read results are
 * also laid out differently with SMB4 boards, which the readers ask for at run time.
 */
#include "records/remote/batteries.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/devices/smbsetup/assignment.h"
#include "engine/exec/expressions/smbreadings.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/remote/json/translation.h"
#include "platform/texts/text.h"
#include "records/remote/payload.h"
#include "records/smartbattery/smb4fields.h"
#include "records/system.h"

// The smart battery of a channel.
namespace engine::remote::json {
namespace {

using namespace records::remote;
using platform::trimmedText;

constexpr Range busTypes{1, 4};
// A read reply below this length counts as failed, both when the read is begun and when its data
// is fetched.
constexpr int shortestReadReply = 7;

Value byteArray(QByteArrayView bytes)
{
    // The cast keeps bytes from 128 up positive where char is signed; 200 would otherwise become
    // -56.
    return arrayOf(bytes.size(), [&](qsizetype index) { return u8(bytes[index]); });
}

// What lies outside is left out.
QByteArrayView partOf(QByteArrayView bytes, qsizetype offset, qsizetype count)
{
    // The offset is clamped first because slicing beyond the end is not allowed. Of 10 bytes,
    // offset 8 with count 4 gives the last two, and offset 12 gives none.
    bytes = bytes.sliced(std::clamp<qsizetype>(offset, 0, bytes.size()));
    return bytes.first(std::min(count, bytes.size()));
}

u8 byteIn(Params &params, const QString &key)
{
    return u8(params.integer(key, anyByte));
}

u8 deviceIn(const Params &params, const QString &key)
{
    // Unlike byteIn it has a default: without a usable value the standard address of a smart
    // battery is taken.
    return u8(integerIn(params.find(key), anyByte).value_or(smartBatteryAddress));
}

bool beginsWithZeros(const Answer &answer)
{
    // Three zero bytes at the front are how several requests answer a failure.
    return answer.reply.get<std::array<u8, 3>>() == std::array<u8, 3>();
}

QString statusText(int status)
{
    constexpr Wording texts[] = {{0, "Problem"},
                                 {1, "Client idle"},
                                 {2, "Reading"},
                                 {3, "Reading"},
                                 {4, "Scanlist downloaded"},
                                 {5, "Scanlist DL timeout"},
                                 {6, "Boot loader running"},
                                 {128, "Verifying client"},
                                 {129, "Verify OK"},
                                 {130, "Verify FAIL"},
                                 {131, "Programming client"},
                                 {132, "Programming done"},
                                 {133, "Programming abort"},
                                 {134, "Programming timeout"}};
    // A code outside the table keeps its number in the text, so that the client can still tell
    // what was received.
    const auto found = std::ranges::find(texts, status, &Wording::code);
    return found != std::end(texts) ? found->text : QString("Unknown status %1").arg(status);
}

Members info(const Answer &answer)
{
    const auto info = answer.reply.get<TSMBInfoStatus>();
    // The two times are divided by 1000 except with SMB4 boards, so the client gets the same unit
    // from both: 5000 from an older board is shown as 5.
    const double perSecond = exec::hasSmb4Boards() ? 1 : 1000;
    return {{"SBbrd", info.SBbrd},
            {"SBPos", info.SBPos},
            {"SBType", info.SBType},
            {"ServerVersionMajor", info.ServerVersionMajor},
            {"ServerVersionMinor", info.ServerVersionMinor},
            {"ClientVersionMajor", info.ClientVersionMajor},
            {"ClientVersionMinor", info.ClientVersionMinor},
            {"DLLVersionMajor", info.DLLVersionMajor},
            {"DLLVersionMinor", info.DLLVersionMinor},
            {"DLLCompileNum", info.DLLCompileNum},
            {"DLLversionString", trimmedText(info.DLLversionString)},
            {"DLLName", trimmedText(info.DLLName)},
            {"SecsLastRead", info.SecsLastRead / perSecond},
            {"SecsLastHeader", info.SecsLastHeader / perSecond},
            {"Status", statusText(info.Status)},
            {"BusVolt", info.BusVolt / 1000.0},
            {"Temperature", info.Temperature / 10.0}};
}

Members scanningSwitched(const Answer &answer)
{
    // Stopping and starting share this reader, as 1 means for both that the request was carried
    // out.
    return okOrFail(answer.reply.get<u8>() == 1);
}

void fillWord(Call &call)
{
    call.request.Len = 2;
    // The device comes before the register, the same order in which word reads them back from the
    // reply.
    call.request.put(std::array{deviceIn(call.params, "SMBDevAddr"), byteIn(call.params, "SMBRegAddr")});
}

Members word(const Answer &answer)
{
    return {{"SMBDevAddr", answer.reply.get<u8>(0)},
            {"SMBRegAddr", answer.reply.get<u8>(1)},
            {"SMBRegValue", answer.reply.get<u16>(2)}};
}

void withDevices(Call &call)
{
    // Sets the length alone, without putting a value into the payload.
    call.request.Len = 1;
}

Members scanList(const Answer &answer)
{
    const auto list = answer.reply.get<TAsSMBScanList>();
    const auto fieldAt = [&](std::size_t index) {
        const TAsSMBScanField field = list.Fields[index];
        return objectOf({{"DevAddr", field.dev_addrs},
                         {"Addr", field.reg_addrs},
                         {"Ptr", field.Offset},
                         {"Len", field.Len}});
    };
    Members members{{"NumOfRegs", list.NumOfRegs}};
    // The count is reported as received, but the entries read are capped at the largest number of
    // fields. A list without registers has no ScanList member.
    if (list.NumOfRegs > 0)
        members.push_back(
            {"ScanList", arrayOf(std::min<int>(list.NumOfRegs, records::smbMaxFields), fieldAt)});
    return members;
}

enum RawFormat { Bytes = 1, Fields = 2 };

Members smb4Data(QByteArrayView scan, int format)
{
    // Bytes hands out the scan as it is, Fields splits it at the heads. With Fields, Len is found
    // in the entries and not beside them.
    if (format == Bytes)
        return {{"Len", scan.size()}, {"RawData", byteArray(scan)}};
    Value fields(Value::Kind::Array);
    // A field is a head with device, register and length, followed by its data. What remains at
    // the end and is shorter than a head is dropped.
    while (scan.size() >= records::smb4FieldHead) {
        // The data may be shorter than its head says: if 8 bytes are announced and 3 are left, Len
        // is 8 and Data has 3.
        const QByteArrayView data = partOf(scan, records::smb4FieldHead, u8(scan[2]));
        fields.append(objectOf(
            {{"Dev", u8(scan[0])}, {"Addr", u8(scan[1])}, {"Len", u8(scan[2])}, {"Data", byteArray(data)}}));
        // Moves on by the data actually present and not by the announced length, so the slice
        // stays within the scan. The head alone guarantees progress, also for a length of 0.
        scan = scan.sliced(records::smb4FieldHead + data.size());
    }
    return {{"Data", fields}};
}

Members olderData(QByteArrayView raw, std::span<const records::TSMBField> list, int format)
{
    qsizetype length = 0;
    Value fields(Value::Kind::Array);
    for (const records::TSMBField &field : list) {
        // Older boards send no heads, so the configured list has to tell where a field lies and
        // how long it is.
        length += field.ByteCount;
        fields.append(objectOf({{"Addr", field.Register},
                                {"Len", field.ByteCount},
                                {"Data", byteArray(partOf(raw, field.RawOffset, field.ByteCount))}}));
    }
    // Len is the number of fields here, but the number of bytes in the other format.
    if (format == Fields)
        return {{"Len", list.size()}, {"Data", fields}};
    // The configured fields may add up to more than was received, or to less. The smaller length
    // is reported and sent.
    return {{"Len", std::min(length, raw.size())}, {"RawData", byteArray(partOf(raw, 0, length))}};
}

Members dataIn(const Answer &answer, int format)
{
    // Checked before the data is looked at, because the functions below take whatever isn't one of
    // the two formats as the other.
    if (format != Bytes && format != Fields)
        return outcome(QString("Unknown format: %1").arg(format));
    // A request that was not admitted still gets the members of its format, only without data.
    if (!answer.isAdmitted)
        return exec::hasSmb4Boards() ? smb4Data({}, format) : olderData({}, {}, format);

    const base::EngineArrays &arrays = base::arrays();
    const int boards = exec::hasSmb4Boards() ? base::settings().SMB4_Boards : arrays.smbSetup.count();
    // A channel without a wired place on one of the boards has no data: Fields then gets an empty
    // Data member, Bytes none.
    const std::optional<devices::smb::Place> place = devices::smb::wiredPlace(answer.reply.Chan, boards);
    if (!place)
        return format == Fields ? Members{{"Data", {}}} : Members();
    if (exec::hasSmb4Boards())
        return smb4Data(answer.payload, format);
    // Ordinary and header scans have lists of their own. With the wrong one the bytes would be cut
    // up at the offsets of the other.
    const auto &table =
        answer.reply.request() == Request::SmbRawData ? arrays.smbSetup : arrays.smbHeaderSetup;
    return olderData(answer.payload, link::fieldsOf(table[place->board].Pos[place->position]), format);
}

Members rawData(const Answer &answer)
{
    // Without a readable format the bytes are sent unsplit.
    const int format = integerIn(answer.call.params.find("Format")).value_or(Bytes);
    Members members = dataIn(answer, format);
    // The format goes first and is also there beside an error text, so the client sees which one
    // was understood.
    members.insert(members.begin(), {"Format", format});
    return members;
}

void fillBytes(Call &call)
{
    const QByteArray data = call.params.bytes("Data", sizeof TAsSMBWriteBytes::Data);
    // The record has to go in before the data, as its own empty Data field would otherwise
    // overwrite the bytes.
    call.request.put(TAsSMBWriteBytes{byteIn(call.params, "RegAddr"), u8(data.size())});
    putBytes(call.request, offsetof(TAsSMBWriteBytes, Data), data);
}

TAsSMBGenericRead transferIn(Params &params, Range busType, bool isPlainI2c)
{
    // The option bit is removed from the given bus type, so that I2COption or the default below
    // decides about it alone.
    TAsSMBGenericRead transfer{byteIn(params, "BusAddr"), byteIn(params, "StartDataAddr"),
                               byteIn(params, "EndDataAddr"), byteIn(params, "NumOfBytes"),
                               u8(params.integer("BusType", busType) & ~plainI2cOption)};
    // An explicit I2COption wins, also with 0. Without it a write uses plain I2C and a read does
    // not.
    if (params.find("I2COption") ? params.integer("I2COption", {0, 1}) == 1 : isPlainI2c)
        transfer.BusType |= plainI2cOption;
    return transfer;
}

void fillWrite(Call &call)
{
    const QByteArray data = call.params.bytes("Data", sizeof TAsSMBGenericWrite::Data);
    // A write begins with the same fields as a read, so that record serves as its head and the
    // data follows at the offset of the write record. Any byte is accepted as bus type here, while
    // a read takes 1 to 4.
    TAsSMBGenericRead transfer = transferIn(call.params, anyByte, true);
    transfer.CheckSum = byteIn(call.params, "CheckSum");
    call.request.put(transfer);
    putBytes(call.request, offsetof(TAsSMBGenericWrite, Data), data);
}

Members written(const Answer &answer)
{
    // Looks at the first three bytes only, whatever the length of the reply. listChanged is
    // stricter about what it calls a failure.
    return okOrFail(!beginsWithZeros(answer));
}

void fillRead(Call &call)
{
    // The reply to this only tells that the read has begun; its result is fetched by a request of
    // its own, which readData translates.
    call.request.put(transferIn(call.params, busTypes, false));
}

Members readBegun(const Answer &answer)
{
    return okOrFail(answer.reply.Len >= shortestReadReply);
}

void withTimes(Call &call)
{
    call.request.Len = 1;
    // The byte is sent for all board types, though readData expects times in the reply only with
    // SMB4 boards.
    call.request.put(u8(1));
}

Members readData(const Answer &answer)
{
    if (answer.reply.Len < shortestReadReply)
        return okOrFail(false);
    Members members;
    auto read = answer.reply.get<TAsSMBGenericReadData>();
    if (exec::hasSmb4Boards()) {
        const auto timed = answer.reply.get<TAsSMBTimedReadData>();
        members = {{"RequestTime", timed.RequestTime_us},
                   {"ReplyTime", timed.ReplyTime_us},
                   {"RequestSize", timed.RequestSize}};
        // With SMB4 boards the times come first and the result is nested behind them. Read from
        // the start of the reply, as done above, the status and count would be taken from the
        // wrong bytes.
        read = timed.Read;
    }
    members.insert(members.end(), {{"Status", read.ClientStatus}, {"NumOfBytes", read.NumOfBytes}});
    // NumOfBytes is passed on as received, while the data ends with the record's own buffer even
    // if the count is larger.
    if (read.NumOfBytes > 0)
        members.push_back({"Data", byteArray(partOf(read.Data, 0, read.NumOfBytes))});
    return members;
}

Members setup(const Answer &answer)
{
    // An empty reply to an admitted request is a failure. A request that wasn't admitted passes
    // this test and gets the setup's members all the same.
    if (answer.isAdmitted && answer.reply.Len == 0)
        return okOrFail(false);
    const auto setup = answer.reply.get<TAsSMBPosSetup>();
    return {{"BusType", setup.BusType},
            {"DeviceAddr", setup.DeviceAddr},
            {"ClockFreqDivisor", setup.ClockFreqDivisor},
            {"BusLogicV", setup.BusLogicV},
            {"AccessDelay", setup.AccessDelay},
            {"PctOfMax", setup.PctOfMax},
            {"PctOfMaxHdr", setup.PctOfMaxHdr}};
}

void fillSetup(Call &call)
{
    constexpr Range logicVolts{0, 5}, delays{1, anyWord.max};
    Params &params = call.params;
    // The two percentages that setup reports can't be set by this request and keep the record's
    // defaults.
    call.request.put(TAsSMBPosSetup{.BusType = u8(params.integer("BusType", busTypes)),
                                    .DeviceAddr = byteIn(params, "DeviceAddr"),
                                    .ClockFreqDivisor = u16(params.integer("ClockFreqDivisor", anyWord)),
                                    .BusLogicV = params.number("BusLogicV", logicVolts),
                                    .AccessDelay = u16(params.integer("AccessDelay", delays))});
}

Members setupChanged(const Answer &answer)
{
    // Any content in the reply means success here.
    return okOrFail(answer.reply.Len != 0);
}

void fillIndex(Call &call)
{
    call.request.put(byteIn(call.params, "Index"));
}

Members entry(const Answer &answer)
{
    const auto entry = answer.reply.get<TSMBScanListEntry>();
    return {{"Index", entry.Index},
            {"dev_addrs", entry.dev_addrs},
            {"reg_addrs", entry.reg_addrs},
            {"Len", entry.Len},
            {"data_type", entry.data_type},
            {"ErrorVal", entry.ErrorVal},
            {"Designator", trimmedText(entry.Designator)},
            {"FormatType", entry.FormatType}};
}

void fillEntry(Call &call)
{
    constexpr Range formats{0, 13};
    Params &params = call.params;
    // These values are assigned by position, so they depend on the order of the fields in
    // TSMBScanListEntry. The device address is set by name below, because it alone may be left
    // out.
    TSMBScanListEntry entry{byteIn(params, "Index"), byteIn(params, "reg_addrs"), byteIn(params, "Len"),
                            byteIn(params, "data_type"), u16(params.integer("ErrorVal", anyWord))};
    // The text is converted to the ANSI code page for the record's fixed-size field; entry trims
    // it when reading it back.
    platform::setField(entry.Designator, platform::fromAnsi(params.text("Designator")));
    entry.FormatType = u16(params.integer("FormatType", formats));
    entry.dev_addrs = deviceIn(params, "dev_addrs");
    call.request.put(entry);
}

Members listChanged(const Answer &answer)
{
    constexpr int refusalLength = 3;
    // Only a reply of exactly three zero bytes is a refusal. A longer one may well begin with
    // zeros, for instance when it starts with index 0, and still counts as success.
    return okOrFail(!beginsWithZeros(answer) || answer.reply.Len != refusalLength);
}

Members entryWritten(const Answer &answer)
{
    // The outcome from listChanged is taken over as the second member, behind the index that the
    // reply begins with.
    return {{"Index", answer.reply.get<u8>()}, listChanged(answer).front()};
}

using enum Request;

// A row holds the request, what it is about, the function that fills the payload and the one that
// reads the reply. A null filler marks a request that takes no parameters of its own into its
// payload. A new request needs its row here to be translated.
constexpr Translation translations[] = {
    {SmbInfo, aboutChannel, nullptr, info},
    {SmbStopScanning, aboutChannel, nullptr, scanningSwitched},
    {SmbStartScanning, aboutChannel, nullptr, scanningSwitched},
    {SmbReadWord, aboutChannel, fillWord, word},
    {SmbScanList, aboutChannel, withDevices, scanList},
    {SmbRawData, aboutChannel, nullptr, rawData},
    {SmbHeaderScanList, aboutChannel, withDevices, scanList},
    {SmbHeaderRawData, aboutChannel, nullptr, rawData},
    {SmbWriteBytes, aboutChannel, fillBytes, written},
    {SmbGenericWrite, aboutChannel, fillWrite, written},
    {SmbGenericRead, aboutChannel, fillRead, readBegun},
    {SmbGenericReadData, aboutChannel, withTimes, readData},
    {SmbReadHeader, aboutChannel, nullptr, reportOk},
    {SmbGetSetup, aboutChannel, nullptr, setup},
    {SmbSetSetup, aboutChannel, fillSetup, setupChanged},
    {SmbReadEntry, aboutChannel, fillIndex, entry},
    {SmbWriteEntry, aboutChannel, fillEntry, entryWritten},
    {SmbClearList, aboutChannel, nullptr, listChanged},
    {SmbSaveList, aboutChannel, nullptr, listChanged},
    {SmbRefreshList, aboutChannel, nullptr, listChanged},
};

} // namespace

Translations batteryTranslations()
{
    return translations;
}

} // namespace engine::remote::json
