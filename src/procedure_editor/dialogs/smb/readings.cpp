/*
 * Lets the user edit an SMB end condition or the address of a voltage register in a modal dialog.
 * Both functions fill the fields from their reference argument and write to it only after OK,
 * returning whether they did. The kind of end, number or bit pattern, is fixed by the caller and
 * decides which fields are visible and checked.
 */
#include "procedure_editor/dialogs/refuse.h"
#include "procedure_editor/dialogs/smb/addressfields.h"
#include "procedure_editor/dialogs/smb/smbdialogs.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/windows/dialog.h"

#include <QRegularExpression>

using namespace widgets;

namespace editor {
namespace {

// The pattern must cover the whole text, not just a part of it.
bool matches(const QString &text, const char *pattern)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(text).hasMatch();
}

} // namespace

bool editSmbEnd(QWidget *parent, SmbEnd &end)
{
    Dialog dialog("frmSMBVal", "Enter SMB Values", parent);
    const QStringList instructions = {
        addressInstruction, "Select the Most Significant Byte (H) or Least Significant Byte (L), and",
        end.isPattern ? "enter the value as a bit pattern (use 1, 0, or X for Don't care)."
                      : "enter the value between 0 and 65535."};
    dialog.add(label("Instructions", instructions.join(u'\n')));
    auto *form = dialog.add(new Form);
    const AddressFields address(*form, {}, end.address);
    auto *number = form->add("Value", spinBox("ValueSpin", 0, 0xFFFF, end.number));
    auto *pattern = form->add("Value", textField("PatternEdit", end.pattern));
    auto *byte = dialog.add(new RadioGroup("Byte", {}, {"Most Significan Byte", "Least Significant Byte"},
                                           end.lowByte, Qt::Horizontal));
    // Both value rows exist, but only the one for this kind of end is shown. The hidden field
    // keeps what it was filled with, so its value is written back below.
    form->setRowVisible(end.isPattern ? static_cast<QWidget *>(number) : pattern, false);
    byte->setVisible(end.isPattern);
    // Unfinished input isn't marked while typing: "10x" stays normal, while "102" or a ninth
    // character turns red. OK demands all eight.
    QObject::connect(pattern, &QLineEdit::textChanged, pattern, [pattern](const QString &text) {
        pattern->setPalette({});
        if (!matches(text, "[01xX]{0,8}"))
            setColors(*pattern, Qt::red);
    });

    // Checks run from left to right and stop at the first refusal; a numeric end skips the
    // pattern.
    dialog.addOkCancel([&] {
        return address.checkChosen()
               && (!end.isPattern || matches(pattern->text(), "[01xX]{8}")
                   || refuse(pattern, "The bit pattern must have 8 characters, each of them 1, 0 or X."));
    });
    beginIn(end.isPattern ? static_cast<QWidget *>(pattern) : number);
    if (!runModal(dialog))
        return false;
    // The second button, with index 1, is the low byte.
    end = {address.address(), end.isPattern, number->value(), pattern->text(), byte->current() == 1};
    return true;
}

// OK takes the lists as they stand, without calling checkChosen.
bool editSmbVoltAddress(QWidget *parent, SmbAddress &address)
{
    Dialog dialog("frmSMBVolt", "Enter SMB Voltage Register", parent);
    dialog.add(label("Instructions", addressInstruction));
    const AddressFields fields(*dialog.add(new Form), {}, address);
    dialog.addOkCancel();
    if (!runModal(dialog))
        return false;
    address = fields.address();
    return true;
}

} // namespace editor
