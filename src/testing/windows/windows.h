#pragma once

#include "testing/support.h"
#include "widgets/windows/filedialogs.h"

#include <QWidget>

namespace test {

// Shows the window and saves its picture as build/pictures/PROGRAM/NAME.png, where PROGRAM is the test
// program without its "_test" and NAME is the window's object name unless one is given. Fails on each of
// stumblesIn(). Call it with realistic content, for each tab and page, and look at the picture.
void lookAt(QWidget &window, const QString &name = {});

// Where an operator would stumble: a text that is cut off, controls that overlap, an input that Tab never
// reaches, a window too large for a screen of 1280 × 800. A label that may be cut has the size policy
// Ignored.
QStringList stumblesIn(QWidget &window);

// The child of that name; its absence ends the test.
template<typename Object = QWidget>
Object &child(const QObject &parent, const QString &name)
{
    auto *found = parent.findChild<Object *>(name);
    if (!found)
        throw std::runtime_error(("The window has no " + name).toStdString());
    return *found;
}

// With mouse and keys, so that nothing disabled or hidden gives way. `click` also triggers actions.
void click(const QObject &window, const QString &name);
void type(const QObject &window, const QString &name, const QString &text); // in place of what stands there
void press(QWidget &window, Qt::Key key, Qt::KeyboardModifiers modifiers = {}); // on what has the focus
// Whether the input method of a Chinese desktop, say, takes the keys before this control does.
bool takesInputMethod(QWidget &control);

// To another program, such as a notice of the desktop.
void loseKeyboardForAMoment(QWidget &window, const std::function<void()> &meanwhile = {});

// The open window of that name, or null.
QWidget *openWindow(const QString &name);
// For a modal window that the next call will wait in: `act` runs once it is open, and has to close it.
void onceOpen(const QString &name, std::function<void(QWidget &)> act);

// Answers the file dialogs while it lives, in turn; with no answer left, a dialog is cancelled.
class FileAnswers
{
public:
    explicit FileAnswers(QStringList paths);
    ~FileAnswers();
    Q_DISABLE_COPY_MOVE(FileAnswers)

    std::vector<widgets::FileRequest> requests;

private:
    QStringList m_paths;
    widgets::FileChooser m_previous;
};

} // namespace test
