#pragma once

#include "boards/setup/settings.h"
#include "records/channel.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QLineEdit;

namespace widgets {
class Form;
class RadioGroup;
class StepBox;
class TableModel;
} // namespace widgets

namespace boards {

class TimingPanel;

// The settings of one channel board at a time. Changes nothing but its own controls.
class BoardForm : public QWidget
{
    Q_OBJECT

public:
    // What is offered on system type 7, whose boards are built in fewer ways.
    enum class Type7 { AllBuilds, WithoutRanges };

    BoardForm(int systemType, int boardCount, Type7 type7 = Type7::AllBuilds);

    int board() const;
    void setBoard(int board); // without showing it
    void setBoardCount(int count);
    void showBoard(const records::TVBBrdTypeStruct &board);

    int channels() const;  // 0: none is chosen
    int boardType() const; // -1: likewise
    void chooseChannels(int count);
    BoardSettings settings() const; // without the timing

    widgets::Form *fields() const { return m_form; }
    TimingPanel *timing() const { return BrdTimPanel; }
    double speed() const; // 0 when it is no number

    void setEditable(bool isEditable);
    void setPowerFailEditable(); // otherwise it is only shown
    // Warns once of each speed that is no usual one. False when it has just warned.
    bool checkSpeed();
    void forgetSpeedCheck();

Q_SIGNALS:
    void boardChosen(int board);
    // By the operator.
    void boardTypeChosen(int brdType);
    void rangeChosen(int SpecialRange);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void makeFields(int boardCount);
    QWidget *makeDeviceGrid();
    bool hasRanges() const;
    QStringList boardTypes() const;
    QStringList devices() const;
    void fillRanges();
    void fillBoardTypes();
    void showWhatApplies();
    void ActChansComboChange();

    const int m_systemType;
    const Type7 m_type7;
    records::TVBBrdTypeStruct m_shown{};
    widgets::Form *m_form;
    widgets::StepBox *BrdNumSE;
    QComboBox *ActChansCombo, *BoardTypeCombo, *RangeCombo, *RAttnCombo;
    QLineEdit *SpeedEdit;
    QCheckBox *PowerFailCB, *Sys3PAssSMBCheck;
    widgets::RadioGroup *PulseModeRG;
    TimingPanel *BrdTimPanel;
    widgets::TableModel *m_deviceModel;
    QStringList m_devices;                  // of all positions
    std::pair<QString, int> m_checkedSpeed; // with its channel count: the operator is warned only once
};

} // namespace boards
