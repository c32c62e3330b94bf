#pragma once

#include "frontend/startup/files/restartpoint.h"
#include "records/forward.h"

#include <QWidget>

class QCheckBox;
class QPushButton;

namespace frontend::start {

class AdvancedPanel;
class GeneralPage;
class ProcedureList;

// The part of the advanced panel that goes on with an archived test, or begins a new one where that stopped.
class ArchiveControls : public QWidget
{
public:
    ArchiveControls(ProcedureList &procedures, GeneralPage &page);
    void setPanel(AdvancedPanel *panel) { m_panel = panel; }

    void reset(bool jump);
    // For a start that is no advanced one any more.
    void switchOff();
    void offerAppend(bool offered);
    // Choosing a procedure empties the counters, but an appended test goes on from its restart point.
    void restorePoint();

    void fill(records::TAdvancedStartData &record) const;
    // In which the test was that goes on; 0 where that is none, or its channel's own.
    int chamberBefore() const;

private:
    void appendChanged(bool on);
    bool beginAppend();
    void showButtons();
    void takeProcedure();
    void takeInitialData();
    void removeLastRecords();
    bool FillFromRestartPoint(int recordNumber);

    ProcedureList &m_procedures;
    GeneralPage &m_page;
    AdvancedPanel *m_panel = nullptr;
    QCheckBox *StartArchTestCheck, *UseSMBRefreshCB;
    QPushButton *GetInitDataBtn, *GetProcBtn, *RemLastRecsBtn;

    QString m_fileName;
    std::optional<RestartPoint> m_point;
    int RestartRecordNumber = 0; // 0: the last one
    bool ShelfTimeChoice = false;
};

} // namespace frontend::start
