#include "formation/core/tests/laboratory.h"
#include "formation/windows/openings.h"
#include "formation/windows/setup/setdigoutform.h"
#include "formation/windows/setup/systemform.h"
#include "formats/formation/gradeprofile.h"
#include "platform/files/inifile.h"
#include "testing/windows/lists.h"
#include "testing/windows/tables.h"
#include "testing/windows/windows.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/views/tilegrid.h"

#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>

namespace formation {
namespace {

using platform::Button;
using testing::ElementsAre;

class SetupWindows : public testing::Test
{
protected:
    SetupWindows()
    {
        lab.settings.TrevikPath = "C:\\Lab";
        test::putFile(path("Lab.QFD"), formats::encodeSystemLayout(lab.layout));
        lab.layout.SystemLayoutName = "Lab.QFD";
        shell = test::must(Shell::open({lab.settings, lab.layout}));
        EXPECT_TRUE(test::eventually([&] { return shell->state().trayAt({1, 1})->isReady(); }));
    }

    QString path(const QString &layout) const
    {
        return formats::systemLayoutPath(lab.settings.SystemPath, layout);
    }

    QWidget &open(int page)
    {
        openings().systemSetup(*shell, &main);
        QWidget *window = test::openWindow("SystemForm");
        test::child<QTabWidget>(*window, "Pages").setCurrentIndex(page);
        return *window;
    }

    void set(const QWidget &window, const char *spinBox, int value)
    {
        test::type(window, spinBox, QString::number(value));
        test::child<QSpinBox>(window, spinBox).interpretText();
    }

    FormationLaboratory lab;
    Tester tester;
    std::unique_ptr<Shell> shell;
    QWidget main;
    test::Operator user;
};

TEST_F(SetupWindows, EditGrades)
{
    const QString file = "C:\\Lab\\GradeProfiles\\Cells.QGF";
    test::putFile("C:\\Lab\\GradeProfiles\\Other.QGF", "no grade profile at all");
    test::FileAnswers files({file, "C:\\Lab\\GradeProfiles\\Other.QGF", file});
    test::onceOpen("GradeEditForm", [&](QWidget &window) {
        test::type(window, "DescEdit", "Pouch cells, 2 Ah");
        for (const char *capacity : {"1.0", "2.0", "abc", "-1", "1,5"}) {
            test::type(window, "GradeEdit", capacity);
            test::click(window, "AddBtn");
        }
        EXPECT_THAT(user.seen(),
                    ElementsAre("Invalid input - only numbers", "Grades must be larger than 0."));
        EXPECT_EQ(test::rowText(window, "GradeGrid", 0), "1|2.0");
        EXPECT_EQ(test::rowText(window, "GradeGrid", 1), "2|1,5");
        test::lookAt(window);
        test::type(window, "GradeEdit", "0.8");
        test::click(window, "SaveBtn");
        EXPECT_EQ(user.seen().last(), "0.8 is not among the grades. Add it, or empty the field.");
        EXPECT_FALSE(platform::fileExists(file));
        test::type(window, "GradeEdit", "");
        test::click(window, "SaveBtn");
        test::click(window, "OpenBtn"); // refused, and nothing is lost
        EXPECT_EQ(user.seen().last(), "Incorrect file type or version");
        EXPECT_EQ(test::child<QLineEdit>(window, "NameEdit").text(), "Cells.QGF");
        EXPECT_EQ(test::rowText(window, "GradeGrid", 2), "3|1.0");

        auto &grades = test::child<QTableView>(window, "GradeGrid");
        grades.setCurrentIndex(grades.model()->index(1, 0));
        test::click(window, "RemBtn");
        test::click(window, "SaveBtn");
        test::click(window, "CloseBtn");
    });
    openings().gradeEditor(*shell, &main);
    const auto profile = test::must(formats::readGradeProfile(file));
    EXPECT_EQ(profile.description, "Pouch cells, 2 Ah");
    EXPECT_THAT(profile.limits, ElementsAre(2.0, 1.0));
    EXPECT_THAT(test::must(formats::readGradeProfile(file + ".BAK")).limits, ElementsAre(2.0, 1.5, 1.0));
}

TEST_F(SetupWindows, AskBeforeALimitThatNoCellCanReach)
{
    QWidget &window = open(0);
    test::type(window, "VSHiEdit", "43");
    user.willAnswer(Button::No);
    test::click(window, "SetSafeBtn");
    EXPECT_FLOAT_EQ(shell->settings().SafetySettings.VSafeHi, 4.5F);
    ASSERT_EQ(user.seen().size(), 1);
    user.willAnswer(Button::Yes);
    test::click(window, "SetSafeBtn");
    EXPECT_FLOAT_EQ(shell->settings().SafetySettings.VSafeHi, 43);
    test::click(window, "SetSafeBtn");
    EXPECT_EQ(user.seen().size(), 2);
}

// 3.4 for 4.3 V would end the formation of each.
TEST_F(SetupWindows, AskBeforeALimitThatRunningCellsHavePassed)
{
    tester.publishAll(1, 7, ChannelState::Active);
    tester.publish(8, ChannelState::Active, 3.7, 1, 2); // its board still has the end of the step before
    ASSERT_TRUE(
        test::eventually([&] { return shell->state().cells[8].VSafeMaxCheckState == VoltageCheck::Armed; }));
    QWidget &window = open(0);
    test::type(window, "VSHiEdit", "3.4");
    user.willAnswer(Button::No);
    test::click(window, "SetSafeBtn");
    EXPECT_FLOAT_EQ(shell->settings().SafetySettings.VSafeHi, 4.5F);
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_TRUE(user.seen().first().startsWith("8 ")) << user.seen().first().toStdString();
    test::type(window, "VSHiEdit", "4.2");
    test::click(window, "SetSafeBtn");
    EXPECT_FLOAT_EQ(shell->settings().SafetySettings.VSafeHi, 4.2F);
    EXPECT_EQ(user.seen().size(), 1);
}

TEST_F(SetupWindows, StoreSafetySettings)
{
    QWidget &window = open(0);
    test::lookAt(window, "SystemForm-Safety");
    test::type(window, "VSHiEdit", "0");
    test::type(window, "VHiEdit", "4.05"); // the focus doesn't get there
    EXPECT_THAT(user.seen(), ElementsAre("High limit must be larger than low limit"));
    test::processEventsFor({});
    test::type(window, "VSHiEdit", "4.25");
    test::type(window, "VHiEdit", "4.05");
    test::pick(window, "BCTypeCombo", "Type 3");
    test::click(window, "SetSafeBtn");
    EXPECT_EQ(user.seen().last(), "The server folder: \"\" does not exist. The settings are not saved.");
    EXPECT_FLOAT_EQ(shell->settings().SafetySettings.VSafeHi, 4.5F);

    test::pick(window, "BCTypeCombo", "Type 1");
    user.willAnswer(Button::Cancel);
    test::click(window, "CellInfoRadioGroup5");
    EXPECT_TRUE(test::child<QRadioButton>(window, "CellInfoRadioGroup2").isChecked());
    test::click(window, "CellInfoRadioGroup3");
    EXPECT_TRUE(user.seen().last().endsWith("January 28th, 2002."));
    test::click(window, "SetSafeBtn");
    const auto stored = test::must(platform::IniFile::load(lab.settings.settingsFile()));
    EXPECT_EQ(stored.readString(u"Safety", u"VSafeHi", {}), "4.25");
    EXPECT_EQ(stored.readInt(u"Options", u"CellInfoLevel", 0), 4);

    const qsizetype before = user.seen().size();
    test::click(window, "CloseBtn");
    EXPECT_EQ(user.seen().size(), before);
    EXPECT_FALSE(test::openWindow("SystemForm"));
}

TEST_F(SetupWindows, ChangeThePassword)
{
    QWidget &window = open(4);
    test::lookAt(window, "SystemForm-Security");
    const auto change = [&](const QString &existing, const QString &wanted, const QString &confirmed) {
        test::type(window, "ExistPWEdit", existing);
        test::type(window, "NewPWEdit", wanted);
        test::type(window, "ConfPWEdit", confirmed);
        test::click(window, "SetPWBtn");
        return user.seen().last();
    };
    EXPECT_EQ(change("zuplek", "Lab4", "Lab5"), "Password not changed. Wrong input");
    EXPECT_EQ(change("zuplek", "Lab4", "Lab4"), "Password sucessfully changed");
    EXPECT_EQ(change("zuplek", "Lab6", "Lab6"), "Password not changed. Wrong input");
    EXPECT_TRUE(test::must(isShellPassword(shell->settings(), "Lab4")));
    EXPECT_FALSE(shell->settings().Password.contains("Lab4"));
}

TEST_F(SetupWindows, KeepLocationsInUseWhenALayoutIsSet)
{
    constexpr int numberOffset = 256; // of the hall's second tester
    lab.settings.tester.ChannelNumberOffset = numberOffset;
    test::must(shell->system().SetIni(lab.settings));
    tester.publishAll(1, 8, ChannelState::Active);
    ASSERT_TRUE(test::eventually([&] { return shell->state().trayAt({1, 1})->isInUse(); }));
    test::FileAnswers files({path("Lab.QFD"), path("New.QFD"), path("Lab.QFD"), path("New.QFD")});
    QWidget &window = open(1);
    test::lookAt(window, "SystemForm-System");
    set(window, "SysStartChanSpinEdit", numberOffset + 9);
    test::child<widgets::TileGrid>(window, "SystemGrid").setCurrentCell(0, 1);
    set(window, "SysStartChanSpinEdit", numberOffset + 1);
    test::click(window, "SysSaveBtn");
    EXPECT_EQ(user.seen().last(),
              "Tray position starting channel of active tray location modified. Cannot be saved!");

    // The second one goes, which is not in use.
    test::click(window, "SystemDropPosBtn");
    test::child<widgets::TileGrid>(window, "SystemGrid").setCurrentCell(0, 0);
    set(window, "SysStartChanSpinEdit", numberOffset + 1);
    test::click(window, "SetSystemBtn");
    EXPECT_EQ(user.seen().last(), "SystemLayout must be saved first.");
    test::click(window, "SysSaveBtn");
    EXPECT_TRUE(shell->state().trayAt({2, 1}));
    user.willAnswer(Button::Yes);
    test::click(window, "SetSystemBtn");
    EXPECT_TRUE(test::eventually([&] { return !shell->state().trayAt({2, 1}); }));
    EXPECT_TRUE(shell->state().trayAt({1, 1})->isInUse());
    EXPECT_TRUE(test::eventually([&] { return shell->settings().SystemLayoutName == "New.QFD"; }));
}

// As it is when the dialog for its name closes.
TEST_F(SetupWindows, TakeASavedLayoutForSavedWhenTheFocusComesBack)
{
    test::FileAnswers files({path("New.QFD")});
    QWidget &window = open(1);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const auto click = [&](const char *name) { test::child<QPushButton>(window, name).click(); };
    const auto setLayout = [&] {
        user.willAnswer(Button::No);
        click("SetSystemBtn");
        return user.seen().last();
    };
    auto &rows = test::child<QSpinBox>(window, "SysRowSpinEdit");
    rows.setFocus();
    click("SysSaveBtn");
    QWidget dialog;
    for (QWidget *active : {&dialog, &window}) {
        active->show();
        active->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(active));
    }
    ASSERT_TRUE(rows.hasFocus());
    EXPECT_EQ(setLayout(), "Are you sure you want to set the system layout?");
    test::press(window, Qt::Key_Up);
    EXPECT_EQ(setLayout(), "SystemLayout must be saved first.");
}

TEST_F(SetupWindows, EditTrayLayouts)
{
    const QString file = formats::trayLayoutPath(lab.settings.SystemPath, "Ten");
    const QString used = formats::trayLayoutPath(lab.settings.SystemPath, "Eight");
    test::FileAnswers files({file, used, file});
    QWidget &window = open(2);
    set(window, "TrayColSpinEdit", 5);
    set(window, "TrayRowSpinEdit", 2);
    auto &grid = test::child<widgets::TileGrid>(window, "TrayGrid");
    // Two numbers give the direction.
    for (const int row : {0, 1}) {
        grid.setCurrentCell(row, 0);
        test::click(window, "TrayAddBtn");
        grid.setCurrentCell(row, 1);
        for (int cell = 0; cell < 4; ++cell)
            test::click(window, "TrayAddBtn");
    }
    EXPECT_EQ(test::child<QLineEdit>(window, "TrayChansEdit").text(), "10");
    test::lookAt(window, "SystemForm-Tray");
    for (const char *columns : {"12", "5"}) { // not by way of a single one
        test::type(window, "TrayColSpinEdit", columns);
        test::press(window, Qt::Key_Return);
    }
    EXPECT_EQ(test::child<QLineEdit>(window, "TrayChansEdit").text(), "10");
    test::pick(window, "CombinedComboBox", "4");
    user.willAnswer(Button::Yes);
    test::click(window, "TraySaveBtn");
    EXPECT_TRUE(user.seen().last().startsWith("The number of channels is not a multiple"));
    test::pick(window, "CombinedComboBox", "2");
    user.willAnswer(Button::Yes);
    test::click(window, "TraySaveBtn");
    const auto saved = test::must(formats::readTrayLayout(file));
    EXPECT_THAT(saved.cells, ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9, 10));
    EXPECT_EQ(saved.combined, 2);

    tester.publish(3, ChannelState::Active);
    ASSERT_TRUE(test::eventually([&] { return shell->state().trayAt({1, 1})->isInUse(); }));
    user.willAnswer(Button::Yes);
    test::click(window, "TraySaveBtn");
    EXPECT_TRUE(user.seen().last().endsWith("is currently active. Cannot be saved!"));
    EXPECT_EQ(test::must(formats::readTrayLayout(used)).cellCount(), 8);

    test::child<QTabWidget>(window, "Pages").setCurrentIndex(3);
    test::click(window, "ScrambleTrayOpenBtn");
    auto &scramble = test::child<widgets::TileGrid>(window, "ScrambleGrid");
    const auto enter = [&](int column, const QString &number) {
        scramble.setCurrentCell(0, column);
        scramble.setFocus();
        user.willAnswer(Button::Ok, number);
        test::press(window, Qt::Key_Return);
    };
    enter(0, "2");
    test::click(window, "ScrambleTraySaveBtn");
    EXPECT_TRUE(user.seen().last().startsWith("The scramble numbers are not continuous."));
    enter(1, "11");
    EXPECT_EQ(user.seen().last(), "\"11\" is not valid input.");
    enter(1, "1");
    test::lookAt(window, "SystemForm-Scramble");
    test::click(window, "ScrambleTraySaveBtn");
    EXPECT_THAT(test::must(formats::readTrayLayout(file)).scramble,
                ElementsAre(2, 1, 3, 4, 5, 6, 7, 8, 9, 10));
}

TEST_F(SetupWindows, ChooseWhatTheOutputsDo)
{
    struct Case {
        quint16 before;
        const char *choice;
        quint16 after;
    };
    for (const Case &c : {Case{3, "TrayComplBox", 2}, Case{3, "SpecialOptions3", 0x0300},
                          Case{0x0402, "SpecialOptions0", 0}, Case{0x0500, nullptr, 0}}) {
        TSetDigOutForm form(*shell, c.before, &main);
        form.show();
        if (c.choice)
            test::click(form, c.choice);
        EXPECT_EQ(form.DigOutOption(), c.after) << c.before;
    }
    TSetDigOutForm form(*shell, 3, &main);
    test::lookAt(form);
    test::click(form, "ShowBtn");
    shell->system().SetDigOut(3, {0x81, 0});
    QWidget *display = test::openWindow("DispDigOutForm");
    ASSERT_TRUE(display);
    const auto &grid = test::child<widgets::TileGrid>(*display, "OutputGrid");
    ASSERT_TRUE(test::eventually([&] { return !grid.tile(16).lines.empty(); }));
    QString bits;
    for (int bit = 16; bit < 24; ++bit)
        bits += grid.tile(bit).lines.front().text;
    EXPECT_EQ(bits, "10000001");
    EXPECT_TRUE(grid.tile(0).lines.empty());
    test::lookAt(*display);
}

} // namespace
} // namespace formation
