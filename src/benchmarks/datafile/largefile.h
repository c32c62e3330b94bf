/*
 * Makes large data files in the legacy format for the benchmarks and reads them back.
 * writeLargeFile repeats a block of records behind a header, fileOfShortCycles returns a whole
 * file as bytes, and addRecords lengthens the file that is there. They share one path,
 * dataFilePath, so each new large file takes the place of the one before. readEachPoint is the
 * bare pass with which other readers are compared.
 */
#pragma once

#include "benchmarks/figures.h"
#include "formats/tests/legacy/legacyfile.h"
#include "platform/files/file.h"

namespace test::legacy {

inline constexpr qint64 gigabyte = 1 << 30;

// A header and `block` again and again up to `size`, and before each time what `edit` makes of it; returns
// how often.
inline qint64 writeLargeFile(QByteArray block, qint64 size, std::function<void(QByteArray &)> edit = {})
{
    const FileBuilder start({.auxInputs = QByteArray(4 * 77, 0)});
    auto file = test::must(platform::File::open(start.save(), platform::File::Mode::Update));
    qint64 blocks = 0;
    // Whole blocks are written, so the file may pass `size` by a part of one. The position moves
    // by the size after the edit, so `edit` may change the length of the block but mustn't leave
    // it empty, or the loop wouldn't end. `block` is a copy, and each edit finds what the last one
    // left.
    for (qint64 at = start.bytes.size(); at < size; at += block.size(), ++blocks) {
        if (edit)
            edit(block);
        test::must(file.writeAt(at, block));
    }
    return blocks;
}

// Charge, rest, discharge and rest, a thousand records each.
inline QByteArray oneCycle()
{
    QByteArray block;
    for (int i = 0; i < 4000; ++i) {
        // Record 2500, for example, has index 2 here: mode 2, step 3, 3.25 V and 2.5 Ah.
        const int step = i / 1000;
        block += bytesOf({.number = i + 1,
                          .mode = std::array{1, 4, 2, 4}[step],
                          .step = step + 1,
                          .seconds = double(i),
                          .volts = 3 + i * 1e-4,
                          .amps = 1,
                          .ampHours = i * 1e-3});
    }
    return block;
}

// Two records for each charge and discharge.
inline QByteArray fileOfShortCycles(int cycles)
{
    FileBuilder content;
    QByteArray records;
    for (int i = 0; i < 4 * cycles; ++i) {
        // Records 0 and 1 of each four are the charge, 2 and 3 the discharge. Within a pair the
        // ampere-hours rise by nearly 0.01, from 2 to 2.00998 in the first, so each half has a
        // capacity of its own.
        const bool charge = i % 4 < 2;
        records += bytesOf({.number = i + 1,
                            .mode = charge ? 1 : 2,
                            .step = charge ? 1 : 3,
                            .seconds = 600.0 * i,
                            .volts = 3.5 + 0.2 * std::sin(i / 500.0),
                            .amps = 1,
                            .ampHours = 2 - i * 2e-5 + i % 2 * 0.01});
    }
    content.append(records);
    return content.bytes;
}

inline qint64 readEachPoint()
{
    formats::TReadDataFile file(dataFilePath);
    qint64 count = 0;
    // Ends at the first result other than Delivered, so callers compare the count to know that the
    // whole file was read.
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered; ++count)
        bench::keep(point);
    return count;
}

inline void addRecords(int count, const Point &point)
{
    auto file = test::must(platform::File::open(dataFilePath, platform::File::Mode::Update));
    // Written at the present end, so the file must exist already.
    test::must(file.writeAt(test::must(file.size()), bytesOf(point).repeated(count)));
}

} // namespace test::legacy
