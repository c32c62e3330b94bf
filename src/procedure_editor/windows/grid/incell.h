#pragma once

#include "widgets/fields/choicelist.h"

#include <QLineEdit>

// The two editors that lie over a cell of the grid.
namespace editor {

// `key` is the one that ended the editing; none when something else did.
using EditingEnded = std::function<void(QKeyCombination key)>;

// While it is closed, it looks like a marked cell with an arrow, and the mouse goes through to the grid: a
// press that opened it would choose with its release.
class ListEditor : public widgets::ChoiceList
{
public:
    ListEditor(QWidget *parent, EditingEnded ended);

    void showPopup() override;

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void takeMarked(bool next);
    void leaveFor(const QMouseEvent &press);

    EditingEnded m_ended;
    bool m_isTyping = false; // which chooses nothing yet
};

class TextEditor : public QLineEdit
{
public:
    TextEditor(QWidget *parent, EditingEnded ended);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    EditingEnded m_ended;
};

} // namespace editor
