#pragma once

#include "calibration/windows/tab.h"
#include "widgets/windows/windowslot.h"

#include <QMainWindow>

class QLabel;
class QTabWidget;

namespace calibration {

class TMainCalForm : public QMainWindow
{
    Q_OBJECT

public:
    // The session's tables are loaded.
    explicit TMainCalForm(Session &session);
    ~TMainCalForm() override;

    // Shows the window, opens the link and tells what is wrong.
    void start(const QStringList &faults);

    void saveSettings();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void makeMenus();
    void openNoiseTest();
    void makeTabs();
    void makeStatusBar();
    void openLink();
    void changeTab(int index);
    void forceDownload();
    void downloadAtStart();
    void beginDownload();
    void sendCalibrations();
    void endDownload(const Result<void> &outcome);
    bool mayStop();
    void offerToSaveConstants();
    bool mayClose();
    void shutDown();
    void restEquipment();

    Session &m_session;
    QTabWidget *m_pages;
    std::vector<Tab *> m_tabs; // null where a page can't be used
    int m_current = 0;
    std::array<QLabel *, 6> m_panels{};
    widgets::WindowSlot m_adapterWindow, m_noiseWindow;
};

} // namespace calibration
