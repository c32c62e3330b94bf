#include "controls/button.h"
#include "controls/combobox.h"
#include "controls/datetimepicker.h"
#include "controls/floatedit.h"
#include "controls/progressbar.h"
#include "controls/spinedit.h"
#include "platform/time/datetime.h"
#include "testing/windows/windows.h"

#include <QDateTimeEdit>
#include <QStringListModel>
#include <QTest>

namespace controls {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

template<typename Control, typename Signal>
void note(QStringList &events, Control &control, Signal signal, const char *name)
{
    QObject::connect(&control, signal, [&events, name] { events << name; });
}

std::string refusalOf(const Result<void> &result)
{
    return result ? "" : result.error().toStdString();
}

class SpinEdit : public testing::Test
{
protected:
    SpinEdit()
    {
        edit.MinValue = 1;
        edit.MaxValue = 10;
        edit.SetValue(5);
        note(events, edit, &SpinEditX::OnChange, "change");
    }

    void leave()
    {
        QFocusEvent out(QEvent::FocusOut, Qt::TabFocusReason);
        QApplication::sendEvent(&edit, &out);
    }

    QStringList events;
    SpinEditX edit{"Channel"};
};

TEST_F(SpinEdit, ClampsWhatIsWrittenAndWhatIsLeft)
{
    edit.SetValue(5);
    EXPECT_TRUE(events.isEmpty());
    edit.SetValue(11);
    EXPECT_EQ(edit.text(), "10");
    edit.selectAll();
    QTest::keyClicks(&edit, "2x5");
    EXPECT_EQ(edit.Value(), 25);
    EXPECT_FALSE(edit.validValue());
    leave();
    EXPECT_EQ(edit.validValue(), 10);

    for (const char *text : {"", "-", "1.5"}) {
        edit.setText(text);
        leave();
        EXPECT_EQ(edit.text(), text);
        EXPECT_EQ(edit.Value(), 1);
        EXPECT_FALSE(edit.validValue());
    }
}

TEST_F(SpinEdit, ChangesOnlyWhenItIsSpun)
{
    edit.setProperty("MaxValue", 3);
    QWheelEvent wheel({}, {}, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&edit, &wheel);
    EXPECT_EQ(edit.Value(), 5);

    edit.show();
    QTest::keyClick(&edit, Qt::Key_Up);
    test::click(edit, "ChannelSpinDown");
    EXPECT_EQ(edit.Value(), 2);
    edit.setReadOnly(true);
    QTest::keyClick(&edit, Qt::Key_Up);
    EXPECT_THAT(events, ElementsAre("change", "change"));
}

TEST_F(SpinEdit, LetsTheHostReplaceOrDropAKey)
{
    QObject::connect(&edit, &SpinEditX::OnKeyPress, [](short &key) { key = key == '1' ? 0 : 256 + '7'; });
    QTest::keyClicks(&edit, "12a");
    EXPECT_EQ(edit.text(), "57");
    edit.EditorEnabled = false;
    QTest::keyClicks(&edit, "2");
    QTest::keyClick(&edit, Qt::Key_Backspace);
    EXPECT_EQ(edit.text(), "57");
}

// With some keyboards, as in Persia.
TEST_F(SpinEdit, TakesOtherDigits)
{
    edit.selectAll();
    QTest::sendKeyEvent(QTest::Click, &edit, Qt::Key_7, "۷", Qt::NoModifier);
    EXPECT_EQ(edit.text(), "7");
}

// 3 behind 1 would be 13.
TEST_F(SpinEdit, TakesAnotherNameInPlaceOfTheOneThatStands)
{
    edit.isName = true;
    edit.MaxValue = 99;
    edit.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&edit));
    for (const Qt::Key next : {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Up}) {
        edit.selectAll();
        QTest::keyClicks(&edit, "12"); // without Enter it goes on
        EXPECT_EQ(edit.text(), "12");
        QTest::keyClick(&edit, next);
        QTest::keyClicks(&edit, "3");
        EXPECT_EQ(edit.text(), "3");
    }
}

TEST_F(SpinEdit, KeepsWhatIsTypedWhileItsWindowIsAwayForAMoment)
{
    edit.MinValue = 5;
    edit.MaxValue = 99;
    edit.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&edit));
    for (const bool isName : {true, false}) {
        edit.isName = isName;
        edit.selectAll();
        QTest::keyClicks(&edit, "1");
        test::loseKeyboardForAMoment(edit);
        QTest::keyClicks(&edit, "3");
        EXPECT_EQ(edit.Value(), 13);
    }
}

TEST(FloatEdit, TakesOnlyNumbers)
{
    struct Case {
        const char *pasted;
        std::optional<double> value;
    };
    FloatEditX edit("Limit");
    EXPECT_EQ(edit.Value(), 0);
    for (const Case &c : {Case{"1e5", 100000}, Case{" 12.5", 12.5}, Case{"5.", 5}, Case{"-.5", -0.5},
                          Case{".", 0}, Case{"+5.e1", 50}, Case{"e5", 0}, Case{"12.5 "}, Case{"1,5"},
                          Case{"-"}, Case{" "}, Case{""}, Case{"1e"}}) {
        edit.SetValue(2.123456);
        edit.Edit1->selectAll();
        edit.Edit1->insert(c.pasted);
        EXPECT_EQ(edit.Edit1->text(), c.value ? c.pasted : "2.12346");
        EXPECT_EQ(edit.Value(), c.value.value_or(2.12346)) << c.pasted;
    }
}

TEST(FloatEdit, KeepsTheCaretWhenItUndoesAKey)
{
    FloatEditX edit("Limit");
    QTest::keyClicks(edit.Edit1, "1e5");
    QTest::keyClick(edit.Edit1, Qt::Key_Left);
    QTest::keyClicks(edit.Edit1, "x.");
    EXPECT_EQ(edit.Edit1->text(), "1.5");
}

TEST(ProgressBar, KeepsItsRangeSound)
{
    ProgressBarX bar("G1");
    EXPECT_EQ(refusalOf(bar.SetMin(200)), "TProgressBar property out of range");
    EXPECT_EQ(bar.Min(), 0);
    bar.SetPosition(95);
    bar.StepIt();
    EXPECT_EQ(bar.Position(), 0);
    bar.StepBy(2000);
    EXPECT_EQ(bar.Position(), 100);
    test::must(bar.SetMax(50));
    EXPECT_EQ(bar.Position(), 50);
    test::must(bar.SetMin(-10));
    EXPECT_EQ(bar.Position(), -10);
}

TEST(DateTimePicker, WritesDateAndTimeApartWithinItsLimits)
{
    DateTimePickerX picker("Made");
    test::must(picker.SetDateTime(44000.25));
    test::must(picker.SetDate(45000.9));
    EXPECT_EQ(picker.Date(), 45000.25);
    test::must(picker.SetTime(3.5));
    EXPECT_EQ(picker.Date(), 45000.5);
    test::must(picker.SetTime(0));
    EXPECT_EQ(refusalOf(picker.SetDate(0)), "You must be in ShowCheckbox mode to set to this date");
    EXPECT_EQ(refusalOf(picker.SetDateTime(1e9)), "Failed to set calendar date or time");

    test::must(picker.SetMinDate(45010));
    EXPECT_EQ(picker.Date(), 45010);
    test::must(picker.SetMaxDate(45100));
    EXPECT_THAT(refusalOf(picker.SetDate(45101.7)), StartsWith("Date exceeds maximum of "));
    EXPECT_THAT(refusalOf(picker.SetMaxDate(0)), StartsWith("Date is less than minimum of "));
    test::must(picker.SetDate(45100.9));
    EXPECT_EQ(picker.Date(), 45100);
}

TEST(DateTimePicker, TellsOnlyOfTheOperatorsChanges)
{
    QStringList events;
    DateTimePickerX picker("Made");
    note(events, picker, &DateTimePickerX::OnChange, "change");
    picker.SetFormat("dd.MM.yyyy");
    test::must(picker.SetDateTime(45000.25));
    picker.show();
    auto &field = test::child<QDateTimeEdit>(picker, "MadeField");
    QTest::keyClick(&field, Qt::Key_Up);
    EXPECT_EQ(picker.Date(), 45001.25);

    picker.SetFormat({});
    picker.ParseInput = true;
    QObject::connect(&picker, &DateTimePickerX::OnUserInput,
                     [](const QString &, double &date, bool &) { date += 7; });
    QTest::keyClick(&field, Qt::Key_F2);
    QTest::keyClick(&test::child(picker, "MadeText"), Qt::Key_Return);
    EXPECT_EQ(picker.Date(), 45008.25);
    EXPECT_THAT(events, ElementsAre("change", "change"));
}

TEST(ComboBox, TellsChoosingFromEditing)
{
    QStringList events;
    ComboBoxX box("Unit");
    note(events, box, &ComboBoxX::OnChange, "change");
    note(events, box, &ComboBoxX::OnClick, "click");
    note(events, box, &ComboBoxX::OnSelect, "select");
    const QStringListModel units({"V", "mA", "Ohm"});
    box.SetItems(&units);
    box.SetSorted(true);
    box.addItem("A");
    box.DeleteSelected();
    EXPECT_THAT(box.Items()->stringList(), ElementsAre("A", "mA", "Ohm", "V"));
    EXPECT_EQ(box.currentIndex(), -1);

    QTest::keyClick(&box, Qt::Key_Down);
    box.SetCharCase(ecUpperCase);
    QTest::keyClicks(&box, "h");
    EXPECT_EQ(box.currentText(), "AH");
    EXPECT_THAT(events, ElementsAre("click", "select", "change"));

    box.SetStyle(csDropDownList);
    box.SetSelText("x");
    EXPECT_EQ(box.currentText(), "A");
}

TEST(Button, LeavesEnterToItsWindow)
{
    QStringList events;
    ButtonX button("Go");
    note(events, button, &ButtonX::OnClick, "click");
    button.SetDefault(true);
    QTest::keyClick(&button, Qt::Key_Return);
    QTest::keyClick(&button, Qt::Key_Space);
    EXPECT_THAT(events, ElementsAre("click"));
}

} // namespace
} // namespace controls
