/*
 * Declares a panel whose fields are tied to the session's settings through LiveSettings, with
 * showSettings() to put them on the screen again. The session is held by reference and must
 * outlive the panel. The window for switching by hand isn't opened here: handWanted() leaves that
 * to the owner.
 */
#pragma once

#include "calibration/windows/equipment/livesettings.h"

#include <QWidget>

class QButtonGroup;

namespace calibration {

// The automatic equipment with its shunts, and the external shunts.
class AutoEquipmentPanel : public QWidget
{
    Q_OBJECT

public:
    explicit AutoEquipmentPanel(Session &session);

    void showSettings();
    void showISO(bool isISO);

Q_SIGNALS:
    void handWanted(); // the window that switches the chosen device by hand

private:
    struct Row {
        QLabel *title;
        QComboBox *reads;
        QLineEdit *value, *drop, *offset, *serial, *due, *uncertainty;
        // Lets code treat a row as a whole. A widget added to Row must be added here too.
        QWidgetList all() const { return {title, reads, value, drop, offset, serial, due, uncertainty}; }
    };

    QWidget *makeChoices();
    QWidget *makeShunts();
    Row makeRow(int index);
    QWidget *makeExternal();
    // Read from the session at each call, so there is no copy that could differ from the settings.
    Equipment chosen() const { return m_session.settings.equipment.equipment; }
    void choose(Equipment kind);
    void showChoice();
    bool askAddress();
    void prepareAutoCalibrator();
    void CalibrateShunt();
    void followReads(int index);
    void checkDrop(QLineEdit *field, const QString &usual);
    void restoreDefaults();
    void showExternal();

    Session &m_session;
    LiveSettings m_live;
    Sequence m_steps;
    QButtonGroup *m_kinds;
    std::vector<Row> m_rows;
    std::array<Shunt, shuntCount> m_scanned; // as they were loaded
    QLabel *m_uncertaintyTitle, *m_externalUncertainty;
    QCheckBox *m_optimized, *m_usesExternal;
    QPushButton *m_test;
    QWidget *m_external;
    QComboBox *m_externalChoice;
    // A field together with the Shunt member it stands for, so that one loop can serve fields that
    // differ only in the member.
    std::vector<std::pair<QLineEdit *, QString Shunt::*>> m_externalFields;
    bool m_isISO = false;
};

} // namespace calibration
