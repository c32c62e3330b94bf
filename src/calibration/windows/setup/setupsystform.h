#pragma once

#include "calibration/core/setup/systemsetup.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QLineEdit;
class QSpinBox;

namespace calibration {

// Finds the system that this PC is, and asks for what DuvEzav.cfg doesn't say. An empty failure: the operator
// declined.
Result<Paths> InitializeSystem();

// What the tester consists of, and who has it.
class TSetupSystForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TSetupSystForm(const Paths &paths, const SystemSetup &setup);

private:
    QWidget *makeHardware(const SystemSetup &setup);
    QWidget *makeIdentity(const SystemSetup &setup);
    void listAdapters(const QString &stored);
    void followHardware();
    SystemSetup typed() const;
    bool store();

    const Paths m_paths;
    QComboBox *m_type, *m_adapter;
    QSpinBox *m_boards, *m_channels, *m_auxBoards;
    QLineEdit *m_customer, *m_series, *m_job, *m_serial;
};

} // namespace calibration
