/*
 * Shows the dialogs for an auxiliary input, a cell balance and a scan rate. The first two gather
 * their fields into a working object when OK is pressed, ask it for its first fault and point to
 * the field concerned; the scan rate passes no check to its OK button. The caller's value is
 * assigned only after the dialog was accepted, so Cancel leaves it alone.
 */
#include "procedure_editor/dialogs/valuedialogs.h"

#include "procedure_editor/dialogs/pictures.h"
#include "procedure_editor/dialogs/refuse.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

#include <QKeyEvent>

using namespace widgets;

namespace editor {
namespace {

// The stretch on top pushes caption and field down, so fields side by side stand level even if one
// caption has three lines and another has one. The field needs its object name beforehand, as the
// label's name is made from it.
QWidget *labelled(const QString &caption, QLineEdit *field)
{
    return column({stretch, label(field->objectName() + "Label", caption), field});
}

// Where the value of a clicked cell is entered; none for the number of cells.
std::optional<size_t> fieldOf(CellPlace clicked)
{
    // The limit columns count from Voltage and stop before TimeOut, the columns behind them count
    // from TimeOut and stop before FieldCount. Slot 1 of the limits thus gives the field after
    // Voltage, and a slot past the end of its group gives none.
    const auto ifBefore = [&](int end, int first) {
        const int field = first + clicked.slot;
        return field < end ? std::optional(size_t(field)) : std::nullopt;
    };
    if (clicked.column <= Column::ModeValue)
        return {};
    return clicked.column <= Column::LimitValue ? ifBefore(CellBalance::TimeOut, CellBalance::Voltage)
                                                : ifBefore(CellBalance::FieldCount, CellBalance::TimeOut);
}

// What is typed while the button has the focus is meant for the value.
class TypedOnButton final : public QObject
{
public:
    // The button owns the filter, so both go together. The value field is held by reference and
    // must live as long as the button.
    TypedOnButton(QPushButton &button, QLineEdit &value) : QObject(&button), m_value(value) {}

    bool eventFilter(QObject *, QEvent *event) override
    {
        const QString text = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->text() : "";
        // Space stays with the button, which it presses, and so do keys without a printable text,
        // such as Tab, Enter or the arrows.
        if (text.isEmpty() || !text.front().isPrint() || text.front().isSpace())
            return false;
        // The event that arrived here is sent on to the field, so the first character is not lost.
        // Returning true keeps the button from handling it as well.
        beginIn(&m_value);
        QCoreApplication::sendEvent(&m_value, event);
        return true;
    }

private:
    QLineEdit &m_value;
};

} // namespace

bool editAuxInput(QWidget *parent, AuxInput &input)
{
    Dialog dialog("DtAuxFrm", input.caption, parent);
    QLabel *hint = dialog.add(label("Hint", input.hint));
    hint->setWordWrap(true);
    hint->setMinimumHeight(3 * hint->fontMetrics().lineSpacing());
    const std::array fields = {textField("InputEdit"), textField("ValueEdit"), textField("TimeEdit")};
    dialog.add(
        row({labelled("Relative\nAuxiliary\nInput", fields[AuxInput::Input]),
             labelled(input.valueLabel, fields[AuxInput::Value]), labelled("dt", fields[AuxInput::Time])}));
    for (size_t index = 0; index < fields.size(); ++index) {
        fields[index]->setText(input.boxes[index].text);
        // The parent is the column made by labelled, so the caption disappears together with its
        // field.
        fields[index]->parentWidget()->setVisible(input.boxes[index].shown);
    }
    // The hint is the context of the connection, which therefore ends with the label although qApp
    // lives on. When the focus is on no field, or has left the application, the general hint comes
    // back.
    QObject::connect(qApp, &QApplication::focusChanged, hint, [hint, fields, input](QWidget *, QWidget *now) {
        const auto field = std::ranges::find(fields, now);
        hint->setText(field == fields.end() ? input.hint : input.boxes[size_t(field - fields.begin())].hint);
    });
    if (derivativeOpers.contains(input.oper))
        dialog.add(derivativePicture(input.oper), 1);

    AuxInput typed = input;
    dialog.addOkCancel([&] {
        for (size_t index = 0; index < fields.size(); ++index)
            typed.boxes[index].text = fields[index]->text();
        // The fault's field number indexes the array of fields, whose order must therefore be that
        // of AuxInput::Input, Value and Time.
        const auto fault = typed.firstFault();
        return !fault || refuse(fields[fault->field], fault->text);
    });
    // With the focus on Cancel no field is active, so the general hint is what the user reads
    // first. The filter still lets a value be typed at once.
    auto *cancel = dialog.findChild<QPushButton *>("CancelBtn");
    cancel->setFocus();
    cancel->installEventFilter(new TypedOnButton(*cancel, *fields[AuxInput::Value]));
    if (!runModal(dialog))
        return false;
    input = typed;
    return true;
}

bool editCellBalance(QWidget *parent, CellBalance &balance, CellPlace clicked)
{
    // The position of a row is also the index into balance.texts, the field number of a fault and
    // the result of fieldOf, so the rows must keep the order of CellBalance's fields.
    constexpr std::pair<const char *, const char *> rows[CellBalance::FieldCount] = {
        {"Voltage", "Voltage (V)"},    {"Current", "Current (A)"},    {"TimeOut", "Time out"},
        {"SampleTime", "Sample time"}, {"FinishTime", "Finish time"}, {"Tolerance", "Tolerance (V)"}};
    Dialog dialog("CellBalanceForm", "Cell Balance", parent);
    auto *form = dialog.add(new Form);
    auto *cells = form->add("Number of cells", spinBox("Cells", 1, 48, balance.cells));
    std::vector<QLineEdit *> fields;
    for (const auto &[name, caption] : rows)
        fields.push_back(form->add(caption, textField(name, balance.texts[fields.size()])));

    CellBalance typed;
    dialog.addOkCancel([&] {
        typed.cells = cells->value();
        std::ranges::transform(fields, typed.texts.begin(), &QLineEdit::text);
        const auto fault = typed.firstFault();
        return !fault || refuse(fields[fault->field], fault->text);
    });
    const auto clickedField = fieldOf(clicked);
    // Without a field for the clicked cell, entry begins in the number of cells. The cast gives
    // both branches of the conditional one type.
    beginIn(clickedField ? static_cast<QWidget *>(fields[*clickedField]) : cells);
    if (!runModal(dialog))
        return false;
    balance = typed;
    return true;
}

bool editScanRate(QWidget *parent, QString &voltsPerSecond)
{
    static QString lastTyped;
    Dialog dialog("frmModeValue", "Mode Value", parent);
    dialog.add(label("Instructions", "Enter the Scan rate in Volts per Second,\n"
                                     "with a minus if the voltage is to fall, such as -0.01.\n"
                                     "Minimum Scan Rate is 0.00001 V per Second (10 uV/Sec)\n"
                                     "Maximum Scan Rate is 1 V per Second (1V/Sec)"));
    QLineEdit *volts = textField("VoltsEdit", voltsPerSecond.isEmpty() ? lastTyped : voltsPerSecond);
    QLineEdit *seconds = textField("SecondsEdit", "1");
    seconds->setEnabled(false);
    dialog.add(row({labelled("Volts (V)", volts), column({stretch, label("Per", "per")}),
                    labelled("Seconds (sec)", seconds)}));
    dialog.addOkCancel();
    beginIn(volts);
    const bool accepted = runModal(dialog);
    // Remembered after Cancel too, for as long as the program runs, so a text that was given up is
    // offered again when the next cell is empty.
    lastTyped = volts->text();
    if (accepted)
        voltsPerSecond = lastTyped;
    return accepted;
}

} // namespace editor
