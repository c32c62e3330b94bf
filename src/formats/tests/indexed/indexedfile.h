/*
 * Builds indexed data files in memory for the tests. An IndexedBytes starts with a 427-byte
 * header, and each call appends a block or sets a field of the last header, so the order of calls
 * is the order in the file. Headers, summaries and added blocks form chains: the builder remembers
 * where the next position has to be written and fills it in when the next block arrives. Sections
 * go before the points of their header.
 */
#pragma once

#include "formats/tests/samplefile.h"

// Indexed data files, built by offset.
namespace test {

// The tail holds the inputs stored behind the fixed 52 bytes; its length has to match the counts
// in the header, which the builder does not check.
struct IndexedPoint {
    qint32 number = 1, cycle = 0;
    quint8 mode = 1, endCode = 0;
    qint16 step = 1;
    float volts = 3.5, amps = 0.25;
    QByteArray tail;

    Image bytes() const
    {
        Image point(52);
        point.put<qint32>(0, number).put<qint32>(4, cycle).put<qint16>(8, step);
        // The date grows with the number, so record 7 gets 40007.5. The next two doubles are
        // minutes: the reader gives 2 and 0.5 as 120 and 30 seconds. Current is stored before
        // voltage.
        point.text(10, packed<double>({40000.5 + number, 2, 0.5}))
            .text(34, packed<float>({1.5, 6, amps, volts}));
        point.put<quint8>(50, mode).put<quint8>(51, endCode).add(tail);
        return point;
    }
};

inline QByteArray binaryRow(const char *type, const char *mode = "", const char *value = "")
{
    Image row(816);
    // Unused columns have to be blanks, as in a text row, not zeros.
    row.fill(' ');
    return row.text(0, type).text(8, mode).text(16, value);
}

struct IndexedBytes : Image {
    // The -1 tells restart() that there is no earlier header to link from.
    qsizetype header = -1, lastPoint = 0;
    // Absolute positions of the pointers that the next summary and the next added block have to
    // fill in.
    qsizetype summaryLink = 0, addedLink = 0;

    IndexedBytes() { restart(); }

    IndexedBytes &restart()
    {
        // Exchanges the positions first, so the earlier header can be linked to the new one at its
        // offset 28.
        const qsizetype previous = std::exchange(header, add(Image(427)));
        if (previous >= 0)
            put<qint32>(previous + 28, qint32(header));
        // Both chains begin anew in each header, at its own offsets 38 and 120.
        summaryLink = header + 38;
        addedLink = header + 120;
        text(header + 6, "Tester 1    ");
        return field<qint16>(4, 1)
            .field<qint32>(24, qint32(header))
            .field<qint32>(32, position())
            .field<qint16>(36, 52);
    }
    // Of the last header.
    template<typename T>
    IndexedBytes &field(int offset, std::type_identity_t<T> value)
    {
        // Counts from the last header, unlike put and text, which take absolute positions. T has
        // to be spelled out, as it fixes the stored width and is not deduced from the value.
        put<T>(header + offset, value);
        return *this;
    }
    // A section of the last header, and the 16-bit count that follows its pointer.
    IndexedBytes &section(int pointer, const QByteArray &content, std::optional<qint16> count = {})
    {
        // The content is appended before position() is evaluated, so offset 32, where the data
        // begin, moves behind it. A section added after a point would move that start past the
        // point.
        field<qint32>(pointer, qint32(add(content))).field<qint32>(32, position());
        return count ? field<qint16>(pointer + 4, *count) : *this;
    }
    IndexedBytes &words(int pointer, const QByteArray &content)
    {
        return section(pointer, content, qint16(content.size()));
    }

    IndexedBytes &point(const IndexedPoint &point) { return raw(point.bytes()); }
    IndexedBytes &points(int first, int last)
    {
        for (int number = first; number <= last; ++number)
            point({number});
        return *this;
    }
    IndexedBytes &raw(const QByteArray &bytes)
    {
        // Added blocks refer to this position, also when the bytes are a torn point.
        lastPoint = add(bytes);
        return *this;
    }
    // Each Single of it holds its own offset.
    IndexedBytes &summary(qint32 number, char mode = 'C', int length = 213)
    {
        // A value that equals its offset shows in a test which place was read. A length below 213
        // cuts the end off, but has to keep the link at 12 to 15.
        Image stored(213);
        stored.put<qint32>(8, number).put<qint32>(16, 3).put<qint32>(20, 5).put<char>(24, mode);
        for (const int offset : {25, 29, 33, 37, 65, 69, 81, 85})
            stored.put<float>(offset, float(offset));
        for (int offset = 97; offset < 209; offset += 4)
            stored.put<float>(offset, float(offset));
        for (const int offset : {41, 49, 89})
            stored.put<double>(offset, offset);
        return insert(stored.left(length), summaryLink, 12);
    }
    IndexedBytes &added(quint16 type, const QByteArray &payload, qint32 number = 0)
    {
        Image block(32);
        block.put<qint32>(8, number).put<qint32>(12, qint32(lastPoint)).put<quint16>(20, type);
        // An impedance entry has 28 bytes, so this is the number of entries; a shorter payload
        // gives 0.
        block.put<qint32>(24, qint32(payload.size() / 28)).put<qint32>(28, qint32(payload.size()));
        return insert(block + payload, addedLink, 16);
    }

private:
    qint32 position() const { return qint32(size()); }
    IndexedBytes &insert(const QByteArray &bytes, qsizetype &link, int linkOffset)
    {
        const auto at = qint32(add(bytes));
        // A block starts with the position behind it and its own position. Its address then goes
        // into the open link, and its own link field becomes the open one: a first summary at 427
        // is written to offset 38, and the next will go to 427 + 12 = 439.
        put<qint32>(at, position())
            .put<qint32>(at + 4, at)
            .put<qint32>(std::exchange(link, at + linkOffset), at);
        return *this;
    }
};

inline QByteArray impedanceEntry(float frequency)
{
    // One 32-bit number and six floats make the 28 bytes by which added() divides.
    return packed<qint32>({60}) + packed<float>({frequency, 0.5, -0.25, 0.01F, 0.02F, 3.7F});
}

} // namespace test
