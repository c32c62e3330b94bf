#pragma once

#include "formation/windows/common/shell.h"
#include "widgets/windows/dialog.h"

namespace widgets {
class RadioGroup;
class TileGrid;
} // namespace widgets

namespace formation {

// What a system does with the digital outputs of its controller boards.
class TSetDigOutForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TSetDigOutForm(Shell &shell, quint16 DigOutOption, QWidget *parent);

    quint16 DigOutOption() const;

private:
    void enableStandardOptions();

    std::vector<QCheckBox *> m_standard; // bit 0 and up
    widgets::RadioGroup *m_special;      // the high byte
};

// The bytes last sent to the first boards, their highest bit at the left.
class TDispDigOutForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TDispDigOutForm(Shell &shell, QWidget *parent);

private:
    Shell &m_shell;
    widgets::TileGrid *m_grid;
};

} // namespace formation
