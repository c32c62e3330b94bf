/*
 * Tells Qt that input methods are off for widgets that take no text, through an event filter on
 * the application. The filter answers the query in the widget's place whenever isText says no,
 * which rests on the widget's own attribute, its hints or mask, and a table's edit triggers.
 */
#include "widgets/input/inputmethod.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDateTimeEdit>
#include <QInputMethodQueryEvent>
#include <QLineEdit>

namespace widgets {
namespace {

bool isNumber(const QWidget &field)
{
    // The name of a month may have an accent, which comes by the same road.
    if (const auto *date = qobject_cast<const QDateTimeEdit *>(&field))
        return std::ranges::none_of(date->text(), [](QChar c) { return c.isLetter(); });
    // Masks are for times and addresses, and drop a Chinese colon without a word.
    if (const auto *line = qobject_cast<const QLineEdit *>(&field); line && !line->inputMask().isEmpty())
        return true;
    // Asked directly and not by an event, so this doesn't run into the filter again.
    const auto hints = Qt::InputMethodHints(field.inputMethodQuery(Qt::ImHints).toInt());
    return hints & (Qt::ImhDigitsOnly | Qt::ImhFormattedNumbersOnly);
}

bool isText(const QWidget &widget)
{
    const auto *table = qobject_cast<const QAbstractItemView *>(&widget);
    return widget.testAttribute(Qt::WA_InputMethodEnabled) && !isNumber(widget)
           && (!table || table->editTriggers().testFlag(QAbstractItemView::AnyKeyPressed));
}

class TextsOnly final : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::InputMethodQuery || !receiver->isWidgetType())
            return false;
        auto &query = static_cast<QInputMethodQueryEvent &>(*event);
        if (!query.queries().testFlag(Qt::ImEnabled) || isText(static_cast<QWidget &>(*receiver)))
            return false;
        query.setValue(Qt::ImEnabled, false);
        // The widget must not see the query any more, or its own answer would replace this one.
        return true;
    }
};

} // namespace

void keepInputMethodToTexts()
{
    // Needs the application to exist, which then owns the filter.
    qApp->installEventFilter(new TextsOnly(qApp));
}

QLineEdit *forNumber(QLineEdit *field)
{
    field->setInputMethodHints(Qt::ImhFormattedNumbersOnly);
    return field;
}

} // namespace widgets
