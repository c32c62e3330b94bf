/*
 * Asks which records' scope traces to show: one, a range, all or none. The radio group decides
 * which number fields count; STdispRadioClick() shows this by colour, and SetSTOptButtonClick()
 * checks just those fields on OK. The accepted choice is kept as text in ScopeTraceRange, from
 * which ask() builds the RecordRange.
 */
#include "viewer/windows/dialogs/scopetraceform.h"

#include "viewer/core/search/fields.h"
#include "widgets/fields/controls.h"

#include <QGridLayout>
#include <QKeyEvent>

namespace viewer {

using namespace widgets;

TScopeTraceForm::TScopeTraceForm(QWidget *parent)
    : ChoiceDialog("ScopeTraceForm", "Scope Trace Table Options", parent),
      STdispRadio(add(new RadioGroup("STdispRadio", "Record Number(s)",
                                     {"Single Record", "Range", "All", "None"}, None))),
      SngRecEdit(textField("SngRecEdit", "1")),
      RngStartEdit(textField("RngStartEdit", "1")),
      RngEndEdit(textField("RngEndEdit", "10"))
{
    // Each field beside the button that it belongs to.
    delete STdispRadio->layout();
    // A widget can hold only one layout, so the group's own had to go first; deleting it leaves
    // the buttons alive. The Choice values double as row numbers, which puts Range and its two
    // fields in row 1.
    auto *grid = new QGridLayout(STdispRadio);
    for (const Choice each : {SingleRecord, Range, All, None}) {
        grid->addWidget(STdispRadio->button(each), each, 0);
        grid->setRowMinimumHeight(each, SngRecEdit->sizeHint().height());
    }
    grid->addWidget(SngRecEdit, SingleRecord, 1);
    grid->addWidget(RngStartEdit, Range, 1);
    grid->addWidget(label("Label1", "to"), Range, 2);
    grid->addWidget(RngEndEdit, Range, 3);
    addButtons("&OK", "&Cancel", [this] { return SetSTOptButtonClick(); });
    connect(STdispRadio, &RadioGroup::changed, this, &TScopeTraceForm::STdispRadioClick);
    // The signal tells only of later changes, so the initial choice is coloured by hand.
    STdispRadioClick();
}

std::optional<RecordRange> TScopeTraceForm::ask()
{
    if (run() != Ending::Ok || STdispRadio->current() == None)
        return std::nullopt;
    return RecordRange(ScopeTraceRange);
}

void TScopeTraceForm::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter || focusWidget() != RngStartEdit) // the end is still to come
        ChoiceDialog::keyPressEvent(event);
}

void TScopeTraceForm::STdispRadioClick()
{
    for (QLineEdit *edit : {SngRecEdit, RngStartEdit, RngEndEdit}) {
        // With Range chosen, the single field gets the window's colour and the other two the
        // normal base. Only colours change: a field that doesn't apply can still be typed in.
        const bool applies = STdispRadio->current() == (edit == SngRecEdit ? SingleRecord : Range);
        setColors(*edit, palette().color(QPalette::Text),
                  palette().color(applies ? QPalette::Base : QPalette::Window));
    }
}

bool TScopeTraceForm::SetSTOptButtonClick()
{
    // All three are parsed up front but judged only under their own choice, so nonsense in the
    // single field doesn't block a range. Entering 5 and 9 there gives "5-9".
    const auto single = typedInteger(field::RecordNumber, SngRecEdit->text());
    const auto first = typedInteger(field::RecordNumber, RngStartEdit->text());
    const auto last = typedInteger(field::RecordNumber, RngEndEdit->text());
    switch (STdispRadio->current()) {
    case SingleRecord:
        if (!single)
            return refuse("Invalid Record Number", SngRecEdit);
        ScopeTraceRange = QString::number(*single);
        break;
    case Range:
        if (!first)
            return refuse("Invalid Starting Record Number", RngStartEdit);
        if (!last)
            return refuse("Invalid Ending Record Number", RngEndEdit);
        ScopeTraceRange = QString("%1-%2").arg(*first).arg(*last);
        break;
    default:
        ScopeTraceRange = STdispRadio->current() == All ? "All" : "0";
    }
    return true;
}

} // namespace viewer
