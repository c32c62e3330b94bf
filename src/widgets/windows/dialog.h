#pragma once

#include <QDialog>
#include <QDialogButtonBox>

class QVBoxLayout;

namespace widgets {

// What the button of a window does with entries.
enum class Keeping { Saved, Set, Applied };

// "Tray layout not saved. Close without saving?" Enter and Escape keep it. True at once if `unsaved` is empty.
bool mayLose(const QString &unsaved, const QString &deed, Keeping word = Keeping::Saved);

// Content from top to bottom, and a row of buttons under it. Unlike in a plain QDialog, Enter and Escape do
// nothing until a button is named for them.
class Dialog : public QDialog
{
    Q_OBJECT

public:
    // `name` is the object name, under which tests find the window and its picture is saved.
    Dialog(const QString &name, const QString &title, QWidget *parent = nullptr);

    // Appends to the content; what has a stretch takes the room that the window gains.
    template<typename Widget>
    Widget *add(Widget *widget, int stretchFactor = 0)
    {
        addWidget(widget, stretchFactor);
        return widget;
    }
    QVBoxLayout *content() const { return m_content; }

    // The role only decides the button's place in the row.
    QPushButton *addButton(const QString &name, const QString &caption, std::function<void()> clicked,
                           QDialogButtonBox::ButtonRole role = QDialogButtonBox::ActionRole);
    // "OKBtn" with Enter and "CancelBtn" with Escape. OK closes the window only when `check` agrees.
    void addOkCancel(std::function<bool()> check = {});

    void setEnterButton(QPushButton *button);
    void setEscapeButton(QPushButton *button);

    // `unsaved` names what would be lost if the window closed now; empty when that is nothing.
    void askBeforeLosing(std::function<QString()> unsaved, Keeping word = Keeping::Saved);
    // By "Close", Escape or the X. accept() asks nothing.
    void reject() override;
    void setVisible(bool visible) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void addWidget(QWidget *widget, int stretchFactor);

    QVBoxLayout *m_content;
    QDialogButtonBox *m_buttons;
    QPushButton *m_enterButton = nullptr;
    QPushButton *m_escapeButton = nullptr;
    std::vector<std::pair<std::function<QString()>, Keeping>> m_unsaved;
};

// In place of exec(): shows the window modally and waits until it is closed. The boards are polled
// meanwhile, wherever it was called from. Whether it was accepted.
bool runModal(QDialog &dialog);

// Above every other window of the program, and usable even while another one is modal.
void makeAlarmWindow(QWidget &window);

} // namespace widgets
