#pragma once

#include "formation/windows/common/shell.h"
#include "formats/formation/traylayout.h"

#include <QWidget>

class QLineEdit;

namespace formation {

class NumberGrid;

// Edits the numbers that are printed on a tray, where they aren't those of its channels.
class ScramblePage : public QWidget
{
    Q_OBJECT

public:
    explicit ScramblePage(Shell &shell);

private:
    void open();
    void editCell();
    void save();

    Shell &m_shell;
    QString m_path;       // of the open layout
    QByteArray m_content; // of its file, which the page for layouts may change meanwhile
    formats::TrayLayout TempTrayLayout;
    QLineEdit *ScrambleTrayNameEdit, *ScrambleTrayColEdit, *ScrambleTrayRowEdit, *ScrambleTrayChansEdit,
        *ScrambleCombinedEdit;
    NumberGrid *ScrambleGrid;
};

} // namespace formation
