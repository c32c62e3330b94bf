#include "formats/canprofile.h"
#include "formats/tests/legacy/legacyfile.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "records/devices/thermistor.h"

using namespace formats;
using namespace test::legacy;
using testing::ElementsAre;

namespace {

QByteArray auxInput(float slope, float offset = 0, quint16 TCType = 0, const QByteArray &sensor = {})
{
    QByteArray bytes(77, 0);
    putText(bytes, 14, " V ");
    put(bytes, 21, TCType);
    put(bytes, 23, quint8(!sensor.isEmpty()));
    putText(bytes, 29, packed(slope, offset) + sensor);
    return bytes;
}

QByteArray thermistor(quint8 kind, quint8 model, float parallel, float D = 0)
{
    return packed(kind, model, parallel, 3435.0f, 298.15f, 10000.0f, 1.129148e-3f, 2.34125e-4f,
                  D != 0 ? 0.0f : 8.76741e-8f, D);
}

constexpr float untouched = -999;

float auxValue(const Section &section, const Point &point, int input = 0)
{
    TReadDataFile file(FileBuilder(section).add(point).save());
    pointsOf(file);
    float value = untouched;
    file.GetAuxData(input, value);
    file.GetAuxData(input, value); // asking changes nothing
    return value;
}

} // namespace

TEST(LegacyAuxInputs, FollowTheirCalibrationAndSensor)
{
    const struct {
        QByteArray input;
        quint16 raw;
        double value;
    } cases[] = {
        {auxInput(0.5, -3), 100, 47},
        {auxInput(0.01f), 65535, -0.01},
        {auxInput(0.001f, 0, 2), 4096, 100}, // type K
        {auxInput(1, 0, 0, thermistor(1, 0, 10000)), 5000, 25},
        {auxInput(1, 0, 0, thermistor(2, 1, 10000)), 5000, 25},
        {auxInput(1, 0, 0, thermistor(5, 0, 0, 8.76741e-8f)), 10000, 25},
        {auxInput(1, 0, 0, thermistor(1, 0, 0)), 10000, 25}, // without a parallel resistor
        {auxInput(1, 0, 0, thermistor(1, 0, 1000)), 5000, -273.15},
        {auxInput(1, 0, 0, thermistor(3, 0, 10000)), 5000, 25},
        {auxInput(1, 0, 0, thermistor(6, 0, 10000)), 5000, untouched},
    };
    for (const auto &c : cases)
        EXPECT_NEAR(auxValue({.auxInputs = c.input}, {.aux = {c.raw}}), c.value, std::abs(c.value) * 1e-3);
}

TEST(LegacyAuxInputs, AreTaredOnlyAsFarAsTheRecordItselfHoldsThem)
{
    const Section section{.auxInputs = auxInput(1).repeated(50),
                          .initialData = packed(quint16(10), quint16(0)) + packed(quint16(10)).repeated(60)};
    const Point point{.aux = {5}, .extension = entry(4, packed(quint16(48), quint16(49), quint16(50)))};
    EXPECT_EQ(auxValue(section, point, 0), -5);
    EXPECT_EQ(auxValue(section, point, 49), 49);
    EXPECT_EQ(auxValue(section, point, 50), untouched);
}

// A tare is what the input has read at the start, and its offset, in counts.
TEST(LegacyAuxInputs, AreTaredInBothDirections)
{
    constexpr quint16 atStart = 6619;
    const float slope = 10.0f / 65535;
    for (const float offset : {-2.5f, 0.0f, 0.02f}) {
        const auto tare = quint16(std::lrint(offset / slope) + atStart);
        const Section section{.auxInputs = auxInput(slope, offset),
                              .initialData = packed(quint16(10), quint16(0), tare) + QByteArray(94, 0)};
        for (const int change : {0, -1, 1000})
            EXPECT_NEAR(auxValue(section, {.aux = {quint16(atStart + change)}}), change * slope, 1e-3)
                << "offset " << offset << ", " << change << " counts";
    }
}

// The only input of its channel is the 17th of the tester's second board.
TEST(LegacyAuxInputs, AHighPowerThermistorHasItsOwnConstants)
{
    records::TThermoConfig table;
    std::ranges::fill(platform::writableBytesOf(table), 'o');
    table.Sensors[1] = {.Model = 0, .Beta = 3500};
    table.AuxInputs[16] = 1;
    test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    test::putFile("C:\\Trevik\\System\\Lab1\\R950AuxTherm.cfg", platform::bytesOf(table));
    FileBuilder content({.systemType = 7, .auxInputs = auxInput(1, 0, 0, thermistor(4, 0, 0))});
    constexpr int ChPosPtr = 6;
    const auto numbers = platform::valueAt<qint32>(content.bytes, content.headers[0] + ChPosPtr);
    put(content.bytes, numbers - 1, quint16(128 + 17));
    TReadDataFile file(content.add({.aux = {32767}}).save());
    pointsOf(file);
    float value = untouched;
    file.GetAuxData(0, value);
    EXPECT_NEAR(value, 25, 0.01);
}

TEST(LegacyAuxInputs, HighPowerThermistorsComeFromThisTesterOrFromTheBackup)
{
    QByteArray config(448, 'o');
    putText(config, 0, packed(quint8(1)));
    putText(config, 52, packed(1.129148e-3f, 2.34125e-4f, 8.76741e-8f));
    putText(config, 320, packed(quint8(0), quint8(3)));
    const quint16 tenKiloOhms = 4173;
    const Section section{.auxInputs = auxInput(1, 0, 0, thermistor(4, 0, 0))};
    EXPECT_EQ(auxValue(section, {.aux = {tenKiloOhms}}), untouched);

    test::putFile(platform::userStorePath("KVEL_Server"), "[Output]\nBackuppath=C:\\Backup\\\n");
    const QString backup = test::putFile("C:\\Backup\\Lab1\\SystemBackup\\R950AuxTherm.cfg", config);
    EXPECT_NEAR(auxValue(section, {.aux = {tenKiloOhms}}), 25, 0.02);

    test::must(platform::removeFile(backup));
    test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab2\"\r\n");
    test::putFile("C:\\Trevik\\System\\Lab2\\R950AuxTherm.cfg", config);
    const QString obsolete = test::putFile("C:\\Trevik\\System\\Lab2\\R950Therm.cfg", "");
    TReadDataFile file(dataFilePath);
    EXPECT_NEAR(file.GetR950AuxValue(1, tenKiloOhms), 25, 0.02);
    EXPECT_EQ(file.GetR950AuxValue(1, 65000), 105);
    for (const auto &[input, raw] :
         {std::pair(1, 0), {1, 65535}, {2, tenKiloOhms}, {0, tenKiloOhms}, {129, tenKiloOhms}})
        EXPECT_EQ(file.GetR950AuxValue(input, raw), 0) << input;
    EXPECT_FALSE(platform::fileExists(obsolete));
}

namespace {

// One field, "Volts" in register 9, whose bytes begin at `at`.
QByteArray smbSettings(int version, int length, int format, int at)
{
    QByteArray bytes(version == 4 ? 4189 : 8648, 0);
    bytes[2] = 1;
    if (version == 4) {
        putText(bytes, 27 + 2, packed(quint16(9), quint16(length), quint8(0), quint16(at - 3)));
        putText(bytes, 733 + 2, QByteArray("Volts").leftJustified(25, ' ') + packed(quint16(format)));
    } else {
        putText(bytes, 8, packed(quint8(9), quint8(length)));
        put(bytes, 8 + 43, quint16(at));
        putText(bytes, 8 + 47, QByteArray("Volts").leftJustified(25, ' ') + packed(quint16(format)));
    }
    return bytes;
}

} // namespace

TEST(LegacySmartBattery, FieldsAreShownInTheirFormatInBothGenerations)
{
    const struct {
        int format;
        QByteArray bytes;
        const char *text;
        float number;
    } cases[] = {
        {0, "\x0A\x01", "0x10A", 266},    {1, "\x05", "0b00000101", 5},
        {2, "\xFE\xFF", "65534", 65534},  {3, "\xFE\xFF\xFF", "-2", -2},
        {4, "LION", "LION", untouched},   {5, "\x01\xAB", "01 AB ", untouched},
        {7, "\x83\xFF", "-1.25", -1.25},  {11, "\x68\x10", "4.200", 4.2f},
        {12, "\xA6\x0B", "25.1", 25.05f}, {13, "\x6F\x50", "3/15/2020", untouched},
    };
    for (const quint16 version : {3, 4}) {
        for (const auto &c : cases) {
            SCOPED_TRACE(c.text);
            const QByteArray raw = QByteArray(5, 'x') + c.bytes;
            const QByteArray header = version == 4 ? (QByteArray(16, 'c') + raw).leftJustified(1040, '\0')
                                                   : raw.leftJustified(256, '\0');
            TReadDataFile file(FileBuilder({.smbVersion = version,
                                            .smbSettings = smbSettings(version, c.bytes.size(), c.format, 5),
                                            .smbHeader = header})
                                   .add({.extension = entry(2, raw)})
                                   .save());
            pointsOf(file);
            quint16 word = 0;
            float number = untouched;
            QString name, text;
            EXPECT_EQ(file.GetSMBData(1, word, number, text), 1);
            ASSERT_EQ(file.GetSMBData(0, word, number, text), 0);
            file.GetSMBUnits(0, name);
            EXPECT_EQ(name, "Volts(0x09)");
            EXPECT_EQ(text, c.text);
            EXPECT_FLOAT_EQ(number, c.number);
            EXPECT_EQ(file.GetSMBHeaderStr(), QString("Volts (0x09)\t") + c.text);
        }
    }
}

TEST(LegacySmartBattery, BytesThatWereNotStoredReadAsZeros)
{
    for (const int offset : {260, 65000}) {
        const TReadDataFile file(FileBuilder({.smbVersion = 3,
                                              .smbSettings = smbSettings(3, 2, 2, offset),
                                              .smbHeader = QByteArray(256, 1)})
                                     .save());
        EXPECT_EQ(file.GetSMBHeaderStr(), "Volts (0x09)\t0");
    }
}

TEST(LegacyCan, LaterSectionsKeepTheFirstOnesProfile)
{
    const QByteArray profile = "[Common]\r\nDataReqs=2\r\n[Data00]\r\nID=291\r\nName=SOC\r\nBits=8\r\n"
                               "[Data01]\r\nID=5\r\nName=Temp\r\nBits=8\r\nScale=0.5\r\nOffset=-40";
    FileBuilder content({.canProfile = profile, .firingPulse = QByteArray(55, 'f')});
    content.add({.extension = entry(1, packed(291, quint64(0xFF)))}).section();
    content.add({.extension = entry(1, packed(5, quint64(100), 6, quint64(1)))});
    TReadDataFile file(content.save());
    pointsOf(file);
    QString name;
    float charge = 0, temperature = 0;
    EXPECT_EQ(file.GetCANdata(2, charge), 1);
    file.GetCANFieldName(1, name);
    file.GetCANdata(0, charge);
    file.GetCANdata(1, temperature);
    EXPECT_EQ(name, "Temp");
    EXPECT_EQ(charge, -1);
    EXPECT_EQ(temperature, 10);

    // Subroutines of older testers don't name it.
    content.section({.subLevel = 1}).patchHeader(2, 146, qint32(0));
    TReadDataFile older(content.add({.extension = entry(1, packed(291, quint64(80)))}).save());
    pointsOf(older);
    older.GetCANdata(0, charge);
    EXPECT_EQ(charge, 80);
}

TEST(CanProfile, ListsEachIdentifierOnceAndDoubtsAHugeCount)
{
    const CanProfile profile = parseCanProfile(
        "[Common]\nDataReqs=3\n[Data00]\nID=$80000001\n[Data01]\nID=4\n[Data02]\nID=2147483649");
    EXPECT_THAT(profile.IDlist, ElementsAre(0x80000001, 4));
    EXPECT_LT(parseCanProfile("[Common]\nDataReqs=2000000000").DataReq.size(), 1000u);
}

TEST(CanProfile, ASmallScaleKeepsItsDigits)
{
    for (const auto &[scaling, formula] :
         {std::pair("Scale=0.5\nOffset=-40", "0.500 *X - 40.000"), {"Scale=0.0001", "0.0001 *X + 0.000"}}) {
        const CanProfile profile =
            parseCanProfile("[Common]\nDataReqs=1\n[Data00]\nBits=16\n" + QByteArray(scaling));
        EXPECT_EQ(profile.DataReq.at(0).Calculate.text(), formula);
    }
}

TEST(CanProfile, FieldsAreCutOutOfTheFrame)
{
    const CanData frame = {0x01, 0xAB, 0xCD, 0x12, 0xFE, 0xFF, 0xFF, 0xFF};
    const struct {
        TCANDataReq request;
        double value;
    } cases[] = {
        {{.ByteNum = 1, .Bits = 12, .Bit0 = 4}, 0xCDA}, // 12 bits are never signed
        {{.ByteNum = 2, .Bits = 16, .LittleEndian = false, .Signed = false}, 0xCD12},
        {{.ByteNum = 2, .Bits = 12, .LittleEndian = false}, 0xD12},
        {{.ByteNum = 4, .Bits = 32}, -2},
        {{.ByteNum = 0, .Bits = 32}, 0x12CDAB01},
        {{.ByteNum = 0, .Bits = 40}, 0xFE12CDAB01},
        {{.ByteNum = 0, .Bits = 4, .LittleEndian = false}, 1},
        {{.ByteNum = 900, .Bits = 900, .Bit0 = 900}, -1},
    };
    for (const auto &[request, value] : cases)
        EXPECT_EQ(canRawValue(request, frame), value) << request.ByteNum << ", " << request.Bits << " bits";
}

TEST(Formula, HasAValueOrSaysWhyNot)
{
    const std::pair<const char *, double> cases[] = {
        {"0.500 *X - 40.000", -38}, {"-1.000 *X + 1e1", 6}, {"2+3*x^2", 50},
        {"if(X=4, sqr(x), 0)", 16}, {"(X<>4)|(X>=4)", 1},   {"X*-2", -8}};
    for (const auto &[text, value] : cases)
        EXPECT_EQ(test::must(Formula(text).valueAt(4)), value) << text;
    for (const char *text : {"", "X+", "Y", "1/(X-4)", "0,5*X"})
        EXPECT_FALSE(Formula(text).valueAt(4)) << text;
}
