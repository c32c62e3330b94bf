#pragma once

#include "formation/windows/common/shell.h"

#include <QWidget>

class QComboBox;
class QLineEdit;
class QSpinBox;

namespace formation {

class NumberGrid;

// Edits the file of one kind of tray: which of its cells has which channel.
class TrayLayoutPage : public QWidget
{
    Q_OBJECT

public:
    explicit TrayLayoutPage(Shell &shell);

    bool isModified() const { return TrayModified; }

private:
    QWidget *makeFields();
    void addNumber();
    void clearAll();
    void clearPosition();
    void open();
    void save();
    void changed();

    Shell &m_shell;
    bool TrayModified = false;
    int OldTrayCol = 0, OldTrayRow = 0, OldTrayChan = 0; // where Add was last, and with which number
    QLineEdit *TrayNameEdit, *TrayChansEdit;
    QSpinBox *TrayColSpinEdit, *TrayRowSpinEdit, *TrayEnterSpinEdit;
    QComboBox *CombinedComboBox;
    NumberGrid *TrayGrid;
};

// "1", "2", "4" and so on, as the combined counts of a tray.
QStringList combinedTexts();

} // namespace formation
