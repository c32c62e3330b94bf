#pragma once

#include "frontend/startup/state/settings.h"
#include "widgets/windows/dialog.h"

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QRadioButton;

namespace controls {
class SpinEditX;
}
namespace widgets {
class ColorButton;
}

namespace frontend {

// The settings of the quick view. OK takes and stores them; Enter cancels.
class SetQuickForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit SetQuickForm(QWidget *parent);

private:
    QWidget *makeBackColorBox(const QuickViewSettings &quick);
    QWidget *makeYRangeBox(const QuickViewSettings &quick);
    QWidget *makeXRangeBox(const QuickViewSettings &quick);
    QuickViewSettings entered() const;
    void store();

    QComboBox *m_value;
    QButtonGroup *m_backColorMode;
    QButtonGroup *m_yRangeMode;
    widgets::ColorButton *m_fixedColor, *m_highColor, *m_okColor, *m_lowColor;
    QLineEdit *m_bandHigh, *m_bandLow, *m_scale, *m_min, *m_max;
    QCheckBox *m_lock;
    controls::SpinEditX *m_duration;
};

} // namespace frontend
