/*
 * Shows the progress of loading on a label over the chart, but only once a load has taken 400 ms,
 * which a single-shot timer started by begin() sees to.
 */
#include "datamgmt/chart/loadingnote.h"

namespace datamgmt {

LoadingNote::LoadingNote(QWidget *chart) : QLabel(chart)
{
    constexpr int margin = 4;
    constexpr std::chrono::milliseconds usual(400);
    setObjectName("LoadingNote");
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setAutoFillBackground(true);
    setFrameShape(QFrame::Box);
    setMargin(margin);
    move(margin, margin);
    hide();
    m_showing.setSingleShot(true);
    m_showing.setInterval(usual);
    m_showing.callOnTimeout(this, &QWidget::show);
}

void LoadingNote::begin()
{
    if (!isVisible()) {
        tell(0);
        m_showing.start();
    }
}

void LoadingNote::tell(int percent)
{
    setText(QString("Reading the data files: %1 %").arg(percent));
    adjustSize();
}

void LoadingNote::end()
{
    // Without this, a load that ends early would still bring up the note afterwards.
    m_showing.stop();
    hide();
}

} // namespace datamgmt
