/*
 * Collects a channel's readings for user expressions and libraries, one part at a time as the
 * caller asks. Measurements come from measureChannel and auxiliary values from the channel's
 * assignments. Smart-battery data is handed over as bytes together with descriptors that give each
 * field's register, offset and length. These bytes come either from module scans, which are packed
 * first, or from the engine's arrays, which are copied as they stand.
 */
#include "engine/link/readings/channelreadings.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/wire/frame.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/readings.h"
#include "records/system.h"

namespace engine::link {
namespace {

using namespace records;
using base::shared;

// The last offset at which a packed field may still start.
constexpr int lastFieldOffset = 500;
constexpr int fieldHeadSize = 3; // device, register and length, before a field's data in a module's scan
constexpr int copiedBytesOfOlderBoards = 511;

// Gives 0 for an input that isn't there, also for the -1 that follows from an unassigned index.
// The remainder is taken before the division, so the panel is counted within the board.
u16 panelKindOf(int input)
{
    const int board = input / auxInputsPerBoard;
    if (input < 0 || !shared().auxBoards.has(board))
        return 0;
    return shared().auxBoards[board].Panel[input % auxInputsPerBoard / auxInputsPerPanel].Kind;
}

AuxReadings auxReadingsOf(int channel)
{
    AuxReadings aux{};
    // Names beyond the channel's inputs keep this text, while their values, numbers and kinds stay
    // 0.
    std::ranges::fill(aux.Name, Text8<3>{'N', '/', 'A'});
    // Inputs beyond the capacity of the record are left out.
    for (int index = 0; index < std::min(ChannelAuxCount(channel), AuxReadings::capacity); ++index) {
        const int number = AuxAssignmentAbsAuxPos(channel, index);
        aux.Value[index] = GetAuxValueRel(channel, index);
        aux.Number[index] = u8(number);
        aux.PanelKind[index] = panelKindOf(number - 1);
        platform::setField(aux.Name[index], AuxInputName(channel, index), '\0');
    }
    return aux;
}

// Puts the fields without their heads one behind the other. The list ends before a field that doesn't fit.
void packModuleScan(const neighbours::SMB4Scan &scan, TSMBhdr &data, SMBDescriptors &descriptors)
{
    const auto &raw = scan.data.RawData;
    int offset = 0;
    for (int index = 0; index < std::min(+scan.settings.num_fields, smbMaxFields); ++index) {
        const TSMB4ScanEntry field = scan.settings.ScanList[index];
        // The data of a field with data_offset 10 starts at byte 13 of the scan, behind its head.
        const int source = field.data_offset + fieldHeadSize;
        // Ends the whole list instead of skipping one field. The fields packed so far stay valid,
        // and the descriptors after them keep what the caller put there, here zeros.
        if (offset > lastFieldOffset || offset + field.storage_space > std::ssize(data)
            || source + field.storage_space > std::ssize(raw))
            return;
        // The offset is that in the packed data, not in the scan. Fields of 2 and 4 bytes at
        // data_offset 0 and 5 are read from 3 and 8 and land at 0 and 2; a third would start at 6.
        descriptors[index] = {u8(field.reg_addrs), u16(offset), u8(field.storage_space)};
        std::copy_n(raw.begin() + source, field.storage_space, data.begin() + offset);
        offset += field.storage_space;
    }
}

// For boards whose raw data is copied unpacked: the offsets of the setup remain right, so they are
// taken over.
void describe(const TSMBPosSettings &setup, SMBDescriptors &descriptors)
{
    for (int index = 0; index < std::min(+setup.num_of_fields, smbMaxFields); ++index) {
        const TSMBField &field = setup.Pos[index];
        descriptors[index] = {field.Register, u16(field.RawOffset), field.ByteCount};
    }
}

SMBReadings smartBatteryReadingsOf(int channel)
{
    const base::EngineArrays &arrays = base::arrays();
    // SMBbrd counts from 1, so a channel without a board comes to -1 here and gets empty readings
    // below.
    const int board = shared().positions[channel].SMBbrd - 1;
    const int position = shared().positions[channel].SMBpos;
    const int moduleBoards = base::settings().SMB4_Boards;
    SMBReadings smb{};
    if (board < 0 || board >= arrays.smbSetup.count() + moduleBoards || position >= smbPositionsPerBoard
        || hasWideBoards())
        return smb;
    // One such board in the system is enough for all positions to be asked of the devices; the
    // engine's arrays are then not read.
    if (moduleBoards != 0) {
        packModuleScan(neighbours::devices().GetPosStatus(board, position), smb.ScanData, smb.ScanFields);
        packModuleScan(neighbours::devices().GetPosHdrStatus(board, position), smb.HeaderData,
                       smb.HeaderFields);
        return smb;
    }
    std::copy_n(arrays.smbRawData[board].Pos[position].begin(), copiedBytesOfOlderBoards,
                smb.ScanData.begin());
    std::copy_n(arrays.smbStatus[board].Pos[position].HeaderData.begin(), copiedBytesOfOlderBoards,
                smb.HeaderData.begin());
    // The setup's offsets refer to the bytes copied above, so data and descriptors must come from
    // the same board and position.
    describe(arrays.smbSetup[board].Pos[position], smb.ScanFields);
    describe(arrays.smbHeaderSetup[board].Pos[position], smb.HeaderFields);
    return smb;
}

} // namespace

void GetExpressionVariable(int channel, const VBchInfoType &status, ChannelReadings &readings,
                           ReadingParts parts, ChannelScales *scales)
{
    if (parts.measurements)
        readings.Measured = measureChannel(channel, status);
    // The scales are written only along with the measurements. The one full scale fills both of
    // the last two members, and is 0 for an idle channel.
    if (parts.measurements && scales) {
        const float fullScale = measuredFullScale(channel, status);
        *scales = {shared().chParms[channel].maxV, shared().chParms[channel].minV, fullScale, fullScale};
    }
    if (parts.auxiliary)
        readings.Aux = auxReadingsOf(channel);
    if (parts.smartBattery)
        readings.SMB = smartBatteryReadingsOf(channel);
}

} // namespace engine::link
