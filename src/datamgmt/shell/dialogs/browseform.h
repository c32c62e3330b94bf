#pragma once

#include "datamgmt/core/settings/generalsettings.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace datamgmt {

// "Browse files": which files "Next file" and "Prior file" show, and with which template.
class BrowseForm : public widgets::Dialog
{
public:
    BrowseForm(TGeneralSettings &settings, QWidget *parent);

    bool edit(); // false when it is cancelled

private:
    QWidget *fileRow(QLineEdit *field, const QString &title, const QString &folder,
                     const QStringList &filters);

    TGeneralSettings &m_settings;
    QLineEdit *m_mask, *m_template, *m_currentFile;
};

} // namespace datamgmt
