#pragma once

#include "widgets/fields/choicelist.h"

#include <QLineEdit>

// The two editors that lie over a cell of the grid.
namespace editor {

// `key` is the one that ended the editing, and 0 when something else did.
using EditingEnded = std::function<void(int key)>;

class ListEditor : public widgets::ChoiceList
{
public:
    ListEditor(QWidget *parent, EditingEnded ended);

    void showPopup() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    EditingEnded m_ended;
    bool m_isBrowsing = false; // with the keys, which chooses nothing yet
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
