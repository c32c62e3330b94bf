#include "frontend/start/dialog/barcodeentry.h"

#include "frontend/start/dialog/procedurelist.h"
#include "frontend/start/pages/page.h"
#include "frontend/start/rules/typedkeys.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/operator/labels.h"
#include "frontend/startup/state/mainwindow.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "widgets/fields/form.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/input/keyboardaway.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>

namespace frontend::start {
namespace {

constexpr std::chrono::milliseconds timerInterval(100);
constexpr int barcodeTimerPlace = 1100;
constexpr quint32 steadyMs = 65;    // nobody types each key of a name or a number as fast
constexpr quint32 atOnceMs = 5;     // nor do most scanners, but a remote desktop may hand keys over so
constexpr quint32 lagMs = 800;      // and the next piece of the text sooner than anybody scans another code
constexpr quint32 handMs = 120;     // a key: nobody types a name with digits faster on average
constexpr quint32 pauseMs = 300;    // no scanner is as slow within a code, nor as quick with the next one
constexpr quint32 lineFeedMs = 100; // some scanners send one behind their Enter

bool isDateBox(const QWidget *focus)
{
    return qobject_cast<const QAbstractSpinBox *>(focus);
}

bool offers(const QComboBox &list, const QString &keys)
{
    for (int index = 0; index < list.count(); ++index) {
        if (list.itemText(index).simplified().startsWith(keys.simplified(), Qt::CaseInsensitive))
            return true;
    }
    return false;
}

QLineEdit *textFieldOf(QWidget *focus)
{
    if (isDateBox(focus))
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
    : QObject(&dialog),
      m_dialog(dialog),
      m_procedures(procedures),
      m_commands(std::move(commands)),
      m_keys({.pauseMs = pauseMs})
{
    qApp->installEventFilter(this);
    widgets::ScanInput::leaveCodesTo(dialog);
    widgets::previewKeys(dialog, [this](const QKeyEvent &key) { return take(key); });
    BarcodeTimer.callOnTimeout(this, [this] {
        if (const std::optional<QString> code = m_keys.takeCode(slowestCode()))
            ProcessBarcode(*code);
    });
}

bool BarcodeEntry::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWidgetType() || static_cast<QWidget *>(watched)->window() != &m_dialog)
        return false;
    auto *widget = static_cast<QWidget *>(watched);
    switch (event->type()) {
    case QEvent::Show:
        if (widget == &m_dialog)
            BarcodeTimer.start(timerInterval);
        return false;
    case QEvent::Hide:
        if (widget == &m_dialog) {
            BarcodeTimer.stop();
            m_keys.clear();
        }
        return false;
    case QEvent::WindowDeactivate:
        if (widget == &m_dialog)
            leaveDialog();
        return false;
    case QEvent::Shortcut:
        return finish() == Taken::Label;
    case QEvent::MouseButtonPress:
        if (finish() == Taken::Label)
            return true;
        if (isForCodes(*widget))
            noteClick(qobject_cast<QLineEdit *>(widget)); // or a list's arrow, which leads to a choice
        return false;
    case QEvent::KeyPress:
        return static_cast<QKeyEvent *>(event)->matches(QKeySequence::Undo) && isForCodes(*widget)
               && undoIn(*textFieldOf(widget));
    default:
        return false;
    }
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

void BarcodeEntry::leaveDialog()
{
    const bool isBurst = m_keys.isBurst(slowestCode());
    if (!isBurst || isTyped(m_keys.text())) {
        m_isAtOnce |= isBurst; // what comes behind a notice of the desktop goes on with it
        return widgets::onceKeyboardIsAway(m_dialog, [this] {
            m_keys.clear();
            m_isAtOnce = false;
        });
    }
    const quint32 soon = platform::tick32() + m_keys.quietMs - m_keys.slowKeyMs;
    if (const std::optional<QString> code = m_keys.takeCode(slowestCode(), soon))
        ProcessBarcode(*code);
    else // the other half of the code goes elsewhere
        RemoveScannedText();
    m_keys.clear();
}

// Whether the key is kept from the control that has the focus.
bool BarcodeEntry::take(const QKeyEvent &key)
{
    const QWidget *receiver = m_dialog.focusWidget();
    if (widgets::isEnterKey(key))
        return takeEnter(key);
    if (key.key() == Qt::Key_Backspace) {
        m_keys.takeBack(key);
        return false;
    }
    if (key.text().isEmpty())
        return false;
    if (key.text().front() < u' ') { // Tab or Escape
        m_isAtOnce = false;
        return finish() == Taken::Label;
    }
    collect(key);
    const bool pressesButton = key.key() == Qt::Key_Space && qobject_cast<const QAbstractButton *>(receiver);
    return (pressesButton && m_keys.text().size() > 1) || m_dialog.focusWidget() != receiver;
}

// That of a scanner would enter the code in the field that it is about to leave.
bool BarcodeEntry::takeEnter(const QKeyEvent &enter)
{
    const auto stamp = quint32(enter.timestamp());
    const bool isLineFeed = m_lastEnter && stamp - *m_lastEnter < lineFeedMs;
    m_isAtOnce = false;
    if (finish() == Taken::Nothing)
        return isLineFeed;
    m_lastEnter = stamp;
    return true;
}

void BarcodeEntry::collect(const QKeyEvent &key)
{
    const auto stamp = quint32(key.timestamp());
    const quint32 gap = stamp - std::exchange(m_lastKey, stamp);
    if (gap > pauseMs)
        finish();
    bool wasAtOnce = std::exchange(m_isAtOnce, gap <= atOnceMs);
    // What was typed into another field is no part of this code.
    if (std::exchange(m_focus, m_dialog.focusWidget()) != m_dialog.focusWidget()) {
        m_keys.clear();
        wasAtOnce = false;
    }
    if (!m_keys.add(key))
        return;
    m_procedure = m_procedures.chosen();
    m_field = textFieldOf(m_focus);
    m_fieldText = m_field ? m_field->text() : QString();
    m_isClicked = m_field && m_field == m_clicked && m_fieldText == m_clickedText && !m_field->isModified();
    m_isCleared = m_field && m_fieldText.isEmpty() && m_field->isModified();
    m_isMarked = m_field && m_field->selectedText() == m_fieldText;
    m_isBehindText = wasAtOnce;
    m_gap = gap;
}

quint32 BarcodeEntry::slowestCode() const
{
    if (!m_field || isLabel(m_keys.text()))
        return m_keys.quietMs;
    const bool mayBeSlow = m_isClicked || widgets::typedNumber(m_fieldText);
    return mayBeSlow && m_keys.longestGap() <= steadyMs ? steadyMs : m_keys.textFieldMs;
}

BarcodeEntry::Taken BarcodeEntry::finish()
{
    m_procedures.finishSearch();
    return m_keys.isBurst(slowestCode()) ? ProcessBarcode(m_keys.takeText()) : Taken::Nothing;
}

BarcodeEntry::Taken BarcodeEntry::ProcessBarcode(const QString &scanned)
{
    const bool stays = isTyped(scanned);
    if (stays && !isText(m_field))
        return Taken::Nothing;
    const QString shown = withoutDoubles(scanned);
    const QString code = platform::trim(shown);
    if (!stays)
        RemoveScannedText();
    if (isLabel(code)) {
        // Queued: a start may wait to be cancelled, and neither a key nor a timer may wait with it.
        QTimer::singleShot(0, this, [=, this] {
            mainWindow().showStatus("Barcode: " + shown);
            guarded(barcodeTimerPlace, [&] { carryOut(code.toUpper()); });
        });
        return Taken::Label;
    }
    mainWindow().showStatus("Barcode: " + shown);
    if (!stays) {
        guarded(barcodeTimerPlace, [&] { use(code); });
        return Taken::Code;
    }
    if (!goesOn(scanned) && isForCodes(*m_field))
        keepInField(code.contains(u' ') ? shown : code); // somebody may be about to go on
    m_lastText = scanned;
    return Taken::Code;
}

void BarcodeEntry::use(const QString &code)
{
    const bool isProcedure = isProcedureLabel(code);
    if (isProcedure && !m_procedures.isLocked())
        m_procedures.choose(code);
    else if (!isProcedure && code.size() >= shortestCode)
        m_commands.takeFileName(code);
}

void BarcodeEntry::carryOut(const QString &label)
{
    const std::optional<QString> command = labels::payloadOf(label, labels::commandEnding);
    if (isChannelLabel(label) || command == u"SUSPEND")
        mainWindow().takeLabel(label);
    else if (command == u"CANCEL")
        m_commands.cancel();
    else if (command == u"START" && m_dialog.isVisible())
        m_commands.start();
    else
        mainWindow().showStatus("Barcode: nothing is done in this window for " + label);
}

bool BarcodeEntry::isForCodes(const QWidget &widget) const
{
    return std::ranges::any_of(m_commands.page->codeFields(), [&](QWidget *field) {
        return field == &widget || textFieldOf(field) == &widget;
    });
}

bool BarcodeEntry::isText(const QLineEdit *field) const
{
    return m_commands.page->isAncestorOf(field) && !isDateBox(field->parentWidget())
           && !(field->inputMethodHints() & (Qt::ImhDigitsOnly | Qt::ImhFormattedNumbersOnly));
}

// Whether the keys stay where they went.
bool BarcodeEntry::isTyped(const QString &keys) const
{
    const QString code = platform::trim(withoutDoubles(keys));
    if (isLabel(code) || m_procedures.lists(code)
        || (isProcedureLabel(code) && !isAmount(keys) && !isSentence(keys)))
        return false;
    if (m_procedures.isAncestorOf(m_focus))
        return m_procedures.isSought(keys);
    if (!m_field) {
        const auto *list = qobject_cast<const QComboBox *>(m_focus);
        return list && offers(*list, keys);
    }
    if (isDateBox(m_focus))
        return isDate(keys);
    const bool isForField = m_isClicked || m_isMarked;
    if (isText(m_field))
        return isForField || goesOn(keys);
    const bool isAwaited = !m_fieldText.isEmpty() || m_isCleared || m_commands.numbersBeginEmpty;
    const bool fits = m_field->objectName() == u"CrateEdit" ? isCurrent(keys) : isAmount(keys);
    return isForField && isAwaited && fits;
}

bool BarcodeEntry::goesOn(const QString &keys) const
{
    return QStringView(u" -,./_").contains(keys.front()) || isSentence(keys)
           || (m_isBehindText && !isNextCode(keys));
}

// A piece of a text that is being typed is no longer than the time since the last piece allows.
bool BarcodeEntry::isNextCode(const QString &keys) const
{
    if (isAlike(m_lastText, keys))
        return true;
    const bool isTooSoon = m_gap < handMs * quint32(keys.size() - 1) && !platform::trim(keys).contains(u' ');
    return hasDigit(keys) && !m_fieldText.endsWith(u' ') && (m_gap > lagMs || isTooSoon);
}

// Without the doubled keys. Ctrl+Z brings back what stood there.
void BarcodeEntry::keepInField(const QString &code)
{
    m_field->setText(m_fieldText);
    m_field->selectAll();
    m_field->insert(code);
    if (!m_commands.passes()) // the next code takes its place
        m_field->selectAll();
}

void BarcodeEntry::RemoveScannedText()
{
    m_isAtOnce = false;
    if (m_field)
        m_field->setText(m_fieldText);
    if (m_field && m_isMarked) // what is typed next takes its place
        m_field->selectAll();
    if (m_procedures.chosen() != m_procedure && !m_procedures.choose(m_procedure))
        m_procedures.chooseNone();
}

} // namespace frontend::start
