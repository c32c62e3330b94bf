#pragma once

#include "procedure_editor/editing/copiedcells.h"

#include <QWidget>

class QAction;
class QLineEdit;
class QMenu;

namespace widgets {
class Form;
}

namespace editor {

class MessagePanel;
class ProcedureGrid;

// The window of one procedure, and the commands that act on it.
class TChild : public QWidget
{
    Q_OBJECT

public:
    enum StatusPanel { StepPanel, ColumnPanel, RowPanel, EndPanel, ReportPanel, PanelCount };

    // `copied` is shared by all windows.
    TChild(Procedure opened, CopiedCells &copied);
    ~TChild() override;

    Procedure procedure;
    std::function<bool()> mayClose;

    ProcedureGrid &grid() const { return *m_grid; }
    void showStatus();
    bool canCopy() const;

    void CopyGrid();
    void PasteGrid();
    void InsertStep();
    void DeleteStep();
    void ClearCell();
    void checkSyntax();
    QStringList showErrors(); // that the last check found
    void setGradeProfile();
    void setTrayAction();

Q_SIGNALS:
    void statusChanged(int panel, const QString &text);
    void commandsChanged();

protected:
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool confirmCopiedCells();
    void makePopup();
    void showPopup(const QPoint &place);
    void toggleChannelSafety();
    void changeActiveStep(const std::function<Result<void>(CellPlace)> &change);
    void tellWhatAnEditHasCost();
    void showGrading();

    Procedure m_shown;       // as it was before the present edit
    QStringList m_keptAtEnd; // the GOTOs last named so; each further step moves them while "End" is missing
    CopiedCells &m_copied;
    ProcedureGrid *m_grid;
    MessagePanel *m_messages;
    widgets::Form *m_head;
    QLineEdit *m_grading;
    QMenu *m_popup;
    QAction *m_cut, *m_copy, *m_paste, *m_channelSafety;
};

} // namespace editor
