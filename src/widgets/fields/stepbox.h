#pragma once

#include <QSpinBox>

#include <functional>
#include <optional>

namespace widgets {

// For a number that chooses what the next command is for: a channel, a board or a panel. It is reached by
// steps, or typed. A typed one counts once it is whole: with Enter, when the field is left, and before any
// command acts. If there is no such number, a line says so, the old one is back and marked, and the command
// does nothing. What cancels or stops something acts at once, for the old number, and leaves a typed one to
// the next command. Each click marks the whole number.
class StepBox : public QSpinBox
{
public:
    StepBox(const QString &name, int first, int last, int value);

    void setLast(int last);
    // By one, where the window leads round to the other end.
    void letStepsGoBeyond();
    // For a window that loses nothing when a number is shown that is on the way to another.
    void followDigits() { setKeyboardTracking(true); }

    bool isStepping() const { return m_isStepping; } // during valueChanged
    void stepBy(int steps) override;

protected:
    QValidator::State validate(QString &input, int &position) const override;
    QString textFromValue(int value) const override;
    int valueFromText(const QString &text) const override;
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    bool eventFilter(QObject *receiver, QEvent *event) override; // of all events, while a number is typed

private:
    std::optional<int> numberIn(const QString &text) const;
    bool isTyped() const; // and not yet taken
    bool take();
    void keepTyped(const std::function<void()> &handleEvent);
    void forget();
    bool isCommand(const QObject &receiver, const QEvent &event) const;

    int m_beyond = 0; // how far steps go beyond either end
    bool m_isStepping = false;
    bool m_waits = false;        // with what is typed, though Qt would take it
    bool m_wasBlocked = false;   // by a question
    std::optional<int> m_before; // the number that is being typed over
};

} // namespace widgets
