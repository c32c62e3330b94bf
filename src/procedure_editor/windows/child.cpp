/*
 * Holds one open procedure together with its window: description, grading line, grid and message
 * panel. Insert, delete, clear and paste go through changeActiveStep, which keeps a copy of the
 * procedure in m_shown, applies the change at the active cell and updates the grid. The grid's
 * updated signal then leads to tellWhatAnEditHasCost, which compares m_shown with the procedure
 * and notes what was lost, and on to the status and grading texts. Copied cells are kept outside
 * the window, in m_copied; the clipboard gets them as plain text only.
 */
#include "procedure_editor/windows/child.h"

#include "platform/texts/numbers.h"
#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/dialogs/formation.h"
#include "procedure_editor/editing/celleditor.h"
#include "procedure_editor/editing/entries.h"
#include "procedure_editor/editing/movedgotos.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/windows/descriptionedit.h"
#include "procedure_editor/windows/grid/proceduregrid.h"
#include "procedure_editor/windows/messagepanel.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QClipboard>
#include <QSplitter>

namespace editor {
namespace {

constexpr char channelSafetyNotice[] =
    "This end condition will be used in all Charge, Discharge, Rest, ExtCharge, ExtDischarge, Scan, ChgFunc "
    "and "
    "DisFunc steps.\n"
    "If the Goto is the same as the step number it will NOT be applied.\n"
    "These end conditions will NOT be carried over into subroutines, waveforms (ZodeZaro), EMLP and AMLP "
    "steps.\n"
    "Subroutines should have their own safety end conditions.\n"
    "Approriate safety must be incorporated into waveforms (.QWF), EMLP and AMLP files.\n";

// Of the main menu's commands that change steps.
bool isStepCommand(const QKeyEvent &key)
{
    return key.modifiers() == Qt::ControlModifier
           && (key.key() == Qt::Key_I || key.key() == Qt::Key_D || key.key() == Qt::Key_L);
}

} // namespace

// Members are set up in the order of the class, where procedure comes before m_shown and m_grid;
// both need it filled already.
TChild::TChild(Procedure opened, CopiedCells &copied)
    : procedure(std::move(opened)),
      m_shown(procedure),
      m_copied(copied),
      m_grid(new ProcedureGrid(procedure)),
      m_messages(new MessagePanel),
      m_head(new widgets::Form)
{
    constexpr qsizetype longDescription = 100;
    setObjectName("Child");
    // Only a procedure with a file name and fewer than 100 characters of description gets the low
    // field without scroll bars. A new one may still grow, so it gets the taller field.
    const bool oneLine = !procedure.FileName.isEmpty() && procedure.Description.size() < longDescription;
    m_head->add("Description", new DescriptionEdit(procedure.Description, oneLine))->installEventFilter(this);
    m_grading = m_head->add("Grading >>>", widgets::textField("StepNoteEdit"));
    m_grading->setReadOnly(true);
    m_grading->installEventFilter(this);
    m_messages->installEventFilter(this);

    auto *splitter = new QSplitter(Qt::Vertical);
    splitter->addWidget(m_grid);
    splitter->addWidget(m_messages);
    splitter->setStretchFactor(0, 1);
    // The panel starts about five text lines high. The grid asks for just 1 but has the only
    // stretch factor, so it takes the remaining height.
    splitter->setSizes({1, 5 * fontMetrics().height()});
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_head);
    layout->addWidget(splitter, 1);
    setFocusProxy(m_grid);
    makePopup();

    connect(m_grid, &ProcedureGrid::tip, m_messages, &MessagePanel::addTip);
    connect(m_grid, &ProcedureGrid::entryRefused, this,
            [this](const QString &text) { m_messages->addNote(text, Qt::red); });
    connect(m_grid, &ProcedureGrid::blockChanged, this, &TChild::commandsChanged);
    // Qt calls slots in the order in which they were connected, so the comparison with m_shown
    // comes before the status and the grading.
    connect(m_grid, &ProcedureGrid::updated, this, &TChild::tellWhatAnEditHasCost);
    connect(m_grid, &ProcedureGrid::updated, this, &TChild::showStatus);
    connect(m_grid, &ProcedureGrid::updated, this, &TChild::showGrading);
    connect(m_grid, &ProcedureGrid::activeCellChanged, this, [this] {
        if (const CellPlace cell = m_grid->activeCell(); cell.isInStep())
            m_messages->addTip(FieldTip(procedure.StepInfo[cell.step], cell.column, cell.slot));
        showStatus();
    });
    showGrading();
}

// QWidget's own destructor deletes child widgets only after the members of this class are gone,
// which is too late for the grid.
TChild::~TChild()
{
    delete m_grid; // while the procedure that it shows is still there
}

// Sends the totals first and then, if the active cell is in a step, its own numbers. The end and
// report panels are written twice when the cell is such an entry, and the later text stays.
void TChild::showStatus()
{
    const auto show = [this](StatusPanel panel, const char *caption, int number) {
        Q_EMIT statusChanged(panel, caption + QString::number(number));
    };
    const Steps &steps = procedure.StepInfo;
    const EntryCounts total = countEntries(steps, ProcedureSteps(steps));
    show(EndPanel, "Total End: ", total.ends);
    show(ReportPanel, "Total Report: ", total.reports);
    const CellPlace cell = m_grid->activeCell();
    if (!cell.isInStep())
        return;
    // Steps, columns and rows count from 0 inside and from 1 on the screen, so index 0 is sent as
    // "Step: 1".
    show(StepPanel, "Step: ", cell.step + 1);
    show(ColumnPanel, "Column: ", int(cell.column) + 1);
    show(RowPanel, "Row: ", m_grid->currentIndex().row() + 1);
    // Tells whether the cell lies in the columns from type to last and its slot is in use, which
    // shows in a type field that isn't empty.
    const auto isIn = [&](Column type, Column last) {
        return cell.column >= type && cell.column <= last
               && !shownText(steps, {cell.step, cell.slot, type}).isEmpty();
    };
    if (isIn(Column::EndType, Column::Goto))
        show(EndPanel, "End: ", countEntries(steps, cell.step, cell.slot).ends);
    if (isIn(Column::ReportType, Column::ReportValue))
        show(ReportPanel, "Report: ", countEntries(steps, cell.step, cell.slot).reports);
}

bool TChild::canCopy() const
{
    return !m_grid->selectedBlock().isEmpty();
}

void TChild::CopyGrid()
{
    const QRect marked = m_grid->selectedBlock();
    if (marked.isEmpty())
        return;
    // The block may grow here, so it is marked anew to show what has really been copied.
    const QRect block = wholeSteps(procedure.StepInfo, marked);
    m_grid->mark(block);
    m_copied = editor::CopyGrid(procedure, block);
    // Pasting takes the cells from m_copied. This text serves other programs, and
    // confirmCopiedCells to see whether the clipboard has changed since.
    QApplication::clipboard()->setText(m_copied.lines.join(u'\n'));
    Q_EMIT commandsChanged();
}

void TChild::PasteGrid()
{
    const QRect block = m_grid->selectedBlock();
    const GridLayout layout(procedure.StepInfo);
    if (!m_copied.canBePasted())
        return;
    if (block.isEmpty() || !layout.placeAt(block.top(), Column::Step).isInStep())
        return inform("Click the cell where the copied ones are to begin, and paste them then.");
    if (!confirmCopiedCells())
        return;
    // changeActiveStep works on the active cell, so a larger block is first reduced to its top
    // left cell, where the pasted ones begin.
    m_grid->markOnly(block.topLeft());
    changeActiveStep([this](CellPlace cell) {
        // The function given to map runs only if the paste succeeded. A refusal passes through it
        // unchanged and becomes the warning in changeActiveStep.
        return editor::PasteGrid(procedure, cell, m_copied).map([this] {
            if (const QStringList missing = missingSafetyEnds(procedure, m_copied); !missing.isEmpty()) {
                m_messages->addNote("Step 1 lacks channel safety end conditions that the copied steps had: "
                                        + missing.join("; ") + ". They no longer end on them.",
                                    Qt::red);
            }
        });
    });
}

// Whoever has copied something else since may want that.
bool TChild::confirmCopiedCells()
{
    // White space is left out of the comparison because line breaks may change on the way through
    // the clipboard: "a\nb" and "a b" both become "ab".
    const auto withoutBlanks = [](QString text) {
        return text.removeIf([](QChar each) { return each.isSpace(); });
    };
    const QString present = withoutBlanks(QApplication::clipboard()->text());
    // No question is asked if the clipboard has no text, still holds the copied cells, or holds
    // the text that the user has already agreed to pass over.
    if (present.isEmpty() || present == withoutBlanks(m_copied.lines.join(u' '))
        || present == m_copied.passedOver)
        return true;
    if (!confirmCarefully(
            "Something else has been copied since. Do you want to paste the cells that were copied "
            "before it?\n\nTo enter a copied text into a cell, double-click that cell and paste it then."))
        return false;
    // Remembers the other text so that the next paste doesn't ask about it again. As m_copied is
    // shared, this holds for all windows until cells are copied anew.
    m_copied.passedOver = present;
    return true;
}

void TChild::InsertStep()
{
    if (const QRect block = m_grid->selectedBlock(); !block.isEmpty())
        m_grid->markOnly(block.topLeft()); // where a paste would begin, too
    changeActiveStep([this](CellPlace cell) { return InsertStepAt(cell.step, procedure); });
}

void TChild::DeleteStep()
{
    const QRect block = m_grid->selectedBlock();
    const GridLayout layout(procedure.StepInfo);
    // A step can take up several rows, so rows are compared by the step to which they belong.
    const auto stepAt = [&](int row) { return layout.placeAt(row, Column::Step).step; };
    if (block.isEmpty())
        return;
    // Several marked rows are fine as long as the first and the last belong to the same step.
    if (stepAt(block.top()) != stepAt(block.bottom()))
        return warn("Several steps are marked. Click the one that you want to delete.");
    m_grid->markOnly(block.topLeft()); // the next step moves into the other lines
    changeActiveStep([this](CellPlace cell) {
        DeleteStepAt(cell.step, procedure);
        return Result<void>();
    });
}

void TChild::ClearCell()
{
    changeActiveStep([this](CellPlace cell) {
        // A refusal becomes a note in the panel. Success is returned all the same, or
        // changeActiveStep would show a warning box as well.
        if (const auto cleared = editor::ClearCell(procedure, cell); !cleared)
            m_messages->addNote(cleared.error());
        return Result<void>();
    });
}

void TChild::checkSyntax()
{
    // The check has to run first, for showErrors doesn't check anything but only lists what was
    // found.
    const bool hasErrors = HasSyntaxErrors(procedure, procedure.FileName);
    const QStringList lines = showErrors();
    // The good news depends on the result of the check, not on the list: if the check fails but
    // gives no lines, neither message appears.
    if (!hasErrors)
        inform("Syntax Check Complete: No Errors Found");
    else if (!lines.isEmpty())
        complain(QString("Syntax Check Found %1 Errors.").arg(lines.size()));
}

QStringList TChild::showErrors()
{
    const QStringList lines = syntaxCheckMessages(procedure);
    m_grid->UpdateGrid();
    m_messages->showErrors(lines);
    return lines;
}

void TChild::setGradeProfile()
{
    // Without a chosen profile nothing is touched, and m_shown stays as it is too.
    if (const auto profile = pickGradeProfile(window())) {
        changeActiveStep([&](CellPlace cell) {
            StrToStepGrade(procedure.StepInfo, cell.step, *profile);
            return Result<void>();
        });
    }
}

void TChild::setTrayAction()
{
    const CellPlace active = m_grid->activeCell();
    const QString text = shownText(procedure.StepInfo, active);
    if (active.column != Column::Goto || text.isEmpty())
        return inform("Please highlight the desired GOTO field first.");
    const auto number = platform::parseInt(text);
    // A text that isn't a number gives 0 here just to build the object; the test of number then
    // stops before the dialog opens.
    if (TrayAction tray = TrayAction::fromGoto(number.value_or(0)); number && editTrayAction(window(), tray))
        changeActiveStep([&](CellPlace cell) {
            // The result is handed on, so a number that is refused here ends as a warning in
            // changeActiveStep.
            return IsValidEntry(procedure, cell, QString::number(tray.gotoNumber()));
        });
}

void TChild::closeEvent(QCloseEvent *event)
{
    // The open cell editor is committed first, so that mayClose is asked about the procedure with
    // the last entry in it. If the entry isn't accepted, the window stays open and mayClose isn't
    // called; an empty mayClose allows closing.
    event->setAccepted(m_grid->commitEditor() && (!mayClose || mayClose()));
}

bool TChild::eventFilter(QObject *watched, QEvent *event)
{
    // The grading field is read-only, so a click on it serves as the button for choosing a
    // profile.
    if (watched == m_grading && event->type() == QEvent::MouseButtonRelease)
        setGradeProfile();
    // While a text has the focus, the keys are the text's.
    const bool isOfText =
        event->type() == QEvent::ShortcutOverride && isStepCommand(*static_cast<QKeyEvent *>(event));
    // Qt sends ShortcutOverride before it looks for a shortcut. Once accepted, the key arrives as
    // an ordinary key press, so Ctrl+D in the description doesn't delete a step.
    if (isOfText)
        event->accept();
    return isOfText;
}

void TChild::makePopup()
{
    m_popup = new QMenu(this);
    m_popup->setObjectName("PopupMenu1");
    // What follows the tab in a caption is shown in the menu's shortcut column; no shortcut is set
    // on the action.
    const auto add = [this](const char *name, const QString &caption, void (TChild::*command)()) {
        QAction *added = widgets::action(this, {name, caption}, std::bind(command, this));
        m_popup->addAction(added);
        return added;
    };
    // The keys themselves belong to the main menu.
    m_cut = add("PopupCut", "&Cut\tCtrl+X", &TChild::CopyGrid);
    m_copy = add("PopupCopy", "C&opy\tCtrl+C", &TChild::CopyGrid);
    m_paste = add("PopupPaste", "&Paste\tCtrl+V", &TChild::PasteGrid);
    m_popup->addSeparator();
    add("PopupInsert", "&Insert Step", &TChild::InsertStep);
    add("PopupDelete", "&Delete Step", &TChild::DeleteStep);
    add("PopupClear", "C&lear Cell(s)", &TChild::ClearCell);
    m_popup->addSeparator();
    m_channelSafety = add("PopupChannelSafety", "Set as channel safety", &TChild::toggleChannelSafety);
    m_channelSafety->setCheckable(true);
    m_grid->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_grid, &QWidget::customContextMenuRequested, this, &TChild::showPopup);
}

void TChild::showPopup(const QPoint &place)
{
    // The menu depends on the cell's content, so a pending entry is committed first. If that
    // fails, no menu opens.
    if (!m_grid->commitEditor())
        return;
    const CellPlace cell = m_grid->activeCell();
    m_cut->setEnabled(canCopy());
    m_copy->setEnabled(canCopy());
    m_paste->setEnabled(m_copied.canBePasted());
    m_channelSafety->setEnabled(canBeChannelSafety(procedure.StepInfo, cell));
    // Clicking a checkable action flips its mark by itself, so the mark is set from the procedure
    // before each showing.
    m_channelSafety->setChecked(isChannelSafety(procedure.StepInfo, cell));
    m_popup->popup(m_grid->viewport()->mapToGlobal(place));
}

void TChild::toggleChannelSafety()
{
    const CellPlace cell = m_grid->activeCell();
    if (!canBeChannelSafety(procedure.StepInfo, cell))
        return;
    // A reference into the procedure, so flipping it changes the procedure itself. The flag is
    // always taken from the first step, in the slot of the active cell.
    bool &isSafety = procedure.StepInfo[0].Ends[cell.slot].ChanSafetyEnds;
    isSafety = !isSafety;
    // With both copies equal, tellWhatAnEditHasCost finds no fewer safety ends than before, so
    // switching one off by this command brings no red note.
    m_shown = procedure; // on purpose
    m_grid->UpdateGrid();
    if (isSafety)
        inform(channelSafetyNotice);
}

// Runs a change on the active cell, or does nothing if that lies outside the steps. The copy in
// m_shown must be taken before the change, for the comparison needs the former state. The grid is
// updated after a refusal too.
void TChild::changeActiveStep(const std::function<Result<void>(CellPlace)> &change)
{
    const CellPlace cell = m_grid->activeCell();
    if (!cell.isInStep())
        return;
    m_shown = procedure;
    if (const Result<void> changed = change(cell); !changed)
        warn(changed.error());
    m_grid->UpdateGrid();
}

void TChild::tellWhatAnEditHasCost()
{
    // Counts the safety ends of the first step only, the one on which toggleChannelSafety sets
    // them.
    const auto safetyEnds = [](const Procedure &each) {
        return std::ranges::count(each.StepInfo[0].Ends, true, &EndSlot::ChanSafetyEnds);
    };
    QStringList keptAtEnd;
    const QStringList moved = markMovedGotos(m_shown, procedure, &keptAtEnd);
    // The exchange stores the new list and gives back the former one, so the same list is told
    // just once in a row. An empty list stops before the exchange and leaves the remembered one
    // alone.
    if (!keptAtEnd.isEmpty() && std::exchange(m_keptAtEnd, keptAtEnd) != keptAtEnd)
        m_messages->addNote("These GOTOs still end the test: " + keptAtEnd.join("; ")
                            + ". Where another step is meant, type its number.");
    // The entry right after the counted steps is looked at. Once it is an End, the list is
    // forgotten, and a later loss of that End is told afresh.
    if (procedure.StepInfo[ProcedureSteps(procedure.StepInfo)].StepType == StepKind::End)
        m_keptAtEnd.clear();
    if (!moved.isEmpty())
        m_messages->addNote("Check these GOTOs, which no longer lead to the step that they did: "
                                + moved.join("; "),
                            Qt::red);
    // Going from 3 safety ends to 2 brings the note; going from 2 to 3 doesn't.
    if (safetyEnds(procedure) < safetyEnds(m_shown)) // also by another type, or by a new step in front
        m_messages->addNote(
            "Step 1 has lost channel safety end conditions. The other steps no longer end on them.", Qt::red);
    // Must come last: without it the next update would compare with the old state and tell the
    // same losses again.
    m_shown = procedure;
}

void TChild::showGrading()
{
    m_head->setRowVisible(m_grading, isFormationSystem());
    if (isFormationSystem())
        m_grading->setText(GetGradingInfo(procedure.StepInfo));
}

} // namespace editor
