/*
 * Opens the two shared blocks and hands out references to one chamber's record in either of them.
 * Callers count chambers from 1 while the arrays start at 0, so both accessors go through one
 * template that checks the number and shifts it.
 */
#include "chamber/share/chambershare.h"

#include "platform/checked.h"

namespace chamber {
namespace {

using namespace records;

template<typename Record>
Record &recordIn(const platform::SharedMemory &block, int chamber)
{
    // Checked ahead of the cast, which knows no bounds: chamber 0 would reach index -1.
    if (!ChamberShare::has(chamber))
        platform::throwBadIndex(chamber - 1, sharedChambers);
    return reinterpret_cast<Record *>(block.bytes().data())[chamber - 1];
}

} // namespace

QString controllerLock(std::optional<int> instance)
{
    return instance ? QString("%1_%2").arg(evControllerLock).arg(*instance) : QString(evControllerLock);
}

Result<ChamberShare> ChamberShare::open()
{
    const auto data = platform::SharedMemory::open(evShareName, sharedChambers * sizeof(TEVShareRec));
    const auto ext = platform::SharedMemory::open(evShareExtName, sharedChambers * sizeof(TEVShareExtRec));
    // When both blocks fail, the error of the first is told.
    if (!data || !ext)
        return failure("The chambers can't be served. " + (data ? ext.error() : data.error()));

    ChamberShare share;
    share.EVShareData = *data;
    share.EVShareDataEXT = *ext;
    return share;
}

TEVShareRec &ChamberShare::record(int chamber) const
{
    return recordIn<TEVShareRec>(EVShareData, chamber);
}

TEVShareExtRec &ChamberShare::extension(int chamber) const
{
    return recordIn<TEVShareExtRec>(EVShareDataEXT, chamber);
}

} // namespace chamber
