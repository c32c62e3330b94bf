/*
 * Leads the operator through script, part and, if the configuration asks for it, kanban number,
 * and begins the kanban with them. FormKeyPress sorts out the keys of a scan that land on a button
 * and hands the others to m_burst; when a burst ends, takeScan deals with its text and moves the
 * focus on. m_scanned remembers the field of the burst, since the focus may have left it by then.
 * StartBtnClick ends an open burst, checks the procedure and calls StartLOT, and only its success
 * accepts the dialog.
 */
#include "engine/customer/vesk/windows/startlotform.h"

#include "engine/customer/colors.h"
#include "engine/customer/places.h"
#include "engine/customer/vesk/cycle.h"
#include "engine/customer/vesk/testconfig.h"
#include "engine/start/files/channelfiles.h"
#include "formats/procedurename.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/scans/keyedfield.h"
#include "widgets/fields/scans/scanner.h"

#include <QApplication>
#include <QKeyEvent>
#include <QListWidget>

namespace engine::customer::vesk {

using namespace widgets;
using platform::Button;

namespace {

constexpr int scanQuietMs = 500;
constexpr quint32 ownKeyMs = 450; // an Enter this long behind a code is the operator's
// The constructor takes the least width of the prompt from this text, so a longer prompt in
// showPrompt has to be reflected here.
constexpr char longestPrompt[] = "Scan or select Test Script #";

bool confirmNoPart()
{
    return platform::ask({.text = "Are you sure you want to begin with no Part #?",
                          .severity = platform::Severity::Warning,
                          .buttons = {Button::Yes, Button::No}})
           == Button::Yes;
}

} // namespace

TVESKStartLOTForm::TVESKStartLOTForm(Station &station, QWidget *parent)
    : Dialog("TVESKStartLOTForm", "BEGIN KANBAN", parent),
      m_station(station),
      m_scanGuard(Place::KanbanScan),
      m_burst(scanQuietMs,
              [this](const QString &text, const QString &written) {
                  m_scanGuard.run([&] {
                      correctBeforeCursor(m_scanned, written, text);
                      takeScan(text);
                  });
              },
              {.namesAreTyped = true})
{
    constexpr int promptPoints = 20;
    m_prompt = add(readOnlyField("CmdEdit"));
    m_prompt->setFocusPolicy(Qt::NoFocus);
    setEmphasis(*m_prompt, promptPoints);
    setColors(*m_prompt, Colors::red);
    m_prompt->setMinimumWidth(m_prompt->fontMetrics().horizontalAdvance(longestPrompt) + 2 * promptPoints);
    auto *form = add(new Form);
    m_script = form->add("Test Script #", readOnlyField("PartNoEdit"));
    m_part = form->add("Part #", textField("LOTEdit"));
    m_procedure = form->add("Test procedure", readOnlyField("ProcEdit"));
    m_kanban = form->add("Kanban #", textField("ProcDescEdit"));
    m_kanban->setReadOnly(true); // keys reach it as a scan
    m_start = addButton(
        "StartBtn", "Start KANBAN", [this] { StartBtnClick(); }, QDialogButtonBox::AcceptRole);
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));

    m_partList = new QListWidget(this);
    m_partList->setObjectName("PartListBox");
    m_partList->setWindowFlags(Qt::Popup);
    m_partList->installEventFilter(this);
    // A choice from the list doesn't pass through takeScan, so this handler does not send the
    // focus on to the Part #.
    connect(m_partList, &QListWidget::itemClicked, this, [this](const QListWidgetItem *item) {
        setTestScript(item->text());
        m_partList->hide();
    });
    m_script->installEventFilter(this);
    previewKeys(*this, [this](const QKeyEvent &key) { return FormKeyPress(key); });
    // The signal comes from the whole application and can arrive while this form is hidden. With
    // m_prompt as its context, the connection ends when that field is destroyed.
    connect(qApp, &QApplication::focusChanged, m_prompt, [this] {
        if (isVisible())
            showPrompt();
    });
    m_script->setFocus();
    showPrompt();
}

bool TVESKStartLOTForm::eventFilter(QObject *receiver, QEvent *event)
{
    // In production a click opens no list, and the number has to be scanned.
    if (receiver == m_script && event->type() == QEvent::MouseButtonRelease && !m_station.isInProduction())
        showPartList();
    // A pop-up hears of the clicks beside it, and keeps the keys.
    else if (receiver == m_partList
             && (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress))
        m_partList->hide();
    return Dialog::eventFilter(receiver, event);
}

bool TVESKStartLOTForm::FormKeyPress(const QKeyEvent &key)
{
    const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    // Asked before the branches, so that it sees each key that arrives here and not just those
    // that meet a button.
    const bool isOfScan = m_scannedKeys.take(key, ownKeyMs);
    if (auto *focused = qobject_cast<QPushButton *>(focusWidget())) {
        if (isOfScan && (isEnter || key.key() == Qt::Key_Space))
            return true; // the first cell's code, or the rest of a number
        if (isEnter) {
            focused->click();
            return true;
        }
    }
    const QWidget *const receiver = focusWidget();
    // The focus has left the field of the running burst. That burst is ended while m_scanned still
    // names its own field, or its text would be credited to the new one.
    if (receiver != m_scanned)
        m_burst.finish();
    m_burst.add(key);
    // Read again because add may have ended the previous burst and so run takeScan. Say the script
    // was scanned and the first key of the part comes late: receiver is then the script, m_scanned
    // becomes the part, and the key has to be inserted there by hand.
    m_scanned = focusWidget();
    if (m_scanned == receiver)
        return false;
    // After a delay this first key of a scan has ended the one before, which has moved the focus.
    if (m_scanned == m_part)
        m_part->insert(key.text());
    return true;
}

// A scan into the Part # has typed itself.
void TVESKStartLOTForm::takeScan(const QString &text)
{
    QWidget *next = nullptr;
    if (m_scanned == m_script) {
        setTestScript(text);
        // setTestScript has already written the number, so needsKanban asks about the new entry. A
        // scanned number without an entry gets noKanbanName here, where setTestScript left the
        // field blank.
        m_kanban->setText(needsKanban() ? "" : noKanbanName);
        next = m_part;
    } else if (m_scanned == m_part && needsKanban()) {
        next = m_kanban;
    } else if (m_scanned == m_part || m_scanned == m_kanban) {
        // Of the two fields that lead here, the Part # does so only when no kanban is needed, so
        // the text written is that of a scan into the Kanban #.
        if (needsKanban())
            m_kanban->setText(text);
        next = m_start;
    }
    if (next && focusWidget() == m_scanned) // or else the user has gone on already
        next->setFocus();
    showPrompt();
}

// Shows the number even if no runnable entry has it. The procedure is then blank, and
// checkProcedure turns the start down.
void TVESKStartLOTForm::setTestScript(const QString &PartNo)
{
    const TTestConfig *entry = findRunnableConfig(m_station, PartNo);
    m_script->setText(PartNo);
    m_procedure->setText(entry ? entry->TestProc : QString());
    m_kanban->setText(entry && !entry->Kanban ? noKanbanName : "");
}

void TVESKStartLOTForm::showPartList()
{
    m_partList->clear();
    for (const TTestConfig &entry : m_station.TestConfig)
        m_partList->addItem(entry.PartNo);
    // A pop-up is a window of its own and is placed in screen coordinates, hence mapToGlobal.
    m_partList->setGeometry({m_script->mapToGlobal(m_script->rect().bottomLeft()),
                             QSize(m_script->width(), m_partList->sizeHint().height())});
    m_partList->show();
}

// The prompt follows from the focus, so it has to be renewed on each change of focus and after
// each scan. It is blank while a button has the focus.
void TVESKStartLOTForm::showPrompt()
{
    if (focusWidget() == m_script)
        m_prompt->setText(m_station.isInProduction() ? "Scan Test Script #" : longestPrompt);
    else if (focusWidget() == m_part)
        m_prompt->setText("Scan or enter Part #");
    else
        m_prompt->setText(focusWidget() == m_kanban && needsKanban() ? "Scan or enter Kanban #" : "");
}

// Also false for a number that has no entry.
bool TVESKStartLOTForm::needsKanban() const
{
    const TTestConfig *entry = findTestConfig(m_station, m_script->text());
    return entry && entry->Kanban;
}

Result<void> TVESKStartLOTForm::checkProcedure() const
{
    // An empty name skips the search for the file, so that a missing script number gets the
    // message about the script and not one about a nameless file.
    const QString name = m_procedure->text();
    if (!name.isEmpty() && !platform::fileExists(start::inProcedureFolder(name)))
        return failure("The test procedure " + name + " does not exist. Click OK.");
    // Whoever picked it may have logged out since.
    const TTestConfig *entry = findRunnableConfig(m_station, m_script->text());
    // Comparing the procedure as well turns down an entry that was given another one after it was
    // picked.
    if (!entry || entry->TestProc != name)
        return failure("You must enter a Test Script # that is associated with a test procedure. Click OK.");
    return formats::checkOuterBlanks(name);
}

void TVESKStartLOTForm::StartBtnClick()
{
    // A scan whose quiet time is still running would otherwise be missing from the fields that are
    // read below.
    m_burst.finish();
    Result<void> outcome = checkProcedure();
    if (outcome && platform::trim(m_part->text()).isEmpty()) {
        if (!confirmNoPart())
            return;
        // Stays in the field if StartLOT fails, so the next attempt doesn't ask again.
        m_part->setText("NoPart#");
    }
    // An error of checkProcedure passes through and_then unchanged: StartLOT isn't called, and
    // that first error is the one shown.
    outcome = outcome.and_then([this] {
        return StartLOT(m_station, {.PartNo = m_script->text(),
                                    .LOTID = m_part->text(),
                                    .TestProc = m_procedure->text(),
                                    .TestProcDesc = start::ProcFileDescription(m_procedure->text()),
                                    .KanbanName = m_kanban->text()});
    });
    if (outcome)
        accept();
    else
        platform::notify({.text = outcome.error()});
}

} // namespace engine::customer::vesk
