#include "viewer/windows/dialogs/valueeditor.h"

#include "viewer/core/search/fields.h"
#include "widgets/fields/controls.h"

#include <QRegularExpression>

namespace viewer {
namespace {

// "01:30:00.00" of "1:30:00", and nothing of what is no time.
std::optional<QString> timeIn(QString text)
{
    static const QRegularExpression time(R"(^(?=.*\d)(\d{0,2}):(\d{0,2}):(\d{0,2})(?:[.,](\d{0,2}))?$)");
    const QRegularExpressionMatch parts = time.match(text.remove(u' '));
    if (!parts.hasMatch())
        return std::nullopt;
    const auto whole = [&](int part) { return parts.captured(part).rightJustified(2, u'0'); };
    return whole(1) + u':' + whole(2) + u':' + whole(3) + u'.' + parts.captured(4).leftJustified(2, u'0');
}

} // namespace

ValueEditor::ValueEditor(const QString &textName, const QString &timeName, QComboBox *modes)
    : m_text(widgets::textField(textName)), m_time(widgets::textField(timeName)), m_modes(modes)
{
    m_time->setInputMask("99:99:99.99; ");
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
    m_time->setCursorPosition(0);
    setFocusProxy(currentWidget());
}

QString ValueEditor::value() const
{
    if (currentWidget() == m_time)
        return timeIn(m_time->displayText()).value_or("00:00:00.00");
    return currentWidget() == m_modes ? m_modes->currentText() : m_text->text();
}

void ValueEditor::setValue(const QString &value)
{
    m_time->setText(timeIn(value).value_or(QString()));
    m_time->setCursorPosition(0);
    m_text->setText(value);
    m_modes->setCurrentIndex(m_modes->findText(value));
    m_modes->setEditText(value);
}

} // namespace viewer
