#include "nettools/nettest/windows/requestbuttons.h"

#include "widgets/fields/controls.h"

namespace nettest {

QPushButton *RequestButtons::button(const RequestButton &button)
{
    const QString name = QString("Btn%1_%2").arg(int(groupOf(button.kind))).arg(subTypeOf(button.kind));
    QPushButton *made = widgets::button(name, button.caption, [this, button] {
        if (const Asked request = button.build(button.kind))
            m_link.send(*request);
    });
    made->setToolTip(button.hint);
    m_made.emplace_back(made, button.needs);
    return made;
}

QWidget *RequestButtons::grid(int columns, const std::vector<RequestButton> &buttons)
{
    auto *panel = new QWidget;
    auto *layout = new QGridLayout(panel);
    layout->setContentsMargins({});
    for (int index = 0; index < std::ssize(buttons); ++index)
        layout->addWidget(button(buttons[index]), index / columns, index % columns);
    for (int column = 0; column < columns; ++column)
        layout->setColumnStretch(column, 1);
    return panel;
}

void RequestButtons::followLink()
{
    for (const auto &[made, needs] : m_made) {
        made->setEnabled(needs == RequestButton::Nothing || m_link.isUdp()
                         || (needs == RequestButton::AnyLink && m_link.isTcp()));
    }
}

} // namespace nettest
