#include "nettools/boardloader/downloadform.h"

#include "nettools/boardloader/discovery.h"
#include "platform/uithread.h"
#include "widgets/fields/controls.h"
#include "widgets/views/coloredlog.h"

#include <QScrollBar>

namespace boardloader {
namespace {

constexpr int countdownSeconds = 10;
constexpr int visibleColumns = 116, visibleLines = 20;

} // namespace

TDownloadForm::TDownloadForm(TTrevikSystem system, std::function<bool()> isTesterRunning, const Pace &pace)
    : Dialog("DownloadForm", "R950 Boards downloader"),
      m_system(std::move(system)),
      TesterProcessRunning(std::move(isTesterRunning)),
      m_pace(pace),
      AutoCloseCnt(countdownSeconds)
{
    using namespace widgets;
    setWindowFlag(Qt::WindowStaysOnTopHint);
    Memo = add(new ColoredLog("Memo", 0), 1);
    Memo->setLineWrapMode(QPlainTextEdit::NoWrap);
    Memo->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    const QFontMetrics metrics = Memo->fontMetrics();
    Memo->setMinimumSize(metrics.horizontalAdvance(QString(visibleColumns, u'0')),
                         visibleLines * metrics.lineSpacing());
    BitBtn1 = button("BitBtn1", "Close", [this] { BitBtn1Click(); });
    BtnPanel = add(row({stretch, BitBtn1, stretch}));
    BtnPanel->hide();

    m_hardware.ReadHardwareConfig(m_log);
    showLog();
    // Qt doesn't fire a timer again while its handler runs, also when that lets events through.
    Timer.callOnTimeout(this, &TDownloadForm::TimerTimer);
    KillTimer.callOnTimeout(this, &TDownloadForm::KillTimerTimer);
    KillTimer.setInterval(m_pace.countdown);
    Timer.start(m_pace.firstDiscovery);
}

void TDownloadForm::TimerTimer()
{
    if (!PreStuffReady || BackgroundMode)
        discover();
    else
        upload();
    showLog();
}

void TDownloadForm::discover()
{
    PreStuffReady = true;
    if (BackgroundMode) {
        m_log.clear();
        m_hardware.ReadHardwareConfig(m_log);
    }
    if (m_hardware.config().ConfigOK) {
        m_uploads.PrepareUploadLines(DiscoverBoards(m_system, m_hardware.config(), m_pace, m_log, [this] {
            showLog();
            platform::processPendingEvents();
        }));
    }

    if (!m_uploads.AllThreadsDone()) {
        Timer.start(m_pace.statusCycle);
        if (std::exchange(BackgroundMode, false)) {
            BtnPanel->hide();
            show();
        }
    } else if (TesterProcessRunning()) {
        StartBackgroundMode();
    } else if (!BackgroundMode) {
        BtnPanel->show();
        KillTimer.start();
        Timer.stop();
    }
}

void TDownloadForm::upload()
{
    m_uploads.advance();
    if (m_uploads.FailCnt() == 0)
        StartBackgroundMode();
    else if (!KillTimer.isActive())
        KillTimer.start(); // the failures stay in view until the tester program runs
}

void TDownloadForm::StartBackgroundMode()
{
    if (BackgroundMode)
        return;
    KillTimer.stop();
    if (!m_uploads.AllThreadsDone())
        return;
    Timer.stop();
    m_log.add("Going into background mode!");
    QTimer::singleShot(m_pace.beforeHiding, this, &TDownloadForm::hideInBackground);
}

void TDownloadForm::hideInBackground()
{
    hide();
    m_log.clear();
    showLog();
    BackgroundMode = true;
    Timer.start(m_pace.backgroundCycle);
}

void TDownloadForm::KillTimerTimer()
{
    if (TesterProcessRunning()) {
        StartBackgroundMode();
    } else if (!BtnPanel->isHidden()) {
        if (!std::exchange(m_isCountingDown, true)) {
            for (int line = 0; line < 3; ++line)
                m_log.add();
        }
        m_log.last() = QString(" ============ Closing in [%1] ============").arg(--AutoCloseCnt);
        BitBtn1->setText(QString("Cancel [%1]").arg(AutoCloseCnt));
        if (AutoCloseCnt == 0) {
            KillTimer.stop();
            accept();
        }
    }
    showLog();
}

void TDownloadForm::BitBtn1Click()
{
    if (!std::exchange(m_isCountingDown, false))
        return accept();
    KillTimer.stop();
    BitBtn1->setText("Close");
    m_log.last().clear();
    showLog();
}

// Follows the last line, except while the operator reads with the mouse over the log.
void TDownloadForm::showLog()
{
    const QString text = m_log.lines().join(u'\n');
    if (text == Memo->toPlainText())
        return;
    QScrollBar *bar = Memo->verticalScrollBar();
    const int place = bar->value();
    const bool follows = !Memo->underMouse() || place == bar->maximum();
    Memo->setPlainText(text);
    bar->setValue(follows ? bar->maximum() : place);
}

} // namespace boardloader
