/*
 * Builds legacy data files in memory and reads them back through TReadDataFile. FileBuilder
 * appends a section as a zeroed 416-byte header and its parts, writes each part's position into
 * the header, and lets the records follow; link chains the headers. Positions are stored one
 * higher than the offset, and an optional part that is absent leaves its pointer at zero. Because
 * a section ends with its first record, records added later belong to the section added last.
 */
#include "formats/tests/legacy/legacyfile.h"

#include "formats/datafile/headerdata.h"

namespace test::legacy {

namespace {

QByteArray zeros(qsizetype count)
{
    return QByteArray(count, '\0');
}

QByteArray channelRecord(const Section &section)
{
    // The two sides have the same layout, charge at 2 and discharge at 162, with the ratios 104
    // bytes further on. A ratio divides Imax: 10 A over 8 is 1.25 A for range 1. The 1 and 6 V at
    // the end must agree with voltageWord.
    QByteArray bytes = zeros(330);
    for (const auto &[side, Imax] : {std::pair(2, 10.0f), std::pair(162, 20.0f)}) {
        put(bytes, side, Imax);
        put(bytes, side + 104, section.ratios);
    }
    put(bytes, 322, 1.0f);
    put(bytes, 326, 6.0f);
    return bytes;
}

QByteArray boardRecord(const Section &section)
{
    return (packed(section.boardType, quint8(0), quint8(7), quint16(1250), quint8(0)) + "2")
        .leftJustified(64, '\0');
}

QByteArray externalRecord(const Section &section)
{
    QByteArray bytes = zeros(138);
    putText(bytes, 2, packed(100.0f, 200.0f));
    put(bytes, 80, section.externalFlags);
    putText(bytes, 100, packed(60.0f, 10.0f));
    return bytes;
}

// The step table and the end conditions.
std::pair<QByteArray, QByteArray> compiledTables(const Section &section)
{
    QByteArray steps, ends;
    for (const CompiledStep &step : section.compiled) {
        // The row holds where its ends begin, so it must be written before they are added. Each
        // list closes with a zero row of 32 bytes even if it is empty: after a first step without
        // ends or reports, the second one points to 64.
        steps += packed(step.type, step.ILim, step.VLim, step.PLim, step.RLim, quint16(ends.size()));
        for (const auto &list : {step.ends, step.reports}) {
            for (const CompiledEnd &end : list)
                ends += packed(end.type, end.oper, end.value, end.goTo, end.loopCount, quint16(0), end.range,
                               end.work);
            ends += zeros(32);
        }
    }
    return {zeros(64) + steps.leftJustified(129 * 16, '\7'), ends + zeros(32)};
}

} // namespace

void putText(QByteArray &bytes, qsizetype offset, QByteArrayView text)
{
    bytes.replace(offset, text.size(), text);
}

quint16 voltageWord(double volts)
{
    // 1 V is 0 and 6 V is 65535; 3 V gives 26214. Voltages outside that span do not fit the word.
    return quint16(std::lround((volts - 1) / 5 * 65535));
}

QByteArray bytesOf(const Point &point)
{
    const double fullScale = point.mode == 2 || point.mode == 20 || point.mode == 27 ? 20 : 10;
    const double date = startDate + point.seconds / 86400;
    QByteArray bytes = zeros(264);
    put(bytes, 0, date);
    put(bytes, 9, quint8(point.mode | (point.extension.isEmpty() ? 0 : 0x80)));
    put(bytes, 10, quint8(point.endCode));
    put(bytes, 11, qint32(point.cycle));
    put(bytes, 15, quint8(point.step - 1));
    put(bytes, 16, quint16(std::lround(point.amps / fullScale * 65535)));
    put(bytes, 18, voltageWord(point.volts));
    put(bytes, 21, std::llround(point.seconds * 100));
    put(bytes, 29, std::llround(point.stepSeconds * 100));
    // The amp-hour counter is scaled to range 1, an eighth of the full scale: in mode 1, 1.25 Ah
    // become 360000 * 65535, an hour of ticks at full count.
    const double ampTicks = 360000.0 * 65535 / (fullScale / 8), volts = 5;
    put(bytes, 37, std::llround(point.ampHours * ampTicks));
    put(bytes, 45, std::llround(point.wattHours * ampTicks * 65535 / volts));
    // There is room for 76 words; one more would reach the record number at 230, which is written
    // afterwards.
    for (size_t i = 0; i < point.aux.size(); ++i)
        put(bytes, 77 + 2 * qsizetype(i), point.aux[i]);
    put(bytes, 230, qint32(point.number));
    put(bytes, 242, quint8(point.kind));
    put(bytes, 263, '4');
    if (point.edit)
        point.edit(bytes);
    // Each chunk is a record of 264 bytes too, 16 of head and 248 of content. 468 bytes take two,
    // numbered 0 and 1, both with the full length 468, the second filled up with 28 zeros.
    for (qsizetype at = 0; at < point.extension.size(); at += 248) {
        bytes += packed(date, quint8(0), quint8(0x40), quint16(1), quint16(point.extension.size()),
                        quint16(at / 248));
        bytes += point.extension.mid(at, 248).leftJustified(248, '\0');
    }
    return bytes;
}

QByteArray entry(quint16 type, const QByteArray &data)
{
    return packed(type, quint16(data.size())) + data;
}

QByteArray binaryProcedure(const std::vector<Step> &steps)
{
    if (steps.empty())
        return {};
    QByteArray rows = zeros(816);
    putText(rows, 736, QByteArray("Binary description").leftJustified(80, ' '));
    for (const Step &step : steps) {
        QByteArray row = zeros(816);
        // Only the value is padded, so type and mode must bring their eight characters themselves,
        // or the value lands in the wrong column.
        putText(row, 0, step.type + step.mode + step.value.leftJustified(8, ' '));
        putText(row, 26, "4" + step.options);
        putText(row, 107, step.firstEndValue);
        rows += row;
    }
    return rows;
}

QByteArray xmlProcedure(const std::vector<Step> &steps)
{
    QByteArray xml =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"
        "<?trevik-application progid=\"Trevik Procedure File\"?>\r\n"
        "<TrevikTestProcedure><header><ProcDesc><desc>XML description</desc></ProcDesc></header><ProcSteps>";
    for (const Step &step : steps) {
        xml += "<TestStep><StepType>" + step.type + "</StepType><StepMode>" + step.mode
               + "</StepMode><StepValue>" + step.value
               + "</StepValue><Limits/><Ends/><Reports/><Range>4</Range></TestStep>";
    }
    return xml + "</ProcSteps></TrevikTestProcedure>";
}

FileBuilder &FileBuilder::section(const Section &section)
{
    const qsizetype header = bytes.size();
    link(header);
    bytes += zeros(416);
    const auto field = [&](int offset, auto value) { put(bytes, header + offset, value); };
    const auto part = [&](int pointerOffset, const QByteArray &content) {
        // Must run before the append, while the size is still the place where the content will
        // start.
        field(pointerOffset, qint32(bytes.size() + 1));
        bytes += content;
    };
    const auto optionalPart = [&](int pointerOffset, const QByteArray &content) {
        if (!content.isEmpty())
            part(pointerOffset, content);
    };
    const auto [compiledSteps, compiledEnds] = compiledTables(section);
    const QByteArray rows = binaryProcedure(section.steps);
    const QByteArray xml = section.withXml ? xmlProcedure(section.steps) : QByteArray();

    part(2, channelRecord(section));
    part(6, zeros(2 * (section.auxInputs.size() / 77)));
    part(10, section.auxInputs);
    part(38, boardRecord(section));
    part(16, "Cycling.000Comment in the name");
    part(20, compiledSteps);
    part(26, compiledEnds);
    optionalPart(42, section.smbHeader);
    part(58, externalRecord(section));
    part(70, section.comment.leftJustified(255, ' '));
    optionalPart(88, section.initialData);
    part(100, rows);
    part(171, xml);
    optionalPart(134, section.smbSettings);
    optionalPart(138, section.smbSettings);
    if (!section.canProfile.isEmpty()) {
        // Kept in the builder, so a later section without a profile still points to the latest one
        // written.
        m_canPointer = qint32(bytes.size() + 1);
        bytes += section.canProfile;
    }
    optionalPart(181, section.firingPulse);
    part(150, zeros(2551));
    part(154, zeros(256));
    part(158, QByteArray(679, '\5'));
    part(166, "Lab1");
    // Has to stay the last part: added records continue here, and returnTo copies everything in
    // front of this pointer.
    part(32, bytesOf({.mode = 0}));

    field(14, quint16(section.auxInputs.size() / 77));
    field(30, quint16(compiledEnds.size() / 32));
    field(36, quint16(264));
    field(50, 12.5f);
    field(74, qint32(section.systemType));
    field(92, qint32(section.initialData.size()));
    field(96, quint16(3));
    field(98, section.subLevel);
    // The description row counts, so five steps give 6; without steps it is 0.
    field(104, quint16(rows.size() / 816));
    field(146, m_canPointer);
    field(162, qint32(679));
    field(170, quint8(4));
    field(175, qint32(xml.size()));
    field(179, quint16(section.firingPulse.isEmpty() ? 0 : 5));
    field(185, quint16(section.firingPulse.size()));
    field(199, 470.0f);
    field(203, section.smbVersion);
    return *this;
}

FileBuilder &FileBuilder::returnTo(int header)
{
    qint32 dataPtr;
    std::memcpy(&dataPtr, bytes.data() + headers[header] + 32, sizeof dataPtr);
    const qsizetype copy = bytes.size();
    bytes += bytes.mid(headers[header], dataPtr - 1 - headers[header]) + '\0';
    put(bytes, copy + 32, qint32(bytes.size() + 1));
    // The copied value may lead to the section after the source, which would close the chain into
    // a ring; link then hangs the copy behind the last header.
    put(bytes, copy + 46, qint32(0));
    link(copy);
    return add({.mode = 0});
}

void FileBuilder::link(qsizetype header)
{
    if (!headers.empty())
        put(bytes, headers.back() + 46, qint32(header + 1));
    headers.push_back(header);
}

FileBuilder &FileBuilder::records(int first, int last)
{
    for (int number = first; number <= last; ++number)
        add({.number = number, .seconds = double(number)});
    return *this;
}

FileBuilder &FileBuilder::append(const QByteArray &more)
{
    bytes += more;
    return *this;
}

std::vector<formats::TTimeData> pointsOf(formats::TReadDataFile &file)
{
    std::vector<formats::TTimeData> points;
    // Any other result ends the loop, so a read error looks like the end of the data.
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;)
        points.push_back(point);
    return points;
}

std::vector<formats::TTimeData> pointsOf(const FileBuilder &file)
{
    formats::TReadDataFile reader(file.save());
    return pointsOf(reader);
}

std::vector<int> recordNumbers(formats::TReadDataFile &file)
{
    std::vector<int> numbers;
    for (const formats::TTimeData &point : pointsOf(file))
        numbers.push_back(int(point.RecNum));
    return numbers;
}

formats::THeaderData headerOf(const formats::TReadDataFile &file)
{
    formats::THeaderData header;
    file.GetHeaderData(header);
    return header;
}

} // namespace test::legacy
