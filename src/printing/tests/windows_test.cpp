#include "printing/tests/support/printing.h"
#include "printing/windows/glowbutton.h"
#include "printing/windows/pagepane.h"
#include "printing/windows/paneleditor.h"
#include "widgets/program.h"

#include <QMessageBox>
#include <QScrollBar>
#include <QTest>

using namespace printing;
using namespace test;

namespace {

class Windows : public Printing
{
protected:
    Windows() { widgets::applyLook(); }

    void preview(std::function<void(QWidget &)> use)
    {
        bool used = false;
        onceOpen("PreviewForm", [&](QWidget &window) {
            window.showNormal();
            window.resize(900, 640);
            window.activateWindow();
            EXPECT_TRUE(eventually([&] { return window.isActiveWindow(); }));
            use(window);
            used = true;
            press(window, Qt::Key_Escape);
        });
        report.Preview = true;
        report.Quit();
        EXPECT_TRUE(used);
    }
};

PagePane &paneOf(QWidget &window)
{
    return dynamic_cast<PagePane &>(child(window, "PreviewPane"));
}

QString pageOf(QWidget &window)
{
    return child<QLineEdit>(window, "PgNumb").text();
}

// The box around all that is not white.
QRect inkOf(const QImage &picture)
{
    QRect ink;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            if (qGray(picture.pixel(x, y)) < 200)
                ink |= QRect(x, y, 1, 1);
        }
    }
    return ink;
}

} // namespace

TEST_F(Windows, ThePreviewTurnsPagesZoomsAndPrints)
{
    layOutTable(report, 200, 13);
    preview([&](QWidget &window) {
        lookAt(window);
        EXPECT_EQ(window.windowTitle(), "Formation.000 [3 pages]");
        EXPECT_FALSE(child(window, "btnFirst").isEnabled());
        click(window, "btnNext");
        EXPECT_EQ(paneOf(window).verticalScrollBar()->value(), 1056 + 5);
        press(window, Qt::Key_End);
        EXPECT_EQ(pageOf(window), "3");
        EXPECT_FALSE(child(window, "btnNext").isEnabled());
        press(window, Qt::Key_PageUp);
        for (int step = 0; step < 9; ++step)
            press(window, Qt::Key_Minus);
        EXPECT_EQ(paneOf(window).pageSize(), QSize(424, 549));
        EXPECT_EQ(pageOf(window), "2");
        lookAt(window, "PreviewSmall");

        for (const auto &[typed, shown] : {std::pair("9x9", "3"), {"0", "1"}, {"99999999999", "1"}}) {
            auto &box = child<QLineEdit>(window, "PgNumb");
            box.setFocus();
            box.selectAll();
            QTest::keyClicks(&box, typed);
            press(window, Qt::Key_Return);
            EXPECT_EQ(pageOf(window), shown);
        }
        click(window, "btnPrint");
    });
    EXPECT_EQ(Pdf(outputPath).pageCount(), 3);
    ASSERT_TRUE(eventually([&] { return person.seen().size() == 1; }));
    EXPECT_TRUE(person.seen().first().startsWith("Error in page number.\n"));
}

TEST_F(Windows, APageLooksAsOnPaperWhateverWasShownBeforeAndAtEveryZoom)
{
    report.Start();
    report.SetPageMargins(1, 1, 1, 1);
    report.SetFontSize(30);
    report.WriteLine(0, 0, "Top");
    report.DrawLine(3, 3, 4, 4, 6);
    report.NewPage();
    report.SetPageMargins(3, 3, 3, 3);
    report.SetFontAngle(90);
    report.SetPenColor(clWhite);
    QImage first;
    preview([&](QWidget &window) {
        first = report.pictureOfPage(1, {850, 1100});
        report.pictureOfPage(2, {850, 1100});
        EXPECT_EQ(report.pictureOfPage(1, {850, 1100}), first);
        const QRect half = inkOf(report.pictureOfPage(1, {425, 550}));
        EXPECT_LE((half.topLeft() * 2 - inkOf(first).topLeft()).manhattanLength(), 4);
        click(window, "btnPrint");
    });
    const QRect paper = inkOf(Pdf(outputPath).picture(1, 100));
    EXPECT_LE((paper.topLeft() - inkOf(first).topLeft()).manhattanLength(), 2);
    EXPECT_LE((paper.bottomRight() - inkOf(first).bottomRight()).manhattanLength(), 4);
}

TEST_F(Windows, ProgressShowsOnLentControlsAndOnThePanel)
{
    QWidget window;
    window.setObjectName("Progress");
    window.resize(520, 260);
    auto *bar = new QProgressBar(&window);
    auto *caption = new QLabel(&window);
    caption->setGeometry(0, 30, 300, 20);
    window.show();
    report.Start(); // a job that is never ended takes no controls away from the next
    report.ProgressBar = bar;
    report.ProgressCaption = caption;
    report.DisplayParent = &window;
    report.ShowProgress = report.ShowProgressPercent = report.UseDisplayPanel = true;
    report.DisplayPanel.ShowProgress = report.DisplayPanel.ShowProgressPercent = true;
    report.DisplayPanel.ProgressStopColor = clGreen;
    report.ProgressBarInc = 25;
    report.Start();
    EXPECT_FALSE(report.DisplayPanel.isShown());
    report.SetProgressText("Reading cell 7");
    for (int step = 0; step < 3; ++step)
        report.Increment();
    report.SetProgressPosition(101);
    EXPECT_EQ(caption->text(), "Reading cell 7  75 %");
    EXPECT_EQ(report.DisplayPanel.ProgressPosition(), 75);
    EXPECT_EQ(child(window, "DisplayPanel").size(), QSize(300, 100));
    lookAt(window);

    report.Quit();
    EXPECT_EQ(bar->value(), 100);
    EXPECT_TRUE(bar->isHidden());
    EXPECT_EQ(window.findChild<QWidget *>("DisplayPanel"), nullptr);
}

TEST_F(Windows, ThePanelEditorChangesThePanelOnlyWithSoundNumbers)
{
    TMWDisplayPanel &panel = report.DisplayPanel;
    onceOpen("PanelEditForm", [](QWidget &form) {
        type(form, "edMessage", "Dropped");
        click(form, "CancelBtn");
    });
    EXPECT_FALSE(panel.SetRunTimeProperties());
    EXPECT_EQ(panel.DisplayMessage, "Default Message Here");

    onceOpen("PanelEditForm", [&](QWidget &form) {
        EXPECT_FALSE(child(form, "chkPercent").isEnabled());
        click(form, "chkProgress");
        click(form, "chkPercent");
        click(form, "InnerbvNone");
        type(form, "edMinHeight", "200");
        lookAt(form);
        EXPECT_EQ(child(form, "SamplePanel").size(), QSize(300, 90));
        type(form, "edMinWidth", "3:5");
        click(form, "OKBtn");
        EXPECT_EQ(person.seen().size(), 1);
        type(form, "edMinWidth", "350");
        click(form, "OKBtn");
    });
    EXPECT_TRUE(panel.SetRunTimeProperties());
    EXPECT_TRUE(panel
                == (PanelStyle{.MinPanelWidth = 350,
                               .MinPanelHeight = 200,
                               .BevelInner = bvNone,
                               .ShowProgress = true,
                               .ShowProgressPercent = true}));
}

TEST_F(Windows, AGlowButtonDrawsItsFirstGlyphAndLightsUp)
{
    QPixmap glyph(48, 16);
    glyph.fill(Qt::blue);
    QPainter(&glyph).fillRect(0, 0, 16, 16, Qt::red);
    TTMWGlowButton button("Cut && &Paste");
    button.SetGlyph(glyph);
    button.MouseOnColor = Qt::yellow;
    EXPECT_EQ(button.glyphCount(), 3);
    EXPECT_EQ(button.shortcut(), QKeySequence("Alt+P"));
    button.setDown(true);
    const QImage picture = button.grab().toImage();
    EXPECT_EQ(picture.pixelColor(20, 12), Qt::red);
    EXPECT_EQ(picture.pixelColor(21, 12), Qt::yellow);
}

TEST_F(Windows, ThePrinterSetUpAsksOnlyAboutAFileThatSomebodyChoseThere)
{
    putFile(outputPath, "An earlier print");
    bool asks = false;
    QTimer answer;
    answer.callOnTimeout([&] {
        if (auto *question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
            asks = true;
            question->button(QMessageBox::Yes)->click();
        }
    });
    answer.start(5);
    for (const bool isTyped : {false, true}) {
        onceOpen("PrinterSetupDialog", [&](QWidget &dialog) {
            if (isTyped)
                type(dialog, "filename", platform::nativePath(outputPath));
            dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        });
        EXPECT_TRUE(Printer().runSetupDialog());
        EXPECT_EQ(asks, isTyped);
    }
}
