#include "datawindows/massform.h"
#include "datawindows/procpickform.h"
#include "testing/windows/windows.h"

#include <QLineEdit>
#include <QTableView>
#include <QTest>

namespace datawindows {
namespace {

class ProcPick : public testing::Test
{
protected:
    void clickRow(QWidget &window, int row, Qt::KeyboardModifiers keys = {})
    {
        auto &grid = test::child<QTableView>(window, "ProcStringGrid");
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, keys, placeOf(grid, row));
    }

    QPoint placeOf(const QTableView &grid, int row)
    {
        return grid.visualRect(grid.model()->index(row, 0)).center();
    }

    TProcPickForm form{
        {{"A.000", "First charge"}, {"B.000", "Aging"}, {"C.000", ""}, {"D.000", "Grading at 1 C"}}};
};

TEST_F(ProcPick, TakesOneByDoubleClick)
{
    test::onceOpen("ProcPickForm", [&](QWidget &window) {
        test::lookAt(window);
        auto &grid = test::child<QTableView>(window, "ProcStringGrid");
        clickRow(window, 1);
        QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, placeOf(grid, 1));
    });
    EXPECT_EQ(form.pickOne(), "B.000");
    test::onceOpen("ProcPickForm", [&](QWidget &window) {
        clickRow(window, 2);
        test::click(window, "CancelBtn");
    });
    EXPECT_EQ(form.pickOne(), "");
}

TEST_F(ProcPick, TakesSeveralWithShiftAndCtrl)
{
    test::onceOpen("ProcPickForm", [&](QWidget &window) {
        clickRow(window, 0);
        clickRow(window, 3, Qt::ShiftModifier);
        clickRow(window, 1, Qt::ControlModifier);
        test::click(window, "OKBtn");
    });
    EXPECT_THAT(form.pickSeveral(), testing::ElementsAre("A.000", "C.000", "D.000"));
}

TEST(MassForm, TakesAMassThatIsTypedAtOnce)
{
    datastore::CellSize inUse{45.1F, 1, 1};
    TEditMassForm form(inUse, inUse, nullptr);
    form.show();
    EXPECT_EQ(test::child<QLineEdit>(form, "MassEdit").text(), "45.1000");
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    QTest::keyClicks(form.focusWidget(), "14");
    test::click(form, "OKBtn");
    EXPECT_EQ(inUse[0], 14);
}

} // namespace
} // namespace datawindows
