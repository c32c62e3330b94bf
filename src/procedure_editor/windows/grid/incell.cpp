/*
 * Provides the two editors that open inside a grid cell, one for lists and one for free text.
 * Neither stores a value or moves to another cell; each calls m_ended with the key that ended the
 * editing, or with an empty one if a choice or a loss of focus did. Keys that don't end it go on
 * to the Qt base classes. An open list is a window of its own, so ListEditor also filters the
 * events of that window and of the view in it.
 */
#include "procedure_editor/windows/grid/incell.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QStyleOption>
#include <QStylePainter>

namespace editor {
namespace {

bool isEnter(int key)
{
    return key == Qt::Key_Return || key == Qt::Key_Enter;
}

bool isMove(int key)
{
    // Relies on Qt numbering Home, End, the four arrows, PageUp and PageDown one after the other.
    return key >= Qt::Key_Home && key <= Qt::Key_PageDown;
}

QKeyCombination tabKey(bool next)
{
    return next ? Qt::Key_Tab : Qt::Key_Backtab;
}

bool isLeftForGood(const QFocusEvent &event)
{
    // Opening a popup or switching to another window takes the focus only for a while, so the
    // editing goes on.
    return event.reason() != Qt::PopupFocusReason && event.reason() != Qt::ActiveWindowFocusReason;
}

} // namespace

ListEditor::ListEditor(QWidget *parent, EditingEnded ended)
    : ChoiceList("ComboBox1", widgets::LetterSearch::Cell), m_ended(std::move(ended))
{
    setParent(parent);
    setNeverScanned();
    // Mouse events pass through the closed box to the widget beneath it.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    hide();
    view()->installEventFilter(this);
    view()->window()->installEventFilter(this);
    connect(this, &QComboBox::activated, this, [this] {
        // Keys can choose an entry too, and that must not end the editing while the user is still
        // typing.
        if (!m_isTyping)
            m_ended({});
    });
}

void ListEditor::showPopup()
{
    constexpr int leastWidth = 100, markWidth = 30;
    // The list may be wider than its cell: entries 95 wide need 95 + 30 = 125, even in a cell of
    // 80.
    view()->setMinimumWidth(std::max({leastWidth, width(), view()->sizeHintForColumn(0) + markWidth}));
    ChoiceList::showPopup();
}

void ListEditor::paintEvent(QPaintEvent *)
{
    constexpr int arrowSize = 8;
    QStylePainter painter(this);
    painter.fillRect(rect(), palette().highlight());
    QStyleOption arrow;
    arrow.initFrom(this);
    arrow.rect = QRect(width() - arrowSize, (height() - arrowSize) / 2, arrowSize, arrowSize);
    arrow.palette.setColor(QPalette::WindowText, palette().highlightedText().color());
    painter.drawPrimitive(QStyle::PE_IndicatorArrowDown, arrow);
    const QRect room = rect().adjusted(1, 0, -arrowSize, 0);
    // A text that is too long is aligned left, so that its beginning stays in sight.
    const bool fits = fontMetrics().horizontalAdvance(currentText()) <= room.width();
    painter.setPen(palette().highlightedText().color());
    painter.drawText(room, int(Qt::AlignVCenter | (fits ? Qt::AlignHCenter : Qt::AlignLeft)), currentText());
}

void ListEditor::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    // Enter opens the list at first; after something has been typed over the cell, it ends the
    // editing instead.
    if (key == Qt::Key_F2 || (isEnter(key) && !isTypedOver()))
        return showPopup();
    // Arrows and the like leave the cell, but with Alt they go to the box, where Alt+Down opens
    // the list.
    if (isEnter(key) || key == Qt::Key_Escape || (isMove(key) && event->modifiers() != Qt::AltModifier))
        return m_ended(event->keyCombination());
    const QScopedValueRollback typing(m_isTyping, true);
    ChoiceList::keyPressEvent(event);
    // An ignored key would travel on to the parent, which would then act on it as well.
    event->accept();
}

bool ListEditor::focusNextPrevChild(bool next)
{
    m_ended(tabKey(next));
    // Returning true tells Qt that the Tab has been dealt with, so it doesn't move the focus
    // itself.
    return true;
}

void ListEditor::focusOutEvent(QFocusEvent *event)
{
    QComboBox::focusOutEvent(event);
    // The open list takes the focus from the box, which doesn't count as leaving it.
    if (isLeftForGood(*event) && !view()->isVisible() && !isMissed())
        m_ended({});
}

bool ListEditor::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Close) // the grid says whether its window may close
        return false;
    if (watched == view() && event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        const bool isTab = key == Qt::Key_Tab || key == Qt::Key_Backtab;
        if (isTab)
            takeMarked(key == Qt::Key_Tab);
        return isTab;
    }
    if (watched == view()->window() && event->type() == QEvent::MouseButtonPress) {
        leaveFor(*static_cast<QMouseEvent *>(event));
        return true;
    }
    return ChoiceList::eventFilter(watched, event);
}

// Tab in an open list takes the marked entry and goes on. Setting the index from code doesn't emit
// activated, so m_ended is called here.
void ListEditor::takeMarked(bool next)
{
    const QModelIndex marked = view()->currentIndex();
    if (!view()->selectionModel()->isSelected(marked))
        return;
    hidePopup();
    setCurrentIndex(marked.row());
    m_ended(tabKey(next));
}

// The press that closes an open list is not always given to what lies there.
void ListEditor::leaveFor(const QMouseEvent &press)
{
    // Keeps Qt from replaying the press, for it is posted below and would otherwise arrive twice.
    view()->window()->setAttribute(Qt::WA_NoMouseReplay);
    hidePopup();
    QWidget *cells = parentWidget();
    const QPointF place = cells->mapFromGlobal(press.globalPosition());
    // A press outside the cells, or on this editor's own cell, just closes the list.
    if (!cells->rect().contains(place.toPoint()) || geometry().contains(place.toPoint()))
        return;
    // Both events are posted, so that the cells see a whole click. They are posted rather than
    // sent, and arrive after this handler has returned.
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        QCoreApplication::postEvent(cells,
                                    new QMouseEvent(type, place, press.globalPosition(), press.button(),
                                                    press.buttons(), press.modifiers()));
}

TextEditor::TextEditor(QWidget *parent, EditingEnded ended) : QLineEdit(parent), m_ended(std::move(ended))
{
    setObjectName("CellEdit");
    // Clicks in the text must not reach the cells behind it.
    setAttribute(Qt::WA_NoMousePropagation);
    hide();
}

void TextEditor::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool isPlain = !hasSelectedText() && !(event->modifiers() & Qt::ShiftModifier);
    // Left at the start and Right at the end leave the cell: in "12" Right does so at position 2.
    // With Shift or a selection they stay with the text.
    const bool leavesSideways = (key == Qt::Key_Left && cursorPosition() == 0)
                                || (key == Qt::Key_Right && cursorPosition() == text().size());
    if (isEnter(key) || key == Qt::Key_Escape || key == Qt::Key_Up || key == Qt::Key_Down
        || (isPlain && leavesSideways))
        return m_ended(Qt::Key(key));
    QLineEdit::keyPressEvent(event);
    event->accept();
}

bool TextEditor::focusNextPrevChild(bool next)
{
    m_ended(tabKey(next));
    return true;
}

void TextEditor::focusOutEvent(QFocusEvent *event)
{
    QLineEdit::focusOutEvent(event);
    if (isLeftForGood(*event))
        m_ended({});
}

} // namespace editor
