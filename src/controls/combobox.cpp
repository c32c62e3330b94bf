/*
 * Runs a combo box whose items live in its own string list model and whose text can be edited only
 * in some styles. SetStyle() creates or drops the line edit, and makeEditor() gives each new one
 * the remembered length limit and completion. Typed text passes through takeEdit(), which adjusts
 * its case before the change is reported. Showing and hiding the popup share m_droppedDown, so
 * that each opening and closing is signalled once.
 */
#include "controls/combobox.h"

#include "controls/common/relay.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QLineEdit>
#include <QStringListModel>
#include <QStyledItemDelegate>

namespace controls {
namespace {

constexpr int unlimitedLength = 32767; // Qt's default
constexpr int listedItems = 8;

bool isOwnerDrawn(TxComboBoxStyle style)
{
    return style == csOwnerDrawFixed || style == csOwnerDrawVariable;
}

class ItemHeights : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    // The cast is unchecked, so this delegate must be created with a ComboBoxX as its parent.
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        return {QStyledItemDelegate::sizeHint(option, index).width(),
                static_cast<const ComboBoxX *>(parent())->ItemHeight()};
    }
};

class ItemList : public QStringListModel
{
public:
    using QStringListModel::QStringListModel;

    // Alphabetical, where QStringListModel would put all capitals first.
    void sort(int, Qt::SortOrder) override
    {
        const auto isBefore = [](const QString &a, const QString &b) {
            return a.compare(b, Qt::CaseInsensitive) < 0;
        };
        // An insertion sort: the rows above `row` are already in order. Equal items keep their
        // order, so b, a, B becomes a, b, B. Moving rows, instead of resetting the list, lets the
        // current index follow its item, and sends no dataChanged that would call keepSorted()
        // again.
        for (int row = 1; row < rowCount(); ++row) {
            const QStringList items = stringList();
            const auto place = std::upper_bound(items.begin(), items.begin() + row, items[row], isBefore);
            moveRow({}, row, {}, int(place - items.begin()));
        }
    }
};

} // namespace

ComboBoxX::ComboBoxX(const QString &name, QWidget *parent)
    : QComboBox(parent), CommonMembers(*this, name, clWindow), m_items(new ItemList(this))
{
    setPlaceholderText(" "); // or the first item would select itself
    setModel(m_items);
    setItemDelegate(new ItemHeights(this));
    setMaxVisibleItems(listedItems);
    setInsertPolicy(NoInsert);
    makeEditor();
    // An item added through the box comes as an empty row first and gets its text by dataChanged,
    // so only then can it be placed.
    connect(m_items, &QAbstractItemModel::dataChanged, this, &ComboBoxX::keepSorted);
    // activated comes from the user's choice only, not from an index set by code.
    connect(this, &QComboBox::activated, this, [this] {
        Q_EMIT OnClick();
        Q_EMIT OnSelect();
    });
    new InputRelay(this, {.doubleClick = [this] { Q_EMIT OnDblClick(); },
                          .keyPress = [this](short &key) { Q_EMIT OnKeyPress(key); }});
}

void ComboBoxX::makeEditor()
{
    // This makes a new line edit, so the limit, the completion and the connections must be set up
    // again.
    setEditable(true);
    SetMaxLength(m_maxLength);
    SetAutoComplete(m_autoComplete);
    connect(lineEdit(), &QLineEdit::textEdited, this, &ComboBoxX::takeEdit);
    new InputRelay(lineEdit(), {.doubleClick = [this] { Q_EMIT OnDblClick(); }});
}

void ComboBoxX::takeEdit()
{
    SetCharCase(m_charCase);
    if (AutoDropDown && !m_droppedDown)
        showPopup();
    Q_EMIT OnChange();
}

void ComboBoxX::SetStyle(TxComboBoxStyle newStyle)
{
    m_style = newStyle;
    if (m_style != csDropDown && m_style != csSimple)
        setEditable(false);
    else if (!isEditable())
        makeEditor();
    setSizePolicy(sizePolicy().horizontalPolicy(),
                  m_style == csSimple ? QSizePolicy::Preferred : QSizePolicy::Fixed);
}

void ComboBoxX::SetCharCase(TxEditCharCase charCase)
{
    m_charCase = charCase;
    if (charCase == ecNormal || !isEditable())
        return;
    // Setting the text moves the caret to the end, which would disturb typing in the middle of a
    // word.
    const int caret = lineEdit()->cursorPosition();
    setEditText(charCase == ecUpperCase ? currentText().toUpper() : currentText().toLower());
    lineEdit()->setCursorPosition(caret);
}

void ComboBoxX::SetAutoComplete(bool complete)
{
    m_autoComplete = complete;
    // Qt gives an editable box a completer of its own; one that is already there is kept.
    if (!isEditable() || complete == (completer() != nullptr))
        return;
    setCompleter(complete ? new QCompleter(m_items, lineEdit()) : nullptr);
    if (complete) {
        completer()->setCaseSensitivity(Qt::CaseInsensitive);
        completer()->setCompletionMode(QCompleter::InlineCompletion);
    }
}

int ComboBoxX::ItemHeight() const
{
    return isOwnerDrawn(m_style) ? m_itemHeight : fontMetrics().height();
}

void ComboBoxX::SetItemHeight(int height)
{
    // Zero and negative heights are ignored. The stored height counts only in the owner-drawn
    // styles; the others use the font's height.
    if (height > 0)
        m_itemHeight = height;
    view()->doItemsLayout();
}

void ComboBoxX::SetMaxLength(int length)
{
    m_maxLength = std::max(length, 0);
    // QLineEdit has no value for "no limit", so 0 or less is turned into its default maximum.
    if (isEditable())
        lineEdit()->setMaxLength(length > 0 ? length : unlimitedLength);
}

void ComboBoxX::SetSorted(bool sorted)
{
    m_sorted = sorted;
    keepSorted();
}

void ComboBoxX::keepSorted()
{
    if (m_sorted)
        m_items->sort(0);
}

void ComboBoxX::SetText(const QString &text)
{
    // Without an editor this selects the item with that text, and leaves the selection alone if
    // there is none.
    setCurrentText(text);
    SetCharCase(m_charCase);
}

void ComboBoxX::SetItems(const QStringListModel *items)
{
    // Replacing the whole list resets the model without dataChanged, hence the explicit sort
    // below. Null empties the list.
    m_items->setStringList(items ? items->stringList() : QStringList());
    ClearSelection();
    keepSorted();
}

QString ComboBoxX::SelText() const
{
    return isEditable() ? lineEdit()->selectedText() : QString();
}

void ComboBoxX::SetSelText(const QString &text)
{
    if (!isEditable())
        return;
    // Read before SetText() destroys the selection. With "bc" selected in "abcd", writing "X"
    // gives start 1, text "aXd" and caret 2. Without a selection the text is inserted at the
    // caret.
    const int start = SelStart();
    SetText(currentText().replace(start, SelLength(), text));
    SetSelStart(start + int(text.size()));
}

int ComboBoxX::SelStart() const
{
    if (!isEditable())
        return 0;
    return lineEdit()->hasSelectedText() ? lineEdit()->selectionStart() : lineEdit()->cursorPosition();
}

void ComboBoxX::SetSelStart(int start)
{
    if (isEditable())
        lineEdit()->setCursorPosition(start);
}

void ComboBoxX::SetSelLength(int length)
{
    if (isEditable())
        lineEdit()->setSelection(SelStart(), length);
}

void ComboBoxX::Clear()
{
    clear();
    clearEditText();
}

void ComboBoxX::DeleteSelected()
{
    // The index is saved because the selection is cleared first, which keeps the removal from
    // passing it on to a neighbour. With nothing selected it is -1, which removeItem() ignores.
    const int selected = currentIndex();
    ClearSelection();
    removeItem(selected);
}

void ComboBoxX::SelectAll()
{
    if (isEditable())
        lineEdit()->selectAll();
}

void ComboBoxX::showPopup()
{
    // Signalled before the popup opens, so a slot can still fill the list.
    if (!std::exchange(m_droppedDown, true))
        Q_EMIT OnDropDown();
    QComboBox::showPopup();
}

void ComboBoxX::hidePopup()
{
    QComboBox::hidePopup();
    // Hiding a popup that isn't open sends no signal.
    if (std::exchange(m_droppedDown, false))
        Q_EMIT OnCloseUp();
}

} // namespace controls
