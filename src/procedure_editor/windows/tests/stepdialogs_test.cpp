#include "formats/fra/frafile.h"
#include "platform/files/files.h"
#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/dialogs/options.h"
#include "procedure_editor/windows/tests/editor.h"

#include <QLabel>
#include <QTextEdit>

using namespace test;
using testing::ElementsAre;

namespace {

class StepDialogs : public Editor
{
protected:
    void SetUp() override
    {
        start();
        putFile("C:\\Trevik\\CAN\\pack.can", "name=PackV\r\nname=MaxCharge\r\n");
        click(*form, "New");
    }

    QString text(int step, Column column, int slot = 0)
    {
        return editor::shownText(procedure().StepInfo, {step - 1, slot, column});
    }

    void useRange4(int step)
    {
        inDialog("StepOptionsFrm", step, Column::Options, 0,
                 [](QWidget &dialog) { click(dialog, "Range1"); });
    }

    // What the dialogs have stored passes the check and is the same after opening.
    void expectSound()
    {
        const FileAnswers answers({procedures + "Saved"});
        click(*form, "SaveAs");
        ASSERT_EQ(procedure().FileName, procedures + "Saved.000")
            << editor::syntaxCheckMessages(procedure()).join(u'\n').toStdString();
        const editor::Procedure opened = must(editor::openProcedure(procedure().FileName)).procedure;
        for (int step = 1; step <= editor::ProcedureSteps(procedure().StepInfo); ++step)
            EXPECT_EQ(rowsOf(opened, step), rows(step));
    }
};

void expectRefusal(QWidget &dialog)
{
    click(dialog, "OKBtn");
    EXPECT_TRUE(dialog.isVisible());
}

TEST_F(StepDialogs, AuxiliaryInputsAndRatesOfChange)
{
    fill(2, "Charge|Current|1");
    for (int slot = 0; const QString oper : {"+d1", "-d1", "+d2", "-d2", ">d1", "<d1"}) {
        fill(2, "Thermocouple|" + oper, Column::EndType, slot);
        inDialog("DtAuxFrm", 2, Column::EndValue, slot++, [&](QWidget &dialog) {
            EXPECT_EQ(dialog.windowTitle(), oper + " End Type Condition");
            type(dialog, "InputEdit", "3");
            type(dialog, "ValueEdit", "2 K");
            expectRefusal(dialog);
            type(dialog, "ValueEdit", "2");
            type(dialog, "TimeEdit", "5");
            lookAt(dialog, QString("Derivative%1").arg(slot));
        });
    }
    EXPECT_EQ(text(2, Column::EndValue, 5), "3 / -2.0 / 5.0");
    fill(2, "Thermistor", Column::ReportType);
    inDialog("DtAuxFrm", 2, Column::ReportValue, 0, [](QWidget &dialog) {
        EXPECT_TRUE(child<QLabel>(dialog, "Hint").text().contains("1 is the channel's first thermistor."));
        type(dialog, "ValueEdit", "0.5");
        expectRefusal(dialog); // without an input
        type(dialog, "InputEdit", "1");
        type(dialog, "ValueEdit", "0,5");
    });
    EXPECT_EQ(text(2, Column::ReportValue), "1 / 0.5");
    expectSound();
}

TEST_F(StepDialogs, SmartBatteryEndsAndReports)
{
    fill(2, "Charge|Current|1|||SMB Val|=|||Set SMB");
    inDialog("frmSMBVal", 2, Column::EndValue, 0, [](QWidget &dialog) {
        pick(dialog, "Register", "0x16");
        type(dialog, "PatternEdit", "1X0X1X0X1");
        expectRefusal(dialog);
        type(dialog, "PatternEdit", "1X0X1X0X");
        click(dialog, "Byte1");
    });
    EXPECT_EQ(text(2, Column::EndValue), "5654 L / 1X0X1X0X");
    inDialog("SetSMBForm", 2, Column::ReportValue, 0, [](QWidget &dialog) {
        expectRefusal(dialog);
        pick(dialog, "Register", "0x00");
    });
    EXPECT_EQ(text(2, Column::ReportValue), "atStart: 5632|W|L|1|I2CWR");

    fill(2, "Set SMB Ext", Column::ReportType, 1);
    inDialog("SetSMBExtForm", 2, Column::ReportValue, 1, [](QWidget &dialog) {
        pick(dialog, "Register", "0x10");
        expectRefusal(dialog);
        auto &table = child<QTableView>(dialog, "ByteGrid");
        table.setCurrentIndex({});
        table.model()->setData(table.model()->index(0, 1), "VAR2");
        table.model()->setData(table.model()->index(0, 2), "Low");
        onceOpen("SetSMBextInfoForm", [](QWidget &info) {
            lookAt(info);
            click(info, "CloseBtn");
        });
        click(dialog, "InfoBtn");
    });
    EXPECT_EQ(text(2, Column::ReportValue, 1), "atStart: 0x16|0x10|SA|1|VAR2|Low|I2CWR|");
    EXPECT_THAT(user.seen().mid(1), ElementsAre("You must set the SMB address.", "You must enter a value."));
    expectSound();
}

TEST_F(StepDialogs, ANewSmbEndAsksForItsRegister)
{
    fill(2, "Charge|Current|1|||SMB Val|>=");
    inDialog("frmSMBVal", 2, Column::EndValue, 0, [](QWidget &dialog) {
        type(dialog, "ValueSpin", "45");
        expectRefusal(dialog);
        pick(dialog, "Register", "0x0D");
    });
    EXPECT_EQ(text(2, Column::EndValue), "5645 / 45");
}

TEST_F(StepDialogs, ACanLimitWithoutASignalIsNotTakenWithoutAQuestion)
{
    fill(2, "ZodeZaro|||CAN");
    inDialog("CANLimitForm", 2, Column::LimitValue, 0, [this](QWidget &dialog) {
        type(dialog, "CurrentThreshold", "2");
        user.willAnswer(platform::Button::No);
        expectRefusal(dialog);
        pick(dialog, "CurrentDischarge", "MaxCharge");
    });
    EXPECT_EQ(user.seen().size(), 1);
    EXPECT_TRUE(text(2, Column::LimitValue).contains("|IDis:MaxCharge|"));
}

TEST_F(StepDialogs, CanEndsMessagesAndLimits)
{
    fill(2, "ZodeZaro|||CAN||CAN||||Send CAN message");
    const FileAnswers answers({putFile("C:\\Trevik\\Waveforms\\udds_0.5.qwf", "")});
    clickCell(2, Column::ModeValue);
    EXPECT_EQ(text(2, Column::ModeValue), "udds_0.5");
    inDialog("CANLimitForm", 2, Column::LimitValue, 0,
             [](QWidget &dialog) { pick(dialog, "CurrentCharge", "MaxCharge"); });
    EXPECT_EQ(text(2, Column::LimitValue),
              "|IChg:MaxCharge|IDis:|VChg:|VDis:|PChg:|PDis:|IThr:0|VThr:0|PThr:0|");
    inDialog("CANfrm", 2, Column::EndOp, 0, [](QWidget &dialog) {
        pick(dialog, "Signal", "PackV");
        pick(dialog, "Operator", "<=");
        type(dialog, "ValueEdit", "310");
    });
    inDialog("SendCANForm", 2, Column::ReportValue, 0, [](QWidget &dialog) {
        click(dialog, "Frame1");
        type(dialog, "Identifier", "3000");
        click(dialog, "Frame0");
        type(dialog, "Length", "2");
        type(dialog, "Byte1", "7");
    });
    EXPECT_TRUE(
        rows(2)[0].contains("|PackV|<=|310.0|003|Send CAN message|atStart: NormM|2047|2|0|7|0|0|0|0|0|0"));
    expectSound();
}

TEST_F(StepDialogs, ANumberTypedAfterAClickOnTheValueOfAnEndIsItsValue)
{
    fill(2, "Charge|Current|1|||CAN");
    fill(2, "SMB Val|>=", Column::EndType, 1);
    inDialog("CANfrm", 2, Column::EndOp, 0, [](QWidget &dialog) {
        pick(dialog, "Signal", "PackV");
        pick(dialog, "Operator", ">=");
        type(dialog, "ValueEdit", "30.5");
    });
    inDialog("frmSMBVal", 2, Column::EndValue, 1, [](QWidget &dialog) { pick(dialog, "Register", "0x09"); });
    for (int slot = 0; const char *name : {"CANfrm", "frmSMBVal"}) {
        onceOpen(name, [](QWidget &dialog) {
            ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
            QTest::keyClicks(dialog.focusWidget(), "90");
            press(dialog, Qt::Key_Return);
        });
        clickCell(2, Column::EndValue, slot++);
    }
    EXPECT_EQ(text(2, Column::EndValue), "90.0");
    EXPECT_EQ(text(2, Column::EndValue, 1), "5641 / 90");
}

TEST_F(StepDialogs, ANumberTypedOverTheValueOfAnEndIsItsValue)
{
    fill(2, "Charge|Current|1|||SMB Val|>=");
    fill(2, "Thermocouple|>=", Column::EndType, 1);
    inDialog("frmSMBVal", 2, Column::EndValue, 0, [](QWidget &dialog) { pick(dialog, "Register", "0x0D"); });
    inDialog("DtAuxFrm", 2, Column::EndValue, 1, [](QWidget &dialog) { type(dialog, "InputEdit", "1"); });
    for (int slot = 0; const char *name : {"frmSMBVal", "DtAuxFrm"}) {
        clickCell(2, Column::EndOp, slot++);
        press(*form, Qt::Key_Escape);
        press(*form, Qt::Key_Right);
        onceOpen(name, [](QWidget &dialog) {
            EXPECT_TRUE(eventually([&] {
                const QWidget *field = dialog.focusWidget();
                return field && field->property("text") == "4";
            }));
            press(dialog, Qt::Key_5);
            press(dialog, Qt::Key_Return);
        });
        typeKeys("4");
    }
    EXPECT_EQ(text(2, Column::EndValue), "5645 / 45");
    EXPECT_EQ(text(2, Column::EndValue, 1), "1 / 45.0");
}

TEST_F(StepDialogs, WhatIsTypedOverAChoiceIsNotDroppedWithoutAWord)
{
    fill(2, "Rest|||||||||Send CAN message");
    for (const char *name : {"SendCANForm", "StepOptionsFrm"}) {
        press(*form, Qt::Key_Tab);
        bool isOpen = false;
        onceOpen(name, [&](QWidget &dialog) {
            isOpen = true;
            press(dialog, Qt::Key_Escape);
        });
        typeKeys("4");
        ASSERT_FALSE(isOpen) << name;
        EXPECT_TRUE(child<QTextEdit>(*form, "MessageCtr").toPlainText().contains("Press Enter"));
        press(*form, Qt::Key_Return);
        EXPECT_TRUE(isOpen) << name;
    }
}

TEST_F(StepDialogs, StepsThatAreSetUpAsAWhole)
{
    fill(2, "Cell Balance");
    inDialog("CellBalanceForm", 2, Column::Mode, 0, [](QWidget &dialog) {
        type(dialog, "Voltage", "6");
        expectRefusal(dialog);
        type(dialog, "Voltage", "4.1");
        type(dialog, "Current", "0.5");
    });
    EXPECT_THAT(rows(2), ElementsAre("Cell Balance|Cells|8.0|Voltage|4.1|Step Time|=|10:00:00|003",
                                     "|||Current|0.5|Sample Time|=|00:00:01|003",
                                     "|||||Finish Time|=|00:00:30|003", "|||||Tolerance|=|0.003|003"));
    fill(3, "SMB Refresh");
    inDialog("SMBRefreshForm", 3, Column::Mode, 0, [](QWidget &dialog) {
        type(dialog, "InitValue", "0x1234");
        click(dialog, "Validate");
        type(dialog, "Duration", "::9");
        expectRefusal(dialog);
        type(dialog, "Duration", ":5:");
    });
    EXPECT_EQ(text(3, Column::EndValue, 2), "34-12");
    const QStringList stored = rows(3);
    inDialog("SMBRefreshForm", 3, Column::ReportType, 0, [](QWidget &) {});
    EXPECT_EQ(rows(3), stored);
    inDialog("SMBRefreshForm", 3, Column::EndValue, 8, [](QWidget &dialog) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
        QTest::keyClicks(dialog.focusWidget(), "90");
    });
    EXPECT_EQ(text(3, Column::EndValue, 8).toDouble(), 90);
    expectSound();
}

TEST_F(StepDialogs, ANumberTypedAfterAClickOnACellBalanceIsThatOfItsCell)
{
    fill(2, "Cell Balance");
    inDialog("CellBalanceForm", 2, Column::Mode, 0, [](QWidget &) {});
    for (const auto &[column, slot, typed] : {std::tuple(Column::ModeValue, 0, "20"),
                                              {Column::LimitValue, 0, "3.9"},
                                              {Column::EndValue, 3, "0.01"}}) {
        onceOpen("CellBalanceForm", [typed](QWidget &dialog) {
            ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
            QTest::keyClicks(dialog.focusWidget(), typed);
            press(dialog, Qt::Key_Return);
        });
        clickCell(2, column, slot);
        EXPECT_EQ(text(2, column, slot).toDouble(), QString(typed).toDouble());
    }
}

TEST_F(StepDialogs, CapacitiesThatAreToCountDownNeedANewOperator)
{
    fill(2, "Discharge|Current|1|||Amp Hour|>=|1");
    fill(2, "Voltage|<=|3", Column::EndType, 1);
    inDialog("StepOptionsFrm", 2, Column::Options, 0, [](QWidget &dialog) { click(dialog, "CountDown"); });
    EXPECT_EQ(text(2, Column::EndOp), "");
    EXPECT_EQ(text(2, Column::EndOp, 1), "<=");
}

TEST_F(StepDialogs, ScanRateOptionsAndFormulas)
{
    fill(2, "Scan|Voltage||||Voltage|>=|4");
    inDialog("frmModeValue", 2, Column::ModeValue, 0,
             [](QWidget &dialog) { type(dialog, "VoltsEdit", "0.0001"); });
    inDialog("StepOptionsFrm", 2, Column::Options, 0, [](QWidget &dialog) {
        click(dialog, "Range3");
        click(dialog, "InhibitCounts");
    });
    EXPECT_THAT(rows(2), ElementsAre("Scan|Voltage|0.0001|||Voltage|>=|4.0|003|||2NYN"));

    editor::systemSettings().SystemType = editor::systems::nextGeneration;
    fill(3, "Chg Func|Current||SMBVolt");
    const auto writes = [](const QString &formula) {
        return [formula](QWidget &dialog) {
            type(dialog, "InitValEdit", "1.5");
            type(dialog, "FunctionEdit", formula);
        };
    };
    inDialog("FunctionForm", 3, Column::ModeValue, 0, writes("VAR1*2"));
    onceOpen("frmSMBVolt", [](QWidget &dialog) {
        pick(dialog, "Register", "0x09");
        lookAt(dialog);
        click(dialog, "OKBtn");
    });
    inDialog("FunctionForm", 3, Column::LimitValue, 0, writes("VAR2"));
    EXPECT_EQ(text(3, Column::ModeValue) + u' ' + text(3, Column::LimitValue),
              "1.5|VAR1*2 1.5|0X160X09|VAR2");

    onceOpen("PulseOptionsFrm", [](QWidget &dialog) {
        click(dialog, "InhibitCounts");
        lookAt(dialog);
        click(dialog, "OKBtn");
    });
    EXPECT_EQ(editor::editPulseOptions(form.get(), "2YNY"), "2YYY");
}

// 1 ohm or 1000: the cell would get a thousand times the current.
TEST_F(StepDialogs, AFunctionBeginsWithNoThousandthOfItsResistance)
{
    fill(2, "Dis Func|Resistance");
    fill(3, "Dis Func|Current||Resistance");
    for (const auto &[step, column] : {std::pair(2, Column::ModeValue), {3, Column::LimitValue}}) {
        inDialog("FunctionForm", step, column, 0, [](QWidget &dialog) {
            type(dialog, "FunctionEdit", "1,000");
            expectRefusal(dialog);
            type(dialog, "FunctionEdit", "VAR1*2");
            type(dialog, "InitValEdit", "1,000");
            expectRefusal(dialog);
            type(dialog, "InitValEdit", "1000");
        });
        EXPECT_EQ(text(step, column), "1000.0|VAR1*2");
    }
}

TEST_F(StepDialogs, ACanMessageIsTheOneThatWasTyped)
{
    fill(2, "Rest|||||||||Send CAN message");
    inDialog("SendCANForm", 2, Column::ReportValue, 0, [](QWidget &dialog) {
        click(dialog, "Frame1");
        type(dialog, "Identifier", "18FF50E5");
        expectRefusal(dialog);
        type(dialog, "Identifier", "0x18FF50E5");
        type(dialog, "Length", "2");
        type(dialog, "Byte0", "A5");
        expectRefusal(dialog);
        type(dialog, "Byte0", "0xA5");
        type(dialog, "Byte1", "12");
    });
    EXPECT_TRUE(text(2, Column::ReportValue).startsWith("atStart: ExtM|419385573|2|165|12|"));
}

TEST_F(StepDialogs, AnEmlpStepBetweenItsNeighbours)
{
    const QString neighbour = "Discharge|Current|0.1|||Step Time||::2||Step Time|::1";
    fill(2, neighbour);
    useRange4(2);
    fill(3, "EMLP Dis|||||Voltage|<=|2.5");
    {
        const FileAnswers answers({putFile("C:\\Trevik\\EMLP\\gsm_0.5.EMLP", "")});
        clickCell(3, Column::ModeValue);
    }
    fill(4, neighbour);
    useRange4(4);
    EXPECT_THAT(rows(3), ElementsAre("EMLP Dis|FileName|gsm_0.5|||Voltage|<=|2.5|004|||4NNN"));
    expectSound();
}

TEST_F(StepDialogs, TheLevelOfAnImpedanceExperimentCountsFromTheOpenCircuit)
{
    editor::systemSettings().FRAType = -1;
    fill(2, "FRA");
    onceOpen("FRASetupFrm", [](QWidget &dialog) {
        child<QComboBox>(dialog, "FRATypeCB").setCurrentIndex(6); // ModuLab
        EXPECT_TRUE(child<QLabel>(dialog, "DCPropEditLabel").text().endsWith("vs. Open Circuit"));
        EXPECT_FALSE(takesInputMethod(child(dialog, "DCPropEdit"))) << "of .5 it makes a Chinese point and 5";
        click(dialog, "CancelBtn");
    });
    clickCell(2, Column::ModeValue);
}

TEST_F(StepDialogs, FormulaEndsAndReportsAlsoOfAPulse)
{
    const auto writeFormula = [&](int step, Column column, int slot, const QString &formula) {
        inDialog("FunctionForm", step, column, slot, [&](QWidget &dialog) {
            if (auto *variable = dialog.findChild<QComboBox *>("SetVarCombo"))
                variable->setCurrentIndex(0);
            type(dialog, "FunctionEdit", formula);
        });
        EXPECT_TRUE(text(step, column, slot).endsWith(formula)) << text(step, column, slot).toStdString();
    };
    fill(2, "Charge|Current|1|||Function");
    clickCell(2, Column::EndOp);
    inDialog("FunctionForm", 2, Column::EndValue, 0, [](QWidget &) {}); // empty
    EXPECT_EQ(procedure().StepInfo[1].Ends[0].EndParam, editor::noValue);
    writeFormula(2, Column::EndValue, 0, "VAR1>4.1");
    fill(2, "Set Variable", Column::ReportType);
    writeFormula(2, Column::ReportValue, 0, "VAR2*0.5");
    fill(2, "Set EV Temp", Column::ReportType, 1);
    writeFormula(2, Column::ReportValue, 1, "VAR1+2.5");

    fill(3, "Discharge|Current|0.5|||Step Time||::5||Step Time|::1");
    fill(4, "Pulse Discharge");
    inDialog("MultiPulseFrm", 4, Column::Mode, 0, [](QWidget &dialog) {
        QAbstractItemModel &levels = *child<QTableView>(dialog, "PulseGrid").model();
        for (int level = 0; const QStringList &cells : {QStringList{"2", "2.8", "20"}, {"0.5", "", "80"}}) {
            for (int column = 0; column < cells.size(); ++column)
                levels.setData(levels.index(level, column + 1), cells[column]);
            ++level;
        }
        type(dialog, "ReportIntervalEdit", "10");
        type(dialog, "StepDurationEdit", "50");
    });
    clickCell(4, Column::EndType, 3);
    clickCell(4, Column::EndOp, 3);
    writeFormula(4, Column::EndValue, 3, "VAR1>2");
    fill(4, "Set EV Temp", Column::ReportType, 2);
    writeFormula(4, Column::ReportValue, 2, "25");
    const QStringList stored = rows(4);
    inDialog("MultiPulseFrm", 4, Column::Mode, 0, [](QWidget &) {});
    EXPECT_EQ(rows(4), stored);
    expectSound();
    lookAt(*form, "PulseAndFormulas");
}

TEST_F(StepDialogs, TheFirstLetterTypedOverAFormulaOrFileIsInIt)
{
    fill(2, "Charge|Current|1|||Function");
    fill(3, "Sub-Routine");
    for (const auto &[step, column, name, field] :
         {std::tuple(2, Column::EndOp, "FunctionForm", "FunctionEdit"),
          {3, Column::Mode, "fileDialog", "fileNameEdit"}}) {
        clickCell(step, column);
        press(*form, Qt::Key_Right);
        onceOpen(name, [field](QWidget &dialog) {
            EXPECT_TRUE(eventually([&] { return child<QLineEdit>(dialog, field).text() == "V"; })) << field;
            dialog.close();
        });
        typeKeys("V");
    }
}

TEST_F(StepDialogs, ACRateSurvivesADialogButNotAnotherQuantity)
{
    fill(2, "Charge|Current|0.5C|||Current|<=|0.05C");
    fill(2, "Chg Func||||||-d1");
    inDialog("FunctionForm", 2, Column::ModeValue, 0,
             [](QWidget &dialog) { type(dialog, "FunctionEdit", "VAR1"); });
    inDialog("DtAuxFrm", 2, Column::EndValue, 0, [](QWidget &dialog) { type(dialog, "TimeEdit", "5"); });
    EXPECT_EQ(text(2, Column::ModeValue) + u' ' + text(2, Column::EndValue), "0.5C|VAR1 0.05C / 5.0");
    expectSound();

    fill(2, "Charge|Voltage||||Voltage");
    click(*form, "CheckProcedure");
    EXPECT_TRUE(procedure().StepError[1].ModeValueErr && procedure().StepError[1].EndValueErr[0]);
}

TEST_F(StepDialogs, AnImpedanceSetupIsNotLostToAnotherFileWithoutAQuestion)
{
    editor::systemSettings().FRAType = -1;
    fill(2, "FRA");
    const FileAnswers answers({"C:\\Trevik\\FRA\\eis.FRA"});
    onceOpen("FRASetupFrm", [this](QWidget &dialog) {
        pick(dialog, "FRATypeCB", "Trevik EDA");
        click(dialog, "SaveBtn");
        type(dialog, "AmplEdit", "25");
        onceOpen("OpenFRAProcForm", [](QWidget &picker) {
            child<QTableView>(picker, "ProcGrid").selectRow(0);
            click(picker, "OpenBtn");
        });
        user.willAnswer(platform::Button::No);
        click(dialog, "OpenBtn");
        EXPECT_EQ(child<QLineEdit>(dialog, "AmplEdit").text(), "25");
        click(dialog, "CancelBtn");
    });
    clickCell(2, Column::ModeValue);
}

TEST_F(StepDialogs, AnImpedanceExperimentIsSetUpSavedAndInserted)
{
    editor::systemSettings().FRAType = -1;
    fill(2, "FRA");
    const FileAnswers answers({"C:\\Trevik\\FRA\\eis_0.5.FRA", "D:\\Project", "C:\\Trevik\\FRA\\ref"});
    onceOpen("FRASetupFrm", [&](QWidget &dialog) {
        for (int type = 1; type <= 6; ++type) {
            child<QComboBox>(dialog, "FRATypeCB").setCurrentIndex(type);
            lookAt(dialog, QString("FraType%1").arg(type));
        }
        child<QLineEdit>(dialog, "DCPropEdit").insert("۲٫۵"); // as from a Persian keyboard
        EXPECT_EQ(child<QLineEdit>(dialog, "DCPropEdit").text(), "2.5");
        EXPECT_FALSE(child(dialog, "SaveBtn").isEnabled());
        click(dialog, "BoosterRG4");
        pick(dialog, "EBCombo", "24V, 10A");
        click(dialog, "ModAdvBox");
        click(dialog, "VoltageSafeBox");
        type(dialog, "CommentEdit", "Module at rest");
        lookAt(dialog);
        click(dialog, "SaveBtn");
        type(dialog, "AmplEdit", "25");
        user.willAnswer(platform::Button::No);
        click(dialog, "InsertBtn");
        type(dialog, "AmplEdit", "10");
        click(dialog, "InsertBtn");
    });
    clickCell(2, Column::ModeValue);
    EXPECT_EQ(text(2, Column::ModeValue), "eis_0.5");
    ASSERT_EQ(user.seen().size(), 2);
    EXPECT_EQ(user.seen()[0], "Voltage must be within -7 to 2 V");
    EXPECT_TRUE(user.seen()[1].startsWith("Setup not saved."));

    putFile("D:\\Project\\cell.info", contentOf("C:\\Trevik\\FRA\\eis_0.5.modulab"));
    onceOpen("FRASetupFrm", [](QWidget &dialog) {
        EXPECT_EQ(child<QLineEdit>(dialog, "VoltageMin").text(), "-26");
        onceOpen("OpenFRAProcForm", [](QWidget &picker) {
            lookAt(picker);
            click(picker, "CancelBtn");
        });
        click(dialog, "OpenBtn");
        click(dialog, "ImportBtn");
        click(dialog, "ChangeNameBox");
        type(dialog, "NewFilename", "Run7");
        EXPECT_TRUE(child<QLabel>(dialog, "ImportLabel").text().endsWith("D:\\Project\\Run7.data"));
        click(dialog, "DefaultNameBox");
        lookAt(dialog, "FraImport");
        click(dialog, "SaveBtn");
    });
    clickCell(2, Column::ModeValue);
    EXPECT_EQ(text(2, Column::ModeValue), "ref");
    EXPECT_EQ(contentOf("C:\\Trevik\\FRA\\ref.modulab"),
              "ModuLab Import\r\nD:\\Project\\cell.info\r\nTBD\r\n");
}

TEST_F(StepDialogs, ATypedNameOfAnImpedanceExperimentIsNotSilentlyLeftOut)
{
    editor::systemSettings().FRAType = -1;
    fill(2, "FRA");
    const FileAnswers answers({"C:\\Trevik\\FRA\\InHouse"});
    onceOpen("FRASetupFrm", [&](QWidget &dialog) {
        child<QComboBox>(dialog, "FRATypeCB").setCurrentIndex(2);
        click(dialog, "SaveBtn");
        type(dialog, "FileNameEdit", "S1470");
        user.willAnswer(platform::Button::No);
        click(dialog, "InsertBtn");
        EXPECT_TRUE(dialog.isVisible());
        click(dialog, "CancelBtn");
    });
    clickCell(2, Column::ModeValue);
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_TRUE(user.seen()[0].contains("InHouse")) << user.seen()[0].toStdString();
}

// Its step would keep the name alone, and measure with a file of that name in "FRA".
TEST_F(StepDialogs, AnImpedanceExperimentOfAnotherFolderIsNotInserted)
{
    editor::systemSettings().FRAType = int(formats::FraType::ModuLab);
    fill(2, "FRA");
    putFile("C:\\Trevik\\FRA\\Ben\\readme.txt", "");
    putFile("D:\\Project\\cell.info", "");
    const FileAnswers answers(
        {"C:\\Trevik\\FRA\\Ben\\eis", "D:\\Project", "C:\\Trevik\\FRA\\Ben\\ref", "c:\\trevik\\fra\\ref"});
    onceOpen("FRASetupFrm", [&](QWidget &dialog) {
        click(dialog, "SaveBtn");
        click(dialog, "InsertBtn");
        click(dialog, "ImportBtn");
        click(dialog, "SaveBtn");
        ASSERT_TRUE(dialog.isVisible());
        click(dialog, "SaveBtn");
        EXPECT_FALSE(dialog.isVisible());
    });
    clickCell(2, Column::ModeValue);
    EXPECT_EQ(text(2, Column::ModeValue), "ref");
    ASSERT_EQ(user.seen().size(), 2);
    EXPECT_TRUE(user.seen()[0].contains("in the folder \"C:\\Trevik\\FRA\"")) << user.seen()[0].toStdString();
}

} // namespace
