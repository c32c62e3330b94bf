/*
 * Fetches values from a channel's active data file, either as results or into the shared state of
 * the channel. Position, extension and tare data are found through pointers in the first header,
 * which `withFirstHeader` supplies, while the last status comes from the end of the file. The two
 * lookups through `base::lookIntoActiveDataFile` read at fixed offsets and skip the checks of
 * `DataFile`.
 */
#include "engine/start/files/readback.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/start/files/datafile.h"
#include "engine/start/files/section/initialdata.h"
#include "platform/texts/text.h"
#include "records/initialdata.h"
#include "records/position.h"
#include "records/positionext.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using platform::valueAt;

Result<void> withFirstHeader(int channel, const auto &use)
{
    return DataFile::ofChannel(channel).and_then([&](const DataFile &file) {
        return file.sectionAt(firstHeader).and_then([&](const FileSection &first) -> Result<void> {
            return use(file, first.header);
        });
    });
}

// Copies field by field, so that the rest of the channel's position, such as `HdrPtr` and
// `DataFileName`, stays as it is.
void takeOver(VBPositionData &position, const PositionData &stored)
{
    position.Mass = stored.Mass;
    position.Volume = stored.Volume;
    position.Area = stored.Area;
    position.CrateVal = stored.CrateVal;
    position.Vrate = stored.Vrate;
    position.Rrate = stored.Rrate;
    position.Erate = stored.Erate;
    position.Irate = stored.Irate;
    position.Prate = stored.Prate;
    position.VGain = stored.VGain;
    position.AbsTRepAlign = stored.AbsTRepAlign;
    position.SmartBatteryFlags = stored.SmartBatteryFlags;
}

void takeOver(VBPositionDataExt &extension, const PositionDataExt &stored)
{
    extension.ParallelR = stored.ParallelR;
    extension.VDivHiR = stored.VDivHiR;
    extension.VDivLoR = stored.VDivLoR;
}

} // namespace

Result<chInfoType> ReadLastDataRecord(int channel)
{
    return DataFile::ofChannel(channel).and_then(&DataFile::lastRecord).map([](const PlacedRecord &last) {
        return last.record.chInfo;
    });
}

Result<float> ReadDataFileHeaderValue(int channel)
{
    if (platform::trimmedText(shared().positions[channel].DataFileName).isEmpty())
        return 0.0f;
    return base::lookIntoActiveDataFile(channel).and_then([](const std::optional<platform::File> &file) {
        // No file gives 0 as a success, but a failed read is passed on as an error.
        return file ? file->recordAt<float>(impedanceOffset) : 0.0f;
    });
}

int auxInputsAtStart(int channel)
{
    const auto file = base::lookIntoActiveDataFile(channel);
    // The first header begins at offset 0, so the field's offset in the struct is also its offset
    // in the file. A failed lookup, no file and a failed read all give 0.
    return file && *file ? (*file)->recordAt<u16>(offsetof(HeaderType, aiRec)).value_or(0) : 0;
}

Result<void> LoadPositionFromFile(int channel)
{
    return withFirstHeader(channel, [&](const DataFile &file, const HeaderType &header) {
        return file.read(header.PosDataPtr, sizeof(PositionData))
            .and_then([&](const QByteArray &bytes) {
                // Taken over before the extension is read, so an error from there leaves these
                // values already changed.
                takeOver(shared().positions[channel], valueAt<PositionData>(bytes));
                return file.read(header.PosExtDataPtr, sizeof(PositionDataExt));
            })
            .map([&](const QByteArray &bytes) {
                takeOver(shared().positionExts[channel], valueAt<PositionDataExt>(bytes));
            });
    });
}

Result<void> RestoreInitialTareData(int channel)
{
    if (base::settings().Initialization_Screen != tareKind)
        return {};
    return withFirstHeader(channel, [&](const DataFile &file, const HeaderType &header) -> Result<void> {
        TInitial10Data &tare = base::arrays().initialData[channel].Initial10Data;
        if (header.AddInitDataPtr <= 0 || header.AddInitDataLen <= 0) {
            // Without stored tare data the values are cleared, so none from an earlier test
            // remain, but the type and subtype are kept.
            tare = {.InitDataType = tare.InitDataType, .InitDataSubType = tare.InitDataSubType};
            return {};
        }
        // The stored length may differ from the struct's. If 40 bytes were stored for a struct of
        // 60, the first 40 would be replaced and the other 20 would stay; a longer block is cut to
        // the struct.
        return file.read(header.AddInitDataPtr, std::min<qint64>(header.AddInitDataLen + 0, sizeof tare))
            .map([&](const QByteArray &bytes) {
                std::ranges::copy(bytes, platform::writableBytesOf(tare).begin());
            });
    });
}

} // namespace engine::start
