#include "datamgmt/tests/clientfixture.h"
#include "platform/files/paths.h"
#include "printing/tests/support/pdf.h"
#include "testing/fulldisk.h"
#include "testing/programs.h"

using namespace test;
using testing::HasSubstr;

namespace {

TEST_F(Client, SavesAChartAsPicturesThatOtherProgramsRead)
{
    start({putCell("Cell1.001")});
    const QSize size = activeChild()->size();
    int kind = 0;
    const auto former = widgets::setFileChooser([&](const widgets::FileRequest &request) {
        *request.filterIndex = kind;
        const QString &filter = request.filters[kind];
        return QStringList(charts + "Chart" + filter.sliced(filter.indexOf(u'.')).chopped(1));
    });
    for (; kind < 6; ++kind)
        click(*activeChild(), "SavethischartasMetafile1");
    widgets::setFileChooser(former);
    const auto nativePath = [](const QString &name) { return platform::nativePath(charts + name); };

    const QString drawing = platform::homeFolder() + "/chart.svg";
    outputOf("emf2svg-conv", {"-i", nativePath("Chart.wmf"), "-o", drawing});
    EXPECT_THAT(contentOf(drawing).toStdString(), HasSubstr("Voltage/V"));
    for (const char *name : {"Chart.bmp", "Chart.jpg", "Chart.png"}) {
        const QImage image(nativePath(name));
        EXPECT_EQ(image.size(), size) << name;
        EXPECT_EQ(image.pixelColor(1, 1), QColor(Qt::white)) << name;
    }
    const Pdf pdf(nativePath("Chart.pdf"));
    EXPECT_NEAR(pdf.pageSize().width(), size.width() / 96.0, 0.02);
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("Voltage/V"));
    keepPicture(pdf.picture(1, 96), "ChartPdf");
    EXPECT_THAT(contentOf(charts + "Chart.html").toStdString(), HasSubstr("Voltage/V"));
}

TEST_F(Client, SavesNoHalfPictureOnAFullDisk)
{
    start({putCell("Cell1.001")});
    const QString path = putFile(charts + "Chart.wmf", "former");
    FileAnswers answers({path});
    {
        const FullDisk full(3000);
        click(*activeChild(), "SavethischartasMetafile1");
    }
    EXPECT_EQ(user.seen().size(), 1);
    EXPECT_EQ(contentOf(path), "former");
}

} // namespace
