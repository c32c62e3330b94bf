/*
 * Builds the messages that bring a channel's calibration to its board. calibrationRequests puts
 * them together: the calibration block goes to every board, and a table or the constants follow
 * only where the system type calls for them. The optional builders return nothing for other
 * boards, so the choice of board is made in them and not by the caller.
 */
#include "boards/calibration.h"

#include "platform/oneof.h"
#include "records/boardmessage.h"
#include "records/channel.h"

namespace boards {
namespace {

using metrology::CalibrationSource, metrology::CalTable;
using platform::isOneOf;

Place placeOf(const CalibrationSource &source)
{
    return {source.systemType, source.ext.BrdNr, source.ext.BrdPos};
}

} // namespace

MsgType calibrationRequest(const CalibrationSource &source, CalMessageType type)
{
    // The length leaves out one 16-bit word of the structure.
    constexpr quint16 length = sizeof(records::CalTx) - sizeof(quint16);
    constexpr int firstBlockAddress = 0xE000;
    records::MdlParam block = BuildCalMessage(source);
    block.cal.MessageType = quint8(type);

    MsgType message = channelRequest(placeOf(source), ChannelCommand::Calibration);
    message.NormMsg.MsgLen = length;
    message.NormMsg.ProgBrd.Len = length;
    // Blocks lie one behind the other by position on the board: position 0 begins at 0xE000,
    // position 2 two block sizes further on.
    message.NormMsg.ProgBrd.StartAddr = quint16(firstBlockAddress + sizeof block * source.ext.BrdPos);
    if (hasWideBoards(source.systemType))
        put<std::array<quint8, 2>>(message, parametersOffset, {quint8(source.ext.BrdPos), 'V'});
    message.CalMsg.Msg = block;
    return message;
}

MsgType calTableRequest(const Place &place, const CalTable &table)
{
    constexpr int frameLength = 256, headerSize = 17;
    constexpr quint8 tableSubCommand = 96;
    MsgType message = channelRequest(place, ChannelCommand::ReadSegment);
    setLengths(message, frameLength, headerSize);
    put<quint8>(message, parametersOffset, tableSubCommand);
    // The table follows directly behind the one byte of the subcommand.
    put<CalTable>(message, parametersOffset + 1, table);
    return message;
}

std::optional<MsgType> calTableRequest(const CalibrationSource &source)
{
    // Types 4 and 5 get the marked form of the table, types 6 and 7 the plain one. Swapping them
    // would send a board the other kind's table.
    if (isOneOf(source.systemType, 4, 5))
        return calTableRequest(placeOf(source), metrology::markedCalTable(source.channel));
    if (isOneOf(source.systemType, 6, 7))
        return calTableRequest(placeOf(source), metrology::calTable(source.channel));
    return std::nullopt;
}

std::optional<MsgType> calConstantsRequest(const CalibrationSource &source)
{
    if (!isSecondGeneration(source.systemType, source.board))
        return std::nullopt;
    MsgType message = channelRequest(placeOf(source), ChannelCommand::CalibrationConstants);
    putBytes(message, parametersOffset, platform::bytesOf(metrology::calConstants(source.channel)));
    return message;
}

std::vector<MsgType> calibrationRequests(const CalibrationSource &source)
{
    // The load message always comes first. A board of type 4 gets two messages, load and table;
    // one of type 0 gets the constants as its second if it is of the second generation, and
    // otherwise the load alone. No board gets both extras, as their system types don't overlap.
    std::vector<MsgType> requests{calibrationRequest(source, CalMessageType::Load)};
    for (const auto &further : {calTableRequest(source), calConstantsRequest(source)}) {
        if (further)
            requests.push_back(*further);
    }
    return requests;
}

bool isSecondGeneration(int systemType, const records::TVBBrdTypeStruct &board)
{
    constexpr int secondGenerationRange = 4; // of SpecialRange
    // Either sign is enough: a nonzero activeChan, or the special range 4. On any other system
    // type both are ignored.
    return systemType == 0 && (board.activeChan != 0 || board.SpecialRange == secondGenerationRange);
}

} // namespace boards
