#include "widgets/windows/dialog.h"

#include "platform/messages.h"
#include "widgets/fields/celllists.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/firstsize.h"

#include <QApplication>
#include <QEventLoop>
#include <QKeyEvent>
#include <QPointer>
#include <QScreen>
#include <QTableView>
#include <QVBoxLayout>
#include <QWindow>

#include <ranges>

namespace widgets {
namespace {

// Qt lets only the newest modal window and its children have input.
class AlarmGuard final : public QObject
{
public:
    explicit AlarmGuard(QWidget &window) : QObject(&window), m_window(window)
    {
        window.installEventFilter(this);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::WindowBlocked)
            QMetaObject::invokeMethod(
                this, [this] { takeLead(); }, Qt::QueuedConnection);
        else if (event->type() == QEvent::Show) // before the window manager sees it
            takeLead();
        return false;
    }

private:
    // Becomes a child of the modal window in the eyes of the window system, without changing its owner.
    // It is not shown anew for that: the window manager would forget that it is maximised and on top.
    void takeLead()
    {
        QWidget *modal = QApplication::activeModalWidget();
        if (!modal || modal == &m_window || !m_window.isVisible()
            || modal->findChild<QObject *>("alarmGuard"))
            return;
        m_window.windowHandle()->setTransientParent(modal->windowHandle());
    }

    QWidget &m_window;
};

} // namespace

bool mayLose(const QString &unsaved, const QString &deed, Keeping word)
{
    if (unsaved.isEmpty())
        return true;
    constexpr std::pair<const char *, const char *> words[] = {
        {"saved", "saving"}, {"set", "setting"}, {"applied", "applying"}};
    const auto &[done, doing] = words[int(word)];
    return platform::acceptCarefully(QString("%1 not %2. %3 without %4?").arg(unsaved, done, deed, doing));
}

Dialog::Dialog(const QString &name, const QString &title, QWidget *parent)
    : QDialog(parent), m_content(new QVBoxLayout), m_buttons(new QDialogButtonBox(this))
{
    setObjectName(name);
    setWindowTitle(title);
    m_buttons->setObjectName("buttons");
    m_buttons->hide();
    auto *layout = new QVBoxLayout(this);
    layout->addSpacerItem(new QSpacerItem(widthForTitle(*this), 0));
    layout->addLayout(m_content, 1);
    layout->addWidget(m_buttons);
}

void Dialog::addWidget(QWidget *widget, int stretchFactor)
{
    m_content->addWidget(widget, stretchFactor);
}

QPushButton *Dialog::addButton(const QString &name, const QString &caption, std::function<void()> clicked,
                               QDialogButtonBox::ButtonRole role)
{
    QPushButton *added = button(name, caption, std::move(clicked));
    QList<QAbstractButton *> hidden = m_buttons->buttons();
    hidden.removeIf(std::not_fn(&QWidget::isHidden));
    m_buttons->addButton(added, role); // shows all the others too
    std::ranges::for_each(hidden, &QWidget::hide);
    m_buttons->show();
    return added;
}

void Dialog::addOkCancel(std::function<bool()> check)
{
    const auto ok = [this, check = std::move(check)] {
        if (!check || check())
            accept();
    };
    setEnterButton(addButton("OKBtn", "OK", ok, QDialogButtonBox::AcceptRole));
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

void Dialog::setEnterButton(QPushButton *button)
{
    m_enterButton = button;
    if (button)
        button->setDefault(true);
}

void Dialog::setEscapeButton(QPushButton *button)
{
    m_escapeButton = button;
}

void Dialog::askBeforeLosing(std::function<QString()> unsaved, Keeping word)
{
    m_unsaved.emplace_back(std::move(unsaved), word);
}

// Rows that were hidden before count in Qt's first size, and a window that shrinks while the window manager
// places it may end up in the corner of the screen, its title bar outside.
void Dialog::setVisible(bool visible)
{
    if (visible && isVisible())
        return; // newer Qt would send showEvent() again, which loads the entries anew
    if (visible) {
        const QList<QWidget *> content = findChildren<QWidget *>();
        for (const QWidget *inner : content | std::views::reverse) {
            if (inner->layout())
                inner->layout()->activate();
        }
    }
    QDialog::setVisible(visible);
}

// The window may be taken away while a question is open.
void Dialog::reject()
{
    const QPointer alive(this);
    const QList<QTableView *> tables = findChildren<QTableView *>();
    const auto edited =
        std::ranges::find_if(tables, [](const QTableView *table) { return isBeingEdited(*table); });
    if (edited != tables.end())
        (*edited)->setFocus(); // the X leaves what is typed there in its editor
    bool mayClose = true;
    for (std::size_t index = 0; alive && index < m_unsaved.size(); ++index) {
        const auto &[unsaved, word] = m_unsaved[index];
        mayClose &= mayLose(unsaved(), "Close", word);
    }
    if (alive && mayClose)
        QDialog::reject();
}

void Dialog::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter && event->key() != Qt::Key_Escape)
        return QDialog::keyPressEvent(event);
    auto *focused = qobject_cast<QPushButton *>(focusWidget());
    QPushButton *target = !isEnter ? m_escapeButton : focused && m_enterButton ? focused : m_enterButton;
    if (target && target->isVisible())
        target->click();
}

// A window that grows because it shows more, moves back onto the screen.
void Dialog::resizeEvent(QResizeEvent *event)
{
    QDialog::resizeEvent(event);
    const bool isPlaced = windowHandle() && windowHandle()->isExposed();
    if (!isPlaced || event->spontaneous()) // by the user's mouse
        return;
    const QRect room = screen()->availableGeometry(), frame = frameGeometry();
    const QPoint farthest = room.bottomRight() - QPoint(frame.width() - 1, frame.height() - 1);
    const QPoint place(std::max(room.left(), std::min(frame.left(), farthest.x())),
                       std::max(room.top(), std::min(frame.top(), farthest.y())));
    if (place != frame.topLeft())
        move(place);
}

bool runModal(QDialog &dialog)
{
    const QPointer alive(&dialog);
    QEventLoop loop;
    int result = QDialog::Rejected;
    QObject::connect(&dialog, &QDialog::finished, &loop, [&](int given) {
        result = given;
        loop.quit();
    });
    QObject::connect(&dialog, &QObject::destroyed, &loop, &QEventLoop::quit);
    if (dialog.windowModality() == Qt::NonModal)
        dialog.setWindowModality(Qt::ApplicationModal);
    dialog.show();
    if (alive && dialog.isVisible())
        platform::waitForOperator(loop);
    return result == QDialog::Accepted;
}

void makeAlarmWindow(QWidget &window)
{
    window.setWindowFlag(Qt::WindowStaysOnTopHint);
    window.setAttribute(Qt::WA_QuitOnClose, false);
    window.setFocusPolicy(Qt::ClickFocus);
    window.setFocus(); // not its first button: it may take the keyboard from somebody who is typing
    (new AlarmGuard(window))->setObjectName("alarmGuard");
}

} // namespace widgets
