/*
 * Declares the form in which the operator fills in, stores, prints and exports the calibration
 * certificate of a session.
 */
#pragma once

#include "calibration/core/session.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QDateEdit;

namespace calibration {

// The certificate.
class TCalReportForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TCalReportForm(Session &session, QWidget *parent);

Q_SIGNALS:
    void saveWanted(); // of all settings

private:
    using Text = QString ReportSettings::*;

    QWidget *makeUnit();
    QWidget *makeLaboratory();
    QWidget *makeEquipment();
    QLineEdit *field(const QString &name, Text place);
    Result<ReportSettings> typed() const;
    bool set();
    void output(const std::optional<QString> &pdfPath);
    void saveAsPDF();

    // Held by reference, so the session has to outlive the form.
    Session &m_session;
    ReportSettings m_report; // its equipment as it is edited
    // Each line edit with the text it fills, in the order they were made.
    std::vector<std::pair<QLineEdit *, Text>> m_fields;
    // Null until makeLaboratory() has run, like the unit below.
    QDateEdit *m_date = nullptr;
    QComboBox *m_units = nullptr;
    widgets::TableModel *m_equipment = nullptr;
};

} // namespace calibration
