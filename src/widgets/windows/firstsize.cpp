#include "widgets/windows/firstsize.h"

#include <QScreen>
#include <QWidget>

namespace widgets {

void giveFirstSize(QWidget &window, QSize usual)
{
    constexpr int titleBarHeight = 50;
    const QSize room = window.screen()->availableSize();
    window.resize(usual.boundedTo(room));
    if (room.height() < usual.height() + titleBarHeight)
        window.setWindowState(Qt::WindowMaximized);
}

} // namespace widgets
