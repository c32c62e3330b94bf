#include "frontend/start/tests/desk.h"
#include "testing/windows/scan.h"

#include <QTest>

namespace {

using namespace frontend;
using namespace test;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr int atOnceMs = 0; // a key, as a remote desktop hands over what is typed, and what is scanned
constexpr int scannerMs = 10, handMs = 115;

// The dialog with a chosen procedure, a C-rate and a comment.
class StartScans : public Desk
{
protected:
    StartScans()
    {
        catchRequests();
        begin();
        setMainWindow(&mainPort);
    }

    void begin()
    {
        open();
        choose("Capacity.000");
        enter("CrateEdit", "2");
        enter("Comment_0_1_Edit", "old");
    }

    // What is typed next takes the place of its text.
    void mark(const char *name)
    {
        QWidget &field = child(dialog(), name);
        field.setFocus();
        if (auto *text = qobject_cast<QLineEdit *>(&field))
            text->selectAll();
        else if (field.findChild<QLineEdit *>())
            field.findChild<QLineEdit *>()->selectAll();
    }

    // A code that ends without Enter takes effect after half a second.
    static void wait() { QTest::qWait(1000); }

    QStringList texts() const
    {
        return {textOf("TestFileNameEdit"), textOf("CrateEdit"), textOf("Comment_0_1_Edit"),
                textOf("ProcEdit")};
    }

    struct : BareWindow {
        void takeLabel(const QString &label) override { labels << label; }
        QStringList labels;
    } mainPort;
    const StandIn<void(qint32)> noPolling{dll::MainPollTester, [](qint32) {}};
};

TEST_F(StartScans, ACodeOfFourLettersNamesTheFile)
{
    for (const char *focus : {"CrateEdit", "Comment_0_1_Edit", "ProcGrid", "Dot"}) {
        for (const char *code : {"7042", "B-07"}) {
            child(dialog(), focus).setFocus();
            test::scan(dialog(), code + QString("\r"), scannerMs);
            EXPECT_THAT(texts(), ElementsAre(code, "2", "old", "Capacity.000")) << focus;
            begin();
        }
    }
}

// By hand, and over a remote desktop.
TEST_F(StartScans, WhatWasTypedRightBeforeAScanStays)
{
    for (const char *code : {"CELL-0010", "40012399"}) {
        for (const auto &[typed, gapMs, everyMs] :
             {std::tuple(QStringList{"0", ".", "5"}, scannerMs, handMs), {{"0.5"}, atOnceMs, 200}}) {
            mark("CrateEdit");
            test::scanSeveral(dialog(), typed + QStringList(code), gapMs, everyMs);
            wait();
            EXPECT_THAT(texts(), ElementsAre(code, "0.5", "old", "Capacity.000")) << gapMs;
            begin();
        }
    }
}

// From a scanner that sends no Enter. A C-rate of 0.2 became 0.27042.
TEST_F(StartScans, FourDigitsAreACodeOnlyBehindADecimalCRate)
{
    const QString name = textOf("TestFileNameEdit");
    for (const auto &[pieces, gapMs, file, cRate] :
         {std::tuple(QStringList{"0", ".", "2", "7042"}, scannerMs, QString("7042"), "0.2"),
          {{"0.1", "6667"}, atOnceMs, name, "0.16667"}, // over a remote desktop
          {{"1", "7042"}, scannerMs, name, "17042"},
          {{"1500"}, scannerMs, name, "1500"}}) {
        mark("CrateEdit");
        test::scanSeveral(dialog(), pieces, gapMs, 900);
        wait();
        EXPECT_THAT(texts(), ElementsAre(file, cRate, "old", "Capacity.000"));
        begin();
    }
}

// Nobody can tell where the one ends and the other begins, but no test may start with the C-rate before.
TEST_F(StartScans, ANumberThatArrivesWithACodeAtOnceIsNotLostInSilence)
{
    mark("CrateEdit");
    test::scan(dialog(), "0.5CELL-0010\r", atOnceMs);
    click("StartBtn");
    EXPECT_TRUE(requests.empty() || requests[0].Crate == 0.5F);
}

TEST_F(StartScans, ALabelCountsRightBehindWhatWasTyped)
{
    const QStringList byHand{"h", "a", "l", "f", " ", "a", " ", "w", "o"};
    for (const auto &[typed, gapMs, everyMs] : {std::tuple(QStringList("half a wo"), atOnceMs, 0),
                                                {{"half a wo"}, atOnceMs, 200},
                                                {byHand, scannerMs, handMs}}) {
        mark("Comment_0_1_Edit");
        test::scanSeveral(dialog(), typed + QStringList("00000003.CHANNEL"), gapMs, everyMs);
        wait();
        EXPECT_THAT(std::exchange(mainPort.labels, {}), ElementsAre("00000003.CHANNEL")) << everyMs;
        EXPECT_EQ(textOf("Comment_0_1_Edit"), "half a wo") << everyMs;
    }
    for (const int everyMs : {0, 200}) {
        mark("CrateEdit");
        test::scanSeveral(dialog(), {"0.5", "START.CMD"}, atOnceMs, everyMs);
        wait();
        ASSERT_EQ(requests.size(), 1u) << everyMs;
        EXPECT_EQ(float(requests[0].Crate), 0.5F) << everyMs;
        requests.clear();
        begin();
    }
}

// A scanner that sends no Enter.
TEST_F(StartScans, AClickRightBehindAScanGivesItsFieldTheKeyboard)
{
    for (const char *before : {"ProcGrid", "Comment_0_1_Edit"}) {
        child(dialog(), before).setFocus();
        test::scan(dialog(), "CELL-0010", scannerMs);
        QTest::mouseClick(&child(dialog(), "Comment_0_1_Edit"), Qt::LeftButton);
        EXPECT_EQ(focus(), "Comment_0_1_Edit");
        child<QLineEdit>(dialog(), "Comment_0_1_Edit").selectAll();
        test::scan(dialog(), "fresh", atOnceMs);
        wait();
        EXPECT_THAT(texts(), ElementsAre("CELL-0010", "2", "fresh", "Capacity.000")) << before;
        begin();
    }
}

TEST_F(StartScans, ACodeOfThreeWordsIsNoPartOfATypedComment)
{
    mark("Comment_0_1_Edit");
    test::scanSeveral(dialog(), {"a", "s", "k", " ", "T", "o", "m", "NMC 811 0302\r"}, scannerMs, 400);
    EXPECT_THAT(texts(), ElementsAre("NMC 811 0302", "2", "ask Tom", "Capacity.000"));
}

TEST_F(StartScans, ACodeOfThreeWordsTakesThePlaceOfTheOneBeforeIt)
{
    for (const int gapMs : {atOnceMs, scannerMs}) {
        mark("TestFileNameEdit");
        for (const char *code : {"NMC 811 0042", "NMC 811 0043", "NMC 811 0043"}) {
            test::scan(dialog(), code, gapMs);
            wait();
            EXPECT_EQ(textOf("TestFileNameEdit"), code) << gapMs;
        }
    }
}

TEST_F(StartScans, ACodeIsNoCurrentThatNoCellTakes)
{
    for (const int gapMs : {atOnceMs, scannerMs}) {
        for (const QStringList &code :
             {QStringList("1204A\r"), {"12 815\r"}, {"2.5Ah-00821\r"}, {"2.5", "Ah-00822\r"}}) {
            mark("CrateEdit");
            test::scanSeveral(dialog(), code, gapMs, 150); // a wireless scanner may pause
            EXPECT_THAT(texts(), ElementsAre(code.join("").trimmed(), "2", "old", "Capacity.000")) << gapMs;
        }
    }
}

// Over a remote desktop.
TEST_F(StartScans, AWordIsPutIntoAComment)
{
    enter("Comment_0_1_Edit", "aged box 12");
    mark("CrateEdit");
    test::scan(dialog(), "0.5", atOnceMs);
    wait();
    const QString name = textOf("TestFileNameEdit");
    auto &comment = child<QLineEdit>(dialog(), "Comment_0_1_Edit");
    comment.setFocus();
    comment.setCursorPosition(5);
    test::scan(dialog(), "in the ", atOnceMs);
    wait();
    EXPECT_THAT(texts(), ElementsAre(name, "0.5", "aged in the box 12", "Capacity.000"));
}

TEST_F(StartScans, TheCountersOfAnAdvancedStartAreTyped)
{
    settings().Advanced_Start_Screen = 2;
    begin();
    const QString name = textOf("TestFileNameEdit");
    for (const auto &[field, amount] : {std::pair("CapacityEdit", "1.2345"), {"TestTimeEdit", "1:30:00"}}) {
        child<QLineEdit>(dialog(), field).clear();
        child(dialog(), field).setFocus();
        test::scan(dialog(), amount, atOnceMs);
        wait();
        EXPECT_EQ(textOf(field) + textOf("TestFileNameEdit"), amount + name);
    }
    child<QLineEdit>(dialog(), "EnergyEdit").setFocus();
    test::scan(dialog(), "10815", atOnceMs);
    wait();
    EXPECT_EQ(textOf("EnergyEdit") + textOf("TestFileNameEdit"), "10815") << "a code of digits alone";
}

TEST_F(StartScans, ANameIsCorrectedWithArrowKeys)
{
    mark("TestFileNameEdit");
    test::scan(dialog(), "CELLL-08", atOnceMs);
    for (const Qt::Key key : {Qt::Key_Left, Qt::Key_Left, Qt::Key_Left, Qt::Key_Backspace})
        press(dialog(), key);
    wait();
    EXPECT_EQ(textOf("TestFileNameEdit"), "CELL-08");
}

// Over a remote desktop.
TEST_F(StartScans, ANameKeepsItsFirstLetterAndItsBlank)
{
    for (const QStringList &pieces : {QStringList{"C", "ell 7"}, {"Cell ", "7"}}) {
        mark("TestFileNameEdit");
        test::scanSeveral(dialog(), pieces, atOnceMs, 500);
        wait();
        EXPECT_EQ(textOf("TestFileNameEdit"), "Cell 7");
    }
}

TEST_F(StartScans, EachCodeNamesTheFileWhereverTheKeyboardIs)
{
    for (const int gapMs : {8, 12}) {
        for (const char *end : {"\r", ""}) {
            for (const char *focus : {"CrateEdit", "Comment_0_1_Edit", "ProcGrid", "Dot", "StartBtn"}) {
                const QString code = QString("CELL %1%2").arg(gapMs).arg(focus).left(12);
                child(dialog(), focus).setFocus();
                test::scan(dialog(), code + end, gapMs);
                if (!*end)
                    wait();
                EXPECT_THAT(texts(), ElementsAre(code, "2", "old", "Capacity.000")) << focus << gapMs;
            }
        }
    }
    EXPECT_THAT(requests, IsEmpty());
}

// A wireless one, as it wakes up.
TEST_F(StartScans, AScannerMayHesitateBehindTheFirstLetter)
{
    for (const char *focus : {"CrateEdit", "Comment_0_1_Edit", "ProcGrid"}) {
        child(dialog(), focus).setFocus();
        test::scanSeveral(dialog(), {"C", "ELL-0010\r"}, scannerMs, 180);
        EXPECT_THAT(texts(), ElementsAre("CELL-0010", "2", "old", "Capacity.000")) << focus;
        begin();
    }
}

TEST_F(StartScans, TypingStaysInItsField)
{
    const auto type = [&](const char *field, const QStringList &pieces, int gapMs, int everyMs) {
        mark(field);
        test::scanSeveral(dialog(), pieces, gapMs, everyMs);
        wait();
    };
    for (const int keyMs : {70, 160}) { // by hand
        type("TestFileNameEdit", {"C", "e", "l", "l", "-", "0", "7", "1", "2"}, 0, keyMs);
        type("CrateEdit", {"0", ".", "0", "5", "0"}, 0, keyMs);
        type("Comment_0_1_Edit", {"b", "o", "x", " ", "1", "2", " ", "o", "f", " ", "3"}, 0, keyMs);
        EXPECT_THAT(texts(), ElementsAre("Cell-0712", "0.050", "box 12 of 3", "Capacity.000")) << keyMs;
        begin();
    }
    for (const int wordMs : {200, 600}) { // over a remote desktop
        type("TestFileNameEdit", {"Lot7", "-2027", "_cell ", "8"}, atOnceMs, wordMs);
        type("CrateEdit", {"1500 mA"}, atOnceMs, wordMs);
        type("Comment_0_1_Edit", {"aged ", "for ", "a week ", "in box ", "B-12"}, atOnceMs, wordMs);
        EXPECT_THAT(texts(),
                    ElementsAre("Lot7-2027_cell 8", "1500 mA", "aged for a week in box B-12", "Capacity.000"))
            << wordMs;
        begin();
    }
    type("CrateEdit", {"0.05\r"}, atOnceMs, 0);
    type("Comment_0_1_Edit", {"pack\r"}, atOnceMs, 0);
    EXPECT_EQ(textOf("CrateEdit") + textOf("Comment_0_1_Edit"), "0.05pack");
}

TEST_F(StartScans, LabelsDoWhatTheySay)
{
    const QString name = textOf("TestFileNameEdit");
    for (const char *focus : {"CrateEdit", "Comment_0_1_Edit", "ProcGrid"}) {
        child(dialog(), focus).setFocus();
        test::scanSeveral(dialog(), {"00000003.CHANNEL", "Suspend.CMD"}, scannerMs, 700);
        wait();
        EXPECT_EQ(std::exchange(mainPort.labels, {}).join(u' ').toUpper(), "00000003.CHANNEL SUSPEND.CMD");
        test::scan(dialog(), "quickcheck.000\r", scannerMs);
        EXPECT_THAT(texts(), ElementsAre(name, "2", "old", "QuickCheck.000")) << focus;
        choose("Capacity.000");
    }
    test::scan(dialog(), "Start.CMD\r", scannerMs);
    EXPECT_TRUE(eventually([&] { return requests.size() == 1; }));
}

} // namespace
