#pragma once

#include "labels/vocabulary/labeltexts.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QPlainTextEdit;

namespace labels {

// Labels that the operator types, one a line.
class TCustomLabelForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TCustomLabelForm(QWidget *parent);

    TypedLabels labels() const;

private:
    QComboBox *LabelTypeCombo;
    QPlainTextEdit *BCMemo;
};

} // namespace labels
