#include "viewer/windows/dialogs/valueeditor.h"

#include "viewer/core/search/fields.h"
#include "widgets/fields/controls.h"

#include <QRegularExpression>

namespace viewer {

ValueEditor::ValueEditor(const QString &textName, const QString &timeName, QComboBox *modes)
    : m_text(widgets::textField(textName)), m_time(widgets::textField(timeName)), m_modes(modes)
{
    m_time->setInputMask("99:99:99.99;0");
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
    return currentWidget() == m_modes ? m_modes->currentText()
                                      : static_cast<QLineEdit *>(currentWidget())->displayText();
}

void ValueEditor::setValue(const QString &value)
{
    static const QRegularExpression time(R"(^(\d{0,2}):(\d{0,2}):(\d{0,2})(?:[.,](\d{0,2}))?$)");
    const QRegularExpressionMatch parts = time.match(QString(value).remove(u' '));
    const auto whole = [&](int part) { return parts.captured(part).rightJustified(2, u'0'); };
    m_time->setText(whole(1) + u':' + whole(2) + u':' + whole(3) + u'.'
                    + parts.captured(4).leftJustified(2, u'0'));
    m_time->setCursorPosition(0);
    m_text->setText(value);
    m_modes->setCurrentIndex(m_modes->findText(value));
    m_modes->setEditText(value);
}

} // namespace viewer
