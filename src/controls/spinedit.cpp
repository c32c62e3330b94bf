/*
 * Edits a whole number as text, with a SpinButtonX laid over the right end. The arrows and the
 * program change it through SetValue, which clamps, while typed characters pass screenKey first
 * and are held to the limits when the focus leaves. With isName set, leaving does not clamp, and
 * the text is selected again after a spin, a Return or a set text, so that the next digits replace
 * it.
 */
#include "controls/spinedit.h"

#include "controls/common/relay.h"
#include "controls/spinbutton.h"
#include "platform/texts/regions.h"

#include <QApplication>
#include <QKeyEvent>

namespace controls {
namespace {

constexpr int unlimitedLength = 32767; // Qt's default
constexpr int frameWidth = 1;

} // namespace

SpinEditX::SpinEditX(const QString &name, QWidget *parent)
    : QLineEdit("0", parent),
      CommonMembers(*this, name, clWindow, "TSpinEdit"),
      m_buttons(new SpinButtonX(name + "Spin", this))
{
    setInputMethodHints(Qt::ImhDigitsOnly);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setTextMargins(0, 0, m_buttons->sizeHint().width(), 0);
    m_buttons->setFocusPolicy(Qt::NoFocus);
    m_buttons->setCursor(Qt::ArrowCursor);
    connect(m_buttons, &SpinButtonX::OnUpClick, this, [this] { spin(+1); });
    connect(m_buttons, &SpinButtonX::OnDownClick, this, [this] { spin(-1); });
    connect(this, &QLineEdit::textChanged, this, [this] {
        if (!isModified()) // but set: by the program, or by a scan, whose digits are taken out again
            markName();
        Q_EMIT OnChange();
    });
    new InputRelay(this, {.click =
                              [this] {
                                  if (isName && !hasSelectedText())
                                      selectAll();
                                  Q_EMIT OnClick();
                              },
                          .doubleClick = [this] { Q_EMIT OnDblClick(); },
                          .keyPress = [this](short &key) { screenKey(key); }});
}

std::optional<int> SpinEditX::typedValue() const
{
    bool isNumber = false;
    const int value = text().toInt(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

int SpinEditX::clamped(qint64 value) const
{
    using Limits = std::numeric_limits<int>;
    // Equal limits mean no limits but those of int.
    if (MinValue == MaxValue)
        return int(std::clamp<qint64>(value, Limits::min(), Limits::max()));
    return value < MinValue ? MinValue : int(std::min<qint64>(value, MaxValue));
}

int SpinEditX::Value() const
{
    // An empty or unreadable text counts as MinValue.
    return typedValue().value_or(MinValue);
}

void SpinEditX::SetValue(qint64 value)
{
    // An equal text is not set again, so it raises no OnChange and keeps its modified flag.
    if (const QString shown = QString::number(clamped(value)); shown != text())
        setText(shown);
}

std::optional<int> SpinEditX::validValue() const
{
    const std::optional<int> value = typedValue();
    // Unlike Value(), this gives nothing for a text out of range: with limits 1 and 10, "12"
    // yields no value.
    return value && clamped(*value) == *value ? value : std::nullopt;
}

void SpinEditX::SetAutoSize(bool automatic)
{
    setSizePolicy(sizePolicy().horizontalPolicy(), automatic ? QSizePolicy::Fixed : QSizePolicy::Preferred);
}

int SpinEditX::MaxLength() const
{
    return maxLength() == unlimitedLength ? 0 : maxLength();
}

void SpinEditX::SetMaxLength(int length)
{
    setMaxLength(length > 0 ? length : unlimitedLength);
}

void SpinEditX::CutToClipboard()
{
    if (EditorEnabled && !isReadOnly())
        cut();
}

void SpinEditX::PasteFromClipboard()
{
    if (EditorEnabled && !isReadOnly())
        paste();
}

void SpinEditX::markName()
{
    if (isName && hasFocus())
        selectAll();
}

void SpinEditX::spin(int direction)
{
    if (isReadOnly())
        return QApplication::beep();
    // Summed in 64 bits, so a step past the largest int is clamped instead of wrapping around.
    SetValue(Value() + qint64(direction) * Increment);
    markName(); // also at either end, where it stays
}

void SpinEditX::screenKey(short &key)
{
    if (key == '\r') // is for the window's default button
        return;
    // The digits are converted before the check, and the result is written back to key, from which
    // the relay makes the character.
    const QChar typed = platform::withLatinDigits(QChar(char16_t(key))).front();
    const bool isControl = typed < ' ';
    const bool isOfNumber = ("0123456789+-" + locale().decimalPoint()).contains(typed);
    // Without EditorEnabled, control characters still pass, so that Ctrl+C works, but Backspace
    // does not.
    if (EditorEnabled ? isControl || isOfNumber : isControl && typed != '\b') {
        key = short(typed.unicode());
        Q_EMIT OnKeyPress(key);
    } else {
        key = 0;
        QApplication::beep();
    }
}

// The relay lets Delete by, so it is stopped here when EditorEnabled is off, as Backspace is in
// screenKey. Up and Down never reach QLineEdit.
void SpinEditX::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)
        spin(event->key() == Qt::Key_Up ? +1 : -1);
    else if (event->matches(QKeySequence::Cut))
        CutToClipboard();
    else if (event->matches(QKeySequence::Paste))
        PasteFromClipboard();
    else if (EditorEnabled || event->key() != Qt::Key_Delete)
        QLineEdit::keyPressEvent(event);
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        markName();
}

void SpinEditX::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    // QLineEdit selects the text itself when Tab brings the focus, hence the deselect. After a
    // mouse click or a closed menu the selection is left alone.
    if (!AutoSelect)
        deselect();
    else if (event->reason() != Qt::MouseFocusReason && event->reason() != Qt::PopupFocusReason)
        selectAll();
}

void SpinEditX::focusOutEvent(QFocusEvent *event)
{
    // Opening a menu is no leaving: its command would go to a channel that nobody typed.
    const bool isLeft = event->reason() != Qt::PopupFocusReason && event->reason() != Qt::MenuBarFocusReason;
    // With limits 1 and 10, "25" becomes 10. An unreadable text already counts as MinValue and
    // stays as it is.
    if (isLeft && !isName && clamped(Value()) != Value())
        SetValue(Value());
    QLineEdit::focusOutEvent(event);
}

void SpinEditX::contextMenuEvent(QContextMenuEvent *event)
{
    if (EditorEnabled)
        QLineEdit::contextMenuEvent(event);
}

void SpinEditX::resizeEvent(QResizeEvent *event)
{
    QLineEdit::resizeEvent(event);
    const int buttonsWidth = m_buttons->sizeHint().width();
    // A width of 100 and buttons 20 wide put them at 79, one pixel inside the right edge.
    m_buttons->setGeometry(width() - buttonsWidth - frameWidth, frameWidth, buttonsWidth,
                           height() - 2 * frameWidth);
}

QSize SpinEditX::sizeHint() const
{
    return {fontMetrics().horizontalAdvance("00000000") + textMargins().right(),
            QLineEdit::sizeHint().height()};
}

} // namespace controls
