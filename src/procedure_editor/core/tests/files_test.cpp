/*
 * Tests that a procedure survives being written and read again, and how files of the first editor,
 * damaged ones and unknown codes are taken. Steps come in two ways: built as the editor holds them
 * with typed, then passed through saved or reopened, or laid down as file rows, through opened or
 * as raw records. Where whole procedures are compared, StepsDiffer does it, so that only what a
 * file can hold counts.
 */
#include "formats/procedure/fixedrows.h"
#include "platform/bytes.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/files/filelists.h"
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "testing/bench/procedure.h"

using test::must;
using testing::HasSubstr;

namespace editor {
namespace {

using enum StepKind;

class ProcedureFiles : public testing::Test
{
protected:
    ProcedureFiles() { useSystem(systems::standard); }

    static OpenedProcedure opened(const std::vector<test::Step> &steps)
    {
        test::putFile(path, "");
        test::putProcedure(path, "A test", steps);
        return must(openProcedure(path));
    }

    static std::vector<int> endCountsInFile(const Procedure &procedure)
    {
        std::vector<int> counts;
        const auto file = must(formats::TReadProcFile::fromBytes(saved(procedure)));
        // Row 0 holds the procedure's own data, so the steps start at 1; Count takes in the End
        // step, which shows as the closing 0 in the expected lists.
        for (const formats::StepParamStr &row : std::span(file.ProcArrayStr).subspan(1, size_t(file.Count)))
            counts.push_back(
                int(std::ranges::count_if(row.Ends, [](const auto &end) { return !end.SType.isEmpty(); })));
        return counts;
    }

    static inline const QString path = "C:\\Trevik\\Procedur\\Test.000";
};

TEST_F(ProcedureFiles, KeepEmptyStepsRejectedTextsAndLongTexts)
{
    // Neither "four" nor "soon" is a number, and the fourth step has an end without an operator;
    // each must come back as typed. The name of 65 characters tests the room for the file name.
    Procedure procedure = typed(
        {charging("2.5I").limit(LimitKind::Voltage, "four").end(EndKind::Voltage, Oper::AtMost, "2.5V"), None,
         resting().end(EndKind::Can, Oper::AtLeast, "80").onSignal("Pack_StateOfCharge").every("soon"),
         resting().end(EndKind::Can, Oper::None, "").end(EndKind::StepTime, Oper::AtLeast, "60"),
         calling(SubRoutine, QString(60, u'x') + "_0.5C")});
    procedure.Description = QString(400, u'd');
    procedure.StepInfo[0].StepNote = QString(200, u'n');
    // Here the GOTO is given as a word, further down as 300, a number beyond the last step, which
    // must still return as its text.
    ParseGoto(u"next", procedure.StepInfo[2], 0, 127);
    const Procedure again = reopened(procedure);
    EXPECT_FALSE(StepsDiffer(again.StepInfo, procedure.StepInfo));
    EXPECT_EQ(again.Description, procedure.Description);
    EXPECT_EQ(EndValueText(again.StepInfo[0], 0), "2.5V");

    ParseGoto(u"300", procedure.StepInfo[2], 0, 127);
    EXPECT_EQ(GotoText(reopened(procedure).StepInfo[2], 0), "300");
}

TEST_F(ProcedureFiles, RepeatChannelSafetyEndsOnlyWhereTheyAreTaken)
{
    const auto tooHot = [](Typed step) { return step.end(EndKind::Thermocouple, Oper::AtLeast, "1/60", 12); };
    const Procedure procedure = typed({
        tooHot(resting()).asSafetyEnd().end(EndKind::Current, Oper::AtLeast, "5", 2).asSafetyEnd(),
        charging().after("::5"), // is the target of the second
        resting(),               // takes no current end
        discharging().after("::5"),
        tooHot(resting()).after("::9"), // beside a waveform, and with an equal end of its own
        tooHot(calling(ZodeZaro, "Drive")).end(EndKind::AuxVolt, Oper::AtLeast, "1/5"), resting(),
        charging().after("::5"), calling(EmlpChg, "Levels").end(EndKind::Voltage, Oper::AtLeast, "4.2", 11),
        charging().after("::5"),
        charging().after("::5"), // its voltage post step
    });
    // The second step has 2, its own time end and the thermocouple end, since the current end
    // leads to it. The fourth has 3, its own and both safety ends. The closing "End" has 0.
    EXPECT_EQ(endCountsInFile(procedure), (std::vector{3, 2, 2, 3, 3, 2, 1, 1, 1, 1, 1, 0}));
    // Reading must take the repeated ends out again, so the fourth step, written with three ends,
    // comes back with one.
    EXPECT_FALSE(StepsDiffer(reopened(procedure).StepInfo, procedure.StepInfo));

    const Procedure onSignal =
        typed({resting().end(EndKind::Can, Oper::AtLeast, "60", 3).onSignal("Temperature").asSafetyEnd(),
               resting()});
    EXPECT_EQ(endCountsInFile(onSignal), (std::vector{2, 2, 0}));
    EXPECT_FALSE(StepsDiffer(reopened(onSignal).StepInfo, onSignal.StepInfo));

    const Procedure betweenBatterySteps =
        typed({resting().end(EndKind::Voltage, Oper::AtLeast, "4.25", 6).asSafetyEnd(), Typed(SmbRefresh),
               charging(), Typed(CellBalance), charging(), resting()});
    EXPECT_EQ(endCountsInFile(betweenBatterySteps), (std::vector{2, 0, 1, 0, 1, 1, 0}));
}

TEST_F(ProcedureFiles, HoldAPulseInPseudoEnds)
{
    // A row as a file holds it: the low level and the times stand among the ends, the pulse mode
    // and the GSM period among the reports, and the voltage end is a limit.
    const auto pulse = [](const char *mode, const char *on, const char *period) {
        return test::Step("Pls Dis ", " Power  ", "2.0")
            .limit("Voltage ", "3.0")
            .end("PulseLow", "=  ", "0.2|VAR1")
            .end("PulseOn", "=  ", on)
            .end("Period", "=  ", period)
            .end("Rprt/Stp", "=  ", "10")
            .end("Puls/Rpt", "=  ", "5")
            .end("User Def", " : ", "STIME>9")
            .report("", mode)
            .report("", "4600")
            .report("", "1")
            .report("", "999");
    };
    const Procedure procedure = opened({pulse("4", "1200", "0"), pulse("2", "0.005", "0.02")}).procedure;
    const TStepInfo &gsm = procedure.StepInfo[0], &byHand = procedure.StepInfo[1];
    EXPECT_EQ(gsm.StepMode, ModeKind::PowerHigh);
    EXPECT_EQ(LimitValueText(gsm, 0), "0.2|VAR1");
    QStringList ends;
    for (const TStepInfo *step : {&gsm, &byHand}) {
        for (int slot = 0; slot < 4; ++slot)
            ends.append(EndValueText(*step, slot));
    }
    // The first pulse is in microseconds: 1200 is 1.2 ms, and 4600 less 1200 leaves 3.4 ms low.
    // The second is in seconds: 0.005 is 5.0 ms, and 0.02 less 0.005 leaves 15.0 ms. The limit of
    // 3.0 V becomes the third end and the formula the fourth.
    EXPECT_EQ(ends.join(u' '), "1.2 3.4 3.0 STIME>9 5.0 15.0 3.0 STIME>9");
    EXPECT_TRUE(byHand.ManPulseMode && !gsm.ManPulseMode);

    const auto written = writerFor(procedure, {}).ProcArrayStr;
    EXPECT_EQ(written[1].Ends, pulse("4", "1200", "0").Ends);
    EXPECT_EQ(written[2].Ends, pulse("2", "0.005", "0.02").Ends);
    EXPECT_EQ(written[2].Report, pulse("2", "0.005", "0.02").Report);
}

TEST_F(ProcedureFiles, NameWhatTheEditorDoesNotKnow)
{
    const OpenedProcedure file =
        opened({test::Step("Boil"),
                test::charge("1").limit("Speed", "7").end("Smoke", " = ", "1").report("Smell", "1")});
    // The limit is named by its value, the other codes by their type; steps count from 1 here.
    EXPECT_EQ(file.unknownCodes,
              (QStringList{"Step 1: step type \"Boil\"", "Step 2: the limit with the value \"7\"",
                           "Step 2: end type \"Smoke\"", "Step 2: report type \"Smell\""}));
}

TEST_F(ProcedureFiles, ThatAreDamagedOrNoneAreRefusedByName)
{
    const QByteArray whole = saved(typed({resting()}));
    for (const QByteArray &content : {QByteArray(), QByteArray("Dear Sir"), QByteArray(2 * 816, 'x'),
                                      whole.chopped(30), QByteArray(whole).replace("</Ends>", "")}) {
        const auto file = openProcedure(test::putFile(path, content));
        // Stops at the first file that opens, since error() needs a failure; the start of the
        // content tells which one it was.
        ASSERT_FALSE(file) << content.left(20).data();
        EXPECT_THAT(file.error().toStdString(), HasSubstr("Test.000"));
    }
    EXPECT_FALSE(openProcedure("C:\\Nowhere.000"));
}

TEST_F(ProcedureFiles, OfTheFirstEditorHaveTheirNotesAndOptionsShifted)
{
    std::array<records::StepParam, 4> rows{};
    platform::setField(rows[0].Listing, u"Old");
    platform::setField(rows[1].SType, u"Pls Chg");
    // Y stands where the range belongs. It is read one place further, behind the range 4, which
    // gives 4YNN.
    std::tie(rows[1].Range, rows[1].Option1, rows[1].Option2) = std::tuple('Y', 'N', 'N');
    platform::setField(rows[2].SType, u"SubRout");
    platform::setField(rows[2].Value, u"12345678");
    // The file name of a subroutine runs on from the eight characters in Value into the 48 bytes
    // from offset 48, so Misc is expected as both joined.
    platform::setField(platform::writableBytesOf(rows[2]).subspan(48, 48), QString(37, u'n'));
    // In these files a note stands in the row after its step: that of row 2 belongs to step 1.
    platform::setField(rows[2].Listing, u"Of step 1");
    platform::setField(rows[3].SType, u"  End");

    const OpenedProcedure file = must(openProcedure(test::putFile(path, platform::bytesOf(rows))));
    EXPECT_TRUE(file.hasOldPulses && file.procedure.IsWB000Format);
    EXPECT_EQ(file.procedure.Description, "Old");
    EXPECT_EQ(file.procedure.StepInfo[0].StepNote, "Of step 1");
    EXPECT_EQ(file.procedure.StepInfo[0].Options.text(), "4YNN");
    EXPECT_EQ(file.procedure.StepInfo[1].Misc, "12345678" + QString(37, u'n'));
}

// Each later editor has a word of its own in front of the revision.
TEST_F(ProcedureFiles, OfALaterRevisionHaveEachNoteInItsOwnStep)
{
    std::array<records::StepParam, 2> rows{};
    platform::setField(rows[0].SType, u"Program ");
    platform::setField(rows[0].Mode, u"2.0.1.2 ");
    platform::setField(rows[1].SType, u" Charge ");
    platform::setField(rows[1].Listing, u"GRADE PROFILE:A");
    const auto opened = must(openProcedure(test::putFile(path, platform::bytesOf(rows))));
    EXPECT_EQ(opened.procedure.StepInfo[0].StepNote, "GRADE PROFILE:A");
}

TEST_F(ProcedureFiles, AndGradeProfilesAreListed)
{
    opened({test::rest()});
    test::putFile("C:\\Trevik\\Procedur\\A.999", "");
    EXPECT_EQ(ListProcedureFiles(), (QStringList{"Test.000", "A.999"}));

    // The text starts behind a header padded to 24 bytes, and only its first word is expected as
    // the comment.
    test::putFile("C:\\Trevik\\GradeProfiles\\a.qgf", QByteArray::fromHex("000001000100000018000000"
                                                                          "0500")
                                                              .leftJustified(24, 0)
                                                          + "Best rest");
    // A file that is no profile is still listed, with an empty comment, and the extension in
    // capitals is found as well.
    test::putFile("C:\\Trevik\\GradeProfiles\\b.QGF", "no profile");
    const std::vector<GradeProfile> profiles = ListGradeProfiles();
    ASSERT_EQ(profiles.size(), 2u);
    EXPECT_EQ(profiles[0].comment, "Best");
    EXPECT_EQ(profiles[1].comment, "");
}

} // namespace
} // namespace editor
