/*
 * Checks what the reader reports about an indexed data file beside its sequence of records: header
 * texts and numbers, the saved procedure, mode texts, pulse data, initial data, and the auxiliary,
 * battery and CAN values of a point. The tests build the bytes with IndexedBytes, open them
 * through OpenFile and compare what the reader returns. Offsets given to field, section and words
 * count from the last header, so calls after restart() describe the next one. The section counts
 * decide how long a point is, so each tail has to match them.
 */
#include "formats/datafile/headerdata.h"
#include "formats/tests/indexed/indexedfile.h"
#include "records/initialdata.h"

using namespace formats;
using namespace test;
using testing::ElementsAre;

namespace {

// Three rows of 816 bytes. The first carries the description at offset 736 and is no step, which
// is why the tests store a count of 2 with it; step 1 is the SMB row and step 2 the FRA row.
const QByteArray procedure =
    binaryRow("").replace(736, 9, "Formation") + binaryRow("Set SMB ") + binaryRow("  FRA   ");

} // namespace

TEST(IndexedHeader, DescribesTheTestAndKeepsWhatARestartLacks)
{
    IndexedBytes bytes;
    // The comment is stored with blanks around it and a Latin-1 micro sign, and is expected back
    // trimmed and decoded as "5 µm".
    bytes.words(42, "Cycle.000").words(48, "replaced").words(106, " 5 \xb5m ").section(54, procedure, 2);
    bytes.field<float>(141, 7)
        .field<double>(97, 40000.5)
        .field<quint16>(127, 2)
        .text(72, packed<float>({1, 2, 3, 4, 5, 6}));
    // From restart() on, the fields belong to the second header. A call's object expression is
    // evaluated before its arguments, so bytes.header already names that second header here. It
    // gets a long name but no procedure, comment or masses of its own.
    bytes.points(1, 2).restart().field<qint32>(20, 2).field<char>(17, '~').text(bytes.header + 157,
                                                                                " A long tester name");
    OpenFile file(bytes);
    ASSERT_EQ(file.FileType(), IndexedFile);
    // Asks for the header anew on each call, so the same five texts can be compared before and
    // after the step to the second header.
    const auto texts = [&] {
        const THeaderData h = file.header();
        return QStringList({h.SystemID, h.TestName, h.TestInfo, h.ProcName, h.ProcDesc}).join('|');
    };
    const THeaderData h = file.header();
    EXPECT_EQ(texts(), "Tester 1    |Cell A|5 µm|Cycle.000|Formation");
    // std::array deduces one element type for its whole list, so the unary plus promotes the
    // chamber number to int.
    EXPECT_THAT((std::array{h.FileType, h.TestChan, h.TestStepNum, +h.EVChamberNum}),
                ElementsAre(2, 17, 2, 2));
    EXPECT_THAT((std::array{h.Mass, h.C_Rate, h.MaxV, h.MinV, h.MaxChI, h.MaxDisChI, h.ParallelR}),
                ElementsAre(1, 2, 3, 4, 5, 6, 7));
    EXPECT_EQ(h.StartDateTime, 40000.5);

    ASSERT_EQ(file.LoadNextHeader(), Delivered);
    // Only the first text changes: the second header's name at offset 157 replaces the short one,
    // while the other four survive although the second header has no sections for them.
    EXPECT_EQ(texts(), "A long tester name|Cell A|5 µm|Cycle.000|Formation");
    EXPECT_EQ(file.header().HeaderIndex, 1);
    EXPECT_EQ(file.header().LastRecNum, 2);
    EXPECT_EQ(file.LoadNextHeader(), NothingToDeliver);

    const QString target = "C:\\Data\\Saved.000";
    must(file.SaveProcedureToFile(target));
    // A file without a procedure section has to report failure and leave the target alone, since
    // the next line still finds the earlier content there.
    EXPECT_FALSE(OpenFile(IndexedBytes()).SaveProcedureToFile(target));
    // The copy is byte for byte, 3 * 816 = 2448 bytes including the description row.
    EXPECT_EQ(contentOf(target), procedure);
}

TEST(IndexedHeader, ChoosesModeTextsByTheStepType)
{
    struct Case {
        quint8 mode, endCode;
        quint16 step;
        const char *text;
    };
    OpenFile file(IndexedBytes().section(54, procedure, 2));
    // Mode 21 depends on the row of its step: step 1 is the SMB row and gives "SBw", while step
    // 999 lies beyond the procedure and gives "DIG". Mode 26 gives "FRA" on step 2 with end code
    // 17, "S" there with end code 192, and "P" on step 1, whose row is no FRA row.
    for (const Case &c : {Case{21, 0, 1, "SBw"}, Case{21, 0, 999, "DIG"}, Case{26, 17, 2, "FRA"},
                          Case{26, 192, 2, "S"}, Case{26, 17, 1, "P"}, Case{25, 0, 1, "P"}})
        EXPECT_EQ(file.GetModeString(IndexedFile, c.mode, c.endCode, c.step), c.text);
}

TEST(IndexedHeader, DescribesAFiringPulseWithinTheCommentsLength)
{
    IndexedBytes bytes;
    // The pulse text has 18 + 17 + 17 = 52 characters, exactly the length stored for the comment.
    // The three floats start at 415 and end at 427, the end of the header; 0.02 s is shown as 20
    // ms.
    bytes.words(106, QByteArray(52, 'x')).field<quint16>(413, 5).text(415, packed<float>({28, 3.5, 0.02F}));
    OpenFile file(bytes);
    EXPECT_EQ(file.header().TestInfo, "Pulse V = 28.0 V; Pulse I = 3.5 A; Pulse T = 20 ms; ");
    qint32 kind = 0;
    float volts = 0, amps = 0, seconds = 0;
    EXPECT_EQ(file.GetSpecial_GUI5Data(kind, volts, amps, seconds), Delivered);
    EXPECT_THAT((std::array{float(kind), volts, amps, seconds}), ElementsAre(5, 28, 3.5, 0.02F));
    // With no pulse kind set, a comment of 256 characters yields an empty text rather than a cut
    // one.
    EXPECT_EQ(OpenFile(IndexedBytes().words(106, QByteArray(256, 'x'))).header().TestInfo, "");
}

TEST(IndexedHeader, BlanksWhatShortInitialDataLack)
{
    // The first character of the batch name lies at index 608 of the section. A section of 608
    // bytes ends just before it, so a blank is expected; one more byte brings the first 'x'.
    for (const auto &[length, letter] : {std::pair{608, ' '}, std::pair{609, 'x'}, std::pair{5000, 'x'}}) {
        OpenFile file(
            IndexedBytes().section(112, packed<quint16>({2}) + QByteArray(length - 2, 'x'), length));
        records::TInitialDataUnion data{};
        ASSERT_EQ(file.GetAddInitData(&data, sizeof(data)), Delivered);
        EXPECT_EQ(data.Initial2Data.BatchName[0], letter) << length;
    }
}

TEST(IndexedHeader, LaysOutEveryPartOfAPoint)
{
    // The base size of a point grows from 52 to 56 for the two 16-bit chamber values. Three units
    // of three characters each stand for three floats, the count 8 for 8 battery words (16 bytes),
    // and the 4 at offset 145 for four CAN floats.
    IndexedBytes bytes;
    bytes.field<qint16>(36, 56).field<quint16>(127, 1).section(60, "mV C  dig", 3).field<quint8>(124, 1);
    bytes.section(66, Image(256), 8)
        .section(133, olderSmbSettings(
                          {{"Amps", 10, 1, 0, 3}, {"Made", 0x1B, 2, 1, 13}, {"Chem", 0x22, 2, 3, 4}}));
    bytes.field<qint32>(145, 4).words(149, "Speed\tTorque\tSOC ");
    // Follows the order in which a point stores its parts: chamber, auxiliary, battery, CAN. The
    // chamber value -550 is in hundredths and reads as -5.5. The battery bytes are placed at 0, 1
    // and 3 to match the settings above.
    const QByteArray tail = packed<qint16>({-550, 4000}) + packed<float>({1, 2, 3})
                            + Image(16).put<qint8>(0, -2).put<quint16>(1, 20579).text(3, "Li")
                            + packed<float>({10, 20, 30, 40});
    OpenFile file(bytes.point({.number = 1, .tail = tail}).point({.number = 2, .tail = tail}));
    // Passing over one point first shows that its length was computed correctly: a wrong length
    // would shift each part of the second.
    file.next();
    const TAllTimeData second = file.next();
    EXPECT_EQ(second.TimeData.RecNum, 2U);
    EXPECT_EQ(second.EVChamberData.Temp, -5.5);
    EXPECT_EQ(file.header().AUXtot, 2);
    EXPECT_EQ(file.aux(1), 2);
    // The parts are name, unsigned value, converted value and text. One byte of -2 is thus 254 and
    // -2.
    EXPECT_EQ(file.smb(0), "Amps(0x0A)|254|-2|-2");
    // The date packs years since 1980, month and day: 20579 = 40 * 512 + 3 * 32 + 3, the third of
    // March 2020.
    EXPECT_EQ(file.smb(1), "Made(0x1B)|20579|20579|3/3/2020");
    EXPECT_EQ(file.smb(2), "Chem(0x22)|0|0|Li");
    EXPECT_EQ(file.smb(3), "|0|0|");

    // The last text starts as "x" to show that asking for a fourth name, where three are stored
    // for four values, empties it. Units keep their padding, CAN names lose it.
    QString unit, third, fourth = "x";
    float value = 0;
    file.GetAuxUnits(1, unit);
    file.GetCANFieldName(2, third);
    file.GetCANFieldName(3, fourth);
    file.GetCANdata(2, value);
    EXPECT_THAT((std::array{unit, third, fourth}), ElementsAre("C  ", "SOC", ""));
    EXPECT_EQ(value, 30);
}

TEST(IndexedHeader, StaysInStepWithPointsLargerThanItKeeps)
{
    IndexedBytes bytes;
    // 300 floats and 600 words take 1200 bytes each. The reader keeps 256 inputs but still has to
    // step over all 2400 bytes, or record 2 would be read from the middle of the first tail.
    bytes.section(60, "", 300).section(66, "", 600);
    // Index 255 is the last input that is kept.
    const QByteArray tail = Image(1200 + 1200).put<float>(4 * 255, 9);
    OpenFile file(bytes.point({.number = 1, .tail = tail}).point({.number = 2, .tail = tail}));
    EXPECT_EQ(file.recordNumbers(), (std::vector{1, 2}));
    EXPECT_EQ(file.header().AUXtot, 256);
    EXPECT_EQ(file.aux(255), 9);
    EXPECT_EQ(file.smb(599), "|0|0|0");
}

TEST(IndexedHeader, KnowsTheFixedSmartBatteryRegisters)
{
    Image words(2 * 48);
    // Pairs of word index and value; word n lies at byte 2 * n of the tail.
    for (const auto &[word, value] : std::initializer_list<std::pair<int, int>>{{2, 0x8001},
                                                                                {3, -5},
                                                                                {6, 9},
                                                                                {7, 2982},
                                                                                {17, 17},
                                                                                {18, 18},
                                                                                {21, 0x40},
                                                                                {22, 22},
                                                                                {23, 0xAB},
                                                                                {30, 3700},
                                                                                {32, -1}})
        words.put<quint16>(2 * word, quint16(value));
    IndexedBytes bytes;
    // With byte 63 set to 1, the name at 67 labels field 47. The name at 115 does not appear:
    // field 48 stays empty.
    bytes.section(66, Image(256), 48)
        .section(129, Image(1024).put<quint8>(63, 1).text(67, "Extra  ").text(115, "Unused"));
    // The second point clears words 7 and 21, the temperature and the status. Word 21 holds 0x40
    // in the first point, the discharging bit.
    OpenFile file(
        bytes.point({.tail = words}).point({.tail = Image(words).put<quint16>(14, 0).put<quint16>(42, 0)}));
    file.next();
    // Numbers count from 1, while smb() counts from 0. Some fields are derived: 0x8001 has bit 15
    // set and bit 14 clear, hence CapMode 1 and NoBroadCst 0; the 9 in word 6 shows as the flag 1;
    // 2982 tenths of a kelvin are about 25 °C.
    const std::pair<int, const char *> fields[] = {{3, "CapMode=mA|1|1|1"},
                                                   {4, "NoBroadCst|0|0|0"},
                                                   {10, "Battery Mode|32769|32769|1000000000000001"},
                                                   {11, "AtRate|65531|-5|-5"},
                                                   {14, "AROK|1|1|1"},
                                                   {15, "SBDTemp|2982|25|25.0"},
                                                   {25, "AvgTimeE/F|17|17|17"},
                                                   {34, "DisCharging|1|1|1"},
                                                   {38, "CycleCount|22|22|22"},
                                                   {39, "ManfAccess|171|171|$00AB"},
                                                   {46, "VCELL1|3700|3700|3700"},
                                                   {47, "Extra|65535|-1|-1"},
                                                   {48, "|0|0|0"}};
    for (const auto &[number, shown] : fields)
        EXPECT_EQ(file.smb(number - 1), shown);
    file.next();
    // A raw temperature of 0 is shown as 999.9 instead of absolute zero in Celsius.
    EXPECT_EQ(file.smb(14), "SBDTemp|0|999.9|999.9");
    // While discharging, the average time came from word 17; with the bit cleared it comes from
    // word 18.
    EXPECT_EQ(file.smb(24), "AvgTimeE/F|18|18|18");
}
