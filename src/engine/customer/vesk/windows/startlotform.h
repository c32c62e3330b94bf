#pragma once

#include "engine/customer/vesk/station.h"
#include "engine/watchdogs/events.h"
#include "platform/result.h"
#include "widgets/fields/scans/keyburst.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/windows/dialog.h"

class QLineEdit;
class QListWidget;

namespace engine::customer::vesk {

// Collects the numbers of a kanban, each by one scan. It is accepted when it has begun the kanban.
class TVESKStartLOTForm : public widgets::Dialog
{
public:
    TVESKStartLOTForm(Station &station, QWidget *parent);

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;
    bool FormKeyPress(const QKeyEvent &key);
    void takeScan(const QString &text);
    void setTestScript(const QString &PartNo);
    void showPartList();
    void showPrompt();
    bool needsKanban() const;
    Result<void> checkProcedure() const;
    void StartBtnClick();

    Station &m_station;
    QLineEdit *m_prompt, *m_script, *m_part, *m_procedure, *m_kanban;
    QListWidget *m_partList;
    QPushButton *m_start;
    QWidget *m_scanned = nullptr; // the field to which the last keys came
    watchdogs::TickGuard m_scanGuard;
    widgets::KeyBurst m_burst;
    widgets::ScannedKeys m_scannedKeys;
};

} // namespace engine::customer::vesk
