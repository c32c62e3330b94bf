#include "editors/waveform/windows/mainform.h"

#include "formats/waveform/header.h"
#include "platform/processes/instancelock.h"
#include "testing/bench/waveform.h"
#include "testing/windows/lists.h"
#include "testing/windows/tables.h"
#include "widgets/program.h"

#include <QHeaderView>
#include <QTabWidget>

namespace waveform {
namespace {

using test::child;
using test::click;
using test::pick;
using test::rowText;
using test::type;

class WaveformEditor : public testing::Test
{
protected:
    WaveformEditor()
    {
        widgets::applyLook();
        test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
        test::putFile("C:\\Trevik\\System\\Lab1\\System.ini", "");
        open();
    }

    void open(const QString &path = {})
    {
        window.reset();
        window = std::make_unique<TMainForm>(path);
        window->showMaximized();
    }

    void chooseTab(int tab) { test::child<QTabWidget>(*window, "PageControl").setCurrentIndex(tab); }

    void loadSpec()
    {
        person.willAnswer(platform::Button::Ok, "1");
        chooseTab(0);
        click(*window, "GetSpecBtn");
        chooseTab(1);
    }

    void select(const QString &from, const QString &to)
    {
        type(*window, "FromEdit", from);
        type(*window, "ToEdit", to);
    }

    void clickHeader(int column)
    {
        Q_EMIT child<QTableView>(*window, "WFGrid").horizontalHeader()->sectionClicked(column);
    }

    test::Operator person;
    std::unique_ptr<TMainForm> window;
};

} // namespace

TEST_F(WaveformEditor, CreatesAWaveformWithMouseAndKeys)
{
    click(*window, "NewBtn");
    type(*window, "LvlNumEdit", "4");
    click(*window, "ApplyNumBtn");
    select("1", "4");
    pick(*window, "TypeSelect", "Charge");
    click(*window, "ApplyTypeBtn");
    pick(*window, "ModeSelect", "Current");
    type(*window, "MValEdit", "1");
    type(*window, "MIncEdit", "0.5");
    click(*window, "ApplyModeBtn");
    type(*window, "DurEdit", "2");
    click(*window, "ApplyDurBtn");
    select("4", "4");
    pick(*window, "TypeSelect", "Discharge");
    click(*window, "ApplyTypeBtn");
    pick(*window, "EndSelect", "Voltage");
    pick(*window, "OpSelect", "<=");
    type(*window, "EndValEdit", "3");
    click(*window, "ApplyEndBtn");
    loadSpec();
    select("1", "4");
    pick(*window, "RangeSelect", "Auto Select");
    click(*window, "ApplyRangeBtn");
    EXPECT_EQ(rowText(*window, "WFGrid", 3), "4|D|I|2.5|||2|V|<=|3|||4");
    test::lookAt(*window, "Edit");
    chooseTab(0);
    pick(*window, "CompressionCB", "Merge close levels");
    test::lookAt(*window, "Compression");

    const test::FileAnswers file({"C:\\Trevik\\Waveforms\\Drive.QWF"});
    click(*window, "SaveWFBtn");
    EXPECT_EQ(test::contentOf("C:\\Trevik\\Waveforms\\Drive.QWF"),
              test::levels("C|I|1|||2||||||4") + test::levels("C|I|1.5|||2||||||4")
                  + test::levels("C|I|2|||2||||||4") + test::levels("D|I|2.5|||2|V|<=|3|||4"));
    EXPECT_EQ(window->windowTitle(), "TvkWaveForm - Drive.QWF");
    EXPECT_TRUE(window->close());
    EXPECT_EQ(person.seen().size(), 1) << person.seen().join(u'\n').toStdString();
}

TEST_F(WaveformEditor, EditsTheLevelsThatItsRowsName)
{
    const QString path =
        test::putWaveform("Steps", test::levels("C|I|1|||1||||||4", 3) + test::levels("C|I|2|||1||||||4"));
    open(path);
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "4|C|I|2|||1||||||4");
    chooseTab(1);
    click(*window, "SingleLevelCB");
    type(*window, "FromEdit", "4");
    type(*window, "DurEdit", "9");
    click(*window, "ApplyDurBtn");
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "4|C|I|2|||9||||||4");
    type(*window, "FromEdit", "1");
    pick(*window, "ModeSelect", "Current");
    type(*window, "MValEdit", "4");
    for (const char *command : {"ApplyModeBtn", "ApplyDurBtn"}) {
        click(*window, command);
        EXPECT_TRUE(person.seen().last().startsWith("The levels 1 to 3 are merged")) << command;
    }
    EXPECT_EQ(rowText(*window, "WFGrid", 0), "1|C|I|1|||3||||||4");
    pick(*window, "ViewCB", "Time");
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "4|3|C|I|2||||||||4");

    person.willAnswer(platform::Button::No);
    EXPECT_FALSE(window->close()) << "unsaved";
}

TEST_F(WaveformEditor, LosesNothingUnderEditLevelsWithoutAWord)
{
    open(test::putWaveform("Drive", test::levels("C|I|4.5|||1|V|>=|4.2|||4")));
    loadSpec();
    select("1", "1");
    const test::FileAnswers file({"C:\\Trevik\\Waveforms\\Drive.QWF"});
    const auto expectQuestionAbout = [&](const QString &box) {
        person.willAnswer(platform::Button::Cancel);
        click(*window, "SaveWFBtn");
        EXPECT_TRUE(person.seen().last().contains(box)) << person.seen().last().toStdString();
        EXPECT_EQ(file.requests.size(), 0) << box.toStdString();
    };
    const auto applyWithoutKind = [&](const char *value, const char *button) {
        const QString level = rowText(*window, "WFGrid", 0);
        const qsizetype told = person.seen().size();
        type(*window, value, "2.5");
        click(*window, button);
        EXPECT_EQ(person.seen().size(), told + 1) << button;
        EXPECT_EQ(rowText(*window, "WFGrid", 0), level);
    };
    applyWithoutKind("LimValEdit", "ApplyLimitBtn");
    expectQuestionAbout("Limit");
    click(*window, "ClearLimitBtn");
    applyWithoutKind("EndValEdit", "ApplyEndBtn");
    expectQuestionAbout("End");
    click(*window, "ClearEndBtn");
    applyWithoutKind("MValEdit", "ApplyModeBtn");
    expectQuestionAbout("Mode");
    pick(*window, "ModeSelect", "Current");
    click(*window, "ApplyModeBtn");
    pick(*window, "TypeSelect", "Discharge");
    expectQuestionAbout("Level Type");
    click(*window, "ApplyTypeBtn");
    click(*window, "SaveWFBtn");
    EXPECT_EQ(file.requests.size(), 1);
    EXPECT_EQ(rowText(*window, "WFGrid", 0), "1|D|I|2.5|||1||||||4");
}

TEST_F(WaveformEditor, SavesNothingThatNobodyCouldOpen)
{
    const QString path = test::putWaveform("Old", test::levels("C|I|1|||1||||||4"));
    open(path);
    chooseTab(1);
    type(*window, "LvlNumEdit", "2");
    click(*window, "ApplyNumBtn");
    const test::FileAnswers file({path});
    click(*window, "SaveWFBtn");
    EXPECT_TRUE(person.seen().last().startsWith("Level 2 has no type."))
        << person.seen().last().toStdString();
    EXPECT_EQ(test::contentOf(path), test::levels("C|I|1|||1||||||4"));
}

TEST_F(WaveformEditor, SavesWhatItShowsWhileTheSpecificationIsNoNumber)
{
    loadSpec();
    chooseTab(0);
    ASSERT_TRUE(test::eventually([&] { return window->isActiveWindow(); }));
    child<QTableView>(*window, "SpecGrid").setFocus();
    test::enterCell(*window, "SpecGrid", 1, 1, "x");
    EXPECT_EQ(person.seen().size(), 1) << "no answer before the table is left";
    child<QLineEdit>(*window, "DeviationEdit").setFocus();
    EXPECT_TRUE(test::eventually([&] { return person.seen().last().startsWith("Invalid entry"); }));
    const QString path = test::putWaveform("New", test::levels("C|I|1|||1||||||4", 2));
    const test::FileAnswers file({path});
    click(*window, "OpenWFBtn");
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "2|C|I|1|||1||||||4");
}

TEST_F(WaveformEditor, SetsWholeColumns)
{
    open(test::putWaveform("Both", test::levels("C|I|1|||1||||||4") + test::levels("D|V|2|||1||||||4")));
    test::onceOpen("SetLimitsDialog", [this](QWidget &dialog) {
        test::lookAt(dialog);
        click(dialog, "ChargeLimit3");
        click(dialog, "ApplyBtn");
        EXPECT_EQ(person.seen().last(), "Resistance limit not permitted.");
        click(dialog, "ChargeLimit1");
        type(dialog, "ChargeValue", "4.2");
        click(dialog, "DischargeLimit1");
        type(dialog, "DischargeValue", "3");
        click(dialog, "ApplyBtn");
    });
    clickHeader(4);
    test::onceOpen("SetEndsDialog", [](QWidget &dialog) {
        test::lookAt(dialog);
        pick(dialog, "DischargeMode", "Current");
        type(dialog, "DischargeValue", "0.1");
        click(dialog, "ApplyBtn");
    });
    clickHeader(7);
    test::onceOpen("SetReportsDialog", [](QWidget &dialog) {
        test::lookAt(dialog);
        pick(dialog, "ReportMode", "Time");
        type(dialog, "ReportValue", "0.5");
        click(dialog, "ApplyBtn");
    });
    clickHeader(10);
    loadSpec();
    test::onceOpen("SetRangesDialog", [](QWidget &dialog) {
        test::lookAt(dialog);
        click(dialog, "Range5");
        click(dialog, "ApplyBtn");
    });
    clickHeader(12);
    EXPECT_EQ(rowText(*window, "WFGrid", 0), "1|C|I|1|V|4.2|1||||T|0.5|4");
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "2|D|V|2|||1|I|>=|0.1|T|0.5|A");
}

TEST_F(WaveformEditor, EndsADischargeBelowTheVoltageThatIsSetForIt)
{
    open(test::putWaveform("Both", test::levels("C|I|1|||1||||||4") + test::levels("D|I|1|||1||||||4")));
    test::onceOpen("SetEndsDialog", [](QWidget &dialog) {
        pick(dialog, "ChargeMode", "Voltage");
        type(dialog, "ChargeValue", "4.2");
        pick(dialog, "DischargeMode", "Voltage");
        type(dialog, "DischargeValue", "3");
        click(dialog, "ApplyBtn");
    });
    clickHeader(7);
    EXPECT_EQ(rowText(*window, "WFGrid", 0), "1|C|I|1|||1|V|>=|4.2|||4");
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "2|D|I|1|||1|V|<=|3|||4");
}

TEST_F(WaveformEditor, AsksBeforeItTakesLimitsOrEndsThatOnlyOneSideWasToLose)
{
    const char *charge = "1|C|I|1|V|4.2|1|V|>=|4.1|||4";
    open(test::putWaveform("Drive", test::levels(charge + 2) + test::levels("D|I|1|||1||||||4")));
    test::onceOpen("SetLimitsDialog", [&](QWidget &dialog) {
        click(dialog, "DischargeLimit1");
        type(dialog, "DischargeValue", "2.8");
        person.willAnswer(platform::Button::No);
        click(dialog, "ApplyBtn");
        ASSERT_TRUE(dialog.isVisible());
        EXPECT_TRUE(person.seen().last().contains("limit from 1 of the 2 levels"));
        click(dialog, "ChargeLimit1");
        type(dialog, "ChargeValue", "4.2");
        click(dialog, "ApplyBtn");
    });
    clickHeader(4);
    test::onceOpen("SetEndsDialog", [&](QWidget &dialog) {
        pick(dialog, "DischargeMode", "Voltage");
        type(dialog, "DischargeValue", "3");
        person.willAnswer(platform::Button::No);
        click(dialog, "ApplyBtn");
        ASSERT_TRUE(dialog.isVisible());
        click(dialog, "CancelBtn");
    });
    clickHeader(7);
    EXPECT_EQ(person.seen().size(), 2);
    EXPECT_EQ(rowText(*window, "WFGrid", 0), charge);
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "2|D|I|1|V|2.8|1||||||4");
}

TEST_F(WaveformEditor, LeavesOutNoTypedLimitOrEndOfWhichTheKindIsMissing)
{
    open(test::putWaveform("Drive", test::levels("C|I|1|||1||||||4")));
    test::onceOpen("SetLimitsDialog", [](QWidget &dialog) {
        type(dialog, "ChargeValue", "4.2");
        click(dialog, "ApplyBtn");
        ASSERT_TRUE(dialog.isVisible());
        click(dialog, "ChargeLimit1");
        click(dialog, "ApplyBtn");
    });
    clickHeader(4);
    test::onceOpen("SetEndsDialog", [](QWidget &dialog) {
        type(dialog, "ChargeValue", "4.1");
        click(dialog, "ApplyBtn");
        ASSERT_TRUE(dialog.isVisible());
        pick(dialog, "ChargeMode", "Voltage");
        click(dialog, "ApplyBtn");
    });
    clickHeader(7);
    EXPECT_EQ(rowText(*window, "WFGrid", 0), "1|C|I|1|V|4.2|1|V|>=|4.1|||4");
}

TEST_F(WaveformEditor, ImportsSamples)
{
    test::FileAnswers file({test::putFile("D:\\Stick\\Samples.csv", "0,0\n1,5\n2,5\n3,-2\n")});
    QString explained;
    test::onceOpen("ImportForm", [&](QWidget &dialog) {
        test::lookAt(dialog);
        explained = child<QLabel>(dialog, "ReadingLabel").text();
        for (const char *scale : {"-1", "0"}) {
            type(dialog, "ScaleEdit", scale);
            click(dialog, "ImportBtn");
            ASSERT_TRUE(dialog.isVisible()) << scale;
            EXPECT_TRUE(person.seen().last().contains("\"Sign\"")) << scale;
        }
        type(dialog, "ScaleEdit", "1,000");
        click(dialog, "ImportBtn");
        ASSERT_TRUE(dialog.isVisible()) << "1 or 1000";
        type(dialog, "ScaleEdit", "1");
        click(dialog, "ImportBtn");
    });
    click(*window, "ImportWFBtn");
    EXPECT_EQ(rowText(*window, "WFGrid", 0), "1|C|I|5|||2||||||4");
    EXPECT_TRUE(explained.contains("begins with the second")) << "the first second is missing";
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "3|D|I|2|||1||||||4");
    click(*window, "SaveWFBtn");
    EXPECT_EQ(file.requests.back().start, "C:\\Trevik\\Waveforms\\Samples.QWF") << "where the tester looks";
    person.willAnswer(platform::Button::No);
    EXPECT_FALSE(window->close()) << "never saved";
}

TEST_F(WaveformEditor, ServesTheNewerTester)
{
    const auto running = test::must(platform::InstanceLock::tryAcquire("TvkTest_MUTEX"));
    const QString path = test::putWaveform("New", test::levels("C|I|1|||1||||Y||4", 2));
    open();
    EXPECT_EQ(child<QComboBox>(*window, "ModeSelect").findText("Voltage"), -1);
    const test::FileAnswers file({path});
    click(*window, "OpenWFBtn");
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "2|C|I|1|||1||||N|0|4");

    loadSpec();
    select("1", "2");
    pick(*window, "ModeSelect", "Current");
    type(*window, "MValEdit", "4");
    type(*window, "MIncEdit", "2");
    click(*window, "ApplyModeBtn");
    EXPECT_TRUE(person.seen().last().startsWith("The current input exceeds the max for the range."));
    EXPECT_EQ(rowText(*window, "WFGrid", 0), "1|C|I|4|||1||||N|0|4");
    EXPECT_EQ(rowText(*window, "WFGrid", 1), "2|C|I|1|||1||||N|0|4");
}

TEST_F(WaveformEditor, KeepsLevelsThatCannotBeWritten)
{
    open(test::putWaveform("Old", test::levels("C|I|1|||1||||||4")));
    chooseTab(1);
    select("1", "1");
    type(*window, "DurEdit", "2");
    click(*window, "ApplyDurBtn");
    const test::FileAnswers file({"C:\\Trevik\\Waveforms\\Old.QWF\\New.QWF"});
    click(*window, "SaveWFBtn");
    EXPECT_EQ(window->windowTitle(), "TvkWaveForm - Old.QWF");
    person.willAnswer(platform::Button::No);
    EXPECT_FALSE(window->close()) << "not saved";
}

// The tester puts its header in front when it plays the waveform.
TEST_F(WaveformEditor, TellsOnlyWhatSomebodyElseHasChangedMeanwhile)
{
    const QByteArray body = test::levels("C|I|1|||1||||||4", 2);
    const QString path = test::putWaveform("Drive", body);
    open(path);
    loadSpec();
    const qsizetype before = person.seen().size();
    test::putFile(path, formats::waveformHeader({}, body) + body);
    const test::FileAnswers file({path, path});
    click(*window, "SaveWFBtn");
    EXPECT_EQ(person.seen().size(), before) << person.seen().last().toStdString();
    const QByteArray theirs = test::levels("C|I|2|||1||||||4");
    test::putFile(path, theirs);
    person.willAnswer(platform::Button::No);
    click(*window, "SaveWFBtn");
    EXPECT_TRUE(person.seen().last().startsWith("Drive.QWF has been changed since you opened"));
    EXPECT_EQ(test::contentOf(path), theirs);
}

} // namespace waveform
