#pragma once

#include "datamgmt/core/settings/generalsettings.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace datamgmt {

class TSearchPathForm : public widgets::Dialog
{
public:
    TSearchPathForm(TGeneralSettings &settings, QWidget *parent);

    bool edit(); // whether the settings have changed

private:
    QWidget *pathRow(QLineEdit *field, const QString &title);
    bool check();

    TGeneralSettings &m_settings;
    QLineEdit *m_dataPath, *m_chartsPath;
};

} // namespace datamgmt
