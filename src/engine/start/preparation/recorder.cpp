/*
 * Rebuilds the compiler's view of the channel that recorded a data file, from the blocks to which
 * the header of the last section points. Channel parameters and board are required; the settings
 * stay at their defaults until the caller fills them in.
 */
#include "engine/start/preparation/recorder.h"

#include "engine/start/files/datafile.h"
#include "records/layouts.h"

namespace engine::start {

using namespace records;

Result<CompileTarget> recorderOf(const DataFile &file)
{
    const Result<FileSection> last = file.lastSection();
    if (!last)
        return failure(last.error());
    const Result<QByteArray> channel = file.read(last->header.ChDataPtr, sizeof(ChParm));
    const Result<QByteArray> board = file.read(last->header.brdPtr, sizeof(BrdTypeStruct));
    if (!channel || !board)
        return failure(channel ? board.error() : channel.error());
    CompileTarget recorder;
    ChParmToVB(platform::valueAt<ChParm>(*channel), recorder.channel);
    BrdTypeToVB(platform::valueAt<BrdTypeStruct>(*board), recorder.board);
    // Without this block `ext` keeps its defaults, and the call still succeeds.
    if (const auto external = file.read(last->header.ExtPtr, sizeof(ExtParam))) // old files have none
        ExtParamToVB(platform::valueAt<ExtParam>(*external), recorder.ext);
    return recorder;
}

} // namespace engine::start
