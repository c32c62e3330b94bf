#include "editors/canprofile/windows/mainform.h"

#include "formats/canprofile.h"
#include "platform/files/files.h"
#include "testing/windows/tables.h"
#include "widgets/program.h"

#include <QLineEdit>

using test::click;
using test::enterCell;
using test::rowText;

namespace canedit {
namespace {

class CanProfileEditor : public testing::Test
{
protected:
    CanProfileEditor()
    {
        widgets::applyLook();
        test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
        test::must(platform::makeFolders("C:\\Trevik\\CAN"));
    }

    QString row(const TTvkCANEditForm &window, int row) { return rowText(window, "CANGrid", row); }

    test::Operator person;
};

} // namespace

TEST_F(CanProfileEditor, MakesAProfileThatTheTesterReads)
{
    TTvkCANEditForm window;
    window.show();
    auto &grid = test::child<QTableView>(window, "CANGrid");
    enterCell(window, "CANGrid", 0, ID, "0x100");
    enterCell(window, "CANGrid", 0, Signal, "PackVolt");
    enterCell(window, "CANGrid", 0, Bits, "16");
    enterCell(window, "CANGrid", 0, Calculate, "0,1*X");
    click(window, "AddBtn");
    EXPECT_EQ(row(window, 1), "||2|8|0|Little endian||X|||");
    for (const Qt::Key key : {Qt::Key_2, Qt::Key_5, Qt::Key_7, Qt::Key_Tab})
        test::press(window, key);
    EXPECT_EQ(row(window, 1), "257||2|8|0|Little endian||X|||");
    enterCell(window, "CANGrid", 1, Signal, "PackTemp");
    test::onceOpen("FunctionForm", [](QWidget &form) { test::click(form, "CancelBtn"); });
    grid.setCurrentIndex(grid.model()->index(1, WriteData));
    grid.setFocus();
    test::press(window, Qt::Key_Return);
    test::type(window, "DescriptionEdit", "The pack of the first prototype");
    test::lookAt(window);

    test::FileAnswers files({"C:\\Trevik\\CAN\\Pack.CAN"});
    click(window, "SaveBtn");
    const auto profile = formats::parseCanProfile(test::contentOf("C:\\Trevik\\CAN\\Pack.CAN"));
    ASSERT_EQ(profile.DataReq.size(), 2u);
    EXPECT_EQ(profile.DataReq[0].ID, 256u);
    EXPECT_EQ(profile.DataReq[0].Calculate.text(), "0.1*X");
    EXPECT_EQ(person.seen(), QStringList());
    grid.setCurrentIndex(grid.model()->index(1, Unit));
    grid.setFocus();
    test::press(window, Qt::Key_V);
    person.willAnswer(platform::Button::No);
    EXPECT_FALSE(window.close());
    EXPECT_EQ(person.seen().size(), 1);
    click(window, "OpenBtn"); // and no file is chosen
    EXPECT_EQ(row(window, 1).section(u'|', Unit, Unit), "v");
}

TEST_F(CanProfileEditor, TellsThatAnIDIsTooHigh)
{
    TTvkCANEditForm window;
    window.show();
    enterCell(window, "CANGrid", 0, ID, "0x98FEF100"); // as DBC files write 0x18FEF100
    EXPECT_EQ(row(window, 0).section(u'|', ID, ID), "536870911");
    ASSERT_EQ(person.seen().size(), 1);
    EXPECT_TRUE(person.seen().last().contains("536870911"));
}

TEST_F(CanProfileEditor, TellsWhichSignalsNoFormulaCanRead)
{
    TTvkCANEditForm window(test::putFile(
        "C:\\Trevik\\CAN\\Pack.CAN", "[Common]\r\nDataReqs=2\r\n[Data00]\r\nID=1\r\nName=T-1\r\nBits=8\r\n"
                                     "[Data01]\r\nID=2\r\nName=T_2\r\nBits=8\r\n"));
    test::FileAnswers files({"C:\\Trevik\\CAN\\Saved.CAN"});
    click(window, "SaveBtn");
    ASSERT_EQ(person.seen().size(), 1);
    EXPECT_TRUE(person.seen().last().contains("signals: T-1. "));
    EXPECT_EQ(formats::parseCanProfile(test::contentOf("C:\\Trevik\\CAN\\Saved.CAN")).DataReq.size(), 2u);
}

TEST_F(CanProfileEditor, TellsWhichSignedSignalsTheTesterReadsWithoutTheirSign)
{
    QByteArray profile = "[Common]\r\nDataReqs=4\r\n";
    for (int n = 0; const char *rest : {"PackI\r\nBits=12\r\nSign=Signed\r\nCalculate=0.1*X",
                                        "CellI\r\nBits=12\r\nSign=Signed\r\nCalculate=IF(X<2048,X,X-4096)",
                                        "WholeI\r\nBits=16\r\nSign=Signed\r\nCalculate=X",
                                        "PlainI\r\nBits=12\r\nSign=Unsigned\r\nCalculate=X"})
        profile += "[Data0" + QByteArray::number(n++) + "]\r\nID=1\r\nName=" + rest + "\r\n";
    TTvkCANEditForm window(test::putFile("C:\\Trevik\\CAN\\Pack.CAN", profile));
    test::FileAnswers files({"C:\\Trevik\\CAN\\Saved.CAN"});
    click(window, "SaveBtn");
    ASSERT_EQ(person.seen().size(), 1);
    EXPECT_TRUE(person.seen().last().contains("PackI"));
    EXPECT_FALSE(person.seen().last().contains(QRegularExpression("CellI|WholeI|PlainI")));
}

TEST_F(CanProfileEditor, AsksBeforeSignalsAreLost)
{
    const QString path = test::putFile("C:\\Trevik\\CAN\\Two.CAN",
                                       "[Common]\r\nDataReqs=2\r\n[Data00]\r\nID=1\r\nName=A\r\nBits=64\r\n"
                                       "[Data01]\r\nID=2\r\nName=B\r\nBits=8\r\n");
    const QByteArray before = test::contentOf(path);
    TTvkCANEditForm window(path);
    window.show();
    test::child<QTableView>(window, "CANGrid")
        .setCurrentIndex(test::child<QTableView>(window, "CANGrid").model()->index(1, Signal));
    click(window, "InsertBtn");
    click(window, "MoveUpBtn");
    person.willAnswer(platform::Button::No);
    click(window, "SaveBtn");
    ASSERT_EQ(person.seen().size(), 1);
    EXPECT_TRUE(person.seen().last().contains("Row 1 "));
    person.willAnswer(platform::Button::No);
    EXPECT_FALSE(window.close());
    EXPECT_EQ(test::contentOf(path), before);
    click(window, "OrderBtn");
    EXPECT_TRUE(row(window, 0).startsWith("1|A|0|64|"));
    EXPECT_TRUE(row(window, 1).startsWith("2|B|"));
}

TEST_F(CanProfileEditor, TellsThatItDoesNotTakeAnID)
{
    TTvkCANEditForm window;
    window.show();
    enterCell(window, "CANGrid", 0, ID, "0x100");
    enterCell(window, "CANGrid", 0, ID, "18FEF100");
    EXPECT_TRUE(row(window, 0).startsWith("256|"));
    ASSERT_EQ(person.seen().size(), 1);
    EXPECT_TRUE(person.seen().last().startsWith("\"18FEF100\" is no whole number."));
}

TEST_F(CanProfileEditor, TellsThatSomebodyElseHasChangedTheProfileMeanwhile)
{
    const QByteArray content = "[Common]\r\nDataReqs=1\r\n[Data00]\r\nID=1\r\nName=A\r\nBits=8\r\n";
    const QString path = test::putFile("C:\\Trevik\\CAN\\Pack.CAN", content);
    TTvkCANEditForm window(path);
    window.show();
    const QByteArray theirs = test::contentOf(test::putFile(path, content + "Unit=V\r\n"));
    test::FileAnswers files({path, path, path});
    person.willAnswer(platform::Button::No);
    click(window, "SaveBtn");
    ASSERT_EQ(person.seen().size(), 1);
    EXPECT_TRUE(person.seen().last().startsWith("Pack.CAN has been changed since you opened"));
    EXPECT_EQ(test::contentOf(path), theirs);
    click(window, "SaveBtn");
    click(window, "SaveBtn");
    EXPECT_EQ(person.seen().size(), 2) << "a Yes, and then its own";
    EXPECT_NE(test::contentOf(path), theirs);
}

TEST_F(CanProfileEditor, TellsWhichImportedSignalsShareTheirPlace)
{
    QByteArray dbc = "BU_: A\r\nBO_ 200 Cells: 8 A\r\n";
    for (const char *signal : {"Mux M", "Cell1 m0", "Cell2 m1", "Pack"})
        dbc += QByteArray(" SG_ ") + signal + " : 8|16@1+ (1,0) [0|0] \"\" A\r\n";
    TTvkCANEditForm window;
    window.show();
    test::FileAnswers files({test::putFile("C:\\Pack.dbc", dbc)});
    click(window, "ImportBtn");
    ASSERT_EQ(person.seen().size(), 1);
    EXPECT_TRUE(person.seen().last().contains("Cell1, Cell2."));
}

TEST_F(CanProfileEditor, TakesAnImportForUnsaved)
{
    QByteArray dbc = "BU_: A\r\nBO_ 200 Cells: 8 A\r\n";
    for (int n = 0; n < 12; ++n)
        dbc += "SG_ S" + QByteArray::number(n) + " : 0|8@1+ (1,0) [0|0] \"\" A\r\n";
    for (int n = 0; n < 300; ++n) {
        const QByteArray name = "F" + QByteArray::number(n);
        dbc += "SG_ " + name + " : 0|32@1- (1,0) [0|0] \"\" A\r\nSIG_VALTYPE_ 200 " + name + " : 1;\r\n";
    }
    const QString path = test::putFile("C:\\Pack.v2.dbc", dbc);
    TTvkCANEditForm window;
    window.show();
    test::FileAnswers files({path});
    click(window, "ImportBtn");
    ASSERT_EQ(person.seen().size(), 2);
    EXPECT_TRUE(person.seen().first().contains("floating-point numbers: F0, F1, "));
    EXPECT_TRUE(person.seen().first().endsWith("F19, and 280 more.")) << "or the box has no room";
    EXPECT_TRUE(person.seen().last().startsWith("The Pack.v2.dbc file has 12 signals."));
    EXPECT_EQ(test::child<QLineEdit>(window, "ProfileEdit").text(), "Pack.v2");
    person.willAnswer(platform::Button::No);
    EXPECT_FALSE(window.close());
    EXPECT_EQ(person.seen().last(),
              "The data have been modified and will be lost if you close the application. "
              "Do you want to continue?");
}

} // namespace canedit
