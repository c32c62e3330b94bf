/*
 * Fits a window to its screen, and measures the width its title needs.
 */
#include "widgets/windows/firstsize.h"

#include <QScreen>
#include <QWidget>

namespace widgets {

void giveFirstSize(QWidget &window, QSize usual)
{
    constexpr int titleBarHeight = 50;
    const QSize room = window.screen()->availableSize() - QSize(0, titleBarHeight);
    window.resize(usual.boundedTo(room));
    // Only a lack of height maximises: a usual height of 1000 on a screen with 1000 free leaves
    // 950.
    if (room.height() < usual.height())
        window.setWindowState(Qt::WindowMaximized);
}

int widthForTitle(const QWidget &window)
{
    QFont font = window.font();
    font.setBold(true); // as most desktops write it
    return QFontMetrics(font).horizontalAdvance(window.windowTitle() + QString(9, u'M'));
}

} // namespace widgets
