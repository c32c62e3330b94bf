#include "widgets/input/wholenumbers.h"

#include <QApplication>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPointer>
#include <QRegularExpression>
#include <QStackedWidget>

namespace widgets {
namespace {

// Where a comma parts the decimals, "1,5" is a number, and elsewhere a list.
QString numberPattern()
{
    const QString point = QLocale().decimalPoint() == u"," ? "[.,]" : R"(\.)";
    return QString(R"([-+]?(?:\d+(?:%1\d*)?|%1\d+)(?:[eE][-+]?\d+)?)").arg(point);
}

bool isNumber(const QString &text)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(numberPattern()))
        .match(text.trimmed())
        .hasMatch();
}

bool isZeroText(const QString &text)
{
    static const QRegularExpression anyOther("[1-9]");
    return isNumber(text) && !anyOther.match(text).hasMatch();
}

// With its unit, if that follows at once. The parts of times, dates, addresses and lists are no numbers.
QRegularExpressionMatch numberAt(int position, const QString &text)
{
    const QRegularExpression number(R"((?<![\w.,:/)]))" + numberPattern() + R"(\p{L}*(?![.,:/]?\w))",
                                    QRegularExpression::UseUnicodePropertiesOption);
    for (const QRegularExpressionMatch &match : number.globalMatch(text)) {
        if (match.capturedStart() <= position && position <= match.capturedEnd())
            return match;
    }
    return {};
}

QAbstractSpinBox *numberBox(QWidget *widget)
{
    return qobject_cast<QDateTimeEdit *>(widget) ? nullptr : qobject_cast<QAbstractSpinBox *>(widget);
}

bool isPage(const QWidget &widget)
{
    const Qt::WindowType type = widget.windowType();
    return widget.isWindow() ? type != Qt::Popup && type != Qt::ToolTip
                             : qobject_cast<const QStackedWidget *>(widget.parentWidget()) != nullptr;
}

class NumberMarker final : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (!receiver->isWidgetType())
            return false;
        auto &widget = static_cast<QWidget &>(*receiver);
        switch (event->type()) {
        case QEvent::Show:
            if (!event->spontaneous() && isPage(widget) && !isOpened(&widget)) {
                endOpening(widget);
                m_opened.emplace_back(&widget);
            }
            [[fallthrough]];
        case QEvent::FocusIn: // a window gets it later than it is shown
            if (event->type() == QEvent::FocusIn)
                m_lastClicked.clear();
            if (isOpened(&widget))
                awaitNumber();
            break;
        case QEvent::KeyPress:
            markFocused(); // the key may be quicker
            endOpening(widget);
            break;
        case QEvent::MouseButtonPress:
            endOpening(widget);
            beginClick(widget, static_cast<const QMouseEvent &>(*event));
            break;
        case QEvent::MouseButtonDblClick:
            endOpening(widget);
            beginDoubleClick(widget, static_cast<const QMouseEvent &>(*event));
            break;
        case QEvent::MouseMove:
            if (m_clicked && isDrag(static_cast<const QMouseEvent &>(*event)))
                m_clicked.clear();
            break;
        case QEvent::MouseButtonRelease:
            if (m_clicked == &widget)
                markClicked();
            else if (m_zero == &widget)
                markZero();
            m_clicked.clear();
            m_zero.clear();
            break;
        default:
            break;
        }
        return false;
    }

private:
    bool isOpened(const QWidget *widget) const
    {
        return widget && std::ranges::any_of(m_opened, [widget](const QPointer<QWidget> &page) {
                   return page && (page == widget || page->isAncestorOf(widget));
               });
    }

    // Whoever opens the page may still set it.
    void awaitNumber()
    {
        if (!std::exchange(m_isAwaited, true))
            QMetaObject::invokeMethod(
                this, [this] { markFocused(); }, Qt::QueuedConnection);
    }

    void markFocused()
    {
        QWidget *focus = QApplication::focusWidget();
        if (!std::exchange(m_isAwaited, false) || !isOpened(focus))
            return;
        if (QAbstractSpinBox *box = numberBox(focus))
            return box->selectAll();
        const auto *list = qobject_cast<QComboBox *>(focus);
        auto *field = list ? list->lineEdit() : qobject_cast<QLineEdit *>(focus);
        if (field && !field->isReadOnly() && isNumber(field->displayText()))
            field->selectAll();
    }

    // From now on somebody may be in the middle of a number, but not in the windows behind a question.
    void endOpening(const QWidget &used)
    {
        std::erase_if(m_opened, [&used](const QPointer<QWidget> &page) {
            return !page || page->window() == used.window();
        });
    }

    void beginClick(QWidget &widget, const QMouseEvent &click)
    {
        auto *field = qobject_cast<QLineEdit *>(&widget);
        const bool isFirst = field && std::exchange(m_lastClicked, field) != field;
        m_zero = isFirst && click.button() == Qt::LeftButton && isUntypedZero(*field) ? field : nullptr;
    }

    static bool isUntypedZero(const QLineEdit &field)
    {
        const QAbstractSpinBox *box = numberBox(field.parentWidget()); // which may show a unit too
        const bool isZero = box ? box->property("value").toDouble() == 0 : isZeroText(field.displayText());
        return isZero && !field.isModified() && !field.isReadOnly();
    }

    // By now the field has placed the cursor, or marked what was dragged over.
    void markZero()
    {
        const QString before = m_zero->displayText().left(m_zero->cursorPosition());
        if (!m_zero->hasSelectedText() && !before.contains(u'.') && !before.contains(u','))
            m_zero->selectAll();
    }

    void beginDoubleClick(QWidget &widget, const QMouseEvent &click)
    {
        m_clicked = click.button() == Qt::LeftButton ? qobject_cast<QLineEdit *>(&widget) : nullptr;
        m_place = click.position().toPoint();
    }

    bool isDrag(const QMouseEvent &move) const
    {
        return (move.position().toPoint() - m_place).manhattanLength() >= QApplication::startDragDistance();
    }

    // By now the field has marked a part of it. What is shown tells nothing of a password.
    void markClicked()
    {
        if (QAbstractSpinBox *box = numberBox(m_clicked->parentWidget()))
            return box->selectAll();
        const QRegularExpressionMatch number =
            numberAt(m_clicked->cursorPositionAt(m_place), m_clicked->displayText());
        if (number.hasMatch())
            m_clicked->setSelection(int(number.capturedStart()), int(number.capturedLength()));
    }

    std::vector<QPointer<QWidget>> m_opened; // the last page of each window, until that is used
    bool m_isAwaited = false;                // a number there
    QPointer<QLineEdit> m_clicked;
    QPoint m_place;                    // of the double click
    QPointer<QLineEdit> m_lastClicked; // since it got the keyboard
    QPointer<QLineEdit> m_zero;        // that this click leads to
};

} // namespace

void markWholeNumbers()
{
    qApp->installEventFilter(new NumberMarker(qApp));
}

} // namespace widgets
