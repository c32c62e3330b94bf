#include "frontend/start/dialog/barcodeentry.h"

#include "frontend/start/dialog/procedurelist.h"
#include "frontend/start/pages/page.h"
#include "frontend/start/rules/folders.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/operator/labels.h"
#include "frontend/startup/state/mainwindow.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/texts/text.h"
#include "widgets/fields/form.h"
#include "widgets/fields/scans/scaninput.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QKeyEvent>

namespace frontend::start {
namespace {

constexpr std::chrono::milliseconds timerInterval(100);
constexpr int barcodeTimerPlace = 1100;
constexpr qsizetype shortestCode = 4;
constexpr quint32 steadyMs = 65; // nobody types each key of a name or a number as fast

// Some scanners send each key twice. What is too short without the doubles has none.
QString withoutDoubles(const QString &scanned)
{
    const QString single = widgets::FixDoubleKeystrokes(scanned);
    return single.size() < shortestCode ? scanned : single;
}

// Nobody types one into a field for anything else.
bool isLabel(const QString &keys)
{
    const QString code = platform::trim(withoutDoubles(keys)).toUpper();
    return isCommandLabel(code) || isChannelLabel(code);
}

bool isAmountOrDate(const QWidget *focus)
{
    return qobject_cast<const QAbstractSpinBox *>(focus);
}

QLineEdit *textFieldOf(QWidget *focus)
{
    if (isAmountOrDate(focus))
        return focus->findChild<QLineEdit *>();
    const auto *box = qobject_cast<QComboBox *>(focus);
    return box ? box->lineEdit() : qobject_cast<QLineEdit *>(focus);
}

// By itself the field marks what it brings back, and the next code would replace that again.
bool undoIn(QLineEdit &field)
{
    field.undo();
    field.deselect();
    return true;
}

} // namespace

BarcodeEntry::BarcodeEntry(QWidget &dialog, ProcedureList &procedures, Commands commands)
    : QObject(&dialog), m_dialog(dialog), m_procedures(procedures), m_commands(std::move(commands))
{
    dialog.installEventFilter(this);
    if (m_commands.keepsPlainCodes) {
        for (QWidget *field : m_commands.keepsPlainCodes->codeFields()) {
            field->installEventFilter(this); // a list's arrow, which leads to a choice
            textFieldOf(field)->installEventFilter(this);
        }
    }
    widgets::ScanInput::leaveCodesTo(dialog);
    widgets::previewKeys(dialog, [this](const QKeyEvent &key) {
        collect(key);
        return endsCode(key);
    });
    // Queued: a timer doesn't fire while its handler waits, and a start may wait to be cancelled.
    BarcodeTimer.callOnTimeout(this, [this] {
        if (const std::optional<QString> code = m_keys.takeCode(slowestCode()))
            QTimer::singleShot(0, this,
                               [this, code] { guarded(barcodeTimerPlace, [&] { ProcessBarcode(*code); }); });
    });
}

bool BarcodeEntry::eventFilter(QObject *watched, QEvent *event)
{
    if (watched != &m_dialog) {
        if (event->type() == QEvent::MouseButtonPress)
            noteClick(qobject_cast<QLineEdit *>(watched));
        return event->type() == QEvent::KeyPress
               && static_cast<QKeyEvent *>(event)->matches(QKeySequence::Undo)
               && undoIn(*textFieldOf(static_cast<QWidget *>(watched)));
    }
    if (event->type() == QEvent::Show)
        BarcodeTimer.start(timerInterval);
    else if (event->type() == QEvent::Hide)
        BarcodeTimer.stop();
    if (event->type() == QEvent::Hide || event->type() == QEvent::WindowDeactivate)
        m_keys.clear();
    return false;
}

// Marking what stands there would show that a code replaces it, but one Backspace would clear it.
void BarcodeEntry::noteClick(QLineEdit *field)
{
    m_clicked = field;
    if (!field)
        return;
    m_clickedText = field->text();
    field->setModified(false);
}

void BarcodeEntry::collect(const QKeyEvent &key)
{
    if (key.key() == Qt::Key_Backspace)
        m_keys.takeBack(key);
    if (key.text().isEmpty() || key.text().front() < u' ')
        return;
    // What was typed into another field is no part of this code.
    if (std::exchange(m_focus, m_dialog.focusWidget()) != m_dialog.focusWidget())
        m_keys.clear();
    if (!m_keys.add(key) || !m_keys.isAtFirstKey())
        return;
    m_field = textFieldOf(m_dialog.focusWidget());
    m_fieldText = m_field ? m_field->text() : QString();
    m_isClicked = m_field && m_field == m_clicked && m_fieldText == m_clickedText && !m_field->isModified();
    m_isForField =
        m_isClicked
        || (m_field && !isAmountOrDate(m_dialog.focusWidget()) && m_field->selectedText() == m_fieldText);
    m_procedure = m_procedures.chosen();
}

// Most scanners press Enter behind a code, which would enter it in the field that it is about to leave.
bool BarcodeEntry::endsCode(const QKeyEvent &key) const
{
    return (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && m_keys.isBurst(slowestCode());
}

quint32 BarcodeEntry::slowestCode() const
{
    if (m_field && !isLabel(m_keys.text())) {
        const bool mayBeSlow = m_isClicked || widgets::typedNumber(m_fieldText);
        return mayBeSlow && m_keys.longestGap() <= steadyMs ? steadyMs : m_keys.textFieldMs;
    }
    return m_procedures.isAncestorOf(m_focus) ? m_procedures.slowestCode(m_keys.text()) : m_keys.quietMs;
}

void BarcodeEntry::ProcessBarcode(const QString &scanned)
{
    const QString shown = withoutDoubles(scanned);
    mainWindow().showStatus("Barcode: " + shown);
    const QString code = platform::trim(shown);
    const QString upper = code.toUpper();
    const bool isProcedure = upper.endsWith(procedureExtension) || upper.endsWith(regimeExtension);
    const std::optional<QString> command = labels::payloadOf(upper, labels::commandEnding);
    const bool isPlain = !isProcedure && !isCommandLabel(upper) && !isChannelLabel(upper);
    const bool isOnPage = m_commands.keepsPlainCodes && m_commands.keepsPlainCodes->isAncestorOf(m_field);
    if (isPlain && isOnPage && m_isForField)
        return keepInField(code);
    RemoveScannedText();

    if (isChannelLabel(upper) || command == u"SUSPEND")
        mainWindow().takeLabel(upper);
    else if (command == u"CANCEL")
        m_commands.cancel();
    else if (command == u"START")
        m_commands.start();
    else if (isProcedure && !m_procedures.isLocked())
        m_procedures.choose(code);
    else if (isPlain && code.size() >= shortestCode)
        m_commands.takeFileName(code);
    else if (command)
        mainWindow().showStatus("Barcode: nothing is done in this window for " + upper);
}

// Without the doubled keys.
void BarcodeEntry::keepInField(const QString &code)
{
    m_field->setText(code);
    const auto isThere = [this] { return textFieldOf(m_dialog.focusWidget()) == m_field; };
    if (isThere())
        m_commands.leaveField();
    // Ctrl+Z brings back what stood there. A list that is left forgets what it could undo.
    m_field->setText(m_fieldText);
    m_field->selectAll();
    m_field->insert(code);
    if (isThere()) // it was refused: the next code takes its place
        m_field->selectAll();
}

void BarcodeEntry::RemoveScannedText()
{
    if (m_field)
        m_field->setText(m_fieldText);
    if (m_procedures.chosen() != m_procedure && !m_procedures.choose(m_procedure))
        m_procedures.chooseNone();
}

} // namespace frontend::start
