#pragma once

#include "controls/common/members.h"

#include <QLineEdit>

namespace controls {

class SpinButtonX;

// A whole number with up and down buttons. Unlike a QSpinBox it never changes by itself, neither with its
// range nor by the wheel: the number says which channel a command goes to.
class SpinEditX : public QLineEdit, public CommonMembers
{
    Q_OBJECT
    CONTROLS_COMMON_MEMBERS
    Q_PROPERTY(int Value READ Value WRITE SetValue)
    Q_PROPERTY(int MinValue MEMBER MinValue)
    Q_PROPERTY(int MaxValue MEMBER MaxValue)
    Q_PROPERTY(int Increment MEMBER Increment)
    Q_PROPERTY(bool EditorEnabled MEMBER EditorEnabled)
    Q_PROPERTY(bool AutoSelect MEMBER AutoSelect)
    Q_PROPERTY(bool AutoSize READ AutoSize WRITE SetAutoSize)
    Q_PROPERTY(int MaxLength READ MaxLength WRITE SetMaxLength)
    Q_PROPERTY(bool ReadOnly READ isReadOnly WRITE setReadOnly)
    Q_PROPERTY(bool CanUndo READ isUndoAvailable)
    Q_PROPERTY(bool Modified READ isModified WRITE setModified)
    Q_PROPERTY(int SelStart READ SelStart WRITE setCursorPosition)
    Q_PROPERTY(int SelLength READ selectionLength WRITE SetSelLength)
    Q_PROPERTY(QString SelText READ selectedText WRITE insert)
    Q_PROPERTY(QString Text READ text WRITE setText)

public:
    explicit SpinEditX(const QString &name, QWidget *parent = nullptr);

    // Reading never clamps, and gives MinValue for a text that is no number. Writing clamps.
    int Value() const;
    void SetValue(qint64 value);
    // Nothing for a text that is no number or lies outside the range. This is what picks a channel.
    std::optional<int> validValue() const;

    bool AutoSize() const { return sizePolicy().verticalPolicy() == QSizePolicy::Fixed; }
    void SetAutoSize(bool automatic);
    int MaxLength() const; // 0: no limit
    void SetMaxLength(int length);
    int SelStart() const { return hasSelectedText() ? selectionStart() : cursorPosition(); }
    void SetSelLength(int length) { setSelection(SelStart(), length); }

    Q_INVOKABLE void Clear() { setText({}); }
    Q_INVOKABLE void ClearSelection() { insert({}); }
    Q_INVOKABLE void CopyToClipboard() { copy(); }
    Q_INVOKABLE void CutToClipboard();
    Q_INVOKABLE void PasteFromClipboard();
    Q_INVOKABLE void Undo() { undo(); }
    Q_INVOKABLE void ClearUndo() { setText(text()); }
    Q_INVOKABLE void SelectAll() { selectAll(); }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

    // While both ends are equal, there is no range.
    int MinValue = 0;
    int MaxValue = 0;
    int Increment = 1;
    bool EditorEnabled = true;
    bool AutoSelect = true;
    // A number that names something stays as typed, for a check to refuse. Each click marks it whole, and so
    // does whatever ends or sets it, such as Enter and the arrows: 3 typed behind 1 would be for 13. Any
    // other is corrected when the box is left.
    bool isName = false;

Q_SIGNALS:
    void OnChange();
    void OnClick();
    void OnDblClick();
    void OnKeyPress(short &Key);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    std::optional<int> typedValue() const;
    int clamped(qint64 value) const;
    void markName();
    void spin(int direction);
    void screenKey(short &key);

    SpinButtonX *m_buttons;
};

} // namespace controls
