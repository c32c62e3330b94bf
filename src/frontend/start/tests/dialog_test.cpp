#include "frontend/start/archive/selectarchtestform.h"
#include "frontend/start/tests/desk.h"
#include "platform/files/files.h"
#include "platform/processes/instancelock.h"
#include "platform/texts/text.h"
#include "records/devices/chambershare.h"
#include "records/position.h"
#include "testing/windows/scan.h"

#include <QTest>

namespace {

using namespace frontend;
using namespace test;
using platform::trimmedText;
using testing::ElementsAre;
using testing::IsEmpty;

class StartDialog : public Desk
{
protected:
    StartDialog() { catchRequests(); }

    QStringList itemsOf(const QString &list) const
    {
        const auto &box = child<QComboBox>(dialog(), list);
        QStringList items;
        for (int index = 0; index < box.count(); ++index)
            items << box.itemText(index);
        return items;
    }

    // There are no boards, and the chamber controller only seems to run.
    const std::optional<platform::InstanceLock> controller =
        must(platform::InstanceLock::tryAcquire(records::evControllerLock));
    const StandIn<void(qint32)> noPolling{dll::MainPollTester, [](qint32) {}};
};

TEST_F(StartDialog, HandsEveryOptionToTheEngine)
{
    Settings &set = settings();
    set.offerVGain = set.offerAbsTRepAlign = true;
    set.UseParallelR = records::wordTrue;
    set.CAN_Channels = 3;
    set.Environmental_Chamber = 20;
    set.RANDOM_As_Default_Name = 2;
    set.AutoComplete = 5;
    lab.putProcedure("Cold", {Step("EnvChmbr"), endStep()}, "At minus 20 degrees");
    putFile(sample::rootPath + "\\CAN\\Pack.CAN", "");
    putFile(sample::sysPath + "\\EVType20.ini", "[General_Settings]\r\nMaxChambers=3\r\n");
    lab.bind();
    state().positions[5].EVchamber = state().positions[5].CANpos = 2;
    state().positions[5].Stat = ChannelState::Completed;
    open();
    EXPECT_THAT(itemsOf("EVCombo"), ElementsAre("Chamber  1", "Chamber  3"));
    EXPECT_THAT(itemsOf("CanPosCombo"), ElementsAre("Disabled", "CAN Position  1", "CAN Position  3"));
    EXPECT_FALSE(child(dialog(), "EVCombo").isEnabled());

    choose("Cold.000");
    for (const auto &[field, text] : {std::pair{"TestFileNameEdit", "Cell 7\n"}, // copied with its line end
                                      {"Comment_0_1_Edit", "Lot 12"},
                                      {"StartCycleEdit", "2.5"},
                                      {"CyclesEdit", "1,000"},
                                      {"CrateEdit", "1500 mA"},
                                      {"VGainCombo", "Gain x4"},
                                      {"CanPosCombo", "CAN Position  3"},
                                      {"ParREdit", "100"},
                                      {"VDivHiREdit", "9"},
                                      {"VDivLoREdit", "1"}})
        enter(field, text);
    click("AbsTRepAlignCheck");
    click("SetDefFNameBtn");
    click("StartBtn");
    EXPECT_EQ(focus(), "CrateEdit");
    enter("CrateEdit", "1,5 A");
    click("StartBtn");
    EXPECT_THAT(told(), ElementsAre("The default file name has been changed to: Cell 7",
                                    "\"1500 mA\" is not a valid number. Enter it in Amps.",
                                    "You must select a chamber."));
    EXPECT_EQ(focus(), "EVCombo");
    enter("EVCombo", "Chamber  3");
    lookAt(dialog(), "all-options");
    click("StartBtn");

    ASSERT_EQ(requests.size(), 1u);
    const records::TStartTestParams &r = requests[0];
    EXPECT_THAT((QStringList{trimmedText(r.TName), trimmedText(r.PName), trimmedText(r.TestComment),
                             trimmedText(r.CANprof)}),
                ElementsAre("Cell 7", "Cold.000", "Lot 12", "Pack.CAN"));
    EXPECT_THAT((std::vector<int>{r.subChNr, r.StartCycle, r.TotCycles, r.ChamberNum, r.VGain, r.CANpos,
                                  r.AbsTRepAlign, r.Lost2ndBoardsFlags}),
                ElementsAre(-1, 2, 1000, 3, 2, 2, -1, 1));
    EXPECT_THAT((std::vector<float>{r.Crate, r.ParallelR, r.VDivHiR, r.VDivLoR}),
                ElementsAre(1.5, 100, 9, 1));
    EXPECT_FALSE(isStartDialogVisible());
    EXPECT_EQ(contentOf(sample::sysPath + "\\Initialize0.dat"), "Test Name\r\n\tCell 7\r\n");

    open();
    EXPECT_THAT((QStringList{textOf("ProcEdit"), textOf("TestFileNameEdit"), textOf("CrateEdit")}),
                ElementsAre("", "Cell 7", "0"));
    enter("TestFileNameEdit", "");
    QTest::keyClicks(dialog().focusWidget(), "cel");
    press(dialog(), Qt::Key_Return);
    EXPECT_EQ(textOf("TestFileNameEdit"), "cel");
    EXPECT_THAT(told(), IsEmpty()) << "Enter is no Start";
}

TEST_F(StartDialog, TellsThatNoCanPositionIsFree)
{
    Step wait = Step("  Rest  ").end("SOC", ">= ", "50", "002");
    wait.Ends[0].aiId = "CAN";
    lab.putProcedure("Signal", {wait, endStep()});
    putFile(sample::rootPath + "\\CAN\\Pack.CAN", "");
    lab.bind();
    settings().CAN_Channels = 1;
    state().positions[5].CANpos = 1;
    state().positions[5].Stat = ChannelState::Completed;
    open(2);
    choose("Signal.000");
    click("StartBtn");
    EXPECT_THAT(told().join(u'|').toStdString(), testing::HasSubstr("No CAN position is free"));
}

TEST_F(StartDialog, AsksBeforeATestCallsWhatIsMissing)
{
    lab.putProcedure("Outer", {Step("SubRout ", "", "Gone"), endStep()});
    open();
    choose("Outer.000");
    lab.user->willAnswer(platform::Button::No);
    click("StartBtn");
    EXPECT_THAT(told().join(u'|').toStdString(), testing::HasSubstr("Gone.000"));
    EXPECT_THAT(requests, IsEmpty());
}

// The main window's grid can be clicked meanwhile.
TEST_F(StartDialog, ACanPositionIsForOneChannel)
{
    settings().CAN_Channels = settings().Advanced_Start_Screen = 1;
    putFile(sample::rootPath + "\\CAN\\Pack.CAN", "");
    open(2);
    choose("QuickCheck.000");
    const auto isTitledWith = [&](const QString &channels) {
        return eventually([&] { return dialog().windowTitle() == "Start test setup - " + channels; });
    };
    EXPECT_TRUE(isTitledWith("channel 3"));
    state().positions[3].Stat = state().positions[5].Stat = ChannelState::Selected;
    EXPECT_TRUE(isTitledWith("channels 3-4, 6"));
    state().positions[5].Stat = ChannelState::Available;
    click("StartBtn");
    EXPECT_THAT(told(),
                ElementsAre("The CAN position is for one channel, but 2 are marked. Unmark the others, or "
                            "start without a CAN position."));
    EXPECT_THAT(requests, IsEmpty());

    click("AdvStartCheck"); // of the one that was marked first
    EXPECT_TRUE(isTitledWith("channel 3"));
    click("StartBtn");
    EXPECT_EQ(requests.at(0).CANpos, 0);
}

TEST_F(StartDialog, ANameThatIsTypedWithAPauseStaysOne)
{
    for (const char *name : {"acid", "drain"})
        lab.putProcedure(name, {endStep()});
    open();
    for (const char *part : {"cap", "a", "d"}) {
        test::scan(dialog(), part, 150);
        QTest::qWait(1500);
        EXPECT_EQ(textOf("ProcEdit"), *part == 'd' ? "drain.000" : "Capacity.000") << part;
    }
}

TEST_F(StartDialog, ANameStaysOneWhileTheWindowIsAwayForAMoment)
{
    lab.putProcedure("Checkup", {endStep()});
    open();
    test::scan(dialog(), "quick", 150);
    loseKeyboardForAMoment(dialog());
    test::scan(dialog(), "check", 150);
    QTest::qWait(500);
    EXPECT_EQ(textOf("ProcEdit"), "QuickCheck.000");

    child(dialog(), "Comment_0_1_Edit").setFocus();
    test::scan(dialog(), "aged in b", 25); // as fast as a scanner, over a remote desktop
    loseKeyboardForAMoment(dialog());
    test::scan(dialog(), "ox two", 25);
    QTest::qWait(1000); // a code takes effect after half a second without a key
    EXPECT_EQ(textOf("Comment_0_1_Edit"), "aged in box two");
}

TEST_F(StartDialog, ANameTypedOverAChosenOneIsTheFirstThatBeginsSo)
{
    for (const char *name : {"aging 25C", "aging 45C"})
        lab.putProcedure(name, {endStep()});
    open();
    const auto finds = [&](const char *keys, const char *name) {
        test::scan(dialog(), keys, 150);
        return eventually([&] { return textOf("ProcEdit") == name; });
    };
    EXPECT_TRUE(finds("cap", "Capacity.000"));
    choose("aging 25C.000"); // by a click
    EXPECT_TRUE(finds("a", "aging 45C.000")) << "not \"capa\"";
    EXPECT_TRUE(finds("ging", "aging 25C.000"));
}

TEST_F(StartDialog, AMisspeltNameChoosesNoArchivedTest)
{
    for (const char *name : {"Cell.007", "Old.007"})
        putFile(archiveFolder + name, "");
    const auto select = [](const char *keys) {
        onceOpen("SelectArchTestForm", [keys](QWidget &form) {
            QTest::keyClicks(&child(form, "FileList"), keys);
            test::click(form, "SelectBtn");
        });
        return start::selectArchivedTest(nullptr);
    };
    EXPECT_EQ(select("cell"), "Cell.007");
    EXPECT_EQ(select("cekl"), "");
}

TEST_F(StartDialog, TellsThatTheProceduresOfARegimeShareItsCycles)
{
    settings().UseRegime = true;
    const auto startsWith = [&](const QString &cycles, const QByteArray &lines) {
        putFile(procedureFolder + "RegimeFiles\\Life.QRF", lines);
        open();
        choose("Life.QRF");
        enter("CyclesEdit", cycles);
        click("StartBtn");
        return !std::exchange(requests, {}).empty();
    };
    const QByteArray line = "Capacity.000\r\n";
    EXPECT_TRUE(startsWith("0", line + line));
    EXPECT_TRUE(startsWith("50", line));
    EXPECT_THAT(told(), IsEmpty());
    lab.user->willAnswer(platform::Button::No);
    EXPECT_FALSE(startsWith("50", line + line));
    EXPECT_THAT(told().join(u'|').toStdString(), testing::HasSubstr("Once 50 are done"));
}

TEST_F(StartDialog, ChoosesByLetterOrByTypedName)
{
    settings().UseRegime = true;
    putFile(procedureFolder + "RegimeFiles\\drive.QRF", "Capacity.000\r\n");
    lab.putProcedure("carbon", {endStep()});
    lab.putProcedure("DO NOT MODIFY TvkNet 1", {endStep()});
    open();
    lookAt(dialog());
    EXPECT_EQ(textOf("ProcEdit"), "");
    const auto chooses = [&](const QString &name) {
        return eventually([&] { return textOf("ProcEdit") == name; });
    };
    for (const char *name : {"carbon.000", "Capacity.000"}) {
        press(dialog(), Qt::Key_C);
        EXPECT_TRUE(chooses(name)) << name;
    }
    QTest::qWait(1100); // these letters are no longer part of a name
    test::scan(dialog(), "quic", 150);
    EXPECT_TRUE(chooses("QuickCheck.000"));
    test::scan(dialog(), "xk", 1);
    EXPECT_TRUE(chooses("")) << "no name begins so";
    QTest::qWait(1100);
    const QString name = textOf("TestFileNameEdit");
    test::scan(dialog(), "drive", 80);
    EXPECT_TRUE(chooses("drive.QRF"));
    QTest::qWait(1000);
    EXPECT_EQ(textOf("TestFileNameEdit"), name) << "no scanner types so slowly";
    EXPECT_FALSE(shows("opSMR"));
    click("StartBtn");
    EXPECT_EQ(trimmedText(requests.at(0).RegimeName) + trimmedText(requests.at(0).PName),
              "drive.QRFCapacity.000");

    lab.putProcedure(" QuickCheck", {endStep()});
    settings().ManProcEntry = 1;
    open();
    lookAt(dialog(), "typed-names");
    for (const char *typed : {" quickcheck ", "carbon.000"}) {
        enter(focus(), typed);
        press(dialog(), Qt::Key_Return);
    }
    EXPECT_EQ(textOf("ProcEdit"), "QuickCheck.000");
    click("StartBtn"); // takes a typed name as Enter does
    EXPECT_THAT(told(), ElementsAre("The entered procedure does not exist.",
                                    "The entered procedure does not exist."));
    enter("ManProcNameEdit", "carbon");
    click("StartBtn");
    open();
    enter("ManProcNameEdit", "carbon");
    scan("QuickCheck.000\r"); // that Enter is not the operator's
    EXPECT_THAT(told(), IsEmpty());
    EXPECT_EQ(textOf("ManProcNameEdit"), "carbon");
    click("StartBtn");
    ASSERT_EQ(requests.size(), 3u);
    EXPECT_EQ(trimmedText(requests[1].PName) + trimmedText(requests[2].PName), "carbon.000QuickCheck.000");
}

TEST_F(StartDialog, DoesNotOpenWithoutProcedures)
{
    lab.bind();
    for (const QString &name : platform::findFiles(procedureFolder, "*.000"))
        must(platform::removeFile(procedureFolder + name));
    EXPECT_FALSE(openStartDialog(mainWindow, {}) || isStartDialogVisible());
    EXPECT_THAT(told(), ElementsAre("There are no TREVIK tests available."));
}

TEST_F(StartDialog, ARefusedFieldKeepsTheFocusAndOnlyCancelLeavesIt)
{
    settings().Initialization_Screen = 3;
    const QString history =
        putFile(sample::sysPath + "\\Initialize3.dat", "\tlost\r\n  endv1 \r\n\t10\r\n\t2.5\r\n");
    open();
    choose("QuickCheck.000");
    struct Case {
        const char *field, *bad, *message, *good;
    };
    for (const Case &c : {Case{"StorageCombo_3_", "ABCDEFG", "Max 6 characters.", "ABCDEF"},
                          Case{"IECCombo", "循环测",
                               "Max 8 characters. Letters of other scripts count as two or three.", "循环"},
                          Case{"TC_1_Edit", "1234", "Must be 5 digits.", "12345"},
                          Case{"TC_2_Edit", "1a", "a is not a valid digit.", "07"},
                          Case{"EV1Combo", "12abc", "12abc is not a valid number.", " 4.2 "}}) {
        enter(c.field, c.bad);
        press(dialog(), Qt::Key_Tab);
        click("StartBtn");
        press(dialog(), Qt::Key_S, Qt::AltModifier);
        EXPECT_THAT(told(), ElementsAre(c.message, c.message, c.message));
        EXPECT_EQ(focus(), c.field);
        enter(c.field, c.good);
    }
    enter("EV2Combo", "wrong");
    QWidget other;
    other.show();
    other.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    click("CancelBtn");

    EXPECT_THAT(told(), IsEmpty());
    EXPECT_THAT(requests, IsEmpty());
    EXPECT_FALSE(isStartDialogVisible());
    EXPECT_EQ(contentOf(history),
              "IEC no\r\n\t循环\r\nManufacturer\r\nStorage\r\n\tABCDEF\r\nTemperature\r\nHumidity\r\n"
              "EndV1\r\n\t2.5\r\n\t4.2\r\n\t10\r\nEndV2\r\nEndV3\r\nX-Max\r\nY-Min\r\nY-Max\r\n");
}

TEST_F(StartDialog, PageFiveHasAChamberListOfItsOwnAndKeepsItsFields)
{
    settings().Initialization_Screen = 5;
    settings().Environmental_Chamber = 23;
    lab.putProcedure("Cold", {Step("EnvChmbr"), endStep()});
    open();
    choose("QuickCheck.000");
    EXPECT_EQ(textOf("EVCombo_5"), "") << "the test would hold a chamber that it doesn't use";
    choose("Cold.000");
    enter("EVCombo_5", "Chamber  10");
    enter("LOTno5Edit", "L1");
    child(dialog(), "Init5FNEdit").setFocus();
    EXPECT_EQ(textOf("Init5FNEdit"), "");
    click("StartBtn");
    EXPECT_EQ(requests.at(0).ChamberNum, 10);
    EXPECT_EQ(trimmedText(requests.at(0).TName), "Random");

    open();
    choose("QuickCheck.000");
    EXPECT_FALSE(child(dialog(), "EVCombo_5").isEnabled());
    EXPECT_EQ(textOf("LOTno5Edit"), "L1");
}

TEST_F(StartDialog, ASuspendedTestStaysInItsChamber)
{
    settings().Environmental_Chamber = 23;
    putFile(sample::sysPath + "\\EVType23.ini", "[General_Settings]\r\nMaxChambers=2\r\n");
    lab.putProcedure("Cold", {Step("EnvChmbr"), endStep()});
    lab.bind();
    state().positions[5].EVchamber = 1;
    state().positions[5].Stat = ChannelState::Suspended;
    openAt(5);
    choose("Cold.000");
    ASSERT_EQ(textOf("EVCombo"), "Chamber  2") << "the only free one";
    click("opSMR");
    click("StartBtn");
    EXPECT_EQ(requests.at(0).ChamberNum, 0);
}

TEST_F(StartDialog, AsksBeforeAChamberThatHardlyAnyCellStands)
{
    settings().Environmental_Chamber = 23;
    const auto starts = [&](const char *celsius) {
        lab.putProcedure("Inner", {Step("EnvChmbr").end("DegreesC", " = ", celsius), endStep()});
        lab.putProcedure("Outer", {Step("SubRout ", "", "Inner"), endStep()});
        open();
        choose("Outer.000");
        enter("EVCombo", "Chamber  1");
        click("StartBtn");
        return !std::exchange(requests, {}).empty();
    };
    EXPECT_TRUE(starts("25.0"));
    EXPECT_THAT(told(), IsEmpty());
    lab.user->willAnswer(platform::Button::No);
    EXPECT_FALSE(starts("250")) << "the point was forgotten";
    EXPECT_THAT(told().join(u'|').toStdString(), testing::HasSubstr("250 °C"));
}

TEST_F(StartDialog, AsksBeforeATestThatWouldWaitForNoChamber)
{
    settings().Initialization_Screen = 3;
    settings().Environmental_Chamber = 23;
    lab.putProcedure("Cold", {Step("EnvChmbr"), endStep()});
    open();
    choose("Cold.000");
    for (const auto answer : {platform::Button::No, platform::Button::Yes}) {
        EXPECT_THAT(requests, IsEmpty());
        lab.user->willAnswer(answer);
        click("StartBtn");
        EXPECT_THAT(told().join(u'|').toStdString(), testing::HasSubstr("without a chamber"));
    }
    EXPECT_EQ(requests.size(), 1U);
}

TEST_F(StartDialog, AnAdvancedStartRefusesStepsThatCannotBeginATest)
{
    lab.putProcedure("Odd",
                     {rest(), Step(" Pause  "), Step("FRA"), Step("Set SMB "), Step("  Do 2  "), endStep()});
    settings().Advanced_Start_Screen = 2;
    for (const auto &[row, message] : {std::pair{1, "You cannot jump to a Pause step"},
                                       {2, "You can not start into an FRA step"},
                                       {3, "You can not start into a Set SMB step"},
                                       {5, "You can not start into a Do 2 step"}}) {
        open();
        choose("Odd.000");
        clickCell("AdvProcGrid", row);
        if (isStartDialogVisible())
            click("StartBtn");
        EXPECT_THAT(told(), ElementsAre(message));
        EXPECT_FALSE(isStartDialogVisible() || state().AdvancedStartRecord.AdvStart);
    }
    EXPECT_THAT(requests, IsEmpty());
}

TEST_F(StartDialog, AnAdvancedStartMayBeginInASmartBatterysCharge)
{
    lab.putProcedure("Pack", {rest(), Step("SMB Chg "), endStep()});
    settings().Advanced_Start_Screen = 2;
    open();
    choose("Pack.000");
    clickCell("AdvProcGrid", 1);
    click("StartBtn");
    EXPECT_THAT(told(), IsEmpty());
    EXPECT_EQ(requests.size(), 1U);
}

// The press on Start takes the focus from the number, and so does the message.
TEST_F(StartDialog, AnAdvancedStartBeginsInNoStepThatNobodyTyped)
{
    settings().Advanced_Start_Screen = 2;
    open();
    choose("Capacity.000");
    enter("StepSpinEdit", "22");
    for (int presses = 0; presses < 2; ++presses) {
        click("StartBtn");
        EXPECT_THAT(told(), ElementsAre("The procedure has no step 22."));
    }
    EXPECT_THAT(requests, IsEmpty());
}

TEST_F(StartDialog, KeepsACommentThatIsTypedFast)
{
    openAt(2);
    const QString name = textOf("TestFileNameEdit");
    child(dialog(), "Comment_0_1_Edit").setFocus();
    test::scan(dialog(), "aged for a week", 90);
    QTest::qWait(1000); // a code takes effect after half a second without a key
    EXPECT_EQ(textOf("Comment_0_1_Edit"), "aged for a week");
    EXPECT_EQ(textOf("TestFileNameEdit"), name);
    EXPECT_EQ(focus(), "Comment_0_1_Edit");
}

TEST_F(StartDialog, IsFilledAndStartedWithAScanner)
{
    lab.bind();
    state().positions[2].Stat = ChannelState::Selected;
    openAt(2, Aim::From::Label);
    EXPECT_EQ(focus(), "Dot");

    child(dialog(), "ProcGrid").setFocus();
    for (const char *code : {"1122330815", "112233"}) {
        scan(code);
        EXPECT_EQ(textOf("TestFileNameEdit"), code);
    }
    EXPECT_EQ(focus(), "Dot");
    child(dialog(), "ProcGrid").setFocus();
    scan("CCEELLLL--0088");
    EXPECT_EQ(textOf("ProcEdit"), "") << "the keys are no search for a letter";
    EXPECT_EQ(lab.window.statusTexts.last(), "Barcode: CELL-08");

    child(dialog(), "StartBtn").setFocus();
    scan("CELL 08");
    EXPECT_THAT(requests, IsEmpty()) << "the blank presses no button";

    enter("CrateEdit", "");
    QTest::keyClicks(dialog().focusWidget(), "1");
    child(dialog(), "CyclesEdit").setFocus();
    scan("CELL-08");
    child(dialog(), "CrateEdit").setFocus();
    EXPECT_FALSE(takesInputMethod(child(dialog(), "CrateEdit"))) << "it would write a code in Chinese";
    scan("500mA.000");
    enter("Comment_0_1_Edit", "kept");
    scan("quickcheck.000");
    child(dialog(), "TestFileNameEdit").setFocus();
    scan("start.cmd");
    const records::TStartTestParams &r = requests.at(0);
    EXPECT_THAT((QStringList{trimmedText(r.TName), trimmedText(r.PName), trimmedText(r.TestComment)}),
                ElementsAre("CELL-08", "QuickCheck.000", "kept"));
    EXPECT_EQ(float(r.Crate), 1);

    open();
    child(dialog(), "TestFileNameEdit").setFocus();
    test::scan(dialog(), "CANCEL.CMD", 80); // a slow scanner
    EXPECT_TRUE(eventually([] { return !isStartDialogVisible(); }));
}

TEST_F(StartDialog, AScannedCodeNamesTheDataFileOnAPageOfInitialData)
{
    settings().Initialization_Screen = 3;
    lab.bind();
    state().positions[2].Stat = ChannelState::Selected;
    openAt(2, Aim::From::Label);
    scan("QuickCheck.000");
    scan("CELL-08");
    child(dialog(), "ManufacturerCombo").setFocus();
    scan("Maker-1"); // which stays there
    EXPECT_EQ(textOf("ManufacturerCombo"), "Maker-1");
    press(dialog(), Qt::Key_Tab);
    EXPECT_EQ(focus(), "PD_DateTimePickerField");
    const double date = child(dialog(), "PD_DateTimePicker").property("Date").toDouble();
    scan("CELL-0902");
    EXPECT_EQ(child(dialog(), "PD_DateTimePicker").property("Date").toDouble(), date);

    enter("IECCombo", "LR6");
    scan("CELL-10");
    EXPECT_EQ(textOf("IECCombo") + textOf("TestFileNameEdit_3_"), "LR6CELL-10") << "it lands behind a text";
    EXPECT_THAT(told(), IsEmpty());
    child(dialog(), "StorageCombo_3_").setFocus();
    scan("Shelf-12");
    EXPECT_THAT(told(), ElementsAre("Max 6 characters."));
    scan("Box-3\r"); // in place of what was refused
    EXPECT_EQ(textOf("StorageCombo_3_") + textOf("TestFileNameEdit_3_"), "Box-3CELL-10");
    EXPECT_THAT(told(), IsEmpty());
    scan("A-serial-number-of-28-digits");
    EXPECT_THAT(told(), ElementsAre("Max 25 characters."));
    EXPECT_EQ(focus(), "TestFileNameEdit_3_");
    scan("CELL-08");
    scan("START.CMD");
    EXPECT_EQ(trimmedText(requests.at(0).TName), "CELL-08");
}

// Its digits are a date as well, and a click takes the keyboard away before the code is taken out.
TEST_F(StartDialog, ADateIsRecordedAsItIsShownBehindAScannedCode)
{
    settings().Initialization_Screen = 3;
    open();
    child(dialog(), "PD_DateTimePickerField").setFocus();
    const double date = child(dialog(), "PD_DateTimePicker").property("Date").toDouble();
    test::scan(dialog(), "14032026");
    QTest::mouseClick(&child(dialog(), "IECCombo"), Qt::LeftButton);
    EXPECT_EQ(textOf("TestFileNameEdit_3_"), "14032026");
    EXPECT_EQ(child(dialog(), "PD_DateTimePicker").property("Date").toDouble(), date);
}

TEST_F(StartDialog, ACodeTakesThePlaceOfWhatStandsInTheFieldThatIsClicked)
{
    settings().Initialization_Screen = 5;
    open();
    enter("LOTno5Edit", "L-1000"); // stays from one start to the next
    enter("Factory5Combo", "Maker-1");
    enter("Init5FNEdit", "Cell 7");
    auto &makers = child<QComboBox>(dialog(), "Factory5Combo");
    for (const auto &[field, code] :
         {std::pair(&child<QLineEdit>(dialog(), "LOTno5Edit"), "L-1001"), {makers.lineEdit(), "Maker-2"}}) {
        QTest::mouseClick(field, Qt::LeftButton);
        scan(code);
        EXPECT_EQ(field->text(), code);
    }
    EXPECT_EQ(textOf("Init5FNEdit"), "Cell 7");

    QTest::mouseClick(makers.lineEdit(), Qt::LeftButton);
    QTest::sendKeyEvent(QTest::Click, dialog().focusWidget(), Qt::Key_Z, QString(u'\x1a'),
                        Qt::ControlModifier);
    EXPECT_EQ(makers.currentText(), "Maker-1");
    scan("CELL-07");
    EXPECT_EQ(makers.currentText() + textOf("Init5FNEdit"), "Maker-1CELL-07");

    makers.setCurrentText("Maker-2");
    QTest::mouseClick(makers.lineEdit(), Qt::LeftButton);
    makers.setCurrentText("Maker-1"); // out of the list
    scan("CELL-08");
    EXPECT_EQ(makers.currentText() + textOf("Init5FNEdit"), "Maker-1CELL-08");

    enter("TestEndV5Edit", "0.9");
    QTest::mouseClick(&child(dialog(), "TestEndV5Edit"), Qt::LeftButton);
    test::scan(dialog(), "40012345", 60); // a slow scanner
    EXPECT_TRUE(eventually([&] { return textOf("Init5FNEdit") == "40012345"; }));
    EXPECT_EQ(textOf("TestEndV5Edit"), "0.9");
}

TEST_F(StartDialog, KeepsNamesAndNumbersThatAreTypedFast)
{
    constexpr int fastPairMs = 40, pairMs = 110; // 70 to the next one
    settings().Initialization_Screen = 5;
    open();
    enter("Init5FNEdit", "Cell 7");
    for (const char *name : {"LOTno5Edit", "TestEndV5Edit"}) {
        enter(name, "1");
        auto &field = child<QLineEdit>(dialog(), name);
        QTest::mouseClick(&field, Qt::LeftButton);
        field.end(false);
        test::scanSeveral(dialog(), {".0", "12", "5"}, fastPairMs, pairMs);
        QTest::qWait(1000); // a code takes effect after half a second without a key
        EXPECT_EQ(field.text() + textOf("Init5FNEdit"), "1.0125Cell 7");
    }
}

// A scanner that sends no Enter is only known to be done behind a pause.
TEST_F(StartDialog, TakesWhatWasScannedOrSoughtBeforeWhatFollows)
{
    open();
    choose("Capacity.000");
    enter("CrateEdit", "1.5");
    test::scanSeveral(dialog(), {"CELL-06", "CELL-07\r"}, 10, 400);
    EXPECT_EQ(textOf("TestFileNameEdit") + textOf("CrateEdit"), "CELL-071.5");
    child(dialog(), "CrateEdit").setFocus();
    test::scan(dialog(), "40012351");
    click("StartBtn");

    open();
    choose("Capacity.000");
    child(dialog(), "ProcGrid").setFocus();
    test::scan(dialog(), "quick", 65);
    press(dialog(), Qt::Key_S, Qt::AltModifier);
    ASSERT_EQ(requests.size(), 2u);
    EXPECT_EQ(trimmedText(requests[0].TName), "40012351");
    EXPECT_EQ(float(requests[0].Crate), 1.5F);
    EXPECT_EQ(trimmedText(requests[1].PName), "QuickCheck.000");
}

// Over a remote desktop.
TEST_F(StartDialog, KeepsWhatIsTypedWhereAllKeysArriveAtOnce)
{
    open();
    choose("Capacity.000");
    enter("CrateEdit", "2");
    const auto type = [&](const char *field, const QStringList &bursts) {
        child(dialog(), field).setFocus();
        if (auto *text = qobject_cast<QLineEdit *>(dialog().focusWidget()))
            text->selectAll();
        for (const QString &keys : bursts) {
            test::scan(dialog(), keys);
            QTest::qWait(1000); // a code takes effect after half a second without a key
        }
    };
    child(dialog(), "Comment_0_1_Edit").setFocus();
    test::scanSeveral(dialog(), {"Tempe", "ratur", "e"}, 0, 600);
    EXPECT_EQ(textOf("Comment_0_1_Edit"), "Temperature");
    type("ProcGrid", {"QuickC"});
    type("CrateEdit", {"0.050"});
    type("CyclesEdit", {"10000"});
    type("TestFileNameEdit", {"Lot7-2027", "-02", "_cell 8"});
    type("Comment_0_1_Edit", {"Cell 17 o", "f lot 7B", ", box ", "B-0002"});
    click("StartBtn");
    ASSERT_EQ(requests.size(), 1u) << told().join(u'|').toStdString();
    const records::TStartTestParams &r = requests[0];
    EXPECT_THAT((QStringList{trimmedText(r.PName), trimmedText(r.TName), trimmedText(r.TestComment)}),
                ElementsAre("QuickCheck.000", "Lot7-2027-02_cell 8", "Cell 17 of lot 7B, box B-0002"));
    EXPECT_EQ(float(r.Crate), 0.05F);
}

// With a Russian keyboard, where a scanner's letters arrive as Russian ones, too.
TEST_F(StartDialog, TellsScannedCodesFromOtherLetters)
{
    open();
    choose("Capacity.000");
    child(dialog(), "TestFileNameEdit").setFocus();
    test::typeAbroad(dialog(), "CELL-07\r", "СУДД-07\r");
    EXPECT_EQ(textOf("TestFileNameEdit"), "CELL-07");
    child(dialog(), "Comment_0_1_Edit").setFocus();
    test::typeAbroad(dialog(), "QuickCheck.000\r", "ЙгшслСруслю000\r");
    EXPECT_EQ(textOf("ProcEdit") + textOf("Comment_0_1_Edit"), "QuickCheck.000");
    test::typeAbroad(dialog(), "Ghj,f 5", "Проба 5", 0); // over a remote desktop
    QTest::qWait(1000);
    test::typeAbroad(dialog(), " LOT B-17 x\r", " ДЩЕ И-17 ч\r");
    EXPECT_EQ(textOf("Comment_0_1_Edit"), "Проба 5 LOT B-17 x");
    for (const int gapMs : {0, 100}) { // or by hand
        enter("TestFileNameEdit", "");
        test::typeAbroad(dialog(), "Zxtqrf-5\r", "Ячейка-5\r", gapMs);
        EXPECT_EQ(textOf("TestFileNameEdit"), "Ячейка-5");
    }
    enter("CrateEdit", "2");
    child<QLineEdit>(dialog(), "CrateEdit").selectAll();
    test::typeAbroad(dialog(), "0/5", "0.5", 130);
    QTest::qWait(400); // and right behind it
    test::typeAbroad(dialog(), "CELL-00221\r", "СУДД-00221\r");
    EXPECT_EQ(textOf("TestFileNameEdit") + textOf("CrateEdit"), "CELL-002210.5");
    test::typeAbroad(dialog(), "Cancel.CMD\r", "СфтсудюСЬВ\r", 0);
    EXPECT_TRUE(eventually([] { return !isStartDialogVisible(); }));
}

TEST_F(StartDialog, AScannedCodeLeavesWhatWasTypedByHand)
{
    open();
    choose("Capacity.000");
    for (const auto &[field, typed] :
         {std::pair("CrateEdit", "2"), {"CyclesEdit", ""}, {"Comment_0_1_Edit", "aged for a week."}}) {
        for (const char *code : {"CELL 0815", "40012345", "10815"}) {
            enter(field, typed);
            scan(code);
            EXPECT_EQ(textOf("TestFileNameEdit") + textOf(field), code + QString(typed));
        }
    }
    child(dialog(), "TestFileNameEdit").setFocus();
    for (const char *code : {"CELL 99", "CELL 100"}) { // the next one takes the last one's place
        scan(code);
        EXPECT_EQ(textOf("TestFileNameEdit"), code);
    }
    for (const auto &[gapMs, one, next] : {std::tuple(0, "SN-40012", "73KF92A"), {10, "40012", "40013"}}) {
        enter("TestFileNameEdit", "");
        test::scanSeveral(dialog(), {one, next}, gapMs, 700);
        EXPECT_TRUE(eventually([&] { return textOf("TestFileNameEdit") == next; }));
    }
    EXPECT_EQ(textOf("ProcEdit"), "Capacity.000");

    enter("CrateEdit", "1");
    auto &rate = child<QLineEdit>(dialog(), "CrateEdit");
    for (const char *code : {"10816", "Ok.CMD"}) { // which does nothing here
        rate.setFocus();
        rate.selectAll();
        scan(code);
        EXPECT_EQ(textOf("TestFileNameEdit") + rate.text(), "108161");
    }
    QTest::keyClicks(dialog().focusWidget(), "3");
    EXPECT_EQ(rate.text(), "3");
}

} // namespace
