#pragma once

#include "nettools/boardloader/system.h"
#include "nettools/boardloader/uploads.h"
#include "widgets/windows/dialog.h"

#include <QTimer>

namespace widgets {
class ColoredLog;
}

namespace boardloader {

// Discovers the boards and uploads to them. Afterwards it hides and goes on looking for boards that come up
// in their boot loaders; with nothing to do and no tester program it counts down and closes.
class TDownloadForm : public widgets::Dialog
{
public:
    TDownloadForm(TTrevikSystem system, std::function<bool()> isTesterRunning, const Pace &pace = {});

private:
    void TimerTimer();
    void discover();
    void upload();
    void StartBackgroundMode();
    void hideInBackground();
    void KillTimerTimer();
    void BitBtn1Click();
    void showLog();

    const TTrevikSystem m_system;
    const std::function<bool()> TesterProcessRunning;
    const Pace m_pace;
    Log m_log;
    HardwareConfigReader m_hardware{m_system, m_pace.configurationCheck};
    Uploads m_uploads{m_pace, m_log};

    bool PreStuffReady = false; // the first discovery has run
    bool BackgroundMode = false;
    bool m_isCountingDown = false;
    int AutoCloseCnt;

    widgets::ColoredLog *Memo;
    QPushButton *BitBtn1;
    QWidget *BtnPanel;
    QTimer Timer, KillTimer;
};

} // namespace boardloader
