/*
 * Reads the tail of a data file backwards, record by record, until enough data points are found,
 * and turns them into values for display. The scales come from the last section's header, and the
 * mode of the last charge or discharge is carried along from the oldest point to the newest,
 * because a record that moves no charge is valued by the one before it. A failure to open or read
 * ends the whole reading with that error, not with a shorter list.
 */
#include "frontend/start/archive/lastrecords.h"

#include "formats/datafile/lastflow.h"
#include "frontend/startup/values/conversions.h"
#include "records/dataheader.h"
#include "records/vocabulary.h"

#include <deque>

namespace frontend::start {
namespace {

using namespace records;

// The mode decides where it has letters of its own. Otherwise the flags are asked, and then RF2:
// 192 gives S, 193 gives O and the rest P.
QString modeLettersOf(const chInfoType &record)
{
    using enum Mode;
    constexpr u8 analyzerFlag = 4, startCode = 192, endCode = 193;
    static const std::map<Mode, QString> letters = {
        {Charge, "C"},          {Discharge, "D"},          {Rest, "R"},
        {ExternalCharge, "EC"}, {ExternalDischarge, "ED"}, {PulseCharge, "PC"},
        {PulseDischarge, "PD"}, {DigitalOutput, "DIG"},    {ScanCharge, "SC"},
        {ScanDischarge, "SD"},  {Analyzer, "ACR"}};
    // RF1 carries other bits as well, such as the one that marks an extension chunk, so the mode
    // is compared without them.
    const auto mode = Mode(record.RF1 & modeCodeMask);
    if (letters.contains(mode))
        return letters.at(mode);
    if (mode == NeedsPc && record.Flags1 == analyzerFlag)
        return "EDA";
    return record.RF2 == startCode ? "S" : record.RF2 == endCode ? "O" : "P";
}

// `lastFlow` is the mode of the last charge or discharge up to this record.
ListedRecord listed(const dtType &point, const SectionScales &scales, Mode lastFlow)
{
    using enum Mode;
    const chInfoType record = point.chInfo;
    const ChParm channel = scales.channel;
    const auto mode = Mode(record.RF1 & modeCodeMask);
    const Mode counted = countedMode(mode, lastFlow);
    // A mode that moves no charge is scaled as a discharge.
    const auto fullScaleIn = [&](Mode each) {
        return fullScaleCurrent(movesCharge(each) ? each : Discharge, record.MRBstate, scales);
    };
    // The range test relies on the order of the enumerators from Charge to ExternalDischarge. A
    // record in another mode shows a current of 0, whatever its raw value.
    const bool hasCurrent =
        (mode >= Charge && mode <= ExternalDischarge) || mode == ScanCharge || mode == ScanDischarge;
    return {valuesOf(record, scales, counted, fullScaleIn(counted)),
            record.Rec_Number,
            hasCurrent ? RawToValue(record.current, fullScaleIn(mode)) : 0,
            RawToValueOffset(record.voltage, channel.maxV - channel.minV, channel.minV),
            modeLettersOf(record),
            point.dt};
}

// Records are counted from the section's first, so that a torn one at the end is left out.
Result<std::vector<ListedRecord>> readEndOfLastSection(const platform::File &file,
                                                       const std::vector<HeaderType> &headers, int count)
{
    constexpr qint64 recordSize = sizeof(dtType);
    const HeaderType &header = headers.back();
    // The header counts bytes from one, file offsets from zero.
    const qint64 first = qint64(u32(header.dataPtr)) - 1;
    const Result<SectionScales> scales = readScales(file, header);
    const Result<qint64> size = file.size();
    if (!scales || !size)
        return failure(scales ? size.error() : scales.error());

    std::deque<dtType> points;
    // The division drops a torn record: with 10 whole ones and a half, index starts at 10 and the
    // loop reads 9, 8 and so on, stopping before 0. If three points are enough, it ends with index
    // 6, so index + 1 is the oldest record read, 7.
    qint64 index = (*size - first) / recordSize;
    while (--index > 0 && std::ssize(points) < count) {
        const Result<dtType> point = file.recordAt<dtType>(first + index * recordSize);
        if (!point)
            return failure(point.error());
        // Extension chunks are no data points and do not count towards `count`, so more records
        // than that may be read.
        if (!(point->chInfo.RF1 & extensionChunkBit))
            points.push_front(*point);
    }
    // It may have to search far back, so it does so only once.
    Mode lastFlow = formats::lastFlowBefore(file, headers, first + (index + 1) * recordSize);
    std::vector<ListedRecord> found;
    for (const dtType &point : points) {
        // This comes before the call below, so that a charge or discharge is counted under its own
        // mode.
        if (const auto mode = Mode(point.chInfo.RF1 & modeCodeMask); movesCharge(mode))
            lastFlow = mode;
        found.push_back(listed(point, *scales, lastFlow));
    }
    return found;
}

} // namespace

Result<std::vector<ListedRecord>> readLastRecords(const QString &path, int count)
{
    return platform::File::open(path, platform::File::Mode::Read).and_then([&](const platform::File &file) {
        return readHeaders(file).and_then([&](const std::vector<HeaderType> &headers) {
            return readEndOfLastSection(file, headers, count);
        });
    });
}

} // namespace frontend::start
