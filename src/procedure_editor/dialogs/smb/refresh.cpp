/*
 * Edits an SMB refresh step: two messages, their timing, and the duration and report interval of
 * the step. MessageFields bundles the widgets of one message and is used for both the initial and
 * the periodic one. OK normalises and checks the fields in turn, and only an accepted dialog is
 * read back into the caller's structure. The object names of the widgets also serve to put the
 * focus on the field that belongs to the clicked cell.
 */
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/dialogs/refuse.h"
#include "procedure_editor/dialogs/smb/addressfields.h"
#include "procedure_editor/dialogs/smb/smbdialogs.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/windows/dialog.h"

using namespace widgets;

namespace editor {
namespace {

struct MessageFields {
    MessageFields(const QString &name, const SmbRefresh::Message &message)
        : address(*form, name, message.address),
          bytes(form->add("Value", textField(name + "Value", message.bytes))),
          i2cOption(checkBox(name + "I2C", "I2C Option", message.i2cOption))
    {}

    // Writes the normalised list back into the field, so message() returns that form after a
    // successful check. Only the widget changes, which is why the method can be const.
    bool normalise() const
    {
        const auto list = normalisedByteList(bytes->text());
        if (list)
            bytes->setText(*list);
        return list || refuse(bytes, "Invalid entry");
    }

    SmbRefresh::Message message() const { return {address.address(), bytes->text(), i2cOption->isChecked()}; }

    // Must stay declared before address and bytes: members are initialised in this order, and both
    // add their rows to the form. The I2C box isn't added here, so that the caller can put it
    // below further rows.
    Form *form = new Form;
    AddressFields address;
    QLineEdit *bytes;
    QCheckBox *i2cOption;
};

// Text that can't be read as a time counts as 0 seconds and gets the refusal for short times. The
// limit itself passes: with a limit of 10, 10 seconds are accepted and 9 refused.
bool checkAtLeast(QLineEdit *field, double seconds, const QString &refusal)
{
    if (TimeTextToSeconds(field->text()).value_or(0) < seconds)
        return refuse(field, refusal);
    return IsValidTimeText(field->text()) || refuse(field, "Invalid entry");
}

// Where the value of a clicked cell is entered.
const char *fieldOf(CellPlace clicked)
{
    // Indexed by the slot of the clicked cell, counted from 0, so slot 6 leads to PeriodicValue.
    // The entries must equal the object names given to the widgets in editSmbRefresh and
    // MessageFields.
    constexpr std::array ends = {"Duration",         "InitRegister",  "InitValue",   "Validate", "InitI2C",
                                 "PeriodicRegister", "PeriodicValue", "PeriodicI2C", "Period",   "FirstSend"};
    // Tested first because the test for the end columns below has no upper limit. Earlier columns,
    // and slots past the list, yield null and leave the focus alone.
    if (clicked.column >= Column::ReportType)
        return "ReportInterval";
    return clicked.column >= Column::EndType && clicked.slot < std::ssize(ends) ? ends[size_t(clicked.slot)]
                                                                                : nullptr;
}

} // namespace

bool editSmbRefresh(QWidget *parent, SmbRefresh &refresh, CellPlace clicked)
{
    Dialog dialog("SMBRefreshForm", "SMB Refresh", parent);
    auto *action = dialog.add(
        new RadioGroup("Action", "Action", {"Activate", "Deactivate"}, refresh.deactivate, Qt::Horizontal));

    const MessageFields initial("Init", refresh.initial), periodic("Periodic", refresh.periodic);
    auto *validate = initial.form->add({}, checkBox("Validate", "Validate", refresh.validate));
    auto *ignoreLast =
        initial.form->add({}, checkBox("IgnoreLast", "Ignore Last Byte", refresh.ignoreLastByte));
    // The signal comes only when the box changes, so the first state has to be set by hand. Hiding
    // the box doesn't untick it; its state is still stored after OK.
    ignoreLast->setVisible(refresh.validate);
    QObject::connect(validate, &QCheckBox::toggled, ignoreLast, &QWidget::setVisible);
    initial.form->add({}, initial.i2cOption);
    auto *period = periodic.form->add("Period (s)", spinBox("Period", 60, 600, refresh.period));
    auto *firstSend = periodic.form->add("First send (s)", spinBox("FirstSend", 1, 60, refresh.firstSend));
    periodic.form->add({}, periodic.i2cOption);
    dialog.add(row({group("Initial message", initial.form), group("Periodic message", periodic.form)}));

    auto *step = new Form;
    auto *duration = step->add("Duration", textField("Duration", refresh.duration));
    auto *interval = step->add("Report interval", textField("ReportInterval", refresh.reportInterval));
    dialog.add(group("Step", step));

    // Stops at the first field that is refused, which then has the focus. Byte lists normalised
    // before that keep their new text.
    dialog.addOkCancel([&] {
        return initial.normalise() && periodic.normalise()
               && checkAtLeast(duration, 10, "Invalid entry. Must be longer than 10 seconds.")
               && checkAtLeast(interval, 1, "Invalid entry. Must be longer than one second.");
    });
    // Comes after all fields have been added, since the search by name finds only widgets already
    // in the dialog.
    if (const char *name = fieldOf(clicked))
        beginIn(dialog.findChild<QWidget *>(name));
    if (!runModal(dialog))
        return false;
    // The whole structure is replaced at once, with the byte lists as normalised by the check on
    // OK.
    refresh = {.deactivate = action->current() == 1,
               .initial = initial.message(),
               .periodic = periodic.message(),
               .validate = validate->isChecked(),
               .ignoreLastByte = ignoreLast->isChecked(),
               .period = period->value(),
               .firstSend = firstSend->value(),
               .duration = duration->text(),
               .reportInterval = interval->text()};
    return true;
}

} // namespace editor
