#pragma once

#include "platform/result.h"

#include <QObject>

#include <functional>
#include <map>

class QWidget;

namespace widgets {

struct FieldRule {
    std::function<Result<void>()> check;
    std::function<void()> entered;
    std::function<void()> left; // only with a text that has passed
};

// Checks a field when the focus leaves it for another control of its window, and not when a list drops down
// or another window comes to the front. A refusal keeps the focus in the field, and the click or shortcut
// that asked for it does nothing.
class FieldChecks : public QObject
{
public:
    FieldChecks(QWidget &window, std::function<void(const QString &)> refused);

    void add(QWidget *field, FieldRule rule);
    // A button that works whatever stands in the fields.
    void exempt(QWidget *button) { m_exempt = button; }

    // For a command that moves no focus: as if the current field were left. False after its refusal.
    bool leaveField();
    // Refuses what stands in the current field, but doesn't leave it.
    bool passes();
    // As leaveField() without a refusal: a text that doesn't pass is passed over.
    void abandonField();

protected:
    bool eventFilter(QObject *receiver, QEvent *event) override;

private:
    void follow(QWidget *focus);
    Result<void> checkField() const;
    void refuse(const QString &sentence);

    QWidget &m_window;
    std::function<void(const QString &)> m_refused;
    std::map<QWidget *, FieldRule> m_rules;
    QWidget *m_exempt = nullptr;
    QWidget *m_field = nullptr; // entered and not yet left
    bool m_justRefused = false;
};

} // namespace widgets
