#pragma once

#include "engine/base/unit.h"
#include "engine/devices/smbdetails/texts.h"
#include "engine/watchdogs/events.h"
#include "widgets/dialog.h"

class QLineEdit;
class QProgressBar;
class QSpinBox;
class QTabWidget;

namespace widgets {
class Form;
}

namespace engine::devices {

Unit &smbDetailsUnit();

// "Smart Battery Readings": the fields of one position of the older boards, and the state of all positions.
class TShowSMBForm : public widgets::Dialog
{
public:
    explicit TShowSMBForm(int TestChan);

private:
    struct FieldGrid {
        std::vector<SmbFieldRow> rows;
        widgets::TableModel *model = nullptr;
        QWidget *frame = nullptr;

        void show(std::vector<SmbFieldRow> shown);
    };

    QWidget *makePositionPage();
    QWidget *makeReadings();
    QWidget *makeBoardsPage();
    static QWidget *makeGrid(const QString &name, const QString &title, FieldGrid &grid);

    SmbPlace place() const;
    void SelectPosition(int channel);
    void followPlace();
    void refreshScanList();

    void refresh();
    void showPosition();
    void showFields();
    void showReadings();

    QTabWidget *m_pages = nullptr;
    QSpinBox *ChanSpinEdit = nullptr, *SBbrdSpinEdit = nullptr, *SBposSpinEdit = nullptr;
    widgets::Form *m_times = nullptr, *m_client = nullptr;
    QLineEdit *LastUpdateEdit = nullptr, *LastHdrEdit = nullptr, *ClientStatEdit = nullptr;
    QLineEdit *BusVEdit = nullptr, *BusTEdit = nullptr;
    QProgressBar *ProgressBar = nullptr;
    FieldGrid m_header, m_data;
    SmbPlace m_shownPlace;
    widgets::TableModel *m_boards = nullptr;
    QPushButton *GetHeaderBtn = nullptr, *RefreshBtn = nullptr;
    watchdogs::TickGuard m_guard;
};

} // namespace engine::devices
