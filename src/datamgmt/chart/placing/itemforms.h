/*
 * Declares the dialogs that edit a chart's annotations and lines in place.
 */
#pragma once

#include "datamgmt/core/content/chartcontent.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace widgets {
class RadioGroup;
}

namespace datamgmt {

// Edits an annotation; OK stores into it.
class TAnnotationForm : public widgets::Dialog
{
public:
    TAnnotationForm(TAnnotation &annotation, QWidget *parent);

private:
    // A copy for the font dialog to change; OK stores it in the annotation.
    TFont FontOfAn;
    QLineEdit *AnnotationEdit;
    widgets::RadioGroup *AxisRadioGroup;
};

// Edits the axis and arrow of a line, not its end points.
class TLineForm : public widgets::Dialog
{
public:
    TLineForm(TLine &line, QWidget *parent);
};

} // namespace datamgmt
