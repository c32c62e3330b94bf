#include "formats/procedure/reader.h"
#include "formats/procedure/writer.h"
#include "platform/bytes.h"
#include "platform/files/paths.h"
#include "samples.h"
#include "testing/mutation.h"

#include <QFile>

using namespace formats;
using namespace test;

namespace {

const QString path = "C:\\Procedur\\Cycle.000";

using Fields = std::initializer_list<std::pair<int, QByteArray>>;

QByteArray record(Fields fields)
{
    QByteArray bytes(816, '\0');
    for (const auto &[offset, text] : fields)
        bytes.replace(offset, text.size(), text);
    return bytes;
}

QByteArray binaryProcedure(const QByteArray &steps)
{
    return record({{0, "TrevikProc 2.0.1"}, {736, " Old \xB5 one  "}}) + steps;
}

QByteArray oldProcedure(const QByteArray &build, const QByteArray &description)
{
    const QByteArray version =
        tag("major", "1") + tag("minor", "4") + tag("release", "0") + tag("build", build);
    return xmlProcedure(xmlStep("\"  Rest  \"", "\"\""),
                        tag("ProcedureWorkbenchVersion", version)
                            + tag("ProcDesc", "\r\n" + tag("desc", description)));
}

TReadProcFile read(const QByteArray &content, ProcedureVariant variant = ProcedureVariant::Standard)
{
    return must(TReadProcFile::fromBytes(content, variant));
}

QByteArray rowBytes(const TReadProcFile &procedure, int row)
{
    return platform::bytesOf(procedure.ProcArray[row]).toByteArray();
}

int rowsHandedOut(TReadProcFile procedure)
{
    records::StepParam row;
    int rows = 0;
    while (procedure.Read000(row))
        ++rows;
    return rows;
}

TWriteXMLProcFile writerOf(const TReadProcFile &source, ProcedureVariant variant = ProcedureVariant::Standard)
{
    TWriteXMLProcFile writer(path, variant);
    std::tie(writer.WBV1, writer.WBV2, writer.WBV3, writer.WBV4) =
        std::tie(source.WBV1, source.WBV2, source.WBV3, source.WBV4);
    writer.WBVer = source.FileFormatVersion;
    writer.Description = source.Description;
    writer.ProcArrayStr = source.ProcArrayStr;
    return writer;
}

} // namespace

TEST(ProcedureReader, FillsTheFixedRowsFromXml)
{
    const TReadProcFile procedure = read(completeProcedure());
    EXPECT_FALSE(procedure.IsWB000Format);
    EXPECT_EQ(procedure.Read000Desc(), "5 µA & \"more\" too");
    EXPECT_EQ(rowBytes(procedure, 0), record({{0, "TrevikProc 2.0.1.2      VESK_ENG"},
                                              {736, "5 \xB5"
                                                    "A & \"more\" too"}}));
    EXPECT_EQ(rowBytes(procedure, 1), record({{0, " Charge Current 0.5C    "},
                                              {26, "AYNNY"},
                                              {32, "Voltage 4.2     SMBVolt 12V     "},
                                              {96, "Voltage >= 4.1             002\1"},
                                              {128, "StepTime = 1:00:00         "},
                                              {608, "StepTime::10    "},
                                              {632, "7       "},
                                              {736, " two\nlines &lt; "}}));
    EXPECT_EQ(rowBytes(procedure, 2), record({{0, "  End           "}}));
}

TEST(ProcedureReader, CountsRowsByTheFormOfTheFile)
{
    const QByteArray rest = record({{0, "  Rest  "}});
    struct Case {
        QByteArray content;
        int count, steps, handedOut;
    };
    for (const Case &c :
         {Case{{}, 0, 0, 1}, Case{"neither form", 0, 0, 1}, Case{binaryProcedure(rest + rest), 3, 2, 3},
          Case{binaryProcedure(rest + "x"), 0, 0, 1},
          Case{binaryProcedure(rest.repeated(200)), 129, 128, 129},
          Case{xmlProcedure(xmlStep("Rest").repeated(3)), 3, 3, 4},
          Case{xmlProcedure(xmlStep("Rest").repeated(200)), 128, 128, 129}}) {
        const TReadProcFile procedure = read(c.content);
        EXPECT_EQ(std::tuple(procedure.Count, procedure.stepCount(), rowsHandedOut(procedure)),
                  std::tuple(c.count, c.steps, c.handedOut));
    }
    EXPECT_EQ(must(TReadProcFile::fromFile(path)).Count, 0);
}

TEST(ProcedureReader, KeepsLongFileNamesInBothForms)
{
    const TReadProcFile xml = read(xmlProcedure(xmlStep("  EDA   ", "", "My long name.FRA.cfg")));
    EXPECT_EQ(xml.ProcArrayStr[1].SType, "  FRA   ");
    EXPECT_EQ(rowBytes(xml, 1), record({{0, "  FRA   "}, {16, "My long "}, {48, "name.FRA.cfg    "}}));
    const TReadProcFile chinese = read(xmlProcedure(xmlStep("SubRout ", "", "循环测试容量")));
    EXPECT_EQ(read(binaryProcedure(rowBytes(chinese, 1))).ProcArrayStr[1].Value, "循环测试容量");

    for (const char *type : {"SubRout ", "  FRA   ", "ZodeZaro", "EMLP Chg"}) {
        const QByteArray row = record({{0, type}, {16, "My long "}, {32, "RptCnt  3       name.000"}});
        const TReadProcFile binary = read(binaryProcedure(row));
        EXPECT_EQ(binary.ProcArrayStr[1].Value, "My long name.000") << type;
        EXPECT_EQ(binary.ProcArrayStr[1].Limit[0].Mode, "RptCnt  ");
        EXPECT_EQ(binary.ProcArrayStr[1].Limit[1], LimitParamStr{});
        EXPECT_EQ(rowBytes(binary, 1), row);
    }
}

TEST(ProcedureReader, TheEngineVariantDiffersInOptionLimitAndEmlpNames)
{
    const TReadProcFile procedure = read(completeProcedure(), ProcedureVariant::Engine);
    EXPECT_EQ(procedure.ProcArrayStr[1].Option4, '\0');
    EXPECT_EQ(procedure.ProcArrayStr[1].Limit[1], (LimitParamStr{QString(8, u'\0'), "12V"}));

    const QByteArray emlp = xmlProcedure(xmlStep("EMLP Dis", "", "12345678rest"));
    EXPECT_EQ(rowBytes(read(emlp, ProcedureVariant::Engine), 1).mid(48, 8), "rest    ");
    EXPECT_EQ(rowBytes(read(emlp), 1).mid(48, 8), QByteArray(8, '\0'));
    EXPECT_FALSE(must(writerOf(read(emlp), ProcedureVariant::Engine).content()).contains("Option4"));
}

TEST(ProcedureReader, MovesTheParametersOfOldFunctionStepsOutOfTheNote)
{
    const TReadProcFile procedure = read(binaryProcedure(
        record({{0, "Chg Alg Current      1.5"}, {32, "Voltage 4"}, {736, "I=2; V=4.2;X=1;P=3//the note"}})
        + record({{0, "Dis Alg  Power  2"}, {736, "EXTERNAL[a,b]//x"}})));
    EXPECT_EQ(procedure.Description, "Old µ one");
    EXPECT_EQ(procedure.ProcArrayStr[1].Value, "1.5|2");
    EXPECT_TRUE(procedure.ProcArrayStr[1].Limit[0].Value.endsWith("|4.2"));
    EXPECT_EQ(rowBytes(procedure, 1),
              record({{0, "Chg FuncCurrent 1.5     "}, {32, "Voltage 4"}, {736, "the note"}}));
    EXPECT_EQ(procedure.ProcArrayStr[2].SType, "Dis Func");
    EXPECT_EQ(procedure.ProcArrayStr[2].Value, "2|EXTERNAL");
    EXPECT_EQ(procedure.ProcArrayStr[2].Listing, "[a,b]x");
}

TEST(ProcedureReader, RepairsOnlyFilesOfOldEditors)
{
    const TReadProcFile procedure = read("junk" + oldProcedure("149", "\"\xB5 & <b> \x80\""));
    EXPECT_EQ(procedure.Description, "µ & <b> €");
    EXPECT_EQ(procedure.ProcArrayStr[1].SType, "  Rest  ");

    EXPECT_EQ(read(oldProcedure("150", "\"a\"")).Description, "\"a\"");
    const auto malformed = TReadProcFile::fromFile(putFile(path, oldProcedure("150", "\"a & b\"")));
    ASSERT_FALSE(malformed);
    EXPECT_TRUE(malformed.error().contains("Cycle.000"));
}

TEST(ProcedureReader, BlanksZeroBytesInTheFileTooIfItMay)
{
    const QByteArray damaged = xmlProcedure(xmlStep("Rest", "", QByteArray("a\0b", 3)));
    EXPECT_EQ(must(TReadProcFile::fromFile(putFile(path, damaged))).ProcArrayStr[1].Value, "a b");
    EXPECT_EQ(contentOf(path), xmlProcedure(xmlStep("Rest", "", "a b")));

    ASSERT_TRUE(QFile::setPermissions(platform::nativePath(putFile(path, damaged)), QFile::ReadOwner));
    EXPECT_EQ(must(TReadProcFile::fromFile(path)).ProcArrayStr[1].Value, "a b");
    EXPECT_EQ(contentOf(path), damaged);
}

TEST(ProcedureReader, TakesTheSafetyMarkInTheFirstStepOnly)
{
    const TReadProcFile procedure = read(procedureWithSafetyEnds());
    EXPECT_TRUE(procedure.ProcArrayStr[1].Ends[1].ChanSafetyEnd);
    EXPECT_FALSE(procedure.ProcArrayStr[2].Ends[1].ChanSafetyEnd);
}

TEST(ProcedureReader, FindsTheDescriptionInTheHeadOfAFile)
{
    const std::pair<QByteArray, QString> cases[] = {
        {completeProcedure(), "5 µA & \"more\" too"},
        {oldProcedure("12", "\" \xB5 \""), " µ "},
        {oldProcedure("150", "&amp;lt;"), "&lt;"},
        {binaryProcedure({}), "Old µ one"},
        {completeProcedure().replace("<desc>", "    <desc>"), ""},
        {oldProcedure("150", QByteArray(1000, 'x')), ""},
    };
    EXPECT_EQ(ReadProcDescFast(path), "");
    for (const auto &[content, description] : cases)
        EXPECT_EQ(ReadProcDescFast(putFile(path, content)), description);
}

TEST(ProcedureReader, SurvivesDamagedFiles)
{
    const QByteArray binary = binaryProcedure(record({{0, "Chg Alg Current "}, {736, "EXTERNAL[1];I=2//x"}}));
    for (const QByteArray &original : {completeProcedure(), oldProcedure("12", "\"a & b\""), binary}) {
        forEachMutation(original, [](const QByteArray &content) {
            ReadProcDescFast(putFile(path, content));
            if (auto procedure = TReadProcFile::fromBytes(content)) {
                if (const auto written = writerOf(*procedure).content()) {
                    EXPECT_TRUE(TReadProcFile::fromBytes(*written)) << written->toStdString();
                }
            }
        });
    }
}

TEST(ProcedureWriter, WritesTheFileByteForByte)
{
    putFile(path, "the earlier one");
    TWriteXMLProcFile writer = writerOf(read(completeProcedure()));
    writer.VESK_ENG_MODE = true;
    writer.Description = "  " + writer.Description + ' ';
    writer.ProcArrayStr[1].Limit[3] = {"Current ", "behind a gap"};
    writer.ProcArrayStr[4].SType = "behind a gap";
    must(writer.WriteDeactive());
    EXPECT_EQ(contentOf(path), completeProcedure());
}

TEST(ProcedureWriter, MakesWellFormedXmlOfBinaryRows)
{
    const TReadProcFile binary = read(binaryProcedure(
        record({{0, " Charge "}, {32, "Voltage 4.2"}, {96, "Voltage "}, {126, "\1"}, {736, "a\tb\1"}})));
    const StepParamStr step = read(must(writerOf(binary).content())).ProcArrayStr[1];
    EXPECT_EQ(step.Limit[0], (LimitParamStr{"Voltage ", "4.2"}));
    EXPECT_EQ(step.Ends[0].aiId, "CAN");
    EXPECT_EQ(step.Listing, "a\tb");
}

TEST(ProcedureWriter, KeepsAnOldVersionOnlyWhereItDoesNoHarm)
{
    using enum ProcedureVariant;
    for (const auto &[description, variant, build] : {std::tuple{"µ", Standard, 150},
                                                      {"\"quoted\"", Standard, 150},
                                                      {"plain", Standard, 12},
                                                      {"plain", Engine, 150}}) {
        TWriteXMLProcFile writer = writerOf(read(oldProcedure("12", "")), variant);
        writer.Description = description;
        const TReadProcFile copy = read(must(writer.content()));
        EXPECT_EQ(copy.Description, description);
        EXPECT_THAT((std::array{copy.WBV1, copy.WBV2, copy.WBV3, copy.WBV4}),
                    testing::ElementsAre(1, build == 150 ? 5 : 4, 0, build));
    }
}

TEST(ProcedureWriter, LeavesTheFileWhenALimitHasNoType)
{
    putFile(path, "the earlier one");
    TWriteXMLProcFile writer = writerOf(read(completeProcedure()));
    writer.ProcArrayStr[2].Limit[0].Value = "4.2";
    const auto written = writer.WriteDeactive();
    ASSERT_FALSE(written);
    EXPECT_TRUE(written.error().contains("step 2"));
    EXPECT_EQ(contentOf(path), "the earlier one");
}
