/*
 * Shows a maximized, frameless window with a picture, a progress bar and a line of text, which
 * showStep updates during the start.
 */
#include "frontend/status/window/splash.h"

#include "controls/progressbar.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"

#include <QGridLayout>

namespace frontend {

using namespace widgets;

Splash::Splash()
    : QWidget(nullptr, Qt::Tool | Qt::FramelessWindowHint),
      m_bar(new controls::ProgressBarX("ProgressBarX1")),
      m_caption(label("ProgressLabel"))
{
    constexpr int pictureSize = 160;
    setObjectName("logo");
    setWindowState(Qt::WindowMaximized);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);

    QLabel *picture = label("LogoPicture");
    picture->setPixmap(icon("battery").pixmap(pictureSize));
    picture->setAlignment(Qt::AlignCenter);
    QLabel *loading = label("Label1", "Loading TvkTest32.....");
    setEmphasis(*loading, 18);
    setColors(*loading, Qt::red);
    loading->setAlignment(Qt::AlignCenter);
    // Room for about 60 characters from the start, so that short captions of different length
    // don't shift the centred column.
    m_caption->setMinimumWidth(fontMetrics().averageCharWidth() * 60);

    (new QGridLayout(this))->addWidget(column({picture, loading, m_bar, m_caption}), 0, 0, Qt::AlignCenter);
}

void Splash::showStep(int percent, const QString &caption)
{
    m_bar->SetPosition(percent);
    m_caption->setText(caption);
    // update() would only ask for a paint event, which waits for the event loop; repaint() draws
    // before it returns.
    repaint();
}

} // namespace frontend
