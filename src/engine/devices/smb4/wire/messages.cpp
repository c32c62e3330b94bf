/*
 * Builds the commands for an SMB4 board and turns reply codes and position states into statuses
 * and texts. Each builder copies just the used start of a record into a TSMB4CMD, and datagramOf()
 * then puts the head in front of it.
 */
#include "engine/devices/smb4/wire/messages.h"

#include "platform/bytes.h"
#include "records/smartbattery/smb4fields.h"

namespace engine::devices::smb4 {
namespace {

using platform::bytesOf;

// The bytes ahead of the data: a read sends these alone, a write these and its data.
constexpr qsizetype transferHead = offsetof(TSMB4ReadWriteParams, Data);

} // namespace

QString stateText(PositionState state)
{
    // Indexed by the number of the state, so the order must stay that of PositionState.
    constexpr const char *texts[] = {"Idle",
                                     "Scanlist sent",
                                     "Scanning",
                                     "Header scanlist sent",
                                     "Scanlist sent waiting",
                                     "Header scanned successfully",
                                     "Scan stopped",
                                     "Scan start sent",
                                     "Read requested",
                                     "No server",
                                     "Server booting",
                                     "Client booting",
                                     "No client"};
    return std::size_t(state) < std::size(texts) ? texts[std::size_t(state)] : "Unknown";
}

quint8 statusAfterReply(quint8 code, quint8 before)
{
    using namespace RequestStatus;
    constexpr quint8 done = 100, firstModuleError = 105;
    if (code == done)
        return Done;
    // The module's own error follows from the code: 105 becomes 5, and 255 becomes 155.
    if (code >= firstModuleError)
        return quint8(code - done);
    if (code != 0 && code != 10)
        return BadReply;
    // Codes 0 and 10 don't replace a time-out that was already noted.
    if (before == Overdue || before == Unanswered)
        return before;
    return code == 0 ? ReplyCode0 : ReplyCode10;
}

TSMB4CMD scanListCommand(int position, const TSMB4PosSettings &list)
{
    // The list is cut after its last used entry.
    const auto size = qsizetype(offsetof(TSMB4PosSettings, ScanList)
                                + std::size_t(records::fieldCount(list)) * sizeof(records::TSMB4ScanEntry));
    return {quint16(position), MessageType::ScanList, bytesOf(list).first(size).toByteArray()};
}

TSMB4CMD readCommand(int position, const TSMB4ReadWriteParams &read)
{
    return {quint16(position), MessageType::Read, bytesOf(read).first(transferHead).toByteArray()};
}

TSMB4CMD writeCommand(int position, const TSMB4ReadWriteParams &write)
{
    // left() stops at the end of the record if NumOfBytes is larger than what follows the head.
    return {quint16(position), MessageType::Write,
            bytesOf(write).toByteArray().left(transferHead + write.NumOfBytes)};
}

QByteArray datagramOf(const TSMB4CMD &command)
{
    // The size in the head counts the data without the head itself.
    return bytesOf(TLanMsg{command.Position, command.CMD, quint16(command.Data.size())}).toByteArray()
           + command.Data;
}

} // namespace engine::devices::smb4
