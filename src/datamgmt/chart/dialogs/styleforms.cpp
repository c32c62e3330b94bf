/*
 * Builds the small forms for grid, axis labels, legend, axis position and font. Each constructor
 * fills its fields from the object that it is given by reference and registers a function for OK
 * that writes the fields back. Until then the object is untouched, so it must live as long as the
 * form. The functions hold copies of the field pointers, because they run after the constructor
 * has returned.
 */
#include "datamgmt/chart/dialogs/styleforms.h"

#include "platform/texts/numbers.h"
#include "printing/canvas/typeface.h"
#include "widgets/fields/colorbutton.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

#include <QFontDatabase>

namespace datamgmt {

using namespace widgets;

TGridStyleForm::TGridStyleForm(TGridStyle &style, QWidget *parent)
    : Dialog("GridStyleForm", "Grid Style", parent)
{
    auto *visible = add(checkBox("VisCheckBox", "Visible", style.GridON));
    // The captions stand in the order of the TPenStyle values, since the number of the button is
    // cast to that type: 0 is Solid, 1 is Dash.
    auto *pen = add(new RadioGroup("StyleRadioGroup", "Style",
                                   {"Solid", "Dash", "Dot", "Dash Dot", "Dash Dot Dot"}, style.GridPenStyle));
    auto *form = add(new Form);
    auto *width = form->add("Width", spinBox("WidthSpinEdit", 1, 10, style.GridWidth));
    auto *color = form->add("Color", new ColorButton("ColorPanel", printing::toQColor(style.GridColor)));
    addOkCancel([=, &style] {
        // The whole style is replaced, so a new field of TGridStyle has to be added here to
        // survive OK. A negative button number, with nothing chosen, becomes 0.
        style = {.GridON = visible->isChecked(),
                 .GridColor = printing::toColor(color->color()),
                 .GridPenStyle = TPenStyle(std::max(pen->current(), 0)),
                 .GridWidth = width->value()};
        return true;
    });
}

TAxisFormatForm::TAxisFormatForm(TAxisSettings &axis, QWidget *parent)
    : Dialog("AxisFormatForm", "Axis Format", parent)
{
    auto *form = add(new Form);
    auto *numeric = form->add("Numeric format", textField("NumericEdit", axis.Format.Numeric));
    // Shown for information: the field is disabled and OK does not store it.
    form->add("DateTime format", textField("DateTimeEdit", axis.Format.DateTime))->setEnabled(false);
    auto *increment = form->add("Labels increment", new NumberField("IncrEdit", {}, axis.Increment));
    auto *isAutomatic = form->add({}, checkBox("AutIncrCheckBox", "Automatic increment", axis.AutIncr));
    auto *ticks = form->add("Minor ticks", spinBox("MinorTicksSpinEdit", 0, 100, axis.MinorTicks));
    // A text that gives no number is replaced by the increment the form was opened with as soon as
    // editing ends.
    connect(increment, &QLineEdit::editingFinished, this, [increment, former = axis.Increment] {
        if (!increment->value())
            increment->setValue(former);
    });
    addOkCancel([=, &axis] {
        // Only a changed text goes through typedMask, so an untouched format is kept exactly as it
        // was.
        if (numeric->text() != axis.Format.Numeric)
            axis.Format.Numeric = platform::typedMask(numeric->text());
        // If the field still holds no number, the axis keeps its increment.
        axis.Increment = increment->value().value_or(axis.Increment);
        axis.AutIncr = isAutomatic->isChecked();
        axis.MinorTicks = ticks->value();
        return true;
    });
}

TLegendSetForm::TLegendSetForm(TChartSettings &settings, QWidget *parent)
    : Dialog("LegendSetForm", "Legend settings", parent)
{
    constexpr int positionStep = 10; // %
    auto *visible = add(checkBox("VisibleCheckBox", "Visible", settings.LegendON));
    auto *align = add(new RadioGroup("AlignRadioGroup", "Alignment", {"Right", "Bottom", "Left", "Top"},
                                     settings.LegendAlign));
    auto *form = add(new Form);
    // The slider counts in steps of 10 %: a LegendPos of 40 stands at 4, and OK stores 4 * 10 =
    // 40.
    auto *position = form->add("Position", slider("PosTrackBar", 10, settings.LegendPos / positionStep));
    auto *isCustom =
        form->add({}, checkBox("LegendUseCusPosCheckBox", "Use custom position", settings.LegendUseCusPos));
    auto *rows = form->add("Max. rows", spinBox("MaxRowSpinEdit", 1, 50, settings.MaxRows));
    // toggled is sent only on a change, so the first state has to be set by hand.
    position->setDisabled(isCustom->isChecked());
    connect(isCustom, &QCheckBox::toggled, position, &QWidget::setDisabled);
    addOkCancel([=, &settings] {
        settings.LegendON = visible->isChecked();
        settings.LegendAlign = quint8(std::max(align->current(), 0));
        settings.LegendPos = position->value() * positionStep;
        settings.LegendUseCusPos = isCustom->isChecked();
        settings.MaxRows = rows->value();
        return true;
    });
}

TAxisPosForm::TAxisPosForm(int axis, int &position, QWidget *parent)
    : Dialog("AxisPosForm", "Axis position", parent)
{
    // Indexed by the axis number, so the order must follow the axis constants, and axis must lie
    // between 0 and 4.
    constexpr const char *names[] = {"Left-axis position", "Right-axis position",
                                     "Additional left-axis position", "Additional right-axis position",
                                     "Bottom-axis position"};
    auto *bar = slider("TrackBar", 20, position);
    add(group(names[axis], bar))->setObjectName("AxisPosGroupBox");
    // Moves the slider only, for example to 4 for the left axis; the position itself changes with
    // OK.
    addButton(
        "DefaultButton", "Default", [=] { bar->setValue(standardPositionOf(axis)); },
        QDialogButtonBox::ResetRole);
    addOkCancel([=, &position] {
        position = bar->value();
        return true;
    });
}

FontForm::FontForm(printing::TFont &font, QWidget *parent) : Dialog("FontForm", "Font", parent)
{
    QStringList families = QFontDatabase::families();
    // Without this, indexOf would give -1 for a font that isn't installed and OK would lose its
    // name. Put in front, it is found at index 0.
    if (!families.contains(font.Name))
        families.prepend(font.Name);
    auto *form = add(new Form);
    auto *name = form->add("Font", choice("NameBox", families, int(families.indexOf(font.Name))));
    auto *size = form->add("Size", spinBox("SizeEdit", 1, 200, font.Size));
    auto *color = form->add("Color", new ColorButton("ColorPanel", printing::toQColor(font.Color)));
    const std::array styles{checkBox("BoldBox", "Bold", font.Style & printing::fsBold),
                            checkBox("ItalicBox", "Italic", font.Style & printing::fsItalic),
                            checkBox("UnderlineBox", "Underline", font.Style & printing::fsUnderline),
                            checkBox("StrikeOutBox", "Strikeout", font.Style & printing::fsStrikeOut)};
    add(row({styles[0], styles[1], styles[2], styles[3]}));
    auto *sample = new QLabel("AaBb 0.123");
    sample->setAlignment(Qt::AlignCenter);
    // The width of the text is ignored and the height is fixed, so a big font doesn't make the
    // dialog grow.
    sample->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    sample->setFixedHeight(4 * fontMetrics().height());
    add(group("Sample", sample));

    // Used by both the sample and OK, so the font that is stored is the one that was shown.
    const auto chosen = [=] {
        printing::TFontStyles style = 0;
        // Box i sets bit i, so the order of the boxes must match the printing::fs bits. Bold and
        // Underline, boxes 0 and 2, give 1 | 4 = 5.
        for (size_t i = 0; i < styles.size(); ++i)
            style |= styles[i]->isChecked() << i;
        return printing::TFont{name->currentText(), size->value(), style, printing::toColor(color->color())};
    };
    const auto showSample = [=] {
        sample->setFont(toQFont(chosen()));
        setColors(*sample, color->color());
    };
    connect(name, &QComboBox::currentIndexChanged, this, showSample);
    connect(size, &QSpinBox::valueChanged, this, showSample);
    connect(color, &ColorButton::colorChosen, this, showSample);
    for (QCheckBox *style : styles)
        connect(style, &QCheckBox::toggled, this, showSample);
    // The signals come only with later changes, so the sample is drawn once here.
    showSample();
    addOkCancel([=, &font] {
        font = chosen();
        return true;
    });
}

} // namespace datamgmt
