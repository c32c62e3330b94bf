#include "formats/tests/ng/ngfile.h"
#include "testing/windows/lists.h"
#include "viewer/tests/windows/viewerfixture.h"
#include "viewer/windows/dialogs/columnsettingsform.h"
#include "viewer/windows/dialogs/findform.h"

#include <QHeaderView>
#include <QLocale>
#include <QTest>

using namespace test;
using testing::ElementsAre;

namespace {

void mark(QWidget &form, const QString &list, const QString &item)
{
    auto &box = child<QListWidget>(form, list);
    box.setCurrentItem(box.findItems(item, Qt::MatchExactly).value(0), QItemSelectionModel::ClearAndSelect);
}

TEST_F(Viewer, FiltersAndKeepsTheFilterForTheNextRun)
{
    startWithCycles();
    FileAnswers answers({"C:\\Late rests.Filter", "C:\\Late rests.Filter"});
    onceOpen("FilterForm", [&](QWidget &form) {
        pick(form, "FilterFieldCombo1", "Mode");
        pick(form, "MDCombo1", "R");
        click(form, "And12");
        pick(form, "FilterFieldCombo2", "Test Time");
        pick(form, "FilterOpCombo2", ">=");
        type(form, "TimeMaskEdit2", "0441");
        click(form, "ExportBtn");
        click(form, "ClearFilter2");
        pick(form, "FilterFieldCombo3", "Step Number");
        click(form, "OKBtn");
        click(form, "ImportBtn");
        click(form, "SaveFiltersCheckBox");
        lookAt(form);
        click(form, "OKBtn");
    });
    choose("mnuFilter");
    EXPECT_THAT(user.seen(), ElementsAre("Please input a valid integer other than 0."));
    EXPECT_EQ(std::tuple(rows(), cell(0, 0), text("FilterPanel")),
              std::tuple(20, "281", "Filter: Late rests"));

    onceOpen("FilterForm", [](QWidget &form) {
        click(form, "Or12");
        click(form, "CancelBtn");
    });
    choose("mnuFilter");
    choose("Refresh1");
    EXPECT_EQ(rows(), 20);
    start(active);
    EXPECT_EQ(std::tuple(rows(), text("FilterPanel")), std::tuple(20, "Filter: Late rests"));
}

TEST_F(Viewer, FindsAlsoWhatHasComeSinceTheLastLoad)
{
    startWithCycles(100);
    onceOpen("FindRecForm", [](QWidget &form) {
        pick(form, "SearchFieldCombo", "ES Code");
        pick(form, "SearchOpCombo", ">=");
        type(form, "ValueEdit", "128");
        lookAt(form);
        press(form, Qt::Key_Return);
    });
    choose("mnuFind");
    EXPECT_EQ(selectedRecord(), "25");
    putFile(active, cycle(file, 101, 130).bytes);
    for (int again = 0; again < 5; ++again)
        choose("mnuFindAgain");
    EXPECT_EQ(selectedRecord(), "125");
    EXPECT_THAT(user.seen(), ElementsAre("No Results Found"));
}

TEST_F(Viewer, SearchesAgainFromTheLastFoundRecordOnHoweverOftenThereWasNone)
{
    startWithCycles(100);
    onceOpen("FindRecForm", [](QWidget &form) {
        pick(form, "SearchFieldCombo", "Record Number");
        pick(form, "SearchOpCombo", ">=");
        type(form, "ValueEdit", "100");
        click(form, "OKBtn");
    });
    choose("mnuFind");
    for (int again = 0; again < 3; ++again)
        choose("mnuFindAgain");
    putFile(active, cycle(file, 101, 130).bytes);
    choose("mnuFindAgain");
    EXPECT_EQ(selectedRecord(), "101");

    putFile(active, NgFile().points(1, 110)); // another test
    choose("mnuFindAgain");
    EXPECT_EQ(selectedRecord(), "100");
}

TEST_F(Viewer, SearchesFromTheTopInTheNextFileAndBehindANewFilter)
{
    putFile(system + "\\Active\\Cell8.013", cycle(file, 1, 200).bytes);
    start(putFile(active, file.bytes));
    onceOpen("FindRecForm", [](QWidget &form) {
        pick(form, "SearchFieldCombo", "ES Code");
        pick(form, "SearchOpCombo", ">=");
        type(form, "ValueEdit", "128");
        click(form, "OKBtn");
    });
    choose("mnuFind");
    choose("mnuFindAgain");
    EXPECT_EQ(selectedRecord(), "50");
    choose("Next1");
    choose("mnuFindAgain");
    EXPECT_EQ(std::tuple(text("NameLabel"), selectedRecord()), std::tuple("Cell8", "25"));
    onceOpen("FilterForm", [](QWidget &form) {
        pick(form, "FilterFieldCombo1", "Record Number");
        pick(form, "FilterOpCombo1", ">=");
        type(form, "FilterValueEdit1", "30");
        click(form, "OKBtn");
    });
    choose("mnuFilter");
    choose("mnuFindAgain");
    EXPECT_EQ(selectedRecord(), "50");
}

TEST(FindDialog, TakesTimesAsTheyAreTyped)
{
    Operator user;
    viewer::TFindRecForm form(nullptr);
    const auto asked = [&](const char *typed) {
        onceOpen("FindRecForm", [typed](QWidget &window) {
            pick(window, "SearchFieldCombo", "Test Time");
            type(window, "TimeMask", typed);
            lookAt(window, "FindATime");
            click(window, "OKBtn");
            if (window.isVisible())
                click(window, "CancelBtn");
        });
        const std::optional<viewer::Search> search = form.ask();
        return search ? search->value : -1;
    };
    for (const auto &[typed, minutes] : {std::pair("200:00:00", 12'000.0),
                                         {"200:00", 12'000.0},
                                         {"0441", 281.0},
                                         {"04413050", 281.0 + 30.5 / 60},
                                         {"", 0.0},
                                         {"200", -1.0},
                                         {"::", -1.0},
                                         {"1:5:6", 65.1}})
        EXPECT_DOUBLE_EQ(asked(typed), minutes) << typed;
    EXPECT_EQ(user.seen().size(), 2);
}

TEST_F(Viewer, ColumnsAreChosenSetAndDividedByTheMass)
{
    startWithCycles(30);
    FileAnswers answers({"C:\\a.Options", "C:\\a.Options"});
    onceOpen("NewOptionsForm", [](QWidget &form) {
        lookAt(form);
        click(form, "RemoveAllBtn");
        click(form, "OKBtn");
        for (const char *name : {"Step", "Spec. Capacity", "SubRoutine"}) {
            mark(form, "AvailableListBox", name);
            click(form, "AddBtn");
        }
        click(form, "OKBtn");
        mark(form, "DisplayedListBox", "SubRoutine");
        click(form, "RemoveBtn");
        mark(form, "DisplayedListBox", "Spec. Capacity");
        click(form, "UpBitBtn");
        onceOpen("ColSettingsForm", [](QWidget &settings) {
            pick(settings, "UnitsComboBox", "mAh/g");
            type(settings, "FormatEdit", "0.0");
            lookAt(settings);
            click(settings, "OKBtn");
        });
        for (const char *button : {"SettingsBtn", "ExportBtn", "DefaultBtn", "ImportBtn", "OKBtn"})
            click(form, button);
    });
    choose("mnuOptions");
    EXPECT_EQ(text("FirstHeading"), "S.Capacity (mAh/g)");

    onceOpen("EditMassForm", [](QWidget &form) {
        type(form, "MassEdit", "2,5");
        type(form, "AreaEdit", "-1");
        lookAt(form);
        click(form, "OKBtn");
        click(form, "CancelBtn");
    });
    choose("mnuEditMassAreaVolume1");
    EXPECT_EQ(std::tuple(cell(20, 0), cell(20, 1), text("SCapLabel")), std::tuple("200.0", "1", "2.5 g"));
    EXPECT_THAT(user.seen(),
                ElementsAre("No data is selected, please select data.",
                            "Please select both Mode and Step or Remove SubRoutine in Displayed.",
                            "Please input a positive value."));
}

TEST_F(Viewer, AColumnStaysAsNarrowAsItsUserHasMadeIt)
{
    constexpr int column = viewer::entry::TestTime, narrow = 53;
    startWithCycles();
    const int full = grid().columnWidth(column);
    grid().horizontalHeader()->resizeSection(column, narrow);
    onceOpen("NewOptionsForm", [](QWidget &form) { click(form, "OKBtn"); });
    choose("mnuOptions");
    EXPECT_EQ(grid().columnWidth(column), narrow);
    onceOpen("NewOptionsForm", [](QWidget &form) {
        click(form, "DefaultBtn");
        click(form, "OKBtn");
    });
    choose("mnuOptions");
    EXPECT_EQ(grid().columnWidth(column), full);
}

TEST_F(Viewer, SaysThatNothingIsFoundAlsoInANarrowColumn)
{
    constexpr int narrow = 26;
    startWithCycles();
    grid().horizontalHeader()->resizeSection(1, narrow);
    onceOpen("FilterForm", [](QWidget &form) {
        pick(form, "FilterFieldCombo1", "Step Number");
        type(form, "FilterValueEdit1", "200");
        click(form, "OKBtn");
    });
    choose("mnuFilter");
    EXPECT_GT(grid().columnWidth(1), grid().fontMetrics().horizontalAdvance("No Records Found.."));
    onceOpen("FilterForm", [](QWidget &form) {
        click(form, "ClearFilter1");
        click(form, "OKBtn");
    });
    choose("mnuFilter");
    EXPECT_EQ(grid().columnWidth(1), narrow);
}

TEST(ColumnSettings, TakeAFormatWithADecimalComma)
{
    const auto restored = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale::German);
    viewer::TOptionalDataSettings column{.Data = viewer::entry::Voltage, .Format = "0,000"};
    bool isSigned = false;
    viewer::TColSettingsForm form(column, isSigned, nullptr);
    form.show();
    click(form, "OKBtn");
    EXPECT_EQ(column.Format, "0,000") << "Nobody has typed it.";
    for (const auto &[typed, format] : {std::pair("0,0000", "0.0000"), {"#,##0", "#,##0"}}) {
        form.show();
        type(form, "FormatEdit", typed);
        click(form, "OKBtn");
        EXPECT_EQ(column.Format, format);
    }
}

TEST_F(Viewer, AddsScopeTracesUntilTheirDialogIsCancelled)
{
    NgSection section{.steps = xmlStep("Charge") + xmlStep("AMLP"),
                      .smbScan = olderSmbSettings({{"Volts", 9, 2, 0, 11}})};
    section.smbHeaderSettings = olderSmbSettings({{"Serial", 28, 2, 0, 2}, {"Design capacity", 24, 2, 2, 2}});
    section.smbHeaderData = QByteArray(1100, 7);
    NgFile content(section);
    start(putFile("C:\\Pack.003", content.points(1, 3).point({.number = 4, .step = 2})));
    onceOpen("ScopeTraceForm", [](QWidget &form) {
        click(form, "STdispRadio1");
        type(form, "RngStartEdit", "3");
        type(form, "RngEndEdit", "x");
        click(form, "OKBtn");
        type(form, "RngEndEdit", "4");
        lookAt(form);
        press(form, Qt::Key_Return);
    });
    choose("mnuSTOptions");
    EXPECT_EQ(rows(), 24);
    EXPECT_THAT(user.seen(),
                ElementsAre("Invalid Ending Record Number", "Scope Trace is NOT avaliable for AMLP Step."));
    lookAt(*window, "scopeTrace");

    onceOpen("ScopeTraceForm", [](QWidget &form) { click(form, "CancelBtn"); });
    choose("mnuSTOptions");
    EXPECT_EQ(rows(), 4);
}

} // namespace
