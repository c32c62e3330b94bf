#pragma once

#include "frontend/start/dialogs.h"
#include "frontend/start/rules/checks.h"
#include "widgets/fields/fieldchecks.h"
#include "widgets/windows/dialog.h"

#include <QTimer>

#include <set>

class QEventLoop;

namespace frontend::start {

class AdvancedPanel;
class ArchiveControls;
class GeneralPage;
class Page;
class ProcedureList;

// Where the operator starts the marked channels, or makes a running one jump. It is made once and only
// hidden.
class Initialize2 : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit Initialize2(QWidget &mainWindow);

    bool openFor(const StartOpening &opening);
    void reject() override; // Cancel

private:
    enum class Phase { Entering, Starting, Cancelled, BeyondCancel };

    void connectParts();
    bool LoadProcs();
    void chooseChannels();
    bool SetJumpStart();
    bool takeFileName(const QString &name); // false after a refusal
    void leaveField();
    void showAdvancedPanel(bool shown);
    void nameChannels();
    void Center();
    void procedureChanged(const QString &name);

    void start();
    bool requireShownSteps();
    StartEntries entries() const;
    tl::expected<QString, Refusal> check(const StartEntries &entries);
    bool confirmStep(const StartEntries &entries) const;
    bool admitChannels(const StartEntries &entries);
    Result<void> checkRights(const std::set<int> &channels);
    void refuse(const Refusal &refusal);
    bool pause(std::chrono::milliseconds time);
    void storeAndHide();

    const int m_screen;
    widgets::FieldChecks m_checks;
    ProcedureList *m_procedures;
    GeneralPage *m_general;
    Page *m_page; // the one that is shown: m_general, or a data page
    ArchiveControls *m_archive;
    AdvancedPanel *m_panel;
    QWidget *Frame1;
    QWidget *Dot; // has the focus when keys are to do nothing
    QPushButton *StartBtn, *JumpBtn, *CancelBtn;
    QTimer m_titleTimer;

    Aim m_aim;
    std::set<int> m_admitted; // the channels whose right has been checked
    QString m_admittedUser;
    bool m_jump = false;
    Phase m_phase = Phase::Entering;
    QEventLoop *m_pause = nullptr;
};

} // namespace frontend::start
