/*
 * Turns the controller's reply to a firing into a record and writes it into the space that the
 * header of the channel's data file sets aside for it. The measured volts and amps pass through
 * the supply's calibration lines on the way.
 */
#include "engine/dialogs/firing/pulserecord.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/stores/disksync.h"
#include "records/dataheader.h"
#include "records/vocabulary.h"

namespace engine::dialogs::firing {

using platform::File;
using records::HeaderType;
using records::TSpecial_GUI_Data05;

TSpecial_GUI_Data05 pulseRecord(const ControllerReply &reply, const SupplyKind &supply,
                                const SupplyCalibration &calibration)
{
    const SupplyOutput measured = reply.measured(supply);
    TSpecial_GUI_Data05 record{.PS_Type = supply.PS_Type,
                               .PS_volts = float(calibration.V.at(measured.volts)),
                               .PS_amps = float(calibration.I.at(measured.amps)),
                               .fire_PW = reply.fire_PW};
    std::ranges::copy(reply.data, record.data);
    return record;
}

Result<void> storePulseRecord(int channel, const TSpecial_GUI_Data05 &record)
{
    const QString path = base::findActiveDataFile(channel);
    if (path.isEmpty())
        return failure("The channel has no active data file.");
    // Comes before the file is opened here, so that the engine doesn't hold it open at the same
    // time.
    FlushCloseDataFile(qint16(channel), base::closeDataFile);
    Result<File> file = File::open(path, File::Mode::Update);
    const Result<HeaderType> header =
        file.and_then([](const File &open) { return open.recordAt<HeaderType>(0); });
    if (!header)
        return failure(header.error());

    constexpr qint64 size = sizeof record;
    // The header counts bytes from 1: a pointer of 1025 means offset 1024. A pointer of 0 gives
    // -1, which ends below without an error.
    const qint64 offset = qint64(header->Special_GUI_DataPtr) - 1;
    if (header->Special_GUI != records::TwoFiringSupplies || header->Special_GUI_DataLen != size
        || offset < 0)
        return {};
    // The record may neither overlap the header nor reach past the end of the file. A size that
    // can't be read counts as 0 and so fails here too.
    if (offset < qint64(sizeof(HeaderType)) || offset + size > file->size().value_or(0))
        return failure("The header of " + path + " is damaged.");
    return file->writeAt(offset, platform::bytesOf(record)).map([&] {
        base::syncLater(std::make_shared<File>(std::move(*file)), channel);
    });
}

} // namespace engine::dialogs::firing
