#include "testing/windows/windows.h"

#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QPointer>
#include <QTest>
#include <QTimer>
#include <QWindow>

namespace test {

void click(const QObject &window, const QString &name)
{
    if (auto *action = window.findChild<QAction *>(name)) {
        ASSERT_TRUE(action->isEnabled() && action->isVisible()) << name.toStdString() << " can't be chosen";
        return action->trigger();
    }
    QWidget &widget = child(window, name);
    ASSERT_TRUE(widget.isEnabled() && widget.isVisibleTo(widget.window()))
        << name.toStdString() << " can't be clicked";
    // At the left, where a check box has its mark.
    QTest::mouseClick(&widget, Qt::LeftButton, {}, {std::min(8, widget.width() / 2), widget.height() / 2});
}

void type(const QObject &window, const QString &name, const QString &text)
{
    QWidget &widget = child(window, name);
    ASSERT_TRUE(widget.isEnabled() && widget.isVisibleTo(widget.window()))
        << name.toStdString() << " takes no text";
    widget.setFocus();
    QTest::keyClick(&widget, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(&widget, Qt::Key_Delete);
    QTest::keyClicks(&widget, text);
}

void press(QWidget &window, Qt::Key key, Qt::KeyboardModifiers modifiers)
{
    QTest::keyClick(window.focusWidget() ? window.focusWidget() : &window, key, modifiers);
}

bool takesInputMethod(QWidget &control)
{
    QInputMethodQueryEvent query(Qt::ImEnabled);
    QApplication::sendEvent(&control, &query);
    return query.value(Qt::ImEnabled).toBool();
}

void loseKeyboardForAMoment(QWidget &window, const std::function<void()> &meanwhile)
{
    QWindow notice; // which no widget of the program has
    notice.show();
    notice.requestActivate();
    EXPECT_TRUE(eventually([&] { return !window.isActiveWindow(); }));
    if (meanwhile)
        meanwhile();
    notice.close();
    window.activateWindow();
    EXPECT_TRUE(eventually([&] { return window.isActiveWindow(); }));
}

QWidget *openWindow(const QString &name)
{
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && window->objectName() == name)
            return window;
    }
    return nullptr;
}

void onceOpen(const QString &name, std::function<void(QWidget &)> act)
{
    auto *timer = new QTimer(qApp);
    timer->callOnTimeout([timer, name, act = std::move(act)] {
        const QPointer<QWidget> window = openWindow(name);
        if (!window)
            return;
        timer->stop();
        try {
            act(*window);
        } catch (const std::exception &error) {
            ADD_FAILURE() << error.what();
        }
        // Or a test that has failed would wait in this window for ever.
        if (auto *dialog = qobject_cast<QDialog *>(window); dialog && testing::Test::HasFailure())
            dialog->QDialog::done(QDialog::Rejected);
        timer->deleteLater();
    });
    timer->start(5);
}

FileAnswers::FileAnswers(QStringList paths) : m_paths(std::move(paths))
{
    m_previous = widgets::setFileChooser([this](const widgets::FileRequest &request) {
        requests.push_back(request);
        return m_paths.isEmpty() ? QStringList() : QStringList(m_paths.takeFirst());
    });
}

FileAnswers::~FileAnswers()
{
    widgets::setFileChooser(std::move(m_previous));
}

} // namespace test
