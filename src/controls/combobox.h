/*
 * Declares a combo box that offers its items, style, text and selection as properties for a host.
 * The text and the current item stay in QComboBox, while members here remember the settings that
 * must outlast a line edit. Calls that need an editor do nothing, or answer empty or 0, when the
 * style has none.
 */
#pragma once

#include "controls/common/members.h"

#include <QComboBox>

// Enough for the pointers here; Q_MOC_INCLUDE below brings the full type to the code moc
// generates.
class QStringListModel;

namespace controls {

class ComboBoxX : public QComboBox, public CommonMembers
{
    Q_OBJECT
    CONTROLS_COMMON_MEMBERS
    Q_PROPERTY(controls::TxComboBoxStyle Style READ Style WRITE SetStyle)
    Q_PROPERTY(controls::TxEditCharCase CharCase READ CharCase WRITE SetCharCase)
    Q_PROPERTY(bool AutoComplete READ AutoComplete WRITE SetAutoComplete)
    Q_PROPERTY(bool AutoDropDown MEMBER AutoDropDown)
    Q_PROPERTY(int DropDownCount READ maxVisibleItems WRITE setMaxVisibleItems)
    Q_PROPERTY(int ItemHeight READ ItemHeight WRITE SetItemHeight)
    Q_PROPERTY(int ItemIndex READ currentIndex WRITE setCurrentIndex)
    Q_PROPERTY(int MaxLength READ MaxLength WRITE SetMaxLength)
    Q_PROPERTY(bool Sorted READ Sorted WRITE SetSorted)
    Q_PROPERTY(QString Text READ currentText WRITE SetText)
    Q_PROPERTY(QStringListModel *Items READ Items WRITE SetItems)
    Q_PROPERTY(bool DroppedDown READ DroppedDown WRITE SetDroppedDown)
    Q_PROPERTY(QString SelText READ SelText WRITE SetSelText)
    Q_PROPERTY(int SelStart READ SelStart WRITE SetSelStart)
    Q_PROPERTY(int SelLength READ SelLength WRITE SetSelLength)
    Q_MOC_INCLUDE(<QStringListModel>)

public:
    explicit ComboBoxX(const QString &name, QWidget *parent = nullptr);

    // Only csDropDown and csSimple have a text to edit.
    TxComboBoxStyle Style() const { return m_style; }
    // Moving between the two editable styles keeps the present editor and its text.
    void SetStyle(TxComboBoxStyle newStyle);
    TxEditCharCase CharCase() const { return m_charCase; }
    // Converts an editable text at once; ecNormal leaves it as it is.
    void SetCharCase(TxEditCharCase charCase);
    bool AutoComplete() const { return m_autoComplete; }
    void SetAutoComplete(bool complete);
    int ItemHeight() const;
    void SetItemHeight(int height);
    int MaxLength() const { return m_maxLength; } // 0: no limit
    void SetMaxLength(int length);
    bool Sorted() const { return m_sorted; }
    void SetSorted(bool sorted);
    void SetText(const QString &text);
    bool DroppedDown() const { return m_droppedDown; }
    void SetDroppedDown(bool open) { open ? showPopup() : hidePopup(); }

    // The box's own list: what is done to it shows at once. Writing copies another list into it.
    QStringListModel *Items() const { return m_items; }
    // Null gives an empty list. The current item is deselected in either case.
    void SetItems(const QStringListModel *items);

    QString SelText() const;
    void SetSelText(const QString &text);
    // Where the selection starts, or the caret when nothing is selected.
    int SelStart() const;
    void SetSelStart(int start);
    int SelLength() const { return int(SelText().size()); }
    void SetSelLength(int length);

    Q_INVOKABLE void Clear();
    // -1 is Qt's index for no current item.
    Q_INVOKABLE void ClearSelection() { setCurrentIndex(-1); }
    Q_INVOKABLE void DeleteSelected();
    Q_INVOKABLE void SelectAll();

    void showPopup() override;
    void hidePopup() override;

    // Opens the list when the user types while it is closed.
    bool AutoDropDown = false;

Q_SIGNALS:
    void OnChange();
    void OnClick();
    void OnCloseUp();
    void OnDblClick();
    void OnDropDown();
    void OnKeyPress(short &Key);
    void OnSelect();

private:
    void makeEditor();
    void takeEdit();
    void keepSorted();

    // Owned by the box through QObject parentage. Sorting works on this pointer, so it must remain
    // the box's model.
    QStringListModel *m_items;
    TxComboBoxStyle m_style = csDropDown;
    TxEditCharCase m_charCase = ecNormal;
    bool m_autoComplete = true;
    bool m_sorted = false;
    // Already true when OnDropDown is sent, and already false when OnCloseUp is.
    bool m_droppedDown = false;
    int m_itemHeight = 16;
    int m_maxLength = 0;
};

} // namespace controls
