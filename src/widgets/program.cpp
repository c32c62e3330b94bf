#include "widgets/program.h"

#include "platform/files/folders.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/processes/programs.h"
#include "platform/processes/session.h"
#include "platform/processes/termination.h"
#include "platform/uithread.h"
#include "widgets/input/inputmethod.h"
#include "widgets/input/keyboardaway.h"
#include "widgets/input/quickclicks.h"
#include "widgets/input/quickkeys.h"
#include "widgets/input/wholenumbers.h"
#include "widgets/windows/messageboxes.h"
#include "widgets/windows/minimisedboxes.h"

#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QKeyEvent>
#include <QPointer>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QScreen>
#include <QScrollBar>
#include <QTabBar>
#include <QThread>
#include <QWindow>

#include <clocale>

namespace widgets {
namespace {

Q_LOGGING_CATEGORY(lcProgram, "trevik.program", QtInfoMsg)

QString textOfCurrentException()
{
    try {
        throw;
    } catch (const std::exception &error) {
        return QString::fromUtf8(error.what());
    } catch (...) {
        return "Unknown exception.";
    }
}

// Qt centres a dialog without regard to its title, which then lies above the screen when the dialog is high.
void keepTitleOnScreen(QDialog &dialog)
{
    const int titleBarHeight = dialog.fontMetrics().height() * 2;
    const int highest = dialog.screen()->availableGeometry().top() + titleBarHeight;
    if (!dialog.isMaximized() && dialog.y() < highest)
        dialog.move(dialog.x(), highest);
}

// Qt doesn't tell a blocked window that the pointer leaves it, so that a tool button would stay framed.
void noticeThatPointerLeft()
{
    const QPoint pointer = QCursor::pos(); // asks the screen, and waits for it
    for (QWidget *widget : QApplication::allWidgets()) {
        if (widget->underMouse() && !widget->rect().contains(widget->mapFromGlobal(pointer))) {
            QEvent leave(QEvent::Leave);
            QApplication::sendEvent(widget, &leave);
        }
    }
}

bool isWindow(QObject *receiver)
{
    const auto *widget = qobject_cast<QWidget *>(receiver);
    return widget && widget->isWindow();
}

const std::function<void()> *afterEachEvent = nullptr; // while no handler runs; only for the UI thread

class Application final : public QApplication
{
public:
    using QApplication::QApplication;

    // Other threads deliver their events here too.
    bool notify(QObject *receiver, QEvent *event) override
    {
        if (QThread::currentThread() != thread() || !afterEachEvent)
            return deliver(receiver, event);
        const std::function<void()> &work = *afterEachEvent;
        const QScopedValueRollback<const std::function<void()> *> inside(afterEachEvent, nullptr);
        const bool taken = deliver(receiver, event);
        work();
        return taken;
    }

private:
    bool deliver(QObject *receiver, QEvent *event)
    {
        try {
            const bool isNew = event->type() == QEvent::Show && !event->spontaneous();
            const QPointer<QDialog> dialog = isNew ? qobject_cast<QDialog *>(receiver) : nullptr;
            const bool taken = QApplication::notify(receiver, event);
            if (dialog)
                keepTitleOnScreen(*dialog);
            // Each widget of the window gets the event.
            if (event->type() == QEvent::WindowUnblocked && isWindow(receiver))
                noticeThatPointerLeft();
            return taken;
        } catch (...) {
            showFailure(textOfCurrentException());
            return true;
        }
    }

    // One box at a time: the next event of the same kind will most likely fail in the same way.
    void showFailure(const QString &text)
    {
        qCCritical(lcProgram).noquote() << "Nobody caught:" << text;
        if (!m_showingFailure.exchange(true)) {
            platform::notify({.text = text, .severity = platform::Severity::Error},
                             [this] { m_showingFailure = false; });
        }
    }

    std::atomic<bool> m_showingFailure = false;
};

// Scrolling past a field must not change what it says; the wheel goes on to whatever scrolls around it. Nor
// must it take the keyboard from where somebody types.
class WheelGuard final : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() == QEvent::Polish && receiver->isWidgetType()) {
            auto &shown = static_cast<QWidget &>(*receiver);
            if (shown.focusPolicy() == Qt::WheelFocus)
                shown.setFocusPolicy(Qt::StrongFocus);
        }
        if (event->type() != QEvent::Wheel || qobject_cast<QScrollBar *>(receiver))
            return false;
        const bool isField = qobject_cast<QComboBox *>(receiver) || qobject_cast<QAbstractSpinBox *>(receiver)
                             || qobject_cast<QAbstractSlider *>(receiver)
                             || qobject_cast<QTabBar *>(receiver);
        if (isField)
            event->ignore();
        return isField;
    }
};

// With Qt's theme for GNOME, XFCE and others these keep the Enter that is for the window's default button.
// Fields of a class of their own decide by themselves.
bool keepsEnter(const QWidget &field)
{
    if (const auto *list = qobject_cast<const QComboBox *>(&field); list && list->isEditable())
        return false;
    return platform::isOneOf(field.metaObject(), &QComboBox::staticMetaObject, &QCheckBox::staticMetaObject,
                             &QRadioButton::staticMetaObject)
           || qobject_cast<const QGroupBox *>(&field);
}

// There Enter ends the editing.
bool isInTable(const QWidget &field)
{
    const QWidget *around = field.parentWidget();
    return around && (qobject_cast<const QAbstractItemView *>(around) || isInTable(*around));
}

class EnterGuard final : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || !receiver->isWidgetType()
            || !isEnter(static_cast<QKeyEvent &>(*event)))
            return false;
        const auto &field = static_cast<QWidget &>(*receiver);
        const bool passesOn = keepsEnter(field) && !isInTable(field);
        if (passesOn)
            event->ignore();
        return passesOn;
    }
};

// Some window managers give the keys to the window that was clicked, though the modal one blocks it.
void keepKeysInModalWindow()
{
    QObject::connect(qGuiApp, &QGuiApplication::focusWindowChanged, qGuiApp, [](const QWindow *focused) {
        QWindow *modal = QGuiApplication::modalWindow();
        if (focused && modal && focused->isAncestorOf(modal, QWindow::IncludeTransients))
            modal->requestActivate();
    });
}

// Natively on Wayland a message can vanish behind the window that it blocks, and no alarm stays on top. What
// this program starts finds the environment as it was.
Application makeApplication(int &argc, char **argv)
{
    constexpr auto choice = "QT_QPA_PLATFORM";
    if (!qEnvironmentVariableIsEmpty(choice))
        return Application(argc, argv);
    qputenv(choice, "xcb;wayland");
    const auto restored = qScopeGuard([] { qunsetenv(choice); });
    return Application(argc, argv);
}

} // namespace

int runProgram(int &argc, char **argv, const Program &program, const std::function<int()> &body)
{
    platform::outliveReaders();
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(
        Qt::HighDpiScaleFactorRoundingPolicy::RoundPreferFloor);
    QCoreApplication::setAttribute(Qt::AA_DisableSessionManager);
    const Application application = makeApplication(argc, argv);
    platform::exitWhenScreenIsLost();
    platform::joinSession();
    std::setlocale(LC_NUMERIC, "C"); // Qt sets the region's, whose comma the libraries of others don't expect
    const auto &[major, minor, release, build] = program.version;
    QApplication::setApplicationName(program.name);
    QApplication::setApplicationVersion(QString("%1.%2.%3.%4").arg(major).arg(minor).arg(release).arg(build));
    applyLook();
    QApplication::setWindowIcon(icon(program.icon));
    installMessageBoxes();
    keepKeysInModalWindow();
    try {
        return body();
    } catch (...) {
        platform::ask({.text = textOfCurrentException(), .severity = platform::Severity::Error});
        return EXIT_FAILURE;
    }
}

void processEvents(const std::function<void()> &afterEach)
{
    // Qt calls exit() in here when the screen is lost. Its last objects send events even then.
    thread_local const auto endsAtExit = qScopeGuard([] { afterEachEvent = nullptr; });
    const QScopedValueRollback waiting(afterEachEvent, &afterEach);
    platform::processPendingEvents();
}

void showFirst(QWidget &window)
{
    if (!platform::isStartedMinimised())
        return window.show();
    // Qt would enlarge a smaller one while it is shown, and with that it comes up.
    window.resize(window.size().expandedTo(window.minimumSizeHint()));
    window.showMinimized();
}

void applyLook()
{
    if (qApp->findChild<QObject *>("wheelGuard"))
        return;
    QApplication::setStyle("Fusion");
    QIcon::setThemeSearchPaths(QIcon::themeSearchPaths() << "/usr/share/icons");
    if (!QIcon::themeName().startsWith(u"breeze")) { // others draw commands as if they were disabled
        QIcon::setFallbackThemeName(QIcon::themeName()); // where there is no Breeze
        const bool isDark = qApp->palette().window().color().lightness() < 128;
        QIcon::setThemeName(isDark ? "breeze-dark" : "breeze");
    }

    auto *guard = new WheelGuard(qApp);
    guard->setObjectName("wheelGuard");
    qApp->installEventFilter(guard);
    qApp->installEventFilter(new EnterGuard(qApp));
    guardQuickClicks();
    bringBackMinimisedBoxes();
    markWholeNumbers();
    keepInputMethodToTexts();
    keepTypingWhileAway();
}

QIcon icon(const QString &name)
{
    return QIcon::fromTheme(name);
}

bool hasDisplay()
{
    return qobject_cast<QApplication *>(QCoreApplication::instance());
}

void showHelp(const QString &file, const QString &words)
{
    const Result<void> opened = file.isEmpty() ? failure(words) : platform::openDocument(file);
    if (!opened)
        platform::notify({.text = opened.error(), .severity = platform::Severity::Information});
}

} // namespace widgets
