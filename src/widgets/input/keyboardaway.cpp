#include "widgets/input/keyboardaway.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QScopedValueRollback>
#include <QTimer>

namespace widgets {
namespace {

using namespace std::chrono_literals;

bool isField(const QWidget &widget)
{
    return qobject_cast<const QLineEdit *>(&widget) || qobject_cast<const QAbstractSpinBox *>(&widget)
           || qobject_cast<const QComboBox *>(&widget) || qobject_cast<const QAbstractItemView *>(&widget);
}

// While a window of the program closes, none is active either.
bool isOutside(const QWidget &left)
{
    return !QApplication::activeWindow() && !left.window()->isHidden();
}

class KeyboardAway final : public QObject
{
public:
    explicit KeyboardAway(QObject *program) : QObject(program)
    {
        m_moment.setSingleShot(true);
        m_moment.setInterval(1s);
        m_moment.callOnTimeout(this, &KeyboardAway::beginAnew);
        program->installEventFilter(this);
    }

    void await(QWidget &window, std::function<void()> forget)
    {
        if (!isOutside(window))
            return forget();
        beginMoment(window);
        m_forgetting.push_back(std::move(forget));
    }

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (!receiver->isWidgetType())
            return false;
        auto &widget = static_cast<QWidget &>(*receiver);
        switch (event->type()) {
        case QEvent::WindowActivate:
            if (widget.isWindow()) // what stands in it gets the event too
                comeBack(widget);
            return false;
        case QEvent::FocusOut:
            return isField(widget) && holdBack(widget, static_cast<QFocusEvent &>(*event));
        case QEvent::FocusIn:
            return m_field && takeReturn(widget, static_cast<QFocusEvent *>(event)->reason());
        case QEvent::Close:
        case QEvent::MouseButtonPress: // of a button, which may come before the keyboard
            if (m_field && m_field != &widget && !m_field->isAncestorOf(&widget))
                leaveField();
            return false;
        case QEvent::Hide:
            if (m_field == &widget)
                leaveField();
            return false;
        default:
            return false;
        }
    }

private:
    void beginMoment(const QWidget &left)
    {
        m_window = left.window();
        m_moment.start();
    }

    bool holdBack(QWidget &field, const QFocusEvent &out)
    {
        if (&out == m_out || out.reason() != Qt::ActiveWindowFocusReason || !isOutside(field))
            return false;
        beginMoment(field);
        m_field = &field;
        if (qobject_cast<QAbstractSpinBox *>(&field)) { // an arrow key that is held down steps on until this
            QKeyEvent release(QEvent::KeyRelease, Qt::Key_Up, {});
            QCoreApplication::sendEvent(&field, &release);
        }
        return true;
    }

    void comeBack(const QWidget &window)
    {
        if (m_window == &window && m_moment.remainingTime() > 0)
            m_forgetting.clear();
        else
            beginAnew();
        m_moment.stop();
    }

    // Meanwhile the window may have given the focus to another field.
    bool takeReturn(const QWidget &entered, Qt::FocusReason reason)
    {
        const bool isSame = m_field == &entered && reason == Qt::ActiveWindowFocusReason;
        if (isSame)
            m_field.clear();
        else
            leaveField();
        return isSame;
    }

    void beginAnew()
    {
        for (const std::function<void()> &forget : std::exchange(m_forgetting, {})) {
            if (m_window)
                forget();
        }
        leaveField(); // which may tell the user something, and wait
    }

    void leaveField()
    {
        const QPointer<QWidget> field = std::exchange(m_field, {});
        if (!field)
            return;
        // By the reason a table decides whether it takes the keyboard back from a cell's editor.
        const bool isLeftForAnother = field->window()->focusWidget() != field;
        QFocusEvent out(QEvent::FocusOut,
                        isLeftForAnother ? Qt::OtherFocusReason : Qt::ActiveWindowFocusReason);
        const QScopedValueRollback<const QEvent *> giving(m_out, &out);
        QCoreApplication::sendEvent(field, &out);
    }

    QTimer m_moment;
    QPointer<const QWidget> m_window; // that had the keyboard
    QPointer<QWidget> m_field;        // that doesn't know yet that it has lost it
    std::vector<std::function<void()>> m_forgetting;
    const QEvent *m_out = nullptr; // that is being given to a field
};

KeyboardAway &keyboardAway()
{
    static QPointer<KeyboardAway> instance;
    if (!instance)
        instance = new KeyboardAway(qApp);
    return *instance;
}

} // namespace

void keepTypingWhileAway()
{
    keyboardAway();
}

void onceKeyboardIsAway(QWidget &window, std::function<void()> forget)
{
    keyboardAway().await(window, std::move(forget));
}

} // namespace widgets
