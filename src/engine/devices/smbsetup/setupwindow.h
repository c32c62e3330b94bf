#pragma once

#include "engine/base/events/notices.h"
#include "engine/devices/smbsetup/assignment.h"
#include "engine/devices/smbsetup/scanlistpage.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

class QTabWidget;

namespace engine::devices::smb {

using base::orWarn;
using base::warn;

// What the setup windows of all generations have: which channel reads which battery, and what each position
// reads. Nothing counts until it is saved. A derived window arranges the pieces, then calls showFirstRow().
class SetupWindow : public widgets::Dialog
{
protected:
    enum Page { PositionPage, HeaderPage };

    SetupWindow(const QString &name, const QString &title, int boards, const ListRules &rules);

    QWidget *listButtons();
    QWidget *setupButtons();
    QPushButton *saveAssignmentButton();
    static QLineEdit *numberDisplay(const QString &name);
    void enable(std::initializer_list<const char *> names, bool enabled);

    void showFirstRow();
    const Assignment &currentAssignment() const;
    virtual void enableCommands() = 0; // as the current assignment allows
    virtual void showPlace() = 0;
    virtual void showBusType() = 0;
    virtual void showDraft(const PositionDraft &draft);
    virtual PositionDraft draft() const;
    void noteSaved() { m_savedDraft = draft(); }
    virtual QString unsavedSetup() const; // its name

    virtual bool savePosition() = 0;
    virtual void releasePlace(Place place) = 0; // no channel reads it any longer
    virtual void fillStandard(ListKind kind);
    virtual QString copyTitle() const { return "Copy SMB Position Setup"; }
    virtual void copyFrom(Place source, ListKind kind) = 0;
    virtual void copyTo(const std::vector<int> &channels) = 0; // each is free and has a place

    Assignments m_assignments;
    Place m_place; // the one that is being edited

    widgets::TableModel *m_assignModel;
    QTableView *m_assignGrid;
    QLineEdit *m_module, *m_position;
    QTabWidget *m_pages;
    ScanListPage *m_positionPage, *m_headerPage;
    widgets::Form *m_busForm;
    QComboBox *m_busType;
    QSpinBox *m_clockDivisor, *m_accessDelay;
    QLineEdit *m_busVoltage;
    QCheckBox *m_errorChecking;

private:
    void makeAssignmentGrid();
    void makeBusForm();
    void leaveRow();
    void showCurrentRow();
    int boards() const { return int(m_assignments.size()) / records::smbPositionsPerBoard; }
    ScanListPage *editedPage() const; // null on a page of the derived window
    ListKind editedKind() const;

    void saveAssignment();
    void importSetup();
    void exportSetup();
    void askCopyFrom();
    void askCopyTo();

    std::size_t m_mostExported;
    PositionDraft m_savedDraft;
    Assignments m_savedAssignments;
};

} // namespace engine::devices::smb
