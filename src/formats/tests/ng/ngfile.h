/*
 * Builds binary NG files in memory for the tests. Making an NgFile writes its first section, a
 * 1024-byte header and the blocks it points to; points are then appended, and a further section()
 * call links the previous header to a new one. Pointers are absolute file offsets, so the order of
 * the calls is the layout, and a point belongs to the section begun last. As an NgFile is an
 * Image, a test can overwrite single fields afterwards to damage the file.
 */
#pragma once

#include "formats/tests/procedure/samples.h"
#include "formats/tests/samplefile.h"

// NG data files, built by offset. The channel spans -1 to 5.5535 V, so that a bit is 0.1 mV; its largest
// range has 6.5535 A for charging and twice that for discharging, and each further one a tenth.
namespace test {

inline constexpr double sampleDate = 45000.25;
// The two lowest bits choose the current range, counting down: 0 is range 4, 2 is range 2 and 3
// the largest range. Tests add them with |.
inline constexpr quint16 charging = 0x0C, discharging = 0x08; // brick_state, in range 4

inline QByteArray utf16(QStringView text)
{
    return {reinterpret_cast<const char *>(text.utf16()), 2 * text.size()};
}

// The length field counts the payload only, without the four bytes of type and length.
inline QByteArray item(quint16 type, const QByteArray &payload)
{
    return packed<quint16>({type, quint16(payload.size())}) + payload;
}

inline QByteArray impedanceResult(double frequency)
{
    Image result(128);
    result.put<double>(0, 99.6).put<double>(40, frequency).put<double>(48, 0.5).put<double>(56, -0.25);
    return result.put<double>(104, 0.01).put<double>(112, 0.02).put<quint16>(120, 4);
}

// Tests often fill this by position, as in {1, 2, 3} for number, mode and step, so reordering the
// fields would silently change them.
struct NgPoint {
    quint32 number = 1;
    quint16 mode = 4, step = 1, endCode = 0;
    quint32 cycle = 0;
    double volts = 3;
    quint16 current = 0, state = charging;
    QByteArray items;

    // The test time in seconds is ten times the number.
    Image bytes() const
    {
        Image point(190);
        // The length leaves out the first 8 bytes, 190 - 8 = 182. The top bit of byte 11 (129 =
        // 128 + 1) announces a block of items behind the point.
        point.put<double>(0, sampleDate + number)
            .put<quint16>(8, 182)
            .put<quint8>(11, items.isEmpty() ? 1 : 129);
        point.put<quint32>(12, number)
            .put<quint16>(16, mode)
            .put<quint16>(18, endCode)
            .put<quint32>(20, cycle);
        // Steps are stored from 0, so step 1 is written as 0.
        point.put<quint16>(26, quint16(step - 1)).put<quint16>(28, state);
        // Both times count microseconds: point 7 is at 70 s of the test and 2.5 s of its step.
        point.put<quint64>(82, number * 10'000'000ULL).put<quint64>(90, 2'500'000);
        // 3 V is stored as (3 + 1) * 10000 = 40000.
        point.put<quint16>(106, current).put<quint16>(108, quint16(std::lround((volts + 1) * 10000)));
        if (!items.isEmpty())
            point += Image(16).put<quint16>(8, quint16(8 + items.size())).put<quint32>(12, number) + items;
        return point;
    }
};

inline Image ngChannel()
{
    Image channel(498);
    channel.put<float>(0, 5.5535F)
        .put<float>(4, -1)
        .put<float>(352, 5)
        .put<float>(356, 0)
        .put<quint16>(414, 1);
    for (const auto &[side, amps] : {std::pair{8, 6.5535F}, std::pair{180, 13.107F}}) {
        channel.put<float>(side, amps).put<float>(side + 4, std::floor(amps));
        channel.text(side + 8, packed<double>({1, 10, 100, 1000}));
        // Pairs of gain and offset, one for each range. Only range 4 changes a reading: 495
        // becomes 2 * 495 + 10 = 1000. The pair at side + 104 takes 100 from a raw voltage.
        channel.text(side + 40, packed<float>({1, 0, 1, 0, 1, 0, 2, 10}))
            .text(side + 104, packed<float>({1, -100}));
    }
    return channel;
}

inline QByteArray cyclingSteps()
{
    return xmlStep(" Charge ") + xmlStep("  Rest  ") + xmlStep("Dischrge") + xmlStep("  Rest  ")
           + xmlStep("  End   ");
}

struct NgSection {
    QByteArray steps = cyclingSteps();
    QByteArray channel = ngChannel();
    Image chanData = Image(512);
    QByteArray firmware, aux, smbScan, smbHeaderSettings, smbHeaderData;
};

struct NgFile : Image {
    // Offsets of the headers, kept to link the next one and for tests that overwrite a link.
    std::vector<qsizetype> headers;

    explicit NgFile(const NgSection &first = {}) { section(first); }

    NgFile &section(const NgSection &content = {})
    {
        const qsizetype h = add(Image(1024).text(0, "Trevik Binary Data File"));
        if (!headers.empty())
            put<qint64>(headers.back() + 229, h);
        headers.push_back(h);
        // An empty block adds no bytes and gets pointer 0.
        const auto place = [&](int pointer, const QByteArray &bytes) {
            put<qint64>(h + pointer, bytes.isEmpty() ? 0 : add(bytes));
        };
        const auto placeText = [&](int pointer, QStringView words) {
            place(pointer, utf16(words));
            // The length counts bytes, not characters.
            put<quint16>(h + pointer + 8, quint16(2 * words.size()));
        };
        text(h + 23, packed<quint16>({1, 0, 1, 17})).put<quint32>(h + 39, 324).put<quint16>(h + 43, 9);
        placeText(45, u"Lab Ω");
        place(63, packed<quint32>({3, 0x08020100, 99, 99}));
        place(71, content.channel);
        place(79, content.chanData);
        placeText(87, u"stored name");
        placeText(97, u"first try");
        placeText(107, u"Cycling.000");
        const QByteArray procedure = xmlProcedure(content.steps, tag("ProcDesc", tag("desc", "Formation")));
        place(127, procedure);
        put<quint32>(h + 135, quint32(procedure.size()));
        place(139, content.firmware);
        put<quint16>(h + 147, quint16(content.firmware.size() / 34));
        place(271, content.smbScan);
        place(279, content.smbHeaderSettings);
        place(316, content.smbHeaderData);
        place(289, content.aux);
        put<quint16>(h + 287, quint16(content.aux.size() / 153));
        // Must stay last: the points begin where the blocks end, so a block added after this would
        // lie where the first point is expected.
        put<qint64>(h + 203, size()).put<quint16>(h + 211, 190);
        return *this;
    }
    NgFile &point(const NgPoint &point) { return raw(point.bytes()); }
    NgFile &points(quint32 first, quint32 last)
    {
        for (quint32 number = first; number <= last; ++number)
            point({number});
        return *this;
    }
    NgFile &raw(const QByteArray &bytes)
    {
        append(bytes);
        return *this;
    }
};

inline Image auxInput(quint8 panelType, float slope, float offset)
{
    return Image(153)
        .put<quint8>(8, panelType)
        .text(92, " mV")
        .put<float>(107, slope)
        .put<float>(111, offset);
}

} // namespace test
