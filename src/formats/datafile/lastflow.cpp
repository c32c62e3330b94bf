/*
 * Searches test records backwards for the latest step that moved charge. Sections are taken from
 * the last to the first. Within a section the search reads one record of a step and, if its mode
 * moves no charge, jumps to the record before that step's first. An Idle result sends it on to the
 * section before.
 */
#include "formats/datafile/lastflow.h"

#include "records/dataheader.h"

namespace formats {
namespace {

using namespace records;

constexpr qint64 recordSize = sizeof(dtType);

Mode modeOf(const chInfoType &record)
{
    return Mode(record.RF1 & modeCodeMask);
}

// One section's records. A chunk counts with the record that it continues.
class Section
{
public:
    Section(const platform::File &file, qint64 first, qint64 end)
        : m_file(file), m_first(first), m_count((end - first) / recordSize)
    {}

    Mode lastFlow() const
    {
        for (qint64 index = m_count - 1; index >= 0; index = firstOfStep(index) - 1) {
            if (const Mode mode = modeOf(recordAt(index)); movesCharge(mode))
                return mode;
        }
        return Mode::Idle;
    }

private:
    chInfoType recordAt(qint64 index) const
    {
        // A failed read, or chunks with no record before them, yields an empty record.
        for (; index >= 0; --index) {
            const Result<dtType> record = m_file.recordAt<dtType>(m_first + index * recordSize);
            if (!record)
                break;
            if (!(record->chInfo.RF1 & extensionChunkBit))
                return record->chInfo;
        }
        return {};
    }

    // A cell may rest for months, so this goes back in growing strides.
    qint64 firstOfStep(qint64 index) const
    {
        const auto placeOf = [](const chInfoType &record) {
            return std::tuple(modeOf(record), +record.Step, +record.cycle,
                              record.test_time - record.step_time);
        };
        const auto place = placeOf(recordAt(index));
        const auto goBack = [&](qint64 stride) {
            const bool isSame = stride <= index && placeOf(recordAt(index - stride)) == place;
            index -= isSame ? stride : 0;
            return isSame;
        };
        qint64 stride = 1;
        // If the step began at record 100 and index is 110, strides 1, 2 and 4 lead to 103 and 8
        // goes too far. Then 4 is refused, 2 leads to 101 and 1 to 100.
        while (goBack(stride))
            stride *= 2;
        while (stride /= 2)
            goBack(stride);
        return index;
    }

    const platform::File &m_file;
    const qint64 m_first, m_count;
};

} // namespace

Mode lastFlowBefore(const platform::File &file, std::span<const HeaderType> sections, qint64 end)
{
    for (auto header = sections.rbegin(); header != sections.rend(); ++header) {
        const qint64 first = qint64(header->dataPtr) - 1;
        // Without a NextHdr beyond its own data the section runs up to `end`.
        const qint64 next = header->NextHdr > header->dataPtr ? header->NextHdr - 1 : end;
        if (const Mode mode = Section(file, first, std::min(next, end)).lastFlow(); mode != Mode::Idle)
            return mode;
    }
    return Mode::Idle;
}

} // namespace formats
