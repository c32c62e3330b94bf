/*
 * Follows the focus through one window and checks the current field before the focus or a shortcut
 * leads away from it. follow() finds the field with a rule, leaves the former one and enters the
 * new one. A refusal puts the focus back, and the event filter then drops the click that had moved
 * it.
 */
#include "widgets/fields/fieldchecks.h"

#include <QApplication>
#include <QWidget>

namespace widgets {

FieldChecks::FieldChecks(QWidget &window, std::function<void(const QString &)> refused)
    : m_window(window), m_refused(std::move(refused))
{
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *focus) { follow(focus); });
    qApp->installEventFilter(this);
}

void FieldChecks::add(QWidget *field, FieldRule rule)
{
    m_rules[field] = std::move(rule);
}

bool FieldChecks::passes()
{
    const Result<void> checked = checkField();
    if (!checked)
        refuse(checked.error());
    return checked.has_value();
}

bool FieldChecks::leaveField()
{
    if (!passes())
        return false;
    if (m_field && m_rules[m_field].left)
        m_rules[m_field].left();
    return true;
}

void FieldChecks::abandonField()
{
    // Checked first, so that leaveField() has nothing to refuse.
    if (checkField())
        leaveField();
    m_field = nullptr;
}

void FieldChecks::follow(QWidget *focus)
{
    if (!focus || focus->window() != &m_window || !m_window.isVisible())
        return;
    // The focus of a composite control lies in one of its children.
    while (focus && !m_rules.contains(focus) && focus != m_exempt)
        focus = focus->parentWidget();
    // The field stays current when the focus comes back to it, as after a refusal, or when the
    // exempt button is reached over a text that doesn't pass.
    if (focus == m_field || (focus && focus == m_exempt && !checkField()) || !leaveField())
        return;
    m_field = focus == m_exempt ? nullptr : focus;
    if (m_field && m_rules[m_field].entered)
        m_rules[m_field].entered();
}

Result<void> FieldChecks::checkField() const
{
    // A hidden or disabled field passes. at() finds its rule because follow() makes only fields
    // with rules current.
    const bool counts = m_field && m_field->isVisible() && m_field->isEnabled() && m_rules.at(m_field).check;
    return counts ? m_rules.at(m_field).check() : Result<void>();
}

void FieldChecks::refuse(const QString &sentence)
{
    // A click moves the focus first, and arrives afterwards.
    m_justRefused = true;
    // Waits in the event queue, so the click now being delivered still finds the flag set.
    QMetaObject::invokeMethod(
        this, [this] { m_justRefused = false; }, Qt::QueuedConnection);
    m_field->setFocus();
    m_refused(sentence);
}

bool FieldChecks::eventFilter(QObject *receiver, QEvent *event)
{
    const QEvent::Type type = event->type();
    const bool isClick = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    if ((!isClick && type != QEvent::Shortcut) || !receiver->isWidgetType() || receiver == m_exempt
        || static_cast<QWidget *>(receiver)->window() != &m_window)
        return false;
    // A shortcut moves no focus, so the field is checked here; it stays the current one.
    return isClick ? m_justRefused : !leaveField();
}

} // namespace widgets
