#include "datamgmt/frame/printedpage.h"
#include "datamgmt/shell/mainwindow.h"
#include "printing/printer/printer.h"
#include "widgets/windows/dialog.h"

namespace datamgmt {

using printing::Printer;

void TMainForm::PrinterSetup1Click()
{
    if (Printer().runSetupDialog(this))
        storeSettings();
}

// As the windows lie in the main window, from back to front.
void TMainForm::paintAll(QPainter &painter, QSize page)
{
    const QSizeF room = clientSize();
    const double across = page.width() / room.width(), down = page.height() / room.height();
    for (ChildWindow *child : childWindows()) {
        const QRectF place = child->place();
        if (!child->isMinimised()) {
            child->paint(painter, QRectF(place.x() * across, place.y() * down, place.width() * across,
                                         place.height() * down)
                                      .toRect());
        }
    }
}

void TMainForm::Print1Click()
{
    if (!Printer().runPrintDialog(1, this))
        return;
    whenAllComplete(
        [this] { printPage([this](QPainter &painter, QSize page) { paintAll(painter, page); }); });
}

void TMainForm::PrintPreView()
{
    whenAllComplete([this] {
        constexpr int longestSide = 600;
        const QSize page = QSize(Printer().PageWidth(), Printer().PageHeight())
                               .scaled(longestSide, longestSide, Qt::KeepAspectRatio);
        QPixmap image(page);
        image.fill(Qt::white);
        {
            QPainter painter(&image);
            paintAll(painter, page);
        }
        widgets::Dialog preview("PrintPreviewForm", "Print Preview", this);
        auto *label = preview.add(new QLabel);
        label->setObjectName("Image");
        label->setPixmap(image);
        preview.setEscapeButton(preview.addButton("CloseBtn", "&Close", [&] { preview.accept(); }));
        runModal(preview);
    });
}

} // namespace datamgmt
