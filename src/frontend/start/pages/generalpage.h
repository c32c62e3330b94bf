#pragma once

#include "frontend/start/pages/page.h"

class QCheckBox;
class QPushButton;

namespace frontend {
struct RestartPoint;
}

namespace frontend::start {

// The page of the screen types without initial data: the file's name and the options of a start.
class GeneralPage : public Page
{
public:
    explicit GeneralPage(widgets::FieldChecks &checks);

    void reset() override;
    PageEntries entries() const override;
    StartOptions options() const;
    std::vector<TypedNumber> numbers() const;
    double firingVoltage() const;

    // The one that opSMR would start, if it is suspended.
    void nameSuspendedChannel(int channel);
    // A regime can't take over a suspended channel.
    void offerSuspendedStart(bool offered);
    bool offersSuspendedStart() const;
    // The archived file that the test goes on in, and whose rates it keeps; empty for none.
    void setAppendedFile(const QString &fileName);
    void showRates(const RestartPoint &point);
    void setFileName(const QString &name) override;
    void proposeFileName(const QString &name);

    QCheckBox *opSMR;
    QCheckBox *AdvStartCheck;

private:
    std::vector<HistorySection> history() const override;
    std::array<QLineEdit *, 4> rateFields() const { return {CrateEdit, ParREdit, VDivHiREdit, VDivLoREdit}; }
    void resetOptions();
    void LoadCanCombos();
    void suspendedStartChanged(bool on);
    void showLocks();
    void storeDefaultName();

    HistoryBox *TestFileNameEdit;
    QPushButton *SetDefFNameBtn;
    QLineEdit *Comment_0_1_Edit;
    QLineEdit *StartCycleEdit, *CyclesEdit, *CrateEdit, *FiringVEdit;
    QLineEdit *ParREdit, *VDivHiREdit, *VDivLoREdit;
    QComboBox *VGainCombo, *CanPosCombo, *CanProfCombo;
    QCheckBox *ScapCk, *AbsTRepAlignCheck, *IgnoreLostSMBcheck;
    bool m_appending = false;
    QStringList m_typedRates; // for when the append is taken back
};

} // namespace frontend::start
