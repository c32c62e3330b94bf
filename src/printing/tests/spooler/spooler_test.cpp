#include "platform/messages.h"
#include "platform/network/socket.h"
#include "platform/uithread.h"
#include "printing/symbols/barcode.h"
#include "printing/symbols/qrcode.h"
#include "printing/symbols/tests/scanner.h"
#include "printing/tests/support/printing.h"
#include "printing/tests/support/privatespooler.h"
#include "widgets/program.h"

#include <QDir>
#include <QPrinterInfo>
#include <QScopeGuard>
#include <QSpinBox>

#include <cups/cups.h>

using namespace printing;
using namespace test;

namespace {

std::atomic listenedOnUi = 0, listenedElsewhere = 0;
std::atomic networkHangs = false; // for whoever listens elsewhere

} // namespace

// With this the spooler's library begins to listen for printers of the network, which takes it a second.
extern "C" void *avahi_simple_poll_new()
{
    const bool isOnUi = platform::isUiThread();
    ++(isOnUi ? listenedOnUi : listenedElsewhere);
    if (!isOnUi)
        networkHangs.wait(true);
    return nullptr;
}

namespace {

class Spooler : public testing::Test
{
protected:
    Spooler()
    {
        widgets::applyLook();
        must(Printer().SetPrinterIndex(-1));
        report.ShowPrintDialog = false;
    }

    PrivateSpooler spooler;
    Operator person;
    TMWPrintObject report;
};

void acceptDialog(QWidget &dialog)
{
    dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
}

QImage symbolOf(const QString &text, QSize size, bool asQr)
{
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    if (asQr) {
        TQRCode symbol;
        symbol.code = text;
        symbol.marginPixels = 10;
        symbol.moduleWidth = 2;
        must(symbol.paintBarcode(&painter));
        return picture;
    }
    TAsBarcode symbol;
    symbol.SetTyp(bcCode128B);
    symbol.SetRatio(1);
    symbol.SetText(text.toLatin1());
    symbol.SetHeight(size.height());
    must(symbol.DrawBarcode(painter));
    return picture.copy(0, 0, must(symbol.GetWidth()), size.height());
}

QRectF labelAt(int index)
{
    return {0.2 + index % 3 * (2.625 + 0.12), 0.5 + index / 3, 2.625, 1};
}

QString serialOf(int index)
{
    return QString("Cell-%1").arg(1000 + index);
}

void layOutLabels(TMWPrintObject &report, bool asQr)
{
    report.SetPaperSize(PAPER_A4);
    report.Start();
    report.SetPageMargins(0, 0, 0, 0);
    report.SetPaperSize(PAPER_LETTER);
    for (int index = 0; index < 30; ++index) {
        const QRectF label = labelAt(index);
        const double height = 1 - report.GetLineHeightInches();
        const QImage symbol =
            symbolOf(serialOf(index), {252, report.InchesToPixelsVertical(height - 0.2)}, asQr);
        report.PrintGraphic(label.x() + 0.26, label.y() + 0.1,
                            report.PixelsToInchesHorizontal(symbol.width()),
                            report.PixelsToInchesVertical(symbol.height()), symbol);
        report.WriteLine(label.x() + 0.26, label.y() - 0.1 + height, serialOf(index));
    }
}

} // namespace

TEST_F(Spooler, ListsItsQueuesAndServesProgramsWithoutAPrintObject)
{
    EXPECT_EQ(Printer().Printers(), QStringList({"Closed", "Office", "PDF file"}));
    EXPECT_EQ(Printer().PrinterIndex(), 1);
    EXPECT_EQ(Printer().PageWidth(), 8 * 600);

    onceOpen("PrinterSetupDialog", [](QWidget &dialog) {
        EXPECT_FALSE(child<QRadioButton>(dialog, "pagesRadioButton").isEnabled());
        dialog.findChild<QComboBox *>("printers")->setCurrentIndex(0);
        acceptDialog(dialog);
    });
    EXPECT_TRUE(Printer().runSetupDialog());
    EXPECT_EQ(Printer().PrinterIndex(), 0);
    must(Printer().SetPrinterIndex(1));

    ASSERT_TRUE(must(Printer().BeginDoc()));
    Printer().Canvas().TextOut({600, 0}, "Events");
    must(Printer().EndDoc());
    EXPECT_THAT(Pdf(spooler.documentOf(1)).placeOf("Events").left(), Near(1.25));
}

TEST_F(Spooler, PrintsInTheNetworkOnlyWhereSomebodyHasChosenIt)
{
    spooler.makeTemporaryQueue("Attic");
    qputenv("PRINTER", "Attic");
    must(Printer().SetPrinterIndex(-1));
    EXPECT_EQ(Printer().Printers(), QStringList({"Closed", "Office", "PDF file"}));
    EXPECT_EQ(Printer().PrinterIndex(), 0);

    onceOpen("PrinterSetupDialog", [](QWidget &dialog) {
        dialog.findChild<QComboBox *>("printers")->setCurrentText("Attic");
        acceptDialog(dialog);
    });
    EXPECT_TRUE(Printer().runSetupDialog());
    layOutChart(report, 10);
    report.Quit();
    EXPECT_TRUE(spooler.attributesOf(1)["job-printer-uri"].endsWith("/Attic"));
    must(Printer().SetPrinterIndex(-1));
    EXPECT_EQ(Printer().PrinterIndex(), 0);
    EXPECT_EQ(person.seen(), QStringList());
}

TEST_F(Spooler, GetsPaperOrientationCopiesAndTitle)
{
    report.Title = "Zelle ä";
    report.Copies = 3;
    report.PrintQuality = pqDRAFT;
    layOutChart(report, 10);
    report.Quit();
    auto job = spooler.attributesOf(1);
    EXPECT_EQ(job["job-name"], "Zelle ä");
    EXPECT_EQ(job["media"], "Letter");
    EXPECT_EQ(job["orientation-requested"], "landscape");
    EXPECT_EQ(job["copies"], "3");
    EXPECT_EQ(job["print-quality"], "draft");

    TMWPrintObject form;
    form.PrintDirect = true;
    form.Start();
    form.SetPaperSize(TBA2);
    form.WriteLine(1, 1, "Form");
    form.Quit();
    job = spooler.attributesOf(2);
    EXPECT_EQ(job["job-name"], "***");
    EXPECT_EQ(job["media"], "Custom.216x89mm");
    EXPECT_EQ(job["copies"], "1");
    EXPECT_THAT(Pdf(spooler.documentOf(2)).pageSize().height(), Near(89 / 25.4));
    EXPECT_EQ(person.seen(), QStringList());
}

TEST_F(Spooler, PrintsWhatTheDialogChose)
{
    const auto print = [&](std::function<void(QWidget &)> choose) {
        onceOpen("PrintDialog", choose);
        layOutTabbedReport(report);
        report.Quit();
    };
    report.ShowPrintDialog = true;
    print([](QWidget &dialog) { dialog.close(); });
    print(acceptDialog);
    EXPECT_EQ(Pdf(spooler.documentOf(1)).pageCount(), 3);

    print([](QWidget &dialog) {
        child<QRadioButton>(dialog, "printRange").setChecked(true);
        child<QSpinBox>(dialog, "from").setValue(2);
        child<QSpinBox>(dialog, "copies").setValue(4);
        acceptDialog(dialog);
    });
    const Pdf range(spooler.documentOf(2));
    ASSERT_EQ(range.pageCount(), 2);
    EXPECT_THAT(range.placeOf("Lab2").left(), Near(2));
    EXPECT_TRUE(range.text(1).endsWith("Page 2 of 3"));
    EXPECT_EQ(spooler.attributesOf(2)["copies"], "4");
    EXPECT_EQ(report.Copies, 4);

    print([](QWidget &dialog) {
        child<QRadioButton>(dialog, "pagesRadioButton").setChecked(true);
        child<QLineEdit>(dialog, "pagesLineEdit").setText("1,3");
        acceptDialog(dialog);
    });
    EXPECT_TRUE(Pdf(spooler.documentOf(3)).text(2).endsWith("Page 3 of 3"));

    onceOpen("PrinterSetupDialog", [](QWidget &dialog) {
        auto &printers = child<QComboBox>(dialog, "printers");
        printers.setCurrentIndex(printers.count() - 1);
        type(dialog, "filename", platform::nativePath(outputPath));
        acceptDialog(dialog);
    });
    EXPECT_TRUE(Printer().runSetupDialog());
    report.ShowPrintDialog = false;
    layOutTabbedReport(report);
    report.Quit();
    EXPECT_EQ(Pdf(outputPath).pageCount(), 3);
    EXPECT_FALSE(spooler.attributesOf(3).contains("page-ranges"));

    onceOpen("PrintDialog", [](QWidget &dialog) {
        EXPECT_FALSE(child<QRadioButton>(dialog, "printRange").isEnabled());
        dialog.close();
    });
    EXPECT_FALSE(Printer().runPrintDialog());
}

TEST_F(Spooler, TheDialogKeepsTheJobsPaperUnlessAnotherIsChosen)
{
    report.ShowPrintDialog = true;
    int job = 0;
    for (const auto &[paper, orientation] : {std::pair(PAPER_A4, poLandscape), {TBA2, poPortrait}}) {
        report.Start();
        report.SetPaperSize(paper);
        report.SetOrientation(orientation);
        onceOpen("PrintDialog", acceptDialog);
        report.Quit();
        const QSizeF size = Pdf(spooler.documentOf(++job)).pageSize();
        const QSizeF wanted = oriented(paperInches(paper), orientation);
        EXPECT_NEAR(size.width(), wanted.width(), 0.05);
        EXPECT_NEAR(size.height(), wanted.height(), 0.05);
    }

    report.Start();
    onceOpen("PrintDialog", [](QWidget &dialog) {
        QTimer::singleShot(0, [] { acceptDialog(*QApplication::activeModalWidget()); }); // shows Letter
        auto *buttons = dialog.findChild<QDialogButtonBox *>();
        child<QPushButton>(dialog, "properties").click();
        buttons->button(QDialogButtonBox::Ok)->click();
    });
    report.Quit();
    EXPECT_EQ(report.PaperSize(), PAPER_LETTER);
    EXPECT_EQ(spooler.attributesOf(++job)["media"], "Letter");

    must(Printer().SetPrinterIndex(2));
    Printer().setOutputFile(outputPath);
    report.SetPaperSize(TBA2);
    report.Start();
    onceOpen("PrintDialog", acceptDialog);
    report.Quit();
    EXPECT_THAT(Pdf(outputPath).pageSize().height(), Near(89 / 25.4));
}

TEST_F(Spooler, APrinterChosenInTheDialogBringsItsPaperUnlessOneWasSet)
{
    const auto paperOn = [](const QString &printer) {
        onceOpen("PrinterSetupDialog", [&](QWidget &dialog) {
            child<QComboBox>(dialog, "printers").setCurrentText(printer);
            acceptDialog(dialog);
        });
        EXPECT_TRUE(Printer().runSetupDialog());
        return must(Printer().settings()).pageSize().id();
    };
    PrinterSettings settings = must(Printer().settings());
    EXPECT_EQ(paperOn("Closed"), QPageSize::A4);
    must(Printer().setSettings(settings)); // as a report gives them back
    EXPECT_EQ(must(Printer().settings()).pageSize().id(), QPageSize::A4);
    EXPECT_EQ(paperOn("Print to File (PDF)"), QPageSize::A4);
    EXPECT_EQ(paperOn("Office"), QPageSize::Letter);

    settings = must(Printer().settings());
    PrinterSettings ofJob = settings;
    ofJob.setPaper(PAPER_LEGAL);
    must(Printer().setSettings(ofJob));
    EXPECT_EQ(paperOn("Print to File (PDF)"), QPageSize::Legal);
    must(Printer().setSettings(settings));
    EXPECT_EQ(must(Printer().settings()).pageSize().id(), QPageSize::Letter);

    settings.setPaper(PAPER_LETTER);
    must(Printer().setSettings(settings));
    EXPECT_EQ(paperOn("Closed"), QPageSize::Letter);

    QDir::home().mkdir(".cups");
    putFile(QDir::homePath() + "/.cups/lpoptions", "Dest Office media=A4\n"); // the user's own default
    EXPECT_EQ(spooler::defaultPaper("Office").id(), QPageSize::A4);
}

TEST_F(Spooler, ARefusalOrALostSpoolerIsToldAndLeavesThePreviewUsable)
{
    report.Preview = true;
    layOutTabbedReport(report);
    onceOpen("PreviewForm", [&](QWidget &preview) {
        const QImage before = report.pictureOfPage(2, {425, 550});
        must(Printer().SetPrinterIndex(0));
        click(preview, "btnPrint");
        must(Printer().SetPrinterIndex(1));
        click(preview, "btnPrint");
        EXPECT_FALSE(spooler.attributesOf(1).isEmpty());
        EXPECT_EQ(printing::spooler::submit({.queue = "Attic"}).error(),
                  "The printer \"Attic\" was not found. Is it switched on?");
        spooler.stop();
        click(preview, "btnPrint");
        EXPECT_EQ(report.pictureOfPage(2, {425, 550}), before);
        click(preview, "btnClose");
    });
    report.Quit();
    ASSERT_EQ(person.seen().size(), 2);
    EXPECT_THAT(person.seen()[0].toStdString(), testing::MatchesRegex("Error: .*Closed.*"));
    EXPECT_EQ(person.seen()[1], "Error: The print spooler does not answer.");
}

TEST_F(Spooler, ListensForPrintersOfTheNetworkWhileThePollsGoOn)
{
    listenedOnUi = listenedElsewhere = 0;
    must(Printer().SetPrinterIndex(2)); // the PDF file
    spooler.makeTemporaryQueue("Attic");
    std::optional<PrivateSpooler> later;
    for (const QString printer : {"Attic", "Office"}) {
        onceOpen("PrintDialog", [&](QWidget &dialog) {
            if (!later)
                later.emplace(); // "Attic" leaves the network
            child<QComboBox>(dialog, "printers").setCurrentText(printer);
            acceptDialog(dialog);
        });
        EXPECT_TRUE(Printer().runPrintDialog());
        EXPECT_EQ(Printer().Printers()[Printer().PrinterIndex()], printer);
    }
    EXPECT_GT(listenedElsewhere, 0);

    networkHangs = true;
    onceOpen("PrintDialog", [](QWidget &dialog) {
        EXPECT_EQ(child<QComboBox>(dialog, "printers").currentText(), "Office");
        EXPECT_EQ(QPrinterInfo::defaultPrinterName(), "Office");
        acceptDialog(dialog);
    });
    EXPECT_TRUE(Printer().runPrintDialog());
    EXPECT_EQ(Printer().Printers()[Printer().PrinterIndex()], "Office");
    networkHangs = false;
    networkHangs.notify_all();
    EXPECT_EQ(listenedOnUi, 0);
}

TEST_F(Spooler, APrinterOfTheNetworkStaysChosenWhereItDoesNotAnswer)
{
    spooler.makeTemporaryQueue("Attic");
    QStringList shown;
    const auto print = [&](const auto &choose) {
        onceOpen("PrintDialog", [&](QWidget &dialog) {
            auto &printers = child<QComboBox>(dialog, "printers");
            choose(printers);
            shown << printers.currentText();
            acceptDialog(dialog);
        });
        EXPECT_TRUE(Printer().runPrintDialog());
    };
    print([](QComboBox &printers) { printers.setCurrentText("Attic"); });
    const PrivateSpooler later; // without "Attic"
    print([](QComboBox &) {});
    EXPECT_EQ(shown, QStringList({"Attic", "Attic"}));
}

// It takes connections and says nothing.
TEST_F(Spooler, ThatIsAwayHoldsUpNoPolls)
{
    using namespace std::chrono_literals;
    using Clock = std::chrono::steady_clock;
    std::optional server = *platform::Socket::open(platform::Socket::Kind::Tcp);
    ASSERT_TRUE(server->listen({.address = 0x7F000001}, 50));
    const QStringList listed = Printer().Printers();
    spooler.stop();
    const QByteArray address = platform::endpointText(*server->localEndpoint()).toLatin1();
    qputenv("CUPS_SERVER", address);
    cupsSetServer(address.constData());

    std::atomic polled = Clock::now();
    platform::setWhileAsking([&] { polled = Clock::now(); }); // as the tester polls its boards
    const QScopeGuard noPolls([] { platform::setWhileAsking({}); });
    std::atomic isHeldUp = false;
    const std::jthread watch([&](const std::stop_token &stop) {
        while (!stop.stop_requested() && !isHeldUp) {
            std::this_thread::sleep_for(50ms);
            isHeldUp = Clock::now() - polled.load() > 4s;
        }
        server.reset(); // or it would last for minutes
    });
    QStringList offered;
    onceOpen("PrintDialog", [&](QWidget &dialog) {
        offered << child<QComboBox>(dialog, "printers").currentText();
        dialog.close();
    });
    Printer().runPrintDialog(0, nullptr);
    EXPECT_FALSE(isHeldUp);
    EXPECT_EQ(offered.size(), 1);
    EXPECT_EQ(Printer().Printers(), listed);
}

TEST_F(Spooler, PrintsNothingThatItTakesTooLate)
{
    must(Printer().BeginDoc());
    Printer().NewPage();
    spooler.setSilent(true);
    EXPECT_THAT(Printer().EndDoc().error().toStdString(), testing::HasSubstr("print again"));
    spooler.setSilent(false);
    EXPECT_TRUE(eventually([&] { return spooler.attributesOf(1)["job-state"] == "canceled"; }));
    EXPECT_FALSE(QFile::exists(spooler.documentOf(1)));
}

TEST_F(Spooler, EveryLabelOfASheetScansAsTheTextUnderIt)
{
    report.Preview = true;
    int job = 0;
    for (const bool asQr : {false, true}) {
        layOutLabels(report, asQr);
        onceOpen("PreviewForm", [&](QWidget &preview) {
            keepPicture(preview.grab().toImage(), asQr ? "qrlabelspreview" : "labelspreview");
            click(preview, "btnPrint");
            click(preview, "btnClose");
        });
        report.Quit();
        const Pdf pdf(spooler.documentOf(++job));
        EXPECT_EQ(pdf.pageSize(), QSizeF(8.5, 11));
        constexpr int dots = 300;
        const QImage sheet = pdf.picture(1, dots);
        keepPicture(pdf.picture(1, 100), asQr ? "qrlabels" : "labels");
        QList<QImage> cuts;
        QStringList serials;
        for (int index = 0; index < 30; ++index) {
            const QRectF label = labelAt(index);
            cuts << sheet.copy(QTransform::fromScale(dots, dots).mapRect(label).toRect());
            serials << serialOf(index);
            EXPECT_TRUE(label.contains(pdf.placeOf(serials.last())));
        }
        EXPECT_EQ(scanner::zbar(cuts), serials.join('\n').toLatin1());
        EXPECT_EQ(scanner::zxing(cuts), serials.join("").toLatin1());
        // The printer's gutter moves neither the symbol nor its text.
        const QRectF text = pdf.placeOf(serialOf(0));
        EXPECT_THAT(text.left(), Near(0.46));
        EXPECT_EQ(sheet.pixelColor(int(text.left() * dots) + 2, int(0.62 * dots)),
                  asQr ? Qt::white : Qt::black);
    }
}
