/*
 * Checks what the reader makes of a file's header and settings: the test description, channel
 * ranges, firmware steps, auxiliary inputs and smart battery fields. NgSection supplies the
 * sections, NgFile joins them with points into an image, and put() or text() overwrite fields at
 * byte offsets before OpenFile reads it. aux() and smb() show the point loaded last, so next() has
 * to come first. Damage may leave a code in GetNoBugs() while the points still come out.
 */
#include "formats/datafile/headerdata.h"
#include "formats/datafile/ng/ngrecords.h"
#include "formats/tests/ng/ngfile.h"

using namespace formats;
using namespace test;

TEST(NgHeader, DescribesTheTest)
{
    NgSection section;
    // Ten different values in a row, so that two swapped fields would show.
    section.chanData.text(34, packed<float>({1, 2, 3, 4, 5, 6, 7, 8, 9, 10}));
    OpenFile file(NgFile(section).points(1, 2).put<quint16>(297, 3).put<qint64>(261, 1));
    ASSERT_EQ(file.Status(), TReadDataFile::Open);
    const THeaderData h = file.header();
    EXPECT_EQ(QStringList({h.SystemID, h.TestName, h.TestInfo, h.ProcName, h.ProcDesc}).join('|'),
              "Lab Ω|Cell A|first try|Cycling.000|Formation");
    // The unary plus promotes the chamber number to int, because std::array deduces a single
    // element type from its initialisers.
    EXPECT_THAT(
        (std::array{h.FileType, h.SystemType, h.TestChan, h.TestStepNum, +h.EVChamberNum, file.GetNoBugs()}),
        testing::ElementsAre(4, 9, 17, 5, 3, 0));
    EXPECT_THAT((std::array{h.C_Rate, h.V_Rate, h.P_Rate, h.R_Rate, h.ParallelR, h.VDivHiR, h.VDivLoR, h.Mass,
                            h.Volume, h.Area}),
                testing::ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9, 10));
    EXPECT_THAT((std::array{h.MaxV, h.MinV, h.MaxChI, h.MaxDisChI}), testing::ElementsAre(5, 0, 6, 13));
    EXPECT_EQ(h.StartDateTime, sampleDate + 1);

    TCtrlBoardSettings board{};
    TNGDebugData debug{};
    ASSERT_EQ(file.GetBoardSettings(board), Delivered);
    ASSERT_EQ(file.GetNGDebugData(debug), Delivered);
    EXPECT_EQ(board.ChanPerCPU, 8);
    EXPECT_EQ(+board.TickTime_us, 0U);
    EXPECT_EQ(+debug.SWVersion.Build, 17);
    StepParamStr step;
    // Steps count from 1 and TestStepNum is 5, so this is the last one and 6 has nothing to
    // deliver.
    EXPECT_EQ(file.GetTestStepStr(5, step), Delivered);
    EXPECT_EQ(step.SType, "  End   ");
    EXPECT_EQ(file.GetTestStepStr(6, step), NothingToDeliver);
}

TEST(NgHeader, ReadsEveryFormOfTheChannelSection)
{
    const QByteArray full = ngChannel();
    // Leaves out the 40 bytes from 140 to 179 and comes to 140 + 132 + 70 = 342 bytes.
    const QByteArray preRelease = full.left(140) + full.mid(180, 132) + Image(70);
    struct Case {
        QByteArray channel;
        float MaxV;
    };
    // 494 bytes still give the MaxV of the full form, and one byte less gives the other value. The
    // raw current of 1000 has to mean 0.02 in all three.
    for (const Case &c :
         {Case{full.left(494), 5}, Case{full.left(493), 5.5535F}, Case{preRelease, 5.5535F}}) {
        OpenFile file(NgFile({.channel = c.channel}).point({.current = 1000, .state = discharging | 2}));
        EXPECT_EQ(file.header().MaxV, c.MaxV) << c.channel.size();
        EXPECT_NEAR(file.next().TimeData.Current, 0.02, 1e-7) << c.channel.size();
    }
}

TEST(NgHeader, TakesARangeRatioOfZeroAsOne)
{
    struct Case {
        int offset;
        quint16 state;
        int code;
    };
    for (const Case &c : {Case{180 + 32, charging, 24}, Case{8 + 16, charging | 2, 0}}) {
        OpenFile file(NgFile({.channel = ngChannel().put<double>(c.offset, 0)})
                          .point({.current = 10000, .state = c.state}));
        EXPECT_EQ(file.GetNoBugs(), c.code);
        // With a ratio of 1 the raw 10000 is 1. A zero used as it stands, as factor or divisor,
        // could not give that.
        EXPECT_NEAR(file.next().TimeData.Current, 1, 1e-6);
    }
}

TEST(NgHeader, RecordsDamageAndReadsOn)
{
    struct Case {
        int offset;
        QByteArray bytes;
        int code;
    };
    // A position of 2^40 lies far beyond the file. It is packed because a string literal would end
    // at its first zero byte when it becomes a QByteArray.
    const QByteArray far = packed<qint64>({1LL << 40});
    for (const Case &c :
         {Case{147, "\xff\xff", 1}, Case{63, far, 2}, Case{87, far, 3}, Case{87, packed<qint64>({1023}), 3},
          Case{79, far, 5}, Case{135, "\xff\xff\xff\xff", 0}, Case{211, Image(2), 0}}) {
        OpenFile file(NgFile().points(1, 2).text(c.offset, c.bytes));
        EXPECT_EQ(file.GetNoBugs(), c.code) << c.offset;
        EXPECT_EQ(file.recordNumbers(), (std::vector{1, 2})) << c.offset;
        StepParamStr step;
        EXPECT_EQ(file.GetFWTestStepStr(257, step), NothingToDeliver);
    }
}

TEST(NgHeader, KnowsTheShorterLayoutsOfEarlyVersions)
{
    NgFile bytes({.aux = auxInput(0, 1, 0), .smbScan = olderSmbSettings({{"Volt", 9, 2, 0, 2}})});
    EXPECT_EQ(OpenFile(bytes).header().AUXtot, 1);
    // Changes a copy, so that bytes stays as it was for the next step.
    EXPECT_EQ(OpenFile(Image(bytes).put<quint32>(39, 271)).header().SMBtot, 0);

    // With 16 at offset 29, the chamber number is read at 279 instead of 297, and the auxiliary
    // input that counted above no longer does.
    const THeaderData early =
        OpenFile(bytes.put<quint16>(29, 16).put<qint32>(275, -1).put<quint16>(279, 6)).header();
    EXPECT_EQ(early.SMBtot, 1);
    EXPECT_EQ(early.EVChamberNum, 6);
    EXPECT_EQ(early.AUXtot, 0);
}

TEST(NgHeader, FindsTheLastRecordBeforeEachRestart)
{
    // The item makes record 4 longer than the others, so stepping back by a fixed length would not
    // find it. No point follows the second restart, so the third still reports 4.
    OpenFile file(NgFile()
                      .points(1, 3)
                      .section()
                      .point({.number = 4, .items = item(1, Image(20))})
                      .section()
                      .section());
    for (const auto &[index, last] : {std::pair{1, 3}, std::pair{2, 4}, std::pair{3, 4}}) {
        ASSERT_EQ(file.LoadNextHeader(), Delivered);
        EXPECT_EQ(file.header().HeaderIndex, index);
        EXPECT_EQ(file.header().LastRecNum, last);
    }
    EXPECT_EQ(file.LoadNextHeader(), NothingToDeliver);
    file.ResetFile();
    EXPECT_EQ(file.header().HeaderIndex, 0);
}

TEST(NgHeader, DecodesTheFirmwareSteps)
{
    struct Case {
        quint8 type, mode, range, options;
        const char *row;
    };
    // The mode bits select the quantities: 0b00011 is a current with a voltage limit. Bit 1 of the
    // options is shown first, then bit 2, then bit 0, so 0b010 reads YNN. An unknown type still
    // gets a row.
    const Case cases[] = {
        {1, 0b00011, 3, 0b010, "Charge 1 YNN Current=0.5 Voltage=4 ="},
        {2, 0b01110, 2, 0b100, "Dischrge 2 NYN Power= Voltage=4 Resis="},
        {2, 0b00001, 2, 0b001, "Dischrge 2 NNY Current=0.1 = ="},
        {28, 0b00010, 4, 0, "AC Imp C A NNN Voltage=4 = ="},
        {4, 0b00001, 0, 0, "Rest 4 NNN = = ="},
        {200, 0, 0, 0, "XXXXXXXXXX 4 NNN = = ="},
    };
    NgSection section;
    // The raw values are the same in each step, so the rows differ by the four leading bytes
    // alone. The raw current 5000 is 0.5 in range 3 and 0.1 in range 2, while the raw voltage
    // 50000 is 4 in either.
    for (const Case &c : cases)
        section.firmware += Image(34)
                                .text(0, packed({c.type, c.mode, c.range, c.options}))
                                .put<quint32>(4, 5000)
                                .put<quint16>(8, 50000);
    OpenFile file{NgFile(section)};
    const auto shown = [](const QString &mode, const QString &value) {
        return mode + '=' + (value.isEmpty() ? value : QString::number(value.toDouble(), 'g', 5));
    };
    for (int number = 0; const Case &c : cases) {
        StepParamStr s;
        ASSERT_EQ(file.GetFWTestStepStr(++number, s), Delivered);
        const QStringList row = {s.SType,
                                 QChar(s.Range),
                                 QString(s.Option1) + s.Option2 + s.Option3,
                                 shown(s.Mode, s.Value),
                                 shown(s.Limit[0].Mode, s.Limit[0].Value),
                                 shown(s.Limit[1].Mode, s.Limit[1].Value)};
        EXPECT_EQ(row.join(' '), c.row);
    }

    StepParamStr fullScale;
    OpenFile(NgFile({.channel = ngChannel().put<float>(8, 5),
                     .firmware = Image(34).text(0, "\1\1").put<quint32>(4, 65535)}))
        .GetFWTestStepStr(1, fullScale);
    EXPECT_EQ(fullScale.Value, "0.005");
}

TEST(NgHeader, SavesTheProcedureOnlyWhenThereIsOne)
{
    const QString target = "C:\\Data\\Saved.000";
    must(OpenFile(NgFile()).SaveProcedureToFile(target));
    // The refused save has the same target, and the next check shows that it left the content of
    // the first one alone.
    EXPECT_FALSE(OpenFile(NgFile().put<quint32>(135, 0)).SaveProcedureToFile(target));
    EXPECT_EQ(contentOf(target), xmlProcedure(cyclingSteps(), tag("ProcDesc", tag("desc", "Formation"))));

    Operator user;
    EXPECT_FALSE(OpenFile(NgFile()).SaveFWProcedureToFile(target));
    // The message may appear after the call has returned, so it is waited for.
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Not implemented yet"); }));
}

TEST(NgHeader, ConvertsAuxiliaryReadings)
{
    const auto thermistor = [](quint16 model, quint16 linearization, float parallel) {
        return auxInput(3, 1, 0)
            .text(10, packed({model, linearization}))
            .text(14, packed<float>({parallel, 3950, 298.15F, 10000, 1e-3F, 2e-4F, 1e-7F, 1e-8F}));
    };
    struct Case {
        QByteArray input;
        quint16 raw;
        double value;
    };
    // The first case is 100 * 0.5 + 2 = 52. For a thermistor the parallel resistor is taken out
    // first: 1 / (1/5000 - 1/10000) = 10000, which gives 25 just like a raw 10000 without one.
    // 69.29 comes from the logarithm of 10000, 9.2103, and its cube: 1 / (1e-3 + 2e-4 * 9.2103 +
    // 1e-7 * 781.3) = 342.44 K. Model 5 also uses the square, which leads to 76.70.
    const Case cases[] = {
        {auxInput(0, 0.5, 2), 100, 52},
        {auxInput(2, 0.001F, 0).put<quint8>(9, 2), 4096, 100}, // type K
        {auxInput(2, 0.01F, 0).put<quint8>(9, 4), 13851, 138.51},
        {auxInput(4, 0.01F, 0).put<quint8>(9, 4), 13851, 100}, // Pt100
        {auxInput(3, 4e7F, 400), 0, 0},
        {auxInput(3, 4e7F, 400), 10000, 35.02},
        {thermistor(1, 0, 10000), 5000, 25},
        {thermistor(1, 0, 0), 10000, 25},
        {thermistor(3, 1, 10000), 5000, 69.29},
        {thermistor(2, 1, 0), 10000, 69.29},
        {thermistor(5, 0, 0), 10000, 76.70},
        {thermistor(4, 0, 0), 10000, -1}, // no value
    };
    for (const Case &c : cases) {
        // The record holds three words for the one input described, and the reading is the first
        // of them.
        OpenFile file(NgFile({.aux = c.input}).point({.items = item(4, packed<quint16>({c.raw, 9, 9}))}));
        EXPECT_EQ(file.next().RawAuxData.at(0).AsWord, c.raw);
        EXPECT_NEAR(file.aux(0), c.value, 0.05) << &c - cases;
        QString unit;
        file.GetAuxUnits(0, unit);
        EXPECT_EQ(unit, "mV");
    }
}

TEST(NgHeader, ShowsSmartBatteryFieldsOfBothGenerations)
{
    // The fourth number of an entry is its byte offset in the data: 12000 is put at 600 and the
    // text at 0.
    const QByteArray settings = olderSmbSettings({{"Volt", 9, 2, 600, 2}, {"Name", 0x21, 2, 0, 4}});
    OpenFile older(NgFile({.smbScan = settings,
                           .smbHeaderSettings = olderSmbSettings({{"Serial", 0x1C, 2, 4, 2}}),
                           .smbHeaderData = Image(512).put<quint16>(4, 42)})
                       .point({.items = item(2, Image(2000).text(0, "Li").put<quint16>(600, 12000))}));
    older.next();
    EXPECT_EQ(older.GetSMBHeaderStr(), "Serial (0x1C)\t42");
    EXPECT_EQ(older.smb(0), "Volt(0x09)|12000|12000|12000");
    EXPECT_EQ(older.smb(1), "Name(0x21)|0|0|Li");

    Image setup(4189);
    setup.put<quint8>(2, 1)
        .put<quint16>(29, 10)
        .put<quint16>(31, 2)
        .put<quint16>(34, 5)
        .text(735, "Amps")
        .put<quint16>(760, 3);
    OpenFile newer(
        NgFile(
            {.smbScan = setup, .smbHeaderSettings = setup, .smbHeaderData = Image(1040).put<qint16>(24, 7)})
            .point({.items = item(2, Image(10).put<qint16>(8, -2))})
            .put<quint8>(315, 4));
    newer.next();
    EXPECT_EQ(newer.GetSMBHeaderStr(), "Amps (0x0A)\t7");
    // The same 16 bits are shown without a sign, 65536 - 2 = 65534, and then with it.
    EXPECT_EQ(newer.smb(0), "Amps(0x0A)|65534|-2|-2");
}
