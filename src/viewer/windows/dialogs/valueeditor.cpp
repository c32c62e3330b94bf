/*
 * Stacks a text, a time and a mode editor and shows the one that the field calls for. value() and
 * complaint() look only at the visible editor, whereas setValue() fills all three, so that a later
 * setField() finds them ready. Typed times are read leniently and brought into one padded form.
 */
#include "viewer/windows/dialogs/valueeditor.h"

#include "viewer/core/search/fields.h"
#include "widgets/fields/controls.h"

#include <QRegularExpression>

namespace viewer {
namespace {

constexpr char noTime[] = "00:00:00.00";

// "01:30:00.00" of "1:30:00", and nothing of what is no time.
std::optional<QString> timeIn(QString text)
{
    // The lookahead demands at least one digit, so bare colons are no time. Hours may have any
    // number of digits.
    static const QRegularExpression time(R"(^(?=.*\d)(\d*):(\d{0,2}):(\d{0,2})(?:[.,](\d*))?$)");
    const QRegularExpressionMatch parts = time.match(text.remove(u' '));
    if (!parts.hasMatch())
        return std::nullopt;
    // Whole parts are padded in front and the fraction behind: 5 seconds become "05", but a
    // fraction of "5" becomes "50".
    const auto whole = [&](int part) { return parts.captured(part).rightJustified(2, u'0'); };
    return whole(1) + u':' + whole(2) + u':' + whole(3) + u'.' + parts.captured(4).leftJustified(2, u'0');
}

// Also of "1:30", and of digits in pairs, such as "0130".
std::optional<QString> typedTime(QString text)
{
    static const QRegularExpression pairs(R"(^(\d\d)(\d\d)?(\d\d)?(\d\d)?$)");
    text.remove(u' ');
    if (text.isEmpty())
        return noTime;
    // Missing pairs are captured as empty: "0130" turns into "01:30:.", which timeIn() pads to
    // "01:30:00.00".
    if (const QRegularExpressionMatch parts = pairs.match(text); parts.hasMatch())
        text = parts.captured(1) + u':' + parts.captured(2) + u':' + parts.captured(3) + u'.'
               + parts.captured(4);
    else if (text.count(u':') == 1)
        text += u':';
    return timeIn(text);
}

} // namespace

ValueEditor::ValueEditor(const QString &textName, const QString &timeName, QComboBox *modes)
    : m_text(widgets::textField(textName)), m_time(widgets::textField(timeName)), m_modes(modes)
{
    m_time->setPlaceholderText("hh:mm:ss");
    addWidget(m_text);
    addWidget(m_time);
    addWidget(m_modes);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setField(field::None);
}

void ValueEditor::setField(int which)
{
    setCurrentWidget(which == field::Mode                     ? static_cast<QWidget *>(m_modes)
                     : fieldAt(which).kind == FieldKind::Time ? m_time
                                                              : m_text);
    // Focus given to the stack, as by a dialog that refuses the value, thus reaches the visible
    // editor.
    setFocusProxy(currentWidget());
}

QString ValueEditor::value() const
{
    if (currentWidget() == m_time)
        return typedTime(m_time->text()).value_or(QString());
    return currentWidget() == m_modes ? m_modes->currentText() : m_text->text();
}

const char *ValueEditor::complaint() const
{
    return currentWidget() == m_time && !typedTime(m_time->text())
               ? "Please input a valid time, such as 20:00:00."
               : nullptr;
}

void ValueEditor::setValue(const QString &value)
{
    // The strict reading is used here: "0130" leaves the time empty, though typing it would be
    // accepted. An empty time field then reads as noTime.
    m_time->setText(timeIn(value).value_or(QString()));
    m_text->setText(value);
    m_modes->setCurrentIndex(m_modes->findText(value));
    m_modes->setEditText(value);
}

} // namespace viewer
