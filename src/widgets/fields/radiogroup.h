#pragma once

#include <QGroupBox>

class QAbstractButton;
class QButtonGroup;

namespace widgets {

// A titled frame of radio buttons. They are named after the group with their index: "Range0", "Range1".
class RadioGroup : public QGroupBox
{
    Q_OBJECT

public:
    RadioGroup(const QString &name, const QString &title, const QStringList &captions, int current = 0,
               Qt::Orientation orientation = Qt::Vertical);

    int current() const; // -1 while none is chosen
    void setCurrent(int index);
    QAbstractButton *button(int index) const;

Q_SIGNALS:
    void changed(int index);

private:
    QButtonGroup *m_buttons;
};

} // namespace widgets
