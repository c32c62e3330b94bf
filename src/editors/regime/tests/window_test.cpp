#include "editors/regime/windows/mainform.h"

#include "platform/files/files.h"
#include "testing/windows/tables.h"
#include "widgets/program.h"

#include <QLineEdit>

using test::child;
using test::click;

namespace regime {
namespace {

const QString regimeFolder = "C:\\Trevik\\Procedur\\RegimeFiles\\";

class RegimeEditor : public testing::Test
{
protected:
    RegimeEditor()
    {
        widgets::applyLook();
        test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\\\"\r\n\"Lab1\"\r\n");
        test::must(platform::makeFolders("C:\\Trevik\\System\\Lab1"));
        for (const char *name : {"Charge.000", "Rest.000", "age.000"})
            test::putFile(QString("C:\\Trevik\\Procedur\\") + name, "");
        window = std::make_unique<Tb>(findFolders().value());
        window->show();
    }

    // Answers the file chooser that the click opens.
    void choose(const char *command, int row, const char *button)
    {
        test::onceOpen("FileForm", [=](QWidget &form) {
            QTableView &files = child<QTableView>(form, "FileGrid");
            files.setCurrentIndex(files.model()->index(row, 0));
            test::lookAt(form, QString("FileForm") + command);
            click(form, button);
        });
        click(*window, command);
    }

    void saveAs(const QString &name)
    {
        test::onceOpen("FileForm", [=](QWidget &form) {
            test::type(form, "FNameEdit", name);
            click(form, "SaveBtn");
        });
        click(*window, "SaveBtn");
    }

    QStringList shown() const
    {
        QStringList rows;
        for (int row = 0; row < child<QTableView>(*window, "RegimeGrid").model()->rowCount(); ++row)
            rows << test::rowText(*window, "RegimeGrid", row);
        return rows;
    }

    void select(int row)
    {
        QTableView &grid = child<QTableView>(*window, "RegimeGrid");
        grid.setCurrentIndex(grid.model()->index(row, 1));
    }

    test::Operator person;
    std::unique_ptr<Tb> window;
};

} // namespace

TEST_F(RegimeEditor, MakesSavesAndOpensARegime)
{
    choose("InsertBtn", 1, "SelectBtn"); // sorted without regard to letter case
    choose("InsertBtn", 2, "SelectBtn");
    select(1);
    choose("InsertBtn", 0, "SelectBtn");
    EXPECT_EQ(shown(), QStringList({"1|Charge.000|", "2|age.000|", "3|Rest.000|", "||"}));
    EXPECT_EQ(child<QTableView>(*window, "RegimeGrid").currentIndex().row(), 2);
    click(*window, "MoveDownBtn"); // already the last
    click(*window, "MoveUpBtn");
    test::lookAt(*window);
    saveAs("Pack.txt");
    EXPECT_EQ(test::contentOf(regimeFolder + "Pack.QRF"), "Charge.000\r\nRest.000\r\nage.000\r\n");
    EXPECT_EQ(person.seen(), QStringList());

    click(*window, "RemoveBtn");
    person.willAnswer(platform::Button::No);
    click(*window, "NewBtn");
    EXPECT_EQ(shown().size(), 3);
    click(*window, "NewBtn");
    EXPECT_EQ(shown(), QStringList("||"));
    person.willAnswer(platform::Button::No);
    saveAs("Pack");
    EXPECT_EQ(person.seen().last(), "Pack.QRF already exists. Do you want to overwrite it??");
    choose("OpenBtn", 0, "SelectBtn");
    EXPECT_EQ(shown().size(), 4);
    EXPECT_EQ(child<QLineEdit>(*window, "NameEdit").text(), "Pack.QRF");
    choose("DeleteBtn", 0, "DeleteBtn");
    EXPECT_FALSE(platform::fileExists(regimeFolder + "Pack.QRF"));
    EXPECT_TRUE(window->close());
    EXPECT_EQ(person.seen().size(), 4);
}

TEST_F(RegimeEditor, TellsThatSomebodyElseHasChangedTheRegimeMeanwhile)
{
    test::putFile(regimeFolder + "Pack.QRF", "Charge.000\r\n");
    choose("OpenBtn", 0, "SelectBtn");
    test::putFile(regimeFolder + "Pack.QRF", "Rest.000\r\n");
    person.willAnswer(platform::Button::No);
    saveAs("Pack");
    ASSERT_EQ(person.seen().size(), 1);
    EXPECT_TRUE(person.seen().last().startsWith("Pack.QRF has been changed since you opened"));
    EXPECT_EQ(test::contentOf(regimeFolder + "Pack.QRF"), "Rest.000\r\n");
    saveAs("Pack");
    saveAs("Pack");
    EXPECT_EQ(person.seen().last(), "Pack.QRF already exists. Do you want to overwrite it??");
    EXPECT_EQ(person.seen().size(), 3);
}

TEST_F(RegimeEditor, ReadsAndNamesFilesOfEveryKind)
{
    const auto read = [](QByteArrayView content) { return readRegime(test::putFile("C:\\R.QRF", content)); };
    EXPECT_EQ(read(""), QStringList());
    EXPECT_EQ(read("A.000\tmore\r\nB.000"), QStringList({"A.000", "B.000"}));
    EXPECT_FALSE(read("\x01\x02").has_value());
    const QByteArray before = test::contentOf("C:\\R.QRF");
    EXPECT_FALSE(writeRegime("C:\\R.QRF", {"A.000", ""}).has_value());
    EXPECT_EQ(test::contentOf("C:\\R.QRF"), before);
    const QStringList names{"循环测试.000", "Größe.000"};
    EXPECT_TRUE(writeRegime("C:\\R.QRF", names).has_value());
    EXPECT_EQ(readRegime("C:\\R.QRF"), names);

    EXPECT_EQ(regimeFileName(" Pack "), "Pack.QRF");
    EXPECT_EQ(regimeFileName("pack.qrf"), "pack.qrf");
    EXPECT_EQ(regimeFileName("Pack.txt"), "Pack.QRF");
    EXPECT_EQ(regimeFileName("Life 0.5C"), "Life 0.5C.QRF");
    EXPECT_FALSE(regimeFileName("..\\Pack").has_value());

    test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Gone\"\r\n");
    EXPECT_FALSE(findFolders());
}

} // namespace regime
