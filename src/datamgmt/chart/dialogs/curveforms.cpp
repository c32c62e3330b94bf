/*
 * Builds the dialogs for settings that only some curves have: the auxiliary input and its wiring,
 * the smallest step, and the lines into which a curve is split. Each fills its controls from the
 * curve and writes back only in its OK handler, so Cancel changes nothing. The handlers keep a
 * reference to the curve, which must outlive the dialog. They don't check whether the chosen input
 * suits; that is left to the caller.
 */
#include "datamgmt/chart/dialogs/curveforms.h"

#include "platform/texts/numbers.h"
#include "widgets/fields/colorbutton.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

#include <QGridLayout>

namespace datamgmt {

using namespace widgets;

namespace {

RadioGroup *wiringGroup(const TCurveSettings &curve)
{
    // The place in this list is the number stored in AuxMType, from 0 for "Vref-Vanode" to 3 for
    // "Vcathode-Vref". Another order would change the meaning of stored settings.
    return new RadioGroup("AuxTypRadioGroup",
                          "Aux. as:", {"Vref-Vanode", "Vanode-Vref", "Vref-Vcathode", "Vcathode-Vref"},
                          curve.AuxMType);
}

// One of the lines into which a curve is split: a check mark, a legend and a colour.
struct PartFields {
    QCheckBox *isPlotted;
    QLineEdit *legend;
    ColorButton *color;

    void store(TCurvePart &part) const
    {
        // Replaces the whole part, so the values must stand in the order of TCurvePart's members,
        // and a member added there has to be carried over here.
        part = {isPlotted->isChecked(), legend->text(), printing::toColor(color->color())};
    }
};

struct PartNames {
    QString box, caption, edit, panel;
};

PartFields addPart(QGridLayout &grid, const PartNames &names, const TCurvePart &part)
{
    const PartFields fields{checkBox(names.box, names.caption, part.Plotted),
                            textField(names.edit, part.Legend),
                            new ColorButton(names.panel, printing::toQColor(part.CurveColor))};
    fields.legend->setMinimumWidth(40 * fields.legend->fontMetrics().averageCharWidth());
    // Read once, before anything is added, so that all three controls share a row. An empty
    // QGridLayout already counts one row, so the first part goes into row 1 and the next into row
    // 2.
    const int row = grid.rowCount();
    grid.addWidget(fields.isPlotted, row, 0);
    grid.addWidget(fields.legend, row, 1);
    grid.addWidget(fields.color, row, 2);
    return fields;
}

} // namespace

DerivativeForm::DerivativeForm(const Texts &texts, TCurveSettings &curve, int lastInput, QWidget *parent)
    : Dialog(texts.name, texts.title, parent)
{
    constexpr int digits = 3;
    auto *wiring = add(wiringGroup(curve));
    auto *form = add(new Form);
    auto *input = form->add("Aux. no.:", spinBox("AuxNumSpinEdit", 0, lastInput, curve.AuxNum));
    auto *step = form->add(texts.step, new NumberField(texts.stepField), texts.unit);
    step->setText(platform::localized(platform::formatGeneral(curve.MinStep, digits)));
    auto *parts = new QGridLayout;
    content()->addLayout(parts);
    // The curve needs at least three parts, as at() throws otherwise. Their order is fixed: cell,
    // anode, cathode.
    const std::array fields{
        addPart(*parts, {"TotPlotCheckBox", "Cell Plot", "TotEdit", "CellColorPanel"}, curve.parts.at(0)),
        addPart(*parts, {"AnPlotCheckBox", "Anode Plot", "AnEdit", "AnColorPanel"}, curve.parts.at(1)),
        addPart(*parts, {"CaPlotCheckBox", "Cathode Plot", "CaEdit", "CaColorPanel"}, curve.parts.at(2))};
    // The pointers are copied, since these locals are gone by the time OK is pressed. With no
    // wiring chosen the negative index becomes 0; cast directly, -1 would be stored as 255. A step
    // field without a value keeps the former step.
    addOkCancel([=, &curve] {
        curve.AuxMType = quint8(std::max(wiring->current(), 0));
        curve.AuxNum = quint16(input->value());
        curve.MinStep = float(step->value().value_or(curve.MinStep));
        for (size_t i = 0; i < fields.size(); ++i)
            fields[i].store(curve.parts[i]);
        return true;
    });
}

TRefSet2Form::TRefSet2Form(TCurveSettings &curve, int lastInput, QWidget *parent)
    : Dialog("RefSet2Form", "Reference Settings", parent)
{
    auto *wiring = add(wiringGroup(curve));
    auto *input = add(new Form)->add("Aux. no.:", spinBox("AuxNumSpinEdit", 0, lastInput, curve.AuxNum));
    addOkCancel([=, &curve] {
        curve.AuxMType = quint8(std::max(wiring->current(), 0));
        curve.AuxNum = quint16(input->value());
        return true;
    });
}

TSMBbitsForm::TSMBbitsForm(TCurveSettings &curve, const QString &field, QWidget *parent)
    : Dialog("SMBbitsForm", "Set SMB bits", parent)
{
    constexpr int hexadecimal = 16;
    add(readOnlyField("FieldEdit", field));
    auto *grid = new QGridLayout;
    content()->addLayout(grid);
    std::vector<PartFields> bits;
    for (const TCurvePart &part : curve.parts) {
        // The size before push_back() is the number of this bit. Part 10 gives "A", hence the
        // names "BitACB" and "EditA" and the caption "Bit A".
        const QString bit = QString::number(bits.size(), hexadecimal).toUpper();
        bits.push_back(
            addPart(*grid, {"Bit" + bit + "CB", "Bit " + bit, "Edit" + bit, "ColorBox" + bit}, part));
    }
    // Fields and parts are matched by index, so the curve must keep its number of parts while the
    // dialog is open.
    addOkCancel([bits, &curve] {
        for (size_t i = 0; i < bits.size(); ++i)
            bits[i].store(curve.parts[i]);
        return true;
    });
}

} // namespace datamgmt
