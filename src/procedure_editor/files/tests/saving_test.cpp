#include "procedure_editor/files/exports.h"
#include "procedure_editor/files/saving.h"

#include "formats/procedure/fixedrows.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/editing/steptype.h"
#include "procedure_editor/editing/tests/typist.h"

#include <QFile>
#include <QProcess>

using namespace editor;
using namespace test;
using platform::Button;
using testing::ElementsAre;

namespace {

const QString folder = "C:\\Trevik\\Procedur\\";
constexpr platform::ProgramVersion version{4, 2, 0, 17};

struct Saving : testing::Test {
    Saving()
    {
        installSystem();
        procedure = cycling();
    }

    bool save(const QString &name, SaveForm form = SaveForm::Procedure)
    {
        return saveAs(procedure, folder + name, form, version);
    }
    static QStringList files(const QString &mask) { return platform::findFiles(folder, mask); }

    Operator user;
    Procedure procedure;
};

TEST_F(Saving, TheExtensionFollowsTheErrorsAndOnlyOneFileStays)
{
    ASSERT_TRUE(save("Rate_0.5C"));
    EXPECT_FALSE(procedure.ChangesMade());
    EXPECT_EQ(gridSettings().LastUsedFile[0], folder + "Rate_0.5C.000");
    const QByteArray sound = contentOf(folder + "Rate_0.5C.000");

    must(InsertStepAt(3, procedure));
    ASSERT_TRUE(saveInPlace(procedure, version));
    EXPECT_THAT(files("Rate*"), ElementsAre("Rate_0.5C.999"));
    EXPECT_THAT(user.seen(),
                ElementsAre("File has been saved.", "Errors Found.  File will be saved with .999 extension",
                            "File has been saved."));

    procedure = must(openProcedure(folder + "Rate_0.5C.999")).procedure;
    DeleteStepAt(3, procedure);
    ASSERT_TRUE(saveInPlace(procedure, version));
    EXPECT_THAT(files("Rate*"), ElementsAre("Rate_0.5C.000"));
    EXPECT_EQ(contentOf(folder + "Rate_0.5C.000"), sound);
}

TEST_F(Saving, AsksBeforeAStepLeadsAwayFromItsVoltage)
{
    for (const auto &[cells, asks] : {std::pair("Scan|Voltage|0.01|||Voltage|<=|3", true),
                                      {"Scan|Voltage|-0.01|||Voltage|<=|3", false},
                                      {"Discharge|Current|1|||Voltage|>=|4.1", true},
                                      {"Charge|Current|1|||Voltage|<=|3", true},
                                      {"Charge|Current|1|||Current|<=|0.05", true},
                                      {"Charge|Current|1|||Voltage|<pk|0.01", false},
                                      {"Charge|Current|1|Voltage|4.2|Voltage|<=|3", true}}) {
        procedure = cycling();
        DeleteStepAt(3, procedure);
        must(InsertStepAt(3, procedure));
        enter(procedure, 4, cells);
        user.willAnswer(Button::No);
        EXPECT_EQ(save(QString("Away%1").arg(user.seen().size())), !asks) << cells;
    }
}

TEST_F(Saving, AsksBeforeOnlyTheEndOfTheTestEndsAStep)
{
    const auto asks = [&](const char *oper, const char *safetyGoto) {
        procedure = cycling();
        enter(procedure, 1, QString("Voltage|<=|2.5|") + safetyGoto, 1, Column::EndType);
        procedure.StepInfo[0].Ends[1].ChanSafetyEnds = true;
        enter(procedure, 4, QString(oper) + "|2.75", 0, Column::EndOp);
        user.willAnswer(Button::No);
        return !save(QString("Out%1").arg(user.seen().size()));
    };
    EXPECT_TRUE(asks(">=", "006"));
    EXPECT_FALSE(asks("<=", "006"));
    EXPECT_FALSE(asks(">=", "002")) << "The safety end is the way on.";
}

TEST_F(Saving, AsksNothingAboutACheckOfTheContacts)
{
    const Typed safety = resting().every("::1").end(EndKind::Voltage, Oper::AtLeast, "4.3", 4).asSafetyEnd();
    const Typed charge = charging("0.1").every(":1:").after("2::");
    const auto asks = [&](const Typed &step) {
        procedure = typed({safety, step, resting().every("::1")});
        user.willAnswer(Button::No);
        return !save(QString("Contacts%1").arg(user.seen().size()));
    };
    EXPECT_FALSE(asks(Typed(charge).end(EndKind::Voltage, Oper::AtMost, "2", 4)));
    EXPECT_TRUE(asks(Typed(charge).end(EndKind::Voltage, Oper::AtMost, "4.1"))) << "on to the next step";
}

TEST_F(Saving, AsksAboutAnEndThatIsNeverReachedAlsoBesideATimeLimit)
{
    const Typed held = charging().limit(LimitKind::Voltage, "4.2");
    const auto asks = [&](Typed step) {
        procedure = typed({resting().every("::1"), step.after("5::").every(":1:"), resting().every("::1"),
                           resting().every("::1")});
        user.willAnswer(Button::No);
        return !save(QString("Timed%1").arg(user.seen().size()));
    };
    const auto full = [](Typed step, int next = 0) {
        return step.end(EndKind::Current, Oper::AtMost, "0.1", next);
    };
    const auto empty = [](Typed step, int next = 0) {
        return step.end(EndKind::Voltage, Oper::AtMost, "2.8", next);
    };
    EXPECT_FALSE(asks(full(held)));
    EXPECT_TRUE(asks(full(charging()))) << "without its limit";
    EXPECT_TRUE(asks(full(charging().end(EndKind::Current, Oper::AtLeast, "2", 5)))) << "nor an overcurrent";
    EXPECT_TRUE(asks(full(charging().end(EndKind::AmpHour, Oper::AtLeast, "2.4", 5)))) << "nor a full cell";
    EXPECT_TRUE(asks(full({StepKind::Discharge, ModeKind::Power, "4"}))) << "with the ends of a charge";
    EXPECT_FALSE(asks(full(discharging().limit(LimitKind::Resistance, "0.5")))) << "down to 0 V";
    EXPECT_FALSE(asks(full(charging(), 5))) << "a check of the contacts";
    EXPECT_FALSE(asks(full(charging().end(EndKind::Voltage, Oper::AtLeast, "4.2"))));
    EXPECT_TRUE(asks(empty(held))) << "with the ends of a discharge";
    EXPECT_FALSE(asks(empty(held, 5)));
    EXPECT_FALSE(asks(empty(full(held, 4)))) << "on to a slow charge, and else beyond it";
    EXPECT_FALSE(asks(empty(Typed(held).after("::10", 4))));
    EXPECT_TRUE(asks(empty(Typed(held).after("3::", 4)))) << "a guard that leads to the last rest";
}

// Steps that a dialog fills as a whole are tested with their dialogs.
TEST_F(Saving, WhatIsEnteredCellByCellPassesTheCheckAndIsSavedAgainToTheSameBytes)
{
    systemSettings().AllowSMBChargeStep = true;
    ASSERT_TRUE(save("Sub"));
    const QString charge = "Charge|Current|1|||", timed = charge + "Step Time||::5||";
    const QStringList steps = {"Pause",
                               "Advance Cycle",
                               "End On Cycle",
                               "Sub-Routine||Sub",
                               "I/O: out||10XX01XX",
                               "AC Imp|Current|0.1",
                               "ExtChg|||||Voltage|>=|4",
                               "ExtDis|||||Voltage|<=|3",
                               "E-Chamber|||||||25",
                               "SMB Charge|||||Step Time||1::",
                               "External Pulse Charge|Pulse Count|100|||Step Time||::5",
                               "Discharge|Resistance|10|Power|2|Power|<=|1",
                               charge + "Amp Hour|>=|1C",
                               charge + "Watt Hour|+|2",
                               charge + "HC-AHr|>=|1",
                               charge + "HC-WHr|>=|1",
                               charge + "LHC-AHr||0.8",
                               charge + "LHC-WHr||0.8",
                               charge + "I/O: in||1XXXXXX0",
                               charge + "Voltage|<pk|0.01",
                               charge + "SMB Thermistor|>=|45",
                               timed + "No Report",
                               timed + "Current|0.1",
                               timed + "Amp Hour|0.1",
                               timed + "Watt Hour|0.1",
                               timed + "I/O: in|1XXXXXXX",
                               timed + "Send email"};
    for (const QString &cells : steps) {
        SCOPED_TRACE(cells.toStdString());
        procedure = newProcedure();
        enter(procedure, 2, cells);
        ASSERT_TRUE(save("Step"));
        EXPECT_EQ(syntaxCheckMessages(procedure), QStringList());
        const QByteArray first = contentOf(procedure.FileName);
        procedure = must(openProcedure(procedure.FileName)).procedure;
        ASSERT_TRUE(saveInPlace(procedure, version));
        EXPECT_TRUE(contentOf(procedure.FileName) == first);
    }
}

TEST_F(Saving, AsksBeforeASafetyOrVoltageEndDrivesTheCellOn)
{
    const auto full = [](Typed step, int next) {
        return step.end(EndKind::Voltage, Oper::AtLeast, "4.3", next);
    };
    const auto asks = [&](const std::vector<Typed> &steps) {
        procedure = typed(steps);
        user.willAnswer(Button::No);
        return !save(QString("Full%1").arg(user.seen().size()));
    };
    const Typed rest = resting(), charge = charging().after("1::"), discharge = discharging().after("1::");
    EXPECT_TRUE(asks({full(rest, 2).asSafetyEnd(), charge, discharge})) << "as a new end has it";
    EXPECT_TRUE(asks({full(rest, 2).asSafetyEnd(), Typed(StepKind::Do1), charge, looping(StepKind::Loop1)}));
    EXPECT_FALSE(asks({full(rest, 3).asSafetyEnd(), charge, discharge})) << "down from there";
    EXPECT_FALSE(asks({full(rest, 4).asSafetyEnd(), charge, discharge}));
    EXPECT_TRUE(asks({rest, full(charge, 4), discharge, charge}));
    EXPECT_FALSE(asks({rest, full(charge, 3), charge})) << "from stage to stage";
    EXPECT_FALSE(asks({rest, full(charge, 4), discharge, full(charge, 5)})) << "to a stage with an end";
    putFile("C:\\Trevik\\EMLP\\Levels.EMLP", "");
    const Typed beside = Typed(charge).every("::2");
    EXPECT_FALSE(asks({beside, full(calling(StepKind::EmlpChg, "Levels"), 4), beside, beside}));
    EXPECT_TRUE(procedure.FileName.endsWith(".000"));

    procedure = reopened(typed({full(rest, 2).asSafetyEnd(), charge}));
    procedure.FileName = folder + "Stored.999";
    user.willAnswer(Button::No);
    EXPECT_FALSE(saveInPlace(procedure, version)) << "with errors it was saved unasked";
    procedure.FileName = folder + "Stored.000";
    EXPECT_TRUE(saveInPlace(procedure, version)) << "as the file has it already";
}

TEST_F(Saving, WhatSomebodyElseHasSavedMeanwhileIsReplacedOnlyAfterAQuestion)
{
    ASSERT_TRUE(save("A"));
    Procedure theirs = must(openProcedure(folder + "A.000")).procedure;
    must(InsertStepAt(3, theirs));
    ASSERT_TRUE(saveInPlace(theirs, version)); // with an error, so as A.999
    user.willAnswer(Button::No);
    EXPECT_FALSE(saveInPlace(procedure, version));
    EXPECT_THAT(files("A*"), ElementsAre("A.999"));
    ASSERT_TRUE(saveInPlace(procedure, version));
    const qsizetype told = user.seen().size();
    ASSERT_TRUE(saveInPlace(procedure, version));
    EXPECT_EQ(user.seen().size(), told + 1);
}

TEST_F(Saving, WhatSomebodyElseSavesWhileTheUserReadsOfErrorsIsNotDeletedUnasked)
{
    ASSERT_TRUE(save("A"));
    Procedure theirs = must(openProcedure(folder + "A.000")).procedure;
    theirs.Description = "An afternoon's work";
    must(InsertStepAt(3, procedure));
    const platform::MessageHook before =
        platform::setMessageHook([&](const auto &message, const auto &answered) {
            if (message.text.startsWith(u"Errors Found")) {
                EXPECT_TRUE(saveInPlace(theirs, version));
            }
            answered(
                {message.text.contains("Do you want to replace") ? Button::No : message.buttons.front(), {}});
        });
    EXPECT_FALSE(saveInPlace(procedure, version));
    platform::setMessageHook(before);
    EXPECT_EQ(contentOf(folder + "A.000"), theirs.PrevFile);
}

TEST_F(Saving, AFailedWriteLeavesTheOldFileAndTheChanges)
{
    putFile(folder + "A.999", "old");
    QFile(platform::nativePath(putFile(folder + "A.000", "locked"))).setPermissions(QFile::ReadOwner);
    EXPECT_FALSE(save("A"));
    EXPECT_EQ(contentOf(folder + "A.999"), "old");
    EXPECT_TRUE(procedure.ChangesMade() && procedure.FileName.isEmpty());
    EXPECT_TRUE(user.seen().last().contains("read-only"));
}

TEST_F(Saving, TheQuestionAndTheProductionLockCoverBothExtensions)
{
    putFile(folder + "A.999", "old");
    user.willAnswer(Button::No);
    EXPECT_FALSE(save("A.000"));
    systemSettings().VESK_ENG_MODE = true;
    EXPECT_FALSE(save("A.000"));
    EXPECT_FALSE(save(QString(251, u'n')));
    EXPECT_THAT(user.seen(), ElementsAre("A.999 already exists.\nDo you want to replace it?",
                                         "You are not allowed to overwrite this file.",
                                         "Procedure name cannot exceed 250 characters."));
    EXPECT_TRUE(save("B"));
    EXPECT_FALSE(saveInPlace(procedure, version));
    EXPECT_FALSE(VESKEngLocked(putFile(folder + "C.000", QByteArray(24, ' ') + "VESK_ENG")));
}

TEST_F(Saving, AnOldBinaryProcedureIsKept)
{
    QByteArray binary = platform::bytesOf(formats::fixedHeaderRow(u"From 1998", false)).toByteArray();
    const auto rows = writerFor(procedure, {}).ProcArrayStr;
    for (int row = 1; row <= 6; ++row)
        binary += platform::bytesOf(formats::fixedRow(rows[row], formats::ProcedureVariant::Standard))
                      .toByteArray();
    procedure = must(openProcedure(putFile(folder + "Old.000", binary))).procedure;

    user.willAnswer(Button::No);
    EXPECT_FALSE(saveInPlace(procedure, version));
    ASSERT_TRUE(saveInPlace(procedure, version));
    EXPECT_EQ(contentOf(folder + "Old.OLD"), binary);
    EXPECT_FALSE(must(openProcedure(folder + "Old.000")).procedure.IsWB000Format);
}

TEST(TextExport, HasOneEncoding)
{
    must(SaveAsTxt("C:\\a.txt", {{"1", "60 °C"}, {"2", "Łódź"}}));
    EXPECT_EQ(contentOf("C:\\a.txt"), "\uFEFF1\t60 °C\r\n2\tŁódź\r\n");
}

TEST_F(Saving, ExportsHoldTheGridAndSaveNothing)
{
    ASSERT_TRUE(save("Grid.000", SaveForm::Text));
    const QStringList lines = must(platform::readLines(folder + "Grid.txt"));
    EXPECT_EQ(lines.mid(1, 3),
              (QStringList{"1\tRest\t\t\t\t\tStep Time\t=\t00:00:05\t002\tStep Time\t00:00:01\tANNN", "",
                           "2\tDo1"}));

    putFile(folder + "Grid.xlsx", "something else");
    ASSERT_TRUE(save("Grid", SaveForm::Spreadsheet));
    QProcess reader;
    reader.start("xlsx2csv", {platform::nativePath(folder + "Grid.xlsx")});
    ASSERT_TRUE(reader.waitForFinished());
    EXPECT_THAT(reader.readAllStandardOutput().toStdString(),
                testing::AllOf(testing::StartsWith("Step,Type,Mode,"),
                               testing::HasSubstr("\n,,,,,,Step Time,=,03:00:00,006,Voltage,0.01")));
    EXPECT_TRUE(procedure.ChangesMade() && procedure.FileName.isEmpty());
}

} // namespace
