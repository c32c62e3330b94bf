#include "datamgmt/statistics/tests/statisticsclient.h"
#include "formats/tests/indexed/indexedfile.h"

using namespace datamgmt;
using namespace test;

namespace {

TEST_F(StatisticsClient, SavesAllItsWindowsAsItOpenedThem)
{
    IndexedBytes indexed;
    indexed.point({.number = 1, .mode = 2, .volts = 1.7F}).point({.number = 2, .mode = 2, .volts = 1.2F});
    const QStringList cells{putCell("A.001"), putCell("B.002"), putFile(active + "C.003", indexed)};
    start();
    for (int kind = 0; kind < 3; ++kind) {
        FileAnswers answers({cells[kind]});
        onceOpen("ChartTypeDlg", [kind](QWidget &dialog) {
            click(dialog, QString("ChartTypeRG%1").arg(3 + kind));
            click(dialog, "OKBtn");
        });
        choose("New1");
        activeChild()->parentWidget()->setGeometry(37 * kind + 5, 23 * kind, 501 + 13 * kind, 333);
    }
    FileAnswers answers({charts + "One.QCF", charts + "One.QCF", charts + "Two.QCF"});
    choose("Saveallcharts1");
    window.reset();
    start();
    choose("OpenChart1");
    EXPECT_EQ(children().size(), 3);
    choose("Saveallcharts1");
    EXPECT_EQ(withoutDate(charts + "Two.QCF"), withoutDate(charts + "One.QCF"));
    EXPECT_EQ(user.seen(), QStringList());
}

} // namespace
