/*
 * Declares the window that ties the specifications, the live values and the combining of channels
 * to one current channel. m_channel is what its parts are filled from, and ShowChannelSpecs() must
 * run after it changes. The window owns the slot of the calibration that it opens, and so it has
 * to live on while it is hidden.
 */
#pragma once

#include "engine/calibration/windows/check/combinebox.h"
#include "engine/calibration/windows/check/specspanel.h"
#include "engine/calibration/windows/check/valuespanel.h"
#include "engine/calibration/windows/uncertaintyform.h"
#include "engine/prompts/editpermission.h"
#include "widgets/fields/stepbox.h"

namespace engine::calibration {

// "Check Channels": one channel at a time is run by hand, limited, combined or handed to the calibration.
class TCheckChanForm final : public widgets::Dialog
{
public:
    // The entries are kept by reference and passed on to the calibration form, so they must
    // outlive the window.
    explicit TCheckChanForm(UncertaintyEntries &uncertainties);

    // May return with the window still open: the operator can refuse, and maintenance has to end
    // first.
    void reject() override;
    // It is hidden meanwhile.
    bool isCalibrating() const { return m_calibration.isVisible(); }

private:
    void addMenu();
    QWidget *controlColumn();
    QWidget *specButtons();

    ManualSetting setting() const;
    void ChannelChange(int number);
    void showNumber();
    bool mayDropSpecs();
    void ShowChannelSpecs();
    void offerChoices();
    void showUnit();
    void showReadings();
    void ApplyEditPermission(bool granted);

    std::optional<SetValue> checkSetValue();
    void start();
    void handOver();
    void changeSpecs(const std::function<Result<void>()> &change);
    void copyToThisBoard();

    UncertaintyEntries &m_uncertainties;
    int m_channel = 0;
    ControlMode m_valueMode = ControlMode::Current; // of the set value
    bool m_isClosing = false;

    // Holds the controls without the menu. It is disabled during a combination and while closing,
    // and Start and Stop test it for that reason.
    QWidget *m_content;
    widgets::StepBox *m_number;
    QLabel *m_board, *m_position, *m_unit;
    Field *m_value;
    widgets::RadioGroup *m_direction, *m_range, *m_mode;
    QPushButton *m_copyPrevious;
    ValuesPanel *m_values;
    SpecsPanel *m_specs;
    CombineBox *m_combine;

    prompts::EditPermission m_permission;
    QTimer m_readingsTimer;
    Sequence m_closing;
    widgets::WindowSlot m_calibration;
};

} // namespace engine::calibration
