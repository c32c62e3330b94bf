/*
 * Prints the child windows together and shows a preview of them. Both ways share paintAll:
 * PrintAll passes it to printPage, while PrintPreView lets it draw into an image. Print1Click and
 * PrintPreView hand their work to whenAllComplete instead of doing it directly.
 */
#include "datamgmt/frame/printedpage.h"
#include "datamgmt/shell/mainwindow.h"
#include "printing/printer/printer.h"
#include "widgets/windows/dialog.h"

namespace datamgmt {

void TMainForm::PrinterSetup1Click()
{
    if (printer().runSetupDialog(this))
        storePrinterSettings();
}

// As the windows lie in the main window, from back to front.
void TMainForm::paintAll(QPainter &painter, QSize page)
{
    for (ChildWindow *child : childWindows()) {
        if (!child->isMinimised())
            child->paintOnPage(painter, page);
    }
}

void TMainForm::Print1Click()
{
    // A cancelled dialog neither stores settings nor prints.
    if (!printer().runPrintDialog(1, this))
        return;
    storePrinterSettings();
    whenAllComplete("Printing", [this] { TMainForm::PrintAll(); });
}

bool TMainForm::PrintAll(const QString &title)
{
    return printPage(title, [this](QPainter &painter, QSize page) { paintAll(painter, page); });
}

void TMainForm::PrintPreView()
{
    whenAllComplete("The preview", [this] {
        // The largest size with the page's proportions within four fifths of the screen: a page of
        // 5000 x 7000 on 1920 x 1080 has to fit 1536 x 864 and becomes 617 x 864.
        const QSize page = QSize(printer().PageWidth(), printer().PageHeight())
                               .scaled(screen()->availableSize() * 4 / 5, Qt::KeepAspectRatio);
        // Drawn larger, or the thin lines would fall between the pixels.
        constexpr int finer = 3;
        QImage image(page * finer, QImage::Format_RGB32);
        // A new QImage has undefined pixels, which would show between the windows.
        image.fill(Qt::white);
        {
            // The block ends the painter before the image is read for scaling.
            QPainter painter(&image);
            paintAll(painter, image.size());
        }
        widgets::Dialog preview("PrintPreviewForm", "Print Preview", this);
        auto *label = preview.add(new QLabel);
        label->setObjectName("Image");
        label->setPixmap(
            QPixmap::fromImage(image.scaled(page, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)));
        preview.setEscapeButton(preview.addButton("CloseBtn", "&Close", [&] { preview.accept(); }));
        runModal(preview);
    });
}

} // namespace datamgmt
