#include "labels/trayloader/windows/printlabelsform.h"

#include "labels/sheets/labelrun.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/time/datetime.h"

namespace trayloader {

TPrintLabelsForm::TPrintLabelsForm(QWidget *parent)
    : Dialog("PrintLabelsForm", "Trevik Print Barcode Labels", parent)
{
    auto *sheet = add(new labels::SheetFields);
    addButton("PrintTrayBtn", "Print Tray labels", [this, sheet] {
        using namespace labels;
        PrintBarcodeLabels(newSerialLabels(platform::now(), sheet->labelCount(), trayEnding), sheet->sheet(),
                           this);
    });
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

} // namespace trayloader
