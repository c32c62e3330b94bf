/*
 * Asks for the records to print as typed text and remembers the last accepted range, which ask()
 * returns again when the dialog is closed without OK.
 */
#pragma once

#include "formats/typedlist.h"
#include "viewer/windows/boxes.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

namespace viewer {

class TPrintRangeForm : public widgets::Dialog
{
public:
    explicit TPrintRangeForm(QWidget *parent) : Dialog("PrintRangeForm", "Print Range", parent)
    {
        add(widgets::label("Label1", "Enter Record Range to Print"));
        PrintRangeEdit = add(widgets::textField("PrintRangeEdit", "All"));
        setEnterButton(addButton(
            "OkBtn", "&OK", [this] { OkBtnClick(); }, QDialogButtonBox::AcceptRole));
    }

    // Closed without OK, it gives the range of the last time.
    QString ask()
    {
        PrintRangeEdit->selectAll();
        PrintRangeEdit->setFocus();
        // Before the first OK the remembered text is empty, not the "All" that the field shows.
        if (widgets::runModal(*this))
            PrintRangeStr = PrintRangeEdit->text();
        return PrintRangeStr;
    }

private:
    // Accepts only a list that passes the check; otherwise the dialog stays open for correction.
    void OkBtnClick()
    {
        if (orComplain(formats::checkTypedList(PrintRangeEdit->text(), formats::Listed::Records)))
            accept();
    }

    QLineEdit *PrintRangeEdit;
    QString PrintRangeStr;
};

} // namespace viewer
