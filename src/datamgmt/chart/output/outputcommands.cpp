#include "datamgmt/chart/output/outputcommands.h"

#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/frame/printedpage.h"
#include "printing/printer/printer.h"

namespace datamgmt {
namespace {

void printThis(ChartWindow &window)
{
    if (!window.shell().printer().runPrintDialog(1, &window))
        return;
    window.whenComplete(
        [&window] { printPage([&](QPainter &painter, QSize page) { window.paintOnPage(painter, page); }); });
}

} // namespace

void addPrintItems(ChartWindow &window, QMenu *menu)
{
    window.addItem(
        menu, "Print2", "Print &this chart", [&window] { printThis(window); }, "Ctrl+Alt+P");
}

} // namespace datamgmt
