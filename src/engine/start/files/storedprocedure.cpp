#include "engine/start/files/storedprocedure.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/start/files/testfile.h"
#include "platform/file.h"

namespace engine::start {
namespace {

using namespace records;
using platform::File;

constexpr qsizetype prefixSize = stepTablePrefix * sizeof(dlAlgParam);

tl::unexpected<QString> damaged(const File &file)
{
    return failure(QString("The data file \"%1\" does not hold a complete procedure.").arg(file.path()));
}

Result<QByteArray> readExactly(const File &file, FilePointer pointer, qint64 size)
{
    if (pointer < 1)
        return damaged(file);
    Result<QByteArray> bytes = file.readAt(pointer - 1, size);
    return bytes && bytes->size() != size ? damaged(file) : bytes;
}

Result<chInfoType> lastStatus(const File &file, const HeaderType &header)
{
    const Result<qint64> size = file.size();
    if (!size)
        return failure(size.error());
    constexpr qint64 recordSize = sizeof(dtType);
    const qint64 first = qint64(header.dataPtr) - 1;
    for (qint64 index = (*size - first) / recordSize - 1; first >= 0 && index >= 0; --index) {
        const auto status = file.recordAt<chInfoType>(first + index * recordSize + offsetof(dtType, chInfo));
        if (!status || !(status->RF1 & extensionChunkBit))
            return status;
    }
    return damaged(file);
}

Result<StoredProcedure> readSection(const File &file, const HeaderType &header)
{
    // More than that would overwrite what follows the tables in the board's memory.
    const qsizetype endAreaSize = header.testEndRec * sizeof(dlERParam);
    if (header.testAlgRec != stepTablePrefix + stepSlots
        || endAreaSize > maxEndAreaSize + qsizetype(sizeof(dlERParam)))
        return damaged(file);

    StoredProcedure procedure;
    return readExactly(file, header.testAlgPtr, header.testAlgRec * sizeof(dlAlgParam) + prefixSize)
        .and_then([&](const QByteArray &steps) {
            procedure.stepTable = steps;
            return readExactly(file, header.testEndPtr, endAreaSize);
        })
        .and_then([&](const QByteArray &ends) {
            procedure.endArea = ends;
            return lastStatus(file, header);
        })
        .map([&](const chInfoType &status) {
            procedure.lastStatus = status;
            return procedure;
        });
}

} // namespace

QByteArrayView StoredProcedure::steps() const
{
    return QByteArrayView(stepTable).sliced(prefixSize, stepSlots * sizeof(dlAlgParam));
}

Result<StoredProcedure> readStoredProcedure(int channel)
{
    const Result<std::optional<File>> opened = base::openActiveDataFile(channel);
    if (!opened)
        return failure(opened.error());
    if (!*opened)
        return failure(QString("Channel %1 has no active data file.").arg(channel + 1));

    const qint64 offset = std::max<FilePointer>(base::shared().positions[channel].HdrPtr, 1) - 1;
    const File &file = **opened;
    return file.recordAt<HeaderType>(offset).and_then(
        [&](const HeaderType &header) { return readSection(file, header); });
}

bool IsEmptyStepSlot(const dlAlgParam &step)
{
    return std::ranges::all_of(platform::bytesOf(step), [](char byte) { return byte == emptySlotByte; });
}

void storeCompiledProcedure(int channel, const StoredProcedure &procedure)
{
    constexpr qsizetype conditionSize = sizeof(dlERParam);
    const auto steps = platform::valueAt<std::array<dlAlgParam, stepSlots>>(procedure.steps());
    base::ClearChanProc(channel);
    for (int index = 0; index < stepSlots; ++index) {
        const dlAlgParam &step = steps[index];
        base::PutCompiledStep(channel, index, step);
        if (IsEmptyStepSlot(step) || index + 1 == stepSlots)
            break;
        if ((step.SType & modeCodeMask) == emptySlotByte)
            continue;
        for (int number = 0; number < (steps[index + 1].EndPtr - step.EndPtr) / conditionSize; ++number) {
            base::PutCompiledEndCond(
                channel, index, number,
                platform::valueAt<dlERParam>(procedure.endArea, step.EndPtr + number * conditionSize));
        }
    }
}

} // namespace engine::start
