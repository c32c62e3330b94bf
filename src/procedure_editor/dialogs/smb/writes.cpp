/*
 * Builds the two modal dialogs that edit an SMB write kept as text: one writes a variable, the
 * other a list of bytes. Each entry function parses the text into a struct, fills the controls
 * from it and, only after OK, turns the controls back into text, so a cancelled dialog leaves the
 * caller's string as it was. The helpers for the variable names, the moment and the I2C option
 * serve both dialogs, which keeps their wording and their index conventions alike.
 */
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/dialogs/pictures.h"
#include "procedure_editor/dialogs/refuse.h"
#include "procedure_editor/dialogs/smb/addressfields.h"
#include "procedure_editor/dialogs/smb/smbdialogs.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

using namespace widgets;

namespace editor {
namespace {

constexpr char smb4Only[] = "SMB4 Only";

// The names run from VAR1 without a gap, so the index of a name in the list is its number minus
// one. editSetSmb relies on that in both directions.
QStringList variables()
{
    QStringList names;
    for (int number = 1; number <= (isNextGeneration() ? 50 : 15); ++number)
        names << "VAR" + QString::number(number);
    return names;
}

// The flag doubles as the index of the selected choice: false is 0, the start, and true is 1, the
// end. Both dialogs read it back as current() == 1, so the two captions must keep their order.
RadioGroup *momentGroup(bool atEnd)
{
    return new RadioGroup("SetAt", "Set at", {"Start of step", "End of step"}, atEnd);
}

QCheckBox *writeOptionBox(bool checked)
{
    QCheckBox *box = checkBox("I2CWrite", "I2C write option", checked);
    box->setToolTip(smb4Only);
    return box;
}

// Table edits go straight into the form's own copy of the bytes, while the other controls are read
// only when write() puts the result together.
class TSetSMBExtForm final : public Dialog
{
public:
    TSetSMBExtForm(QWidget *parent, const SetSmbExt &write)
        : Dialog("SetSMBExtForm", "Set SMB Extended", parent),
          m_bytes(write.bytes),
          m_form(add(new Form)),
          m_address(*m_form, {}, write.address)
    {
        setToolTip(smb4Only);
        // Makes room for the largest count at once. Each row that the spin box allows then has an
        // element behind it, and lowering the count and raising it again brings back what was
        // typed.
        m_bytes.resize(SetSmbExt::mostBytes);
        m_count = m_form->add("Number of bytes",
                              spinBox("ByteCount", 1, SetSmbExt::mostBytes, int(write.bytes.size())));
        m_sameAddress = checkBox("SameAddress", "Same address write", write.sameAddress);
        m_sameAddress->setToolTip(
            "If checked all bytes will be written to the SMB address. If unchecked the one "
            "byte will be written per address.");
        m_i2cWrite = writeOptionBox(write.i2cWrite);
        m_moment = momentGroup(write.atEnd);
        add(row({column({m_sameAddress, m_i2cWrite}), m_moment}));
        addByteTable();
        addButton(
            "InfoBtn", "Info", [this] { showInfo(); }, QDialogButtonBox::HelpRole);
        // The bytes are checked only once the address has passed, so checkBytes does not complain
        // while the address is still missing.
        addOkCancel([this] { return m_address.checkChosen() && checkBytes(); });
    }

    // Only the bytes within the count are returned: with a count of 3, elements 0 to 2 go out and
    // texts left in later ones are dropped. The values are positional and must follow the field
    // order of SetSmbExt.
    SetSmbExt write() const
    {
        return {m_moment->current() == 1,
                m_address.address(),
                m_sameAddress->isChecked(),
                {m_bytes.begin(), m_bytes.begin() + m_count->value()},
                m_i2cWrite->isChecked()};
    }

private:
    // Must match the order of the columns given to the TableModel, as checkBytes uses it to find
    // the cell to go to.
    enum { IndexColumn, ValueColumn, HalfColumn };

    // The member pointer chooses which text of a byte the column reads and writes. Each text is
    // stored as it comes, so an empty one is noticed only on OK.
    widgets::Column listColumn(const QString &title, QString SetSmbExt::Byte::*field,
                               const QStringList &items)
    {
        return {.title = title,
                .cell = [this, field](int row) { return m_bytes[size_t(row)].*field; },
                .store =
                    [this, field](int row, const QString &text) {
                        m_bytes[size_t(row)].*field = text;
                        return true;
                    },
                .choices = [items](int) { return items; },
                .widest = "VAR50 and more"};
    }

    void addByteTable()
    {
        auto *model =
            new TableModel({{.title = "Index", .cell = [](int row) { return QString::number(row + 1); }},
                            listColumn("Value", &SetSmbExt::Byte::value, variables() + hexByteTexts()),
                            listColumn("Hi/Lo byte", &SetSmbExt::Byte::half, {"High", "Low"})});
        // valueChanged is emitted only on a change, so the first number of rows has to be set by
        // hand.
        model->refresh(m_count->value());
        connect(m_count, &QSpinBox::valueChanged, model, &TableModel::refresh);
        m_table = add(tableView("ByteGrid", model), 1);
        m_table->horizontalHeader()->setStretchLastSection(true);
        m_table->setEditTriggers(QAbstractItemView::AllEditTriggers);
    }

    // Stops at the first incomplete row within the count and makes the empty cell current. A row
    // that lacks both texts leads to its value first.
    bool checkBytes()
    {
        for (int row = 0; row < m_count->value(); ++row) {
            const SetSmbExt::Byte &byte = m_bytes[size_t(row)];
            if (!byte.value.isEmpty() && !byte.half.isEmpty())
                continue;
            refuse(m_table, "You must enter a value.");
            m_table->setCurrentIndex(
                m_table->model()->index(row, byte.value.isEmpty() ? ValueColumn : HalfColumn));
            return false;
        }
        return true;
    }

    void showInfo()
    {
        Dialog info("SetSMBextInfoForm", windowTitle(), this);
        info.add(addressingPicture(), 1);
        // The lambda may hold the dialog by reference, as info lives on the stack until runModal
        // has returned.
        QPushButton *close = info.addButton("CloseBtn", "Close", [&] { info.accept(); });
        info.setEnterButton(close);
        info.setEscapeButton(close);
        runModal(info);
    }

    std::vector<SetSmbExt::Byte> m_bytes;
    // Must stay declared before m_address, which is built on this form: members are initialised in
    // the order of their declaration.
    Form *m_form;
    AddressFields m_address;
    QSpinBox *m_count;
    QCheckBox *m_sameAddress, *m_i2cWrite;
    RadioGroup *m_moment;
    QTableView *m_table;
};

} // namespace

bool editSetSmb(QWidget *parent, QString &ProcString)
{
    const SetSmb write = SetSmb::fromText(ProcString);
    Dialog dialog("SetSMBForm", "Set SMB value", parent);
    auto *form = dialog.add(new Form);
    const AddressFields address(*form, {}, write.address);
    const QStringList names = variables();
    // A number outside the list, such as 20 where the names end at VAR15, has no entry to select.
    // The list then starts at VAR1, and OK stores 1 in place of the old number. A number within it
    // makes the round trip: 7 selects index 6 and is read back as 7.
    const bool isOffered = write.variable >= 1 && write.variable <= names.size();
    auto *variable = form->add("Variable", choice("Variable", names, isOffered ? write.variable - 1 : 0));
    auto *width = new RadioGroup("Width", "Size", {"Word", "Byte"}, write.isByte);
    auto *order = new RadioGroup("Endian", "Byte order", {"Little Endian", "Big Endian"}, write.bigEndian);
    order->setToolTip("Little ENDIAN: Least significant byte before most significant byte. \n"
                      "Big ENDIAN: Most significant byte before least significant byte. \n"
                      "Little ENDIAN is default in smart batteries.");
    auto *moment = momentGroup(write.atEnd);
    dialog.add(row({width, order, moment}));
    auto *i2cWrite = dialog.add(writeOptionBox(write.i2cWrite));
    dialog.addOkCancel([&] { return address.checkChosen(); });
    if (!runModal(dialog))
        return false;
    ProcString = SetSmb{.atEnd = moment->current() == 1,
                        .address = address.address(),
                        .isByte = width->current() == 1,
                        .bigEndian = order->current() == 1,
                        .variable = variable->currentIndex() + 1,
                        .i2cWrite = i2cWrite->isChecked()}
                     .text();
    return true;
}

bool editSetSmbExt(QWidget *parent, QString &ProcString)
{
    TSetSMBExtForm dialog(parent, SetSmbExt::fromText(ProcString));
    if (!runModal(dialog))
        return false;
    ProcString = dialog.write().text();
    return true;
}

} // namespace editor
