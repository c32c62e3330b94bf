/*
 * Shows the counts of a tester's channels on a black window without a frame. Tester looks up the
 * system's name and its number of channels once, then reads the states from shared memory on
 * request. A timer drives the rest: each second the clock is set, and on every tenth tick the
 * panel jumps to a random place and the counts are read anew. The labels have to exist before the
 * first tick, which writes to them.
 */
#include "utilities/screen/statusscreen.h"

#include "formats/rootconfig.h"
#include "platform/files/inifile.h"
#include "platform/processes/instancelock.h"
#include "platform/time/localdates.h"
#include "utilities/screen/channelcounts.h"
#include "widgets/fields/controls.h"

#include <QGridLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QRandomGenerator>

namespace screen {
namespace {

using namespace std::chrono_literals;

constexpr int ticksBetweenCounts = 10;
constexpr QSize panelSize(601, 361), pictureSize(273, 67);

QLabel *label(const QString &name, const QString &text, const QColor &color, int pixels,
              const QString &family)
{
    QLabel *made = widgets::label(name, text);
    QFont font(family);
    font.setPixelSize(pixels);
    font.setBold(true);
    made->setFont(font);
    widgets::setColors(*made, color, Qt::black);
    return made;
}

// A row of cells, each charged a little more than the one before.
QPixmap picture()
{
    // Seven cells of 27 and six gaps of 14 make 273 pixels, the width of pictureSize, so these
    // numbers change together.
    constexpr int cells = 7, width = 27, gap = 14, cap = 6;
    QPixmap drawn(pictureSize);
    drawn.fill(Qt::black);
    QPainter painter(&drawn);
    painter.setPen(Qt::gray);
    for (int cell = 0; cell < cells; ++cell) {
        const QRect body(cell * (width + gap), cap, width - 1, pictureSize.height() - cap - 1);
        painter.drawRect(body);
        painter.fillRect(body.center().x() - width / 4, 0, width / 2, cap, Qt::gray);
        // The room inside is 57 pixels high: the charge grows from 8 in the first cell (57 * 1 /
        // 7) to 57 in the last.
        const int charge = (body.height() - 3) * (cell + 1) / cells;
        painter.fillRect(body.left() + 2, body.bottom() - 1 - charge, body.width() - 3, charge,
                         Qt::darkGreen);
    }
    return drawn;
}

} // namespace

// Without a configuration or a Max_Channels above 0, states() is empty. If only the shared memory
// fails, every channel is unknown.
Tester::Tester()
{
    const auto installation = formats::readIncompleteRootConfig();
    if (!installation)
        return;
    m_systemId = installation->systemName;
    if (const auto ini = platform::IniFile::load(installation->systemFolder() + "\\System.ini"))
        m_channels = std::clamp(ini->readInt(u"Hardware_Configuration", u"Max_Channels", 0), 0, 65535);
    m_isOpen = m_channels > 0 && memshare::InitMemShare(&m_handle, m_channels) != memshare::failed;
}

// Channel numbers start at 1, the vector at 0. The lock is asked for on each call, so a tester
// that ends is noticed at the next count; its channels then keep 255, which counts as other.
std::vector<quint8> Tester::states() const
{
    constexpr quint8 unknown = 255;
    std::vector<quint8> states(size_t(m_channels), unknown);
    // What a tester has published stays when it is gone.
    const bool isPublished = m_isOpen && platform::InstanceLock::isHeld("TvkTest32");
    for (int channel = 1; isPublished && channel <= m_channels; ++channel)
        memshare::GetStateInfo(&m_handle, channel, &states[size_t(channel - 1)]);
    return states;
}

StatusScreen::StatusScreen()
    : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint),
      m_initialMouse(QCursor::pos()),
      m_panel(new QWidget(this))
{
    setObjectName("StatusScreen");
    setWindowTitle("Trevik Screen Saver");
    widgets::setColors(*this, Qt::white, Qt::black);
    setAutoFillBackground(true);
    setCursor(Qt::BlankCursor);
    setMouseTracking(true);
    makePanel();
    m_timer.callOnTimeout(this, [this] { tick(); });
    m_timer.start(1s);
    // Fills the clock and the counts at once, not only after the first second.
    tick();
}

void StatusScreen::makePanel()
{
    m_panel->setObjectName("TextPanel");
    m_panel->setFixedSize(panelSize);
    m_panel->setAttribute(Qt::WA_TransparentForMouseEvents); // this window follows the mouse
    auto *drawing = widgets::label("Picture");
    drawing->setPixmap(picture());
    m_systemId = label("SysIDLabel", m_tester.systemId(), Qt::magenta, 32, "sans-serif");
    m_clock = label("ClockLabel", {}, Qt::yellow, 16, "sans-serif");

    auto *lines = new QGridLayout;
    lines->setHorizontalSpacing(20);
    lines->setVerticalSpacing(2);
    // No states still yield every line, so each name that countChannels() looks up later has its
    // label in m_counts.
    for (const ChannelCount &count : screen::countChannels({})) {
        const int line = lines->rowCount();
        m_counts[count.name] = label(count.name, "00", Qt::green, 11, "serif");
        lines->addWidget(label(count.name + "Caption", count.caption, Qt::red, 11, "serif"), line, 0);
        lines->addWidget(m_counts[count.name], line, 1);
    }
    auto *layout = new QVBoxLayout(m_panel);
    layout->addWidget(drawing, 0, Qt::AlignHCenter);
    layout->addWidget(m_systemId, 0, Qt::AlignHCenter);
    layout->addLayout(lines);
    layout->setAlignment(lines, Qt::AlignHCenter);
    layout->addWidget(m_clock, 0, Qt::AlignHCenter);
}

void StatusScreen::tick()
{
    // True at 0, 10, 20 and so on, hence also for the constructor's call.
    if (m_ticks++ % ticksBetweenCounts == 0) {
        movePanel();
        countChannels();
    }
    const QDateTime now = QDateTime::currentDateTime();
    m_clock->setText(platform::dateText(now.date()) + u' ' + platform::timeText(now.time()));
}

void StatusScreen::countChannels()
{
    for (const ChannelCount &count : screen::countChannels(m_tester.states()))
        m_counts[count.name]->setText(QString::number(count.channels));
}

// So that nothing burns in.
void StatusScreen::movePanel()
{
    // A window 1024 wide leaves a room of 423, thus x from 0 to 422. One smaller than the panel
    // gets 0.
    const auto place = [](int room) { return room > 0 ? QRandomGenerator::global()->bounded(room) : 0; };
    m_panel->move(place(width() - panelSize.width()), place(height() - panelSize.height()));
}

void StatusScreen::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    // The place chosen for the old size may lie outside the new one.
    movePanel();
}

// A table that is knocked moves the mouse a little, along one axis.
void StatusScreen::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint now = event->globalPosition().toPoint();
    // Compared with the position at construction, not at the last event: 90 pixels sideways keep
    // the window open, but a single pixel down after that closes it.
    if (now.x() != m_initialMouse.x() && now.y() != m_initialMouse.y())
        close();
}

} // namespace screen
