/*
 * Finds the data of a smart-battery board and position in the engine's arrays, and the channel
 * wired to it. Over the whole system, boards are numbered with the channel controllers first, then
 * the auxiliary boards, then these. Setup, status and raw data lie in parallel arrays under the
 * same board and position.
 */
#include "engine/link/smartbattery/boards.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "records/position.h"
#include "records/system.h"

namespace engine::link {
namespace {

// The plain array is wrapped in a checked span, so that a wrong position throws instead of
// reaching past the board's data.
auto &positionOf(auto &board, int position)
{
    return base::Checked<std::span<std::remove_reference_t<decltype(board.Pos[0])>>>(board.Pos)[position];
}

} // namespace

// With 4 channel boards and 2 auxiliary boards, smart-battery board 1 has the number 7.
int boardNumberOfSmb(int smbBoard)
{
    return base::settings().Channel_Controller_Boards + base::settings().Auxiliary_Input_Boards + smbBoard;
}

// Negative for a channel or auxiliary board; the caller has to test for that.
int smbIndexOf(int board)
{
    return board - boardNumberOfSmb(0);
}

int smbGeneration(int smbBoard)
{
    const records::TSystemRecord &system = base::settings();
    if (!base::arrays().smbSetup.has(smbBoard))
        return 0;
    // Generations follow one another in the numbering. With 2 boards of the first and 1 of the
    // second, boards 0 and 1 give 1, board 2 gives 2 and board 3 gives 3.
    return 1 + (smbBoard >= system.Smart_Battery_Boards)
           + (smbBoard >= system.Smart_Battery_Boards + system.SMB2_Boards);
}

records::TSMBPosSettings &smbSetupOf(int smbBoard, int position)
{
    return positionOf(base::arrays().smbSetup[smbBoard], position);
}

records::TSMBPosStatus &smbStatusOf(int smbBoard, int position)
{
    return positionOf(base::arrays().smbStatus[smbBoard], position);
}

records::TSMBhdr &smbRawDataOf(int smbBoard, int position)
{
    return positionOf(base::arrays().smbRawData[smbBoard], position);
}

// A view into the setup, which must outlive it. The count is limited to the size that the list can
// have.
std::span<const records::TSMBField> fieldsOf(const records::TSMBPosSettings &setup)
{
    return std::span(setup.Pos).first(std::min<std::size_t>(setup.num_of_fields, records::smbMaxFields));
}

std::optional<int> channelOnSmbPosition(int smbBoard, int position)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const records::VBPositionData &wiring = base::shared().positions[channel];
        // SMBbrd counts from 1 but SMBpos from 0. A board of -1 would match channels whose SMBbrd
        // is 0, so smbBoard must not be negative.
        if (wiring.SMBbrd == smbBoard + 1 && wiring.SMBpos == position)
            return channel;
    }
    return std::nullopt;
}

bool SmbPositionInUse(int smbBoard, int position)
{
    return channelOnSmbPosition(smbBoard, position).has_value();
}

} // namespace engine::link
