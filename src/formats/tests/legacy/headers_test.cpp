#include "formats/datafile/headerdata.h"
#include "formats/tests/legacy/legacyfile.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/testinfo.h"

using namespace formats;
using namespace test::legacy;
using testing::ElementsAre;

TEST(DataFile, TellsWhyItCannotReadAFile)
{
    TReadDataFile missing("C:\\nothing.001");
    EXPECT_EQ(missing.Status(), -1);
    EXPECT_EQ(missing.StatusNote(), "");

    const QByteArray exported =
        "Today Date of Test: Filename: Procedure: Rec#\tCyc#\tStep\tTest (Sec)\tStep (Sec)\t"
        "Amp-hr\tWatt-hr\tAmps\tVolts\tState\tES";
    const std::pair<QByteArray, int> cases[] = {
        {"", -1},
        {exported, 3},
        {exported.mid(1), -1},
        {"\xEF\xBB\xBFTrevik Binary Data File", -1},
        {FileBuilder({.systemType = 2}).bytes, -1},
        {FileBuilder().bytes.left(415), -1},
    };
    for (const auto &[content, type] : cases) {
        TReadDataFile file(test::putFile(dataFilePath, content));
        EXPECT_EQ(file.Status(), -2);
        EXPECT_EQ(file.FileType(), type);
        EXPECT_EQ(file.StatusNote(), "Not valid Trevik binary or indexed file.");
        EXPECT_TRUE(pointsOf(file).empty());
    }
}

TEST(LegacyHeader, DescribesTheTest)
{
    TReadDataFile file(FileBuilder().save());
    ASSERT_EQ(file.Status(), 1);
    const THeaderData header = headerOf(file);
    EXPECT_EQ(header.FileType, 1);
    EXPECT_THAT((QStringList{header.TestName, header.SystemID, header.TestInfo, header.ProcName}),
                ElementsAre("Cell7", "Lab1", "First try", "Cycling.000"));
    EXPECT_EQ(header.TestChan, 12);
    EXPECT_EQ(header.StartDateTime, startDate);
    EXPECT_THAT(
        (std::array{header.MinV, header.MaxV, header.MaxChI, header.MaxDisChI, header.Mass, header.VDivLoR}),
        ElementsAre(1, 6, 10, 20, 12.5, 470));
    EXPECT_EQ(file.GetNoBugs(), 0);
    records::TDebugData debug{};
    file.GetDebugData(debug);
    EXPECT_EQ(+debug.SMBStatusWords[1], 0x0505);
    EXPECT_TRUE(pointsOf(file).empty()) << "the start record is no data point";
}

TEST(LegacyHeader, HandsOutTheStoredProcedureInEitherForm)
{
    for (const bool xml : {false, true}) {
        const Section section{.withXml = xml};
        TReadDataFile file(FileBuilder(section).save());
        EXPECT_EQ(headerOf(file).TestStepNum, 5);
        EXPECT_EQ(platform::trim(headerOf(file).ProcDesc), xml ? "XML description" : "Binary description");
        StepParamStr step;
        EXPECT_EQ(file.GetTestStepStr(0, step), 1);
        EXPECT_EQ(file.GetTestStepStr(6, step), 1);
        ASSERT_EQ(file.GetTestStepStr(5, step), 0);
        EXPECT_EQ(step.SType, "  End   ");
        test::must(file.SaveProcedureToFile("C:\\data\\out.000"));
        EXPECT_EQ(test::contentOf("C:\\data\\out.000"),
                  xml ? xmlProcedure(section.steps) : binaryProcedure(section.steps));
    }
}

TEST(LegacyHeader, WithoutAProcedureLeavesTheTargetAlone)
{
    TReadDataFile file(FileBuilder({.steps = {}}).save());
    const QString target = test::putFile("C:\\data\\out.000", "precious");
    EXPECT_EQ(headerOf(file).TestStepNum, 0);
    EXPECT_FALSE(file.SaveProcedureToFile(target));
    EXPECT_FALSE(file.SaveFWProcedureToFile(target));
    EXPECT_EQ(test::contentOf(target), "precious");
}

TEST(LegacyHeader, RecordsDamageAndGoesOn)
{
    const std::pair<FileBuilder, int> cases[] = {
        {FileBuilder().patchHeader(0, 2, 1 << 30).patchHeader(0, 6, (1 << 30) + 330),
         24}, // after 5: no ratios either
        {FileBuilder().patchHeader(0, 14, quint16(257)), 4},
        {FileBuilder().patchHeader(0, 38, 415).patchHeader(0, 16, 479), 2},
        {FileBuilder().patchHeader(0, 38, 0).patchHeader(0, 16, 64), 3},
        {FileBuilder().patchHeader(0, 58, 1 << 30), 7},
        {FileBuilder().patchHeader(0, 104, quint16(65535)), 1},
        {FileBuilder().patchHeader(0, 146, 1 << 30), 19},
        {FileBuilder({.ratios = {8, 4, 2, 0}}), 24},
        {FileBuilder({.ratios = {0, 0, 0, 1}}), 0},
    };
    for (auto [content, code] : cases) {
        TReadDataFile file(content.add({.number = 1, .amps = 5, .ampHours = 1}).save());
        EXPECT_EQ(file.GetNoBugs(), code);
        const auto points = pointsOf(file);
        ASSERT_EQ(points.size(), 1u) << code;
        EXPECT_TRUE(std::isfinite(points[0].Current) && std::isfinite(points[0].Capacity)) << code;
    }
}

TEST(LegacyHeader, CompletesShortInitialDataAndTellsOfTheFiringPulse)
{
    const QByteArray pulse = packed(quint16(0), 12.0f, 3.5f, quint32(200)).leftJustified(55, '\0');
    TReadDataFile file(FileBuilder({.comment = QByteArray(60, 'x'),
                                    .initialData = packed(quint16(2)).leftJustified(551, 'i'),
                                    .firingPulse = pulse})
                           .save());
    EXPECT_EQ(headerOf(file).TestInfo, "Pulse V = 12.0 V; Pulse I = 3.5 A; Pulse T = 20 ms; xxxxxxxx");
    QByteArray data(700, '?');
    ASSERT_EQ(file.GetAddInitData(data.data(), 700), 0);
    EXPECT_EQ(data.mid(550, 60), 'i' + QByteArray(50, ' ') + QByteArray(8, '\0') + '?');
}

namespace {

// Step 3 calls a subroutine, whose step 2 calls another; then both return and the test is restarted.
FileBuilder nestedCalls()
{
    const Section subroutine{.subLevel = 1, .steps = {{"Dischrge"}, {"SubRout "}}};
    FileBuilder file;
    file.add({.number = 1, .step = 3}).section(subroutine);
    file.add({.number = 2, .step = 2, .extension = entry(3, QByteArray(300, 0))}).section({.subLevel = 2});
    file.add({.number = 3, .step = 1}).returnTo(1).returnTo(0);
    file.add({.number = 4, .step = 4}).section().add({.number = 5, .step = 4});
    return file;
}

} // namespace

TEST(LegacyHeader, RecordsRunThroughCallsReturnsAndEmptySections)
{
    QStringList steps;
    for (const TTimeData &point : pointsOf(nestedCalls()))
        steps << point.SubLevelStr;
    EXPECT_THAT(steps, ElementsAre("3", "3.2", "3.2.1", "4", "4"));
}

TEST(LegacyHeader, TheChainCanBeWalkedAndWalkedAgain)
{
    TReadDataFile file(nestedCalls().save());
    for (int pass = 0; pass < 2; ++pass) {
        std::vector<std::array<int, 3>> seen;
        do {
            const THeaderData header = headerOf(file);
            seen.push_back({header.HeaderIndex, header.LastRecNum, header.TestStepNum});
        } while (file.LoadNextHeader() == 0);
        EXPECT_EQ(seen, (decltype(seen){{0, 0, 5}, {1, 1, 2}, {2, 2, 5}, {3, 3, 2}, {4, 0, 5}, {5, 4, 5}}));
        file.ResetFile();
    }
}

TEST(LegacyHeader, SurvivesASubLevelBeyondTheDeepest)
{
    const auto points =
        pointsOf(FileBuilder().records(1, 1).section({.subLevel = 60000}).section().records(2, 2));
    ASSERT_EQ(points.size(), 2u);
    EXPECT_EQ(points[1].SubLevelStr, "1");
}
