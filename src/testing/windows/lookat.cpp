#include "testing/windows/windows.h"

#include "widgets/program.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QTabBar>
#include <QTextEdit>
#include <QToolButton>

namespace test {
namespace {

constexpr QSize usableScreen(1280, 740); // without a title bar and a task bar

// The programs' look, before the first window is made: the style decides its sizes.
struct Look : testing::Environment {
    void SetUp() override { widgets::applyLook(); }
};
const testing::Environment *const look = testing::AddGlobalTestEnvironment(new Look);

template<typename... Kind>
bool isA(const QObject *object)
{
    return (qobject_cast<const Kind *>(object) || ...);
}

bool isControl(const QWidget *widget)
{
    return isA<QAbstractButton, QAbstractItemView, QAbstractSpinBox, QComboBox, QLabel, QLineEdit,
               QPlainTextEdit, QTextEdit, QTabBar>(widget);
}

// What is visible, without the insides of controls and without other windows.
void collect(const QWidget &parent, QWidgetList &found)
{
    for (QWidget *widget : parent.findChildren<QWidget *>(Qt::FindDirectChildrenOnly)) {
        if (!widget->isVisible() || widget->isWindow())
            continue;
        if (isControl(widget) || isA<QGroupBox>(widget))
            found << widget;
        if (!isControl(widget))
            collect(*widget, found);
    }
}

QString nameOf(const QWidget *widget)
{
    const QString name =
        widget->objectName().isEmpty() ? widget->property("text").toString() : widget->objectName();
    return QString("%1 \"%2\"").arg(widget->metaObject()->className(), name);
}

// Its place in the window, as far as no scroll area hides it.
QRect placeOf(const QWidget *widget)
{
    QRect place(widget->mapTo(widget->window(), QPoint()), widget->size());
    for (const QWidget *around = widget->parentWidget(); around && !around->isWindow();
         around = around->parentWidget()) {
        if (isA<QAbstractScrollArea>(around->parentWidget()))
            place &= QRect(around->mapTo(widget->window(), QPoint()), around->size());
    }
    return place;
}

bool hasCutHeading(const QAbstractItemView &view)
{
    for (const QHeaderView *header : view.findChildren<QHeaderView *>()) {
        for (int section = 0;
             header->isVisible() && header->orientation() == Qt::Horizontal && section < header->count();
             ++section) {
            if (!header->isSectionHidden(section)
                && header->sectionSize(section) < header->sectionSizeHint(section) - 4)
                return true;
        }
    }
    return false;
}

bool isCutOff(const QWidget *widget)
{
    const QWidget *parent = widget->parentWidget();
    if (!isA<QAbstractScrollArea>(parent->parentWidget()) && !parent->rect().contains(widget->geometry()))
        return true;
    if (const auto *view = qobject_cast<const QAbstractItemView *>(widget))
        return hasCutHeading(*view);
    if (widget->sizePolicy().horizontalPolicy() == QSizePolicy::Ignored
        || widget->property("text").toString().isEmpty())
        return false;
    if (const auto *label = qobject_cast<const QLabel *>(widget); label && label->wordWrap())
        return label->heightForWidth(label->width()) > label->height();
    const QSize text = widget->fontMetrics().size(Qt::TextShowMnemonic, widget->property("text").toString());
    if (isA<QLabel>(widget))
        return widget->sizeHint().width() > widget->width() || widget->sizeHint().height() > widget->height();
    if (const auto *tool = qobject_cast<const QToolButton *>(widget); tool && !tool->icon().isNull())
        return false;
    if (isA<QCheckBox, QRadioButton>(widget))
        return widget->sizeHint().width() > widget->width();
    return isA<QAbstractButton>(widget)
           && (text.width() + 4 > widget->width() || text.height() > widget->height());
}

bool takesTab(const QWidget *widget)
{
    return (widget->focusProxy() ? widget->focusProxy() : widget)->focusPolicy() & Qt::TabFocus;
}

// Tool buttons have menus and keys of their own, and the arrow keys move among radio buttons.
bool isOutOfTabsReach(const QWidget *widget)
{
    if (!widget->isEnabled() || isA<QLabel, QGroupBox, QToolButton>(widget)
        || widget->property("readOnly").toBool())
        return false;
    if (isA<QRadioButton>(widget))
        return std::ranges::none_of(widget->window()->findChildren<QRadioButton *>(), takesTab);
    return !takesTab(widget);
}

// A table that moves among its cells with Tab lets nothing behind it be reached.
bool keepsTab(const QWidget *widget)
{
    const auto *view = qobject_cast<const QAbstractItemView *>(widget);
    return view && view->isEnabled() && view->tabKeyNavigation()
           && view->editTriggers() == QAbstractItemView::NoEditTriggers;
}

void settle(QWidget &window)
{
    window.show();
    for (int round = 0; round < 3; ++round) // a layout's request takes one round for each level
        QApplication::processEvents();
}

} // namespace

QStringList stumblesIn(QWidget &window)
{
    settle(window);
    QStringList stumbles;
    const QSize least = window.minimumSize().expandedTo(window.minimumSizeHint());
    if (least.width() > usableScreen.width() || least.height() > usableScreen.height())
        stumbles << QString("The window needs %1 x %2 pixels").arg(least.width()).arg(least.height());

    QWidgetList controls;
    collect(window, controls);
    for (qsizetype index = 0; index < controls.size(); ++index) {
        const QWidget *control = controls[index];
        if (isCutOff(control))
            stumbles << nameOf(control) + " is cut off";
        if (isOutOfTabsReach(control))
            stumbles << "Tab never reaches " + nameOf(control);
        if (keepsTab(control))
            stumbles << "Tab never leaves " + nameOf(control);
        for (const QWidget *other : controls.sliced(index + 1)) {
            if (!control->isAncestorOf(other) && placeOf(control).intersects(placeOf(other)))
                stumbles << nameOf(control) + " overlaps " + nameOf(other);
        }
    }
    return stumbles;
}

void lookAt(QWidget &window, const QString &name)
{
    const QString picture = name.isEmpty() ? window.objectName() : name;
    ASSERT_FALSE(picture.isEmpty()) << "The window has no object name";
    for (const QString &stumble : stumblesIn(window))
        ADD_FAILURE() << (picture + ": " + stumble).toStdString();

    const QString program = QFileInfo(QApplication::applicationFilePath()).fileName().remove("_test");
    const QDir folder(QApplication::applicationDirPath() + "/../pictures/" + program);
    EXPECT_TRUE(folder.mkpath(".") && window.grab().save(folder.filePath(picture + ".png")));
}

} // namespace test
