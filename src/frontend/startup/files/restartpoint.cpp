/*
 * Works out from a test's data file with which values a test can go on. The file is a chain of
 * headers, each with a section of records; readHeaders follows the chain, and restartPointIn
 * searches it from the end for the first section that has the wanted record. readScales loads that
 * section's channel and board parameters, with which valuesOf turns raw counters into times,
 * capacity and energy. Pointers in the file count from 1, so an offset is one lower.
 * ReadRestartPoint has the engine flush the file before it is read.
 */
#include "frontend/startup/files/restartpoint.h"

#include "formats/datafile/lastflow.h"
#include "formats/waveform/zeropoint.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/state/state.h"
#include "frontend/startup/values/conversions.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/dataheader.h"
#include "records/position.h"

namespace frontend {
namespace {

using platform::File;
using records::chInfoType;
using records::HeaderType;
using records::Mode;

constexpr qint64 recordSize = sizeof(records::dtType);
// A header needs to be complete only up to Spare; a file that ends within that field is still
// accepted.
constexpr qint64 knownHeaderBytes = offsetof(HeaderType, Spare);
constexpr int procNameLength = 255;
constexpr qint16 closeFile = 2;
constexpr qint32 cycleMask = 0xFFFFFF;

tl::unexpected<QString> damaged(const File &file)
{
    return failure(QString("%1 is damaged, or no test data file.").arg(file.path()));
}

template<typename Block>
Result<Block> blockAt(const File &file, records::FilePointer pointer, qint64 needed = sizeof(Block))
{
    // Pointer 1 is the first byte of the file. 0 means that there is no such block, which callers
    // with a fallback replace by a default.
    if (pointer < 1)
        return damaged(file);
    return file.readAt(pointer - 1, sizeof(Block)).and_then([&](const QByteArray &bytes) -> Result<Block> {
        if (bytes.size() < needed)
            return damaged(file);
        return platform::valueAt<Block>(bytes);
    });
}

Mode modeOf(const chInfoType &record)
{
    return Mode(record.RF1 & records::modeCodeMask);
}

struct FoundRecord {
    chInfoType status;
    // Points behind the record's first chunk, not behind the chunks that continue it.
    qint64 end; // its offset in the file
};

// The whole records behind one header.
class Section
{
public:
    Section(const File &file, const HeaderType &header) : m_file(file), m_start(qint64(header.dataPtr) - 1)
    {
        const qint64 size = file.size().value_or(0);
        // A section ends where the next header begins. In the last one NextHdr does not lie behind
        // the data, and the section reaches to the end of the file.
        const qint64 end =
            header.NextHdr > header.dataPtr - 1 ? std::min<qint64>(header.NextHdr - 1, size) : size;
        // The division drops a record that is only partly written. A start of 0 or less would lie
        // on the file's first header, so such a section counts as empty.
        m_count = m_start > 0 ? std::max<qint64>(end - m_start, 0) / recordSize : 0;
    }

    // The last record whose number is not above `number`.
    std::optional<FoundRecord> find(qint32 number) const
    {
        // A chunk that continues a record is judged by the record it belongs to. Where none can be
        // read, the search goes on upwards.
        const auto isEarlier = [&](qint64 index) {
            const auto record = recordUpTo(index);
            return !record || record->status.Rec_Number <= number;
        };
        // Binary search, which needs ascending numbers. `earlier` is -1 or not above the number,
        // `later` is above it or the count. For 12 among 10, 11, 12, 13 it tries index 1, 2 and 3
        // and ends with `earlier` at 2. If all are above, it stays -1 and nothing is found.
        qint64 earlier = -1;
        for (qint64 later = m_count; later - earlier > 1;) {
            const qint64 middle = (earlier + later) / 2;
            (isEarlier(middle) ? earlier : later) = middle;
        }
        return recordUpTo(earlier);
    }

    std::optional<FoundRecord> last() const { return recordUpTo(m_count - 1); }

    // The last one, up to this, of a step that has run. Nothing where another section has that.
    std::optional<FoundRecord> lastThatRan(std::optional<FoundRecord> record) const
    {
        // `end` lies one record behind, so 2 are taken off to reach the one before: the record at
        // index 5 ends 6 sizes after the start, and 6 - 2 is 4.
        while (record && modeOf(record->status) == Mode::EndOfProcedure)
            record = recordUpTo((record->end - m_start) / recordSize - 2);
        return record;
    }

private:
    // Steps back over the chunks that continue a record.
    std::optional<FoundRecord> recordUpTo(qint64 index) const
    {
        for (; index >= 0; --index) {
            const qint64 offset = m_start + index * recordSize;
            const auto record = m_file.recordAt<records::dtType>(offset);
            if (!record)
                break;
            if (!(record->chInfo.RF1 & records::extensionChunkBit))
                return FoundRecord{record->chInfo, offset + recordSize};
        }
        return std::nullopt;
    }

    const File &m_file;
    qint64 m_start;
    qint64 m_count;
};

int chamberIn(const File &file, const HeaderType &header)
{
    // This one value stands for no chamber number, and the position block is asked instead;
    // without such a block the result is 0.
    if (header.EVChamberNum != records::globalAuxMonitor)
        return header.EVChamberNum;
    return blockAt<records::PositionData>(file, header.PosDataPtr)
        .map([](const auto &position) { return int(position.EVchamber); })
        .value_or(0);
}

Result<QString> procedureIn(const File &file, const HeaderType &header)
{
    // Only there it has all its letters. Older programs wrote no position.
    const auto position = blockAt<records::PositionData>(file, header.PosDataPtr);
    if (const QString name = position ? platform::trimmedText(position->ProcName) : QString();
        !name.isEmpty())
        return name + ".000";
    // One byte is enough here, because the text may stand at the very end of a file, shorter than
    // its field.
    return blockAt<records::Text8<procNameLength>>(file, header.testNamePtr, 1).map([](const auto &field) {
        const QString text = platform::fieldText(field);
        // What follows the extension is cut off: "Form.000 xyz" becomes "Form.000". A text without
        // it is taken whole.
        const qsizetype extension = text.indexOf(u".000");
        return platform::trim(extension < 0 ? text : text.left(extension) + ".000");
    });
}

Result<RestartPoint> restartPointIn(const File &file, const std::vector<HeaderType> &headers,
                                    int recordNumber)
{
    // The latest section comes first. One that is empty, or whose numbers are all above the wanted
    // one, is passed over: with sections that begin at records 1 and 500, record 300 is found in
    // the first.
    for (auto header = headers.rbegin(); header != headers.rend(); ++header) {
        const Section section(file, *header);
        const auto record = recordNumber < 1 ? section.last() : section.find(recordNumber);
        if (!record)
            continue;
        // The first section with a record decides. If its scales can't be read, that is the
        // result, and no earlier section is tried.
        return readScales(file, *header).map([&](const SectionScales &scales) {
            const HeaderType &first = headers.front();
            const bool hasEnded = modeOf(record->status) == Mode::EndOfProcedure;
            // The values come from the last step that ran, while `hasEnded` and the step after the
            // end come from the record found. A section of nothing but end records gives that
            // record itself.
            const auto [status, end] = section.lastThatRan(record).value_or(*record);
            const Mode counted = countedMode(modeOf(status), formats::lastFlowBefore(file, headers, end));
            // The rates and divider values are those of the first header, chamber and regime
            // position those of the last. The next step is given only after an end of procedure,
            // counted from 1, and is 0 otherwise. The procedure's name is filled in only for a
            // section inside a subroutine.
            return RestartPoint{
                valuesOf(status, scales, counted, fullScaleCurrent(counted, status.MRBstate, scales)),
                first.C_Rate,
                first.ParallelR,
                first.VDivHiR,
                first.VDivLoR,
                chamberIn(file, headers.back()),
                headers.back().RegimePos,
                hasEnded ? record->status.Step + 1 : 0,
                header->SubLvl > 0 ? procedureIn(file, *header).value_or(QString()) : QString()};
        });
    }
    return failure(QString("%1 holds no record to start from.").arg(file.path()));
}

template<typename Use>
auto withHeaders(const QString &path, const Use &use)
{
    // The file stays open just while `use` runs, so `use` may keep no reference to it in its
    // result.
    return File::open(path, File::Mode::Read).and_then([&](const File &file) {
        return readHeaders(file).and_then(
            [&](const std::vector<HeaderType> &headers) { return use(file, headers); });
    });
}

} // namespace

Result<std::vector<HeaderType>> readHeaders(const File &file)
{
    std::vector<HeaderType> headers;
    // Pointers must rise, which ends the chain at a NextHdr of 0 and keeps one that points
    // backwards from looping for ever. The first header is always read, so a successful result is
    // never empty, and callers use front() and back() without asking.
    for (records::FilePointer pointer = 1, before = 0; pointer > before;) {
        const auto header = blockAt<HeaderType>(file, pointer, knownHeaderBytes);
        if (!header)
            return failure(header.error());
        headers.push_back(*header);
        before = std::exchange(pointer, +header->NextHdr);
    }
    return headers;
}

Result<int> GetDataFileSubLevel(const QString &path)
{
    return withHeaders(path,
                       [](const File &, const auto &headers) { return Result<int>(+headers.back().SubLvl); });
}

Result<QString> GetDataFileProcName(const QString &path)
{
    return withHeaders(path, [](const File &file, const std::vector<HeaderType> &headers) {
        return procedureIn(file, headers.back());
    });
}

Result<SectionScales> readScales(const File &file, const HeaderType &header)
{
    const auto channel = blockAt<records::ChParm>(file, header.ChDataPtr);
    const auto board = blockAt<records::BrdTypeStruct>(file, header.brdPtr);
    // Without channel or board parameters no counter can be converted, so their absence is an
    // error.
    if (!channel || !board)
        return damaged(file);
    // Only the external modes need it, and old files have none.
    const auto extension = blockAt<records::ExtParam>(file, header.ExtPtr).value_or(records::ExtParam{});
    return SectionScales{header.SystemType, *channel, *board, extension};
}

float fullScaleCurrent(Mode mode, quint8 MRBstate, const SectionScales &scales)
{
    const double divisor = rangeDivisor(scales.channel.chg, MRBstate);
    switch (mode) {
        using enum Mode;
    case Charge:
    case PulseCharge:
    case ScanCharge:
        return float(scales.channel.chg.Imax / divisor);
    // The modes without a current of their own are scaled like a discharge.
    case Discharge:
    case PulseDischarge:
    case ScanDischarge:
    case Rest:
    case Problem:
    case Suspended:
    case EndOfProcedure:
        return float(scales.channel.dis.Imax / divisor);
    // The external modes have a full scale of their own, which the range does not divide.
    case ExternalCharge:
        return scales.extension.ECCmax;
    case ExternalDischarge:
        return scales.extension.ELCmax;
    default:
        return 0;
    }
}

RecordValues valuesOf(const chInfoType &record, const SectionScales &scales, Mode counted, float fullScale)
{
    const bool countsInOneRange = settings().SystemType == 1 || hasOneRange(scales.board.brdType)
                                  || counted == Mode::ExternalCharge || counted == Mode::ExternalDischarge;
    const auto stored = float(rangeRatio(scales.channel.chg, record.MRBstate));
    // The ratio is a divisor below, so a stored 0 is replaced by 1, as in the cases that count in
    // one range.
    const float ratio = countsInOneRange || stored == 0 ? 1 : stored;
    const float tick = tickFactor(scales.systemType, scales.board.minorTic, scales.board.activeChan);
    const float span = scales.channel.maxV - scales.channel.minV;
    const float one = 1;
    // The zero point is taken off first, so that capacity and energy rest on the same corrected
    // counters.
    const formats::ChargeAndEnergy total = withoutZeroPoint(formats::countersOf(record));
    const auto [energy, energyExtension] = energyIn(total, settings().SystemType);
    const auto seconds = [&](quint64 ticks) { return fixedValue(qint64(ticks)) * tick * 100; };

    // Steps are stored from 0 and given from 1. Only the lower 24 bits of the cycle count:
    // 0x02000005 gives 5.
    return {.mode = int(modeOf(record)),
            .RF2 = record.RF2,
            .testTime = seconds(record.test_time),
            .stepTime = seconds(record.step_time),
            .step = record.Step + 1,
            .cycle = record.cycle & cycleMask,
            .capacity = RawToCapacity(fixedValue(total.amp_ticks) / ratio, fullScale, tick, 1) / 1000.0,
            .energy = dll::RetWattHr2(&energy, &energyExtension, &ratio, &fullScale, &span, &tick, &one),
            .loopCounts = {quint16(record.loopcount[0]), quint16(record.loopcount[1]),
                           quint16(record.loopcount[2]), quint16(record.loopcount[3])}};
}

Result<RestartPoint> ReadRestartPoint(const QString &path, int recordNumber)
{
    // The file may belong to a test that the engine still writes, so it is flushed before it is
    // opened here. An extension that is no channel of this tester is left alone.
    if (const auto channel = ChannelFromExtension(platform::extensionOf(path));
        channel && state().positions.has(*channel))
        dll::FlushCloseDataFile(qint16(*channel), closeFile);
    return withHeaders(path, [&](const File &file, const std::vector<HeaderType> &headers) {
        return restartPointIn(file, headers, recordNumber);
    });
}

} // namespace frontend
