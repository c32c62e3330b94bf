#pragma once

#include "viewer/core/store.h"
#include "viewer/windows/dialogs/choicedialog.h"
#include "widgets/fields/radiogroup.h"

class QLineEdit;

namespace viewer {

class TScopeTraceForm : public ChoiceDialog
{
public:
    explicit TScopeTraceForm(QWidget *parent);

    // The records whose traces are to be shown; nothing for "None" and for Cancel.
    std::optional<RecordRange> ask();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    enum Choice { SingleRecord, Range, All, None };

    void STdispRadioClick();
    bool SetSTOptButtonClick();

    widgets::RadioGroup *STdispRadio;
    QLineEdit *SngRecEdit, *RngStartEdit, *RngEndEdit;
    QString ScopeTraceRange;
};

} // namespace viewer
