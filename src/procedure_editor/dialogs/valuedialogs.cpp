#include "procedure_editor/dialogs/valuedialogs.h"

#include "procedure_editor/dialogs/pictures.h"
#include "procedure_editor/dialogs/refuse.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

using namespace widgets;

namespace editor {
namespace {

QWidget *labelled(const QString &caption, QLineEdit *field)
{
    return column({stretch, label(field->objectName() + "Label", caption), field});
}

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
        fields[index]->parentWidget()->setVisible(input.boxes[index].shown);
    }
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
        const auto fault = typed.firstFault();
        return !fault || refuse(fields[fault->field], fault->text);
    });
    dialog.findChild<QPushButton *>("CancelBtn")->setFocus();
    if (!runModal(dialog))
        return false;
    input = typed;
    return true;
}

bool editCellBalance(QWidget *parent, CellBalance &balance)
{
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
    const bool accepted = runModal(dialog);
    lastTyped = volts->text();
    if (accepted)
        voltsPerSecond = lastTyped;
    return accepted;
}

} // namespace editor
