/*
 * Builds a frame of exclusive radio buttons and lets callers read, set and follow the choice by
 * index, which the button group keeps as each button's id.
 */
#include "widgets/fields/radiogroup.h"

#include "widgets/fields/controls.h"

#include <QBoxLayout>
#include <QButtonGroup>

namespace widgets {

RadioGroup::RadioGroup(const QString &name, const QString &title, const QStringList &captions, int current,
                       Qt::Orientation orientation)
    : QGroupBox(title), m_buttons(new QButtonGroup(this))
{
    setObjectName(name);
    auto *layout =
        new QBoxLayout(orientation == Qt::Vertical ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight, this);
    for (int index = 0; index < captions.size(); ++index) {
        QRadioButton *added = radioButton(name + QString::number(index), captions[index], index == current);
        m_buttons->addButton(added, index);
        layout->addWidget(added);
    }
    // A change of choice toggles two buttons, and only the one switched on is reported. Connected
    // last, so that building the buttons reports nothing.
    connect(m_buttons, &QButtonGroup::idToggled, this, [this](int index, bool checked) {
        if (checked)
            Q_EMIT changed(index);
    });
}

int RadioGroup::current() const
{
    return m_buttons->checkedId();
}

void RadioGroup::setCurrent(int index)
{
    // An index without a button, such as -1, takes the choice away; changed() is not emitted then,
    // as no button is switched on.
    if (QAbstractButton *chosen = button(index)) {
        chosen->setChecked(true);
    } else if (QAbstractButton *checked = m_buttons->checkedButton()) {
        m_buttons->setExclusive(false); // or the last one would stay
        checked->setChecked(false);
        m_buttons->setExclusive(true);
    }
}

QAbstractButton *RadioGroup::button(int index) const
{
    return m_buttons->button(index);
}

} // namespace widgets
