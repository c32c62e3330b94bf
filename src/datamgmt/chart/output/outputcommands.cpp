#include "datamgmt/chart/output/outputcommands.h"

#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/frame/printedpage.h"
#include "printing/printer/printer.h"

namespace datamgmt {
namespace {

// As wide as the page, in the proportions of the window.
void printThis(ChartWindow &window)
{
    if (!printing::Printer().runPrintDialog(1, &window))
        return;
    window.whenComplete([&window] {
        printPage([&](QPainter &painter, QSize page) {
            window.paint(painter, {{}, window.size().scaled(page, Qt::KeepAspectRatio)});
        });
    });
}

} // namespace

void addPrintItems(ChartWindow &window, QMenu *menu)
{
    window.addItem(
        menu, "Print2", "Print &this chart", [&window] { printThis(window); }, "Ctrl+Alt+P");
}

} // namespace datamgmt
