#pragma once

#include "chamber/core/host.h"
#include "chamber/core/stepped/desk.h"
#include "chamber/core/stepped/settings.h"
#include "widgets/views/coloredlog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QTimer>

namespace chamber {

// What the driver sends and hears. Type 64 keeps full pages in files.
class ActivitiesPage : public QWidget
{
public:
    ActivitiesPage(stepped::Type type, Host &host);

private:
    void takeLines();
    void turnPage();
    void enable(bool isOn);
    void save();

    stepped::Type m_type;
    Host &m_host;
    std::shared_ptr<stepped::Desk> m_desk;
    int m_lines = 0, m_fileCount = 0;
    widgets::ColoredLog *Memo;
    QLabel *LineLbl;
    QComboBox *LvlCombo;
    QCheckBox *DebugBox;
    QTimer m_timer;
};

} // namespace chamber
