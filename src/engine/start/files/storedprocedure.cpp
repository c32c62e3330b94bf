/*
 * Reads a compiled procedure back from a channel's data file and puts it into the procedure store
 * step by step. readStoredProcedure first makes sure that the file belongs to the present test,
 * then reads the tables of the current section and enters the kept set points.
 * readSectionProcedure reads any section just as it was compiled, which the comparison of set
 * points needs. storeCompiledProcedure takes the result apart into steps and their end conditions.
 */
#include "engine/start/files/storedprocedure.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/start/compiler/compiler.h"
#include "engine/start/files/setpoints.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"
#include "records/position.h"

namespace engine::start {
namespace {

using namespace records;

// In bytes: the empty steps that stand before the first real one.
constexpr qsizetype prefixSize = stepTablePrefix * sizeof(dlAlgParam);

// More would overwrite what follows the tables in the board's memory.
bool fitsOnBoard(const HeaderType &header)
{
    const qsizetype limit = boardsHoldOneStep() ? maxPcEndAreaSize : maxEndAreaSize;
    // The step table has one fixed size. The closing condition is counted in testEndRec but not
    // held against the limit, so 21 records are measured as 20.
    return header.testAlgRec == stepTablePrefix + stepSlots
           && (header.testEndRec - 1) * qsizetype(sizeof(dlERParam)) <= limit;
}

// Who puts back a lost file may take one of an earlier test with the same name.
Result<void> checkIsOfPresentTest(int channel, const DataFile &file, const FileSection &section)
{
    const Result<QByteArray> position = file.read(section.header.PosDataPtr, sizeof(PositionData));
    if (!position) // older programs wrote none
        return {};
    const QString ofFile = platform::trimmedText(platform::valueAt<PositionData>(*position).datestart);
    const QString ofTest = platform::trimmedText(base::shared().positions[channel].datestart);
    // Only two dates that are both present and differ refuse the file; a blank one proves nothing.
    if (ofFile.isEmpty() || ofTest.isEmpty() || ofFile == ofTest)
        return {};
    return failure(
        QString("The data file \"%1\" is that of another test, which began on %2. Put the one of "
                "this test in its place, which began on %3.")
            .arg(file.file().path(), platform::startDateText(ofFile), platform::startDateText(ofTest)));
}

bool IsEmptyStepSlot(const dlAlgParam &step)
{
    // A slot is empty only if each of its bytes has the filler value. A single other byte makes it
    // a step.
    return std::ranges::all_of(platform::bytesOf(step), [](char byte) { return byte == emptySlotByte; });
}

} // namespace

bool boardsHoldOneStep()
{
    // These two system types get maxPcEndAreaSize as the limit of their end area in fitsOnBoard,
    // the others maxEndAreaSize.
    return base::settings().SystemType == 1 || base::settings().SystemType == 2;
}

QByteArrayView StoredProcedure::steps() const
{
    // A view into stepTable, so it is valid only while the procedure lives and its table isn't
    // changed. The table must hold the prefix and all slots.
    return QByteArrayView(stepTable).sliced(prefixSize, stepSlots * sizeof(dlAlgParam));
}

Result<StoredProcedure> readSectionProcedure(const DataFile &file, const FileSection &section)
{
    const HeaderType &header = section.header;
    // Checked before anything is read, so that wrong counts in the header don't decide how much is
    // fetched.
    if (!fitsOnBoard(header))
        return failure(
            QString("The data file \"%1\" does not hold a complete procedure.").arg(file.file().path()));

    return file.read(header.testAlgPtr, header.testAlgRec * sizeof(dlAlgParam) + prefixSize)
        .and_then([&](const QByteArray &steps) {
            return file.read(header.testEndPtr, header.testEndRec * sizeof(dlERParam))
                .map([&](const QByteArray &ends) {
                    return StoredProcedure{steps, ends};
                });
        });
}

Result<StoredProcedure> readStoredProcedure(int channel)
{
    Result<StoredProcedure> procedure = DataFile::ofChannel(channel).and_then([&](const DataFile &file) {
        return file.currentSection().and_then([&](const FileSection &section) {
            // The date is compared first, so that a file of another test is reported as such, and
            // not by whatever its tables hold.
            return checkIsOfPresentTest(channel, file, section).and_then([&] {
                return readSectionProcedure(file, section);
            });
        });
    });
    // The result may thus differ from the file: limits set during the test replace the compiled
    // ones. A failed read is passed on untouched.
    if (procedure)
        enterSetPoints(channel, *procedure);
    return procedure;
}

void storeCompiledProcedure(int channel, const StoredProcedure &procedure)
{
    constexpr qsizetype conditionSize = sizeof(dlERParam);
    const auto steps = platform::valueAt<std::array<dlAlgParam, stepSlots>>(procedure.steps());
    // Needed because the loop ends at the first empty slot; steps of a longer procedure before
    // this one would otherwise remain behind it.
    base::ClearChanProc(channel);
    for (int index = 0; index < stepSlots; ++index) {
        const dlAlgParam &step = steps[index];
        base::PutCompiledStep(channel, index, step);
        // The empty slot itself has been put by now and marks the end. The last slot stops here
        // too, since the count below needs the slot after it.
        if (IsEmptyStepSlot(step) || index + 1 == stepSlots)
            break;
        // A step with this mode code is stored, but without end conditions.
        if ((step.SType & modeCodeMask) == emptySlotByte)
            continue;
        // EndPtr is a byte offset into the end area, and a step's conditions reach up to those of
        // the next. With conditions of 16 bytes, offsets 32 and 80 give 3, at 32, 48 and 64; equal
        // offsets give none.
        for (int number = 0; number < (steps[index + 1].EndPtr - step.EndPtr) / conditionSize; ++number) {
            base::PutCompiledEndCond(
                channel, index, number,
                platform::valueAt<dlERParam>(procedure.endArea, step.EndPtr + number * conditionSize));
        }
    }
}

} // namespace engine::start
