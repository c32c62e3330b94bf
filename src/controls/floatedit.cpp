/*
 * Wraps a line edit and checks its text after each change: a number is remembered with its caret,
 * and another text is replaced by the last number.
 */
#include "controls/floatedit.h"

#include "controls/common/relay.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/input/inputmethod.h"

#include <QRegularExpression>

namespace controls {
namespace {

constexpr int shownDecimals = 5;

// The digits may be missing on both sides of the point, so that ".5" can be typed.
bool isNumber(const QString &text)
{
    // The possessive *+ and ?+ do not give a space or sign back to (?=.), so "-" fails while "-5"
    // and "." pass.
    static const QRegularExpression syntax(R"(\A *+[+-]?+(?=.)[0-9]*(\.[0-9]*)?([Ee][+-]?[0-9]+)?\z)");
    return syntax.match(text).hasMatch();
}

} // namespace

FloatEditX::FloatEditX(const QString &name, QWidget *parent)
    : FloatEditX(name, widgets::textField("Edit1"), parent)
{}

FloatEditX::FloatEditX(const QString &name, QLineEdit *edit, QWidget *parent)
    : FormControl(name, "FloatEditX", edit, parent), Edit1(edit)
{
    setFocusProxy(Edit1);
    widgets::forNumber(Edit1);
    new InputRelay(Edit1, {.click = [this] { Q_EMIT OnClick(); }});
    connect(Edit1, &QLineEdit::textChanged, this, &FloatEditX::Edit1Change);
    connect(Edit1, &QLineEdit::cursorPositionChanged, this, [this](int, int position) {
        // The caret of a refused text is not recorded, so the restore finds the earlier one.
        if (Edit1->text() == FSavedText)
            FSavedSelStart = position;
    });
}

double FloatEditX::Value() const
{
    return Edit1->text().toDouble();
}

void FloatEditX::SetValue(double value)
{
    Edit1->setText(platform::formatFixed(value, shownDecimals));
}

void FloatEditX::Edit1Change(const QString &text)
{
    if (isNumber(text)) {
        FSavedText = text;
        FSavedSelStart = Edit1->cursorPosition();
    } else if (text != FSavedText) {
        // Copied first, because setText runs this method again through textChanged, which can
        // overwrite FSavedSelStart.
        const int caret = FSavedSelStart;
        Edit1->setText(FSavedText);
        Edit1->setCursorPosition(caret);
    }
}

} // namespace controls
