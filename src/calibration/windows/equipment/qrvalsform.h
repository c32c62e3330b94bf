#pragma once

#include "calibration/core/settings/settings.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QLineEdit;

namespace calibration {

// What the labels of meter and auto-calibrator say, typed or scanned one by one: Enter goes to the next
// field, as a scanner sends it behind each code.
class TQRValsForm final : public widgets::Dialog
{
    Q_OBJECT

public:
    TQRValsForm(const Settings &settings, QWidget *parent);

    // The settings with what was scanned.
    Settings LoadEquipUnc() const;

private:
    QWidget *makeMeter();
    QWidget *makeShunts();
    QLineEdit *field(const QString &name, std::function<QString &(Settings &)> place);
    bool check();

    Settings m_settings;
    std::vector<std::pair<QLineEdit *, std::function<QString &(Settings &)>>> m_fields;
    QLineEdit *m_model;
};

} // namespace calibration
