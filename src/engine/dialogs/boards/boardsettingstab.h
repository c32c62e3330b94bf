#pragma once

#include "engine/dialogs/boards/boardsaving.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QSpinBox;

namespace widgets {
class Form;
class RadioGroup;
class TableModel;
} // namespace widgets

namespace engine::dialogs {

class TimingPanel;

// One controller board at a time. Nothing but "Save Board" changes it.
class BoardSettingsTab : public QWidget
{
public:
    BoardSettingsTab();

    // What the edit permission guards.
    void EnableControls(bool Enabled);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void makeForm();
    QWidget *makeDeviceGrid();

    const records::TVBBrdTypeStruct &record() const;
    int channels() const;
    int boardType() const;
    BoardSettings chosenSettings() const;

    void ShowBoard();
    void fillBoardTypes();
    void showWhatApplies();
    void ActChansComboChange();
    void BoardTypeComboChange();
    bool SpeedEditExit();
    void SaveBoardBtnClick();
    void refuse(const TimingRefusal &refusal);

    widgets::Form *m_form;
    QSpinBox *BrdNumSE;
    QComboBox *ActChansCombo, *BoardTypeCombo, *RangeCombo, *RAttnCombo;
    QLineEdit *SpeedEdit;
    QCheckBox *PowerFailCB, *Sys3PAssSMBCheck;
    widgets::RadioGroup *PulseModeRG;
    TimingPanel *BrdTimPanel;
    widgets::TableModel *m_deviceModel;
    QStringList m_devices;                  // of all positions
    std::pair<QString, int> m_checkedSpeed; // with its channel count: the operator is warned only once
};

} // namespace engine::dialogs
