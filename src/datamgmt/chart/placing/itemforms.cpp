/*
 * Builds the two dialogs for what the user places on a chart: a text, with its axis and font, and
 * a line, with its axis and arrow. The fields start with the record's values, and the record
 * changes only in the OK handler. That handler holds a reference, so the record must outlive the
 * form.
 */
#include "datamgmt/chart/placing/itemforms.h"

#include "datamgmt/chart/dialogs/styleforms.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

namespace datamgmt {
namespace {

// The buttons stand in the order of the axis numbers. A number beyond the last, perhaps from a
// file, selects "Add. right".
widgets::RadioGroup *axisGroup(quint8 axis)
{
    return new widgets::RadioGroup("AxisRadioGroup", "Lock to axis",
                                   {"Left", "Right", "Add. left", "Add. right"},
                                   std::min<int>(axis, AddRightAxis));
}

} // namespace

TAnnotationForm::TAnnotationForm(TAnnotation &annotation, QWidget *parent)
    : Dialog("AnnotationForm", "Annotation", parent),
      FontOfAn(annotation.Font),
      AnnotationEdit(widgets::textField("AnnotationEdit", annotation.Text)),
      AxisRadioGroup(axisGroup(annotation.Axis))
{
    auto *form = add(new widgets::Form);
    form->add("&Text:", AnnotationEdit);
    add(AxisRadioGroup);
    // The font dialog works on FontOfAn, so a font chosen there is dropped too if this form is
    // cancelled.
    add(widgets::row({widgets::button("FontBtn", "&Font", [this] { runForm<FontForm>(FontOfAn, this); }),
                      widgets::stretch}));
    addOkCancel([this, &annotation] {
        annotation.Text = AnnotationEdit->text();
        annotation.Axis = quint8(AxisRadioGroup->current());
        annotation.Font = FontOfAn;
        return true;
    });
}

TLineForm::TLineForm(TLine &line, QWidget *parent) : Dialog("LineForm", "Line", parent)
{
    auto *axis = add(axisGroup(line.Axis));
    auto *arrow = add(widgets::checkBox("ArrowCheckBox", "&Arrow", line.Arrow));
    addOkCancel([=, &line] {
        line.Axis = quint8(axis->current());
        line.Arrow = arrow->isChecked();
        return true;
    });
}

} // namespace datamgmt
