/*
 * Adds the menu items that print a chart, save it as a picture or export its data, and carries out
 * the first two. Both ask the user first and then hand the drawing to the window's whenComplete(),
 * so cancelling a dialog leaves nothing waiting.
 */
#include "datamgmt/chart/output/outputcommands.h"

#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/chart/output/exports/exportcommand.h"
#include "datamgmt/chart/output/pictures/pictures.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/savename.h"
#include "printing/printer/printer.h"

namespace datamgmt {
namespace {

void printThis(ChartWindow &window)
{
    if (!window.shell().printer().runPrintDialog(1, &window))
        return;
    window.whenComplete("Printing", [&window] {
        printPage({}, [&](QPainter &painter, QSize page) { window.paintOnPage(painter, page); });
    });
}

void saveAsPicture(ChartWindow &window)
{
    // Receives the index of the chosen filter, which savePicture() takes as the kind. Both sides
    // therefore rely on the order of pictureFilters().
    int kind = 0;
    const std::optional<QString> path =
        chooseNameToSave(&window, {.title = "Save this chart as Image",
                                   .start = window.shell().GeneralSettings.ChartsPath,
                                   .filters = pictureFilters(),
                                   .endsAsFilter = true,
                                   .filterIndex = &kind});
    if (!path)
        return;
    // The path and kind are captured by value, since this function may have returned when the
    // drawing is done. The window is held by reference and must still exist then.
    window.whenComplete("The picture", [&window, path = *path, kind] {
        // The chart fills the whole picture, which is as large in pixels as the window is now.
        const auto draw = [&](QPainter &painter, QSize size) { window.paint(painter, {{}, size}, size); };
        orComplain(savePicture(path, kind, draw, window.size()));
    });
}

} // namespace

void addSavingItems(ChartWindow &window, QMenu *menu)
{
    window.addItem(menu, "SavethischartasMetafile1", "Save this chart as &Image",
                   [&window] { saveAsPicture(window); });
    window.addItem(menu, "ExportthischartasData1", "Export this chart as Data ",
                   [&window] { exportData(window); });
}

void addPrintItems(ChartWindow &window, QMenu *menu)
{
    window.addItem(
        menu, "Print2", "Print &this chart", [&window] { printThis(window); }, "Ctrl+Alt+P");
}

} // namespace datamgmt
