/*
 * Declares a dialog that works on a Station it refers to but does not own. Time reaches it from
 * outside through tick, and input arrives through the two overridden Qt event handlers. What has
 * to last between events, such as collected keys, the scan guard and the countdown in ticks, is
 * kept in members.
 */
#pragma once

#include "engine/customer/vesk/station.h"
#include "engine/watchdogs/events.h"
#include "platform/result.h"
#include "widgets/fields/scans/keyburst.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

class QLabel;
class QLineEdit;

namespace widgets {
class TableModel;
class TileGrid;
} // namespace widgets

namespace engine::customer::vesk {

class AdminGroupBox;

// The station's screen, which covers the desktop.
class TVESKForm : public widgets::Dialog
{
public:
    explicit TVESKForm(Station &station);

    void tick(bool BlinkON);

private:
    QWidget *makeKanbanBox();
    QWidget *makeTestBox();
    QWidget *makeChanGrid();
    QWidget *makeResultGrid();
    void SetGridLayout(int layout);

    bool event(QEvent *event) override;
    // Qt calls this just for objects on which the form is installed as event filter. Returning
    // true keeps the event from its receiver.
    bool eventFilter(QObject *receiver, QEvent *event) override;
    void keepInFront();
    void refresh();
    void tell(const Result<void> &outcome);

    bool isScanning() const;
    bool FormKeyPress(const QKeyEvent &key);
    void takeScan(const QString &TrackingNo);
    void finishScanInPlace();
    int scannedHolder() const;
    void LOTBtnClick();
    void kanbanBegun();
    void awaitFirstCell();
    void TestBtnClick();

    // A reference, so the station has to outlive the form.
    Station &m_station;
    bool m_blinkOn = false;
    int m_ticksToStart = 0;    // behind a stop, and each click that follows
    bool AllowDialogs = false; // after its first message the screen no longer stays on top
    // The raw pointers from here to m_results have no initial value. Each needs one before an
    // event handler or tick reads it.
    AdminGroupBox *m_admin;
    QPushButton *m_kanbanButton, *m_testButton;
    QLineEdit *m_script, *m_part, *m_procedure, *m_description, *m_trackSource, *m_kanban, *m_summary;
    QWidget *m_testBox;
    QLabel *m_testTime;
    widgets::TileGrid *m_channels;
    widgets::TableModel *m_results;
    watchdogs::TickGuard m_scanGuard;
    widgets::KeyBurst m_burst;
    widgets::ScannedKeys m_buttonKeys; // that came to a button
    widgets::WindowSlot m_kanbanWindow;
};

} // namespace engine::customer::vesk
