#include "datamgmt/reports/tests/reportsclient.h"

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class EndOfTestReport : public ReportsClient
{
protected:
    static inline const QString name = "KVEL Report 001";
};

TEST_F(EndOfTestReport, ShowsHowLongEachCellLasted)
{
    const QStringList cells = {putDischarge("Lot7.001"),
                               putDischarge("Lot7.002", {.voltsPerMinute = 0.05, .minutes = 20}),
                               putDischarge("Lot7.003", {.minutes = 3})}; // never comes down to 1.5 V
    const Pdf pdf = printed(name, cells, [](QWidget &dialog) { lookAt(dialog); });
    keepPicture(pdf.picture(1, 110), "EndOfTest");
    EXPECT_EQ(user.seen(), QStringList());
    const QString text = pdf.text(1);
    EXPECT_THAT(text.toStdString(), HasSubstr("DURATION 4.5 9.0 MEAN (M) 6.8"));
    EXPECT_THAT(text.toStdString(), HasSubstr("1.60V (M) 3.5 7.0 1.55V"));
}

} // namespace
