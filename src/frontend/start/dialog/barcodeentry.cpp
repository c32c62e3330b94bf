/*
 * Tells the keys of a barcode scanner from those of a person by their timing and by what they
 * spell, and acts on the scanned ones. Each key is collected together with the state of the field
 * just before it arrived, so that a code can later be taken out again as if it had never been
 * entered. A pause, an Enter, a click, a shortcut or the loss of the window ends a run of keys.
 * What was scanned then becomes a command, a procedure or a file name, or stays in its field.
 */
#include "frontend/start/dialog/barcodeentry.h"

#include "frontend/start/dialog/procedurelist.h"
#include "frontend/start/pages/page.h"
#include "frontend/start/rules/typedkeys.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/operator/labels.h"
#include "frontend/startup/state/mainwindow.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "widgets/fields/form.h"
#include "widgets/fields/scans/keyedfield.h"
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
constexpr quint32 pauseMs = 300;    // no scanner is as slow within a code, nor as quick with the next one
constexpr quint32 lineFeedMs = 100; // some scanners send one behind their Enter
constexpr QLatin1StringView startLabel("START.CMD");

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

// Gives null where there is no text to edit, as for a button or a list that is not editable.
// Callers have to check for that.
QLineEdit *textFieldOf(QWidget *focus)
{
    if (isDateBox(focus))
        return focus->findChild<QLineEdit *>();
    const auto *box = qobject_cast<QComboBox *>(focus);
    return box ? box->lineEdit() : qobject_cast<QLineEdit *>(focus);
}

// These correct what has been typed, and no scanner sends one.
bool isForCorrecting(int key)
{
    return platform::isOneOf(key, Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down, Qt::Key_Home,
                             Qt::Key_End, Qt::Key_Delete);
}

// As the toolkit does before a click arrives.
void giveKeyboardTo(QWidget *clicked)
{
    // A label or a frame may take no focus itself, so the nearest parent that does gets it.
    while (clicked && !(clicked->focusPolicy() & Qt::ClickFocus))
        clicked = clicked->parentWidget();
    if (clicked)
        clicked->setFocus(Qt::MouseFocusReason);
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
      m_keys({.pauseMs = pauseMs},
             {.isLabel = [](const QString &keys) { return labelAtEnd(keys).has_value(); },
              .namesAreTyped = true})
{
    // Installed on the application, the filter sees clicks and shortcuts before the controls do.
    qApp->installEventFilter(this);
    widgets::ScanInput::leaveCodesTo(dialog);
    widgets::previewKeys(dialog, [this](const QKeyEvent &key) { return take(key); });
    BarcodeTimer.callOnTimeout(this, [this] {
        if (!m_keys.hasEnded(platform::tick32()))
            return;
        // The burst is copied before the keys are cleared, since it is made from them. Keys that
        // are no burst at all stay collected, as more may follow.
        const std::optional<Burst> burst = isScanned() ? std::optional(collected()) : std::nullopt;
        if (burst || m_keys.isBurst()) // a slower one is dropped
            m_keys.clear();
        if (burst)
            ProcessBarcode(*burst);
    });
}

bool BarcodeEntry::eventFilter(QObject *watched, QEvent *event)
{
    // The filter receives the events of the whole application, but those of other windows are none
    // of its concern.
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
        // A label waiting in the keys is dealt with first, and the shortcut that came with it is
        // then swallowed.
        return finish() == Taken::Label;
    case QEvent::MouseButtonPress:
        return takeBeforeClick(*widget);
    case QEvent::KeyPress:
        // The field is changed only if both tests hold, and the key is then kept from it, or it
        // would undo twice.
        return static_cast<QKeyEvent *>(event)->matches(QKeySequence::Undo) && isForCodes(*widget)
               && undoIn(*textFieldOf(widget));
    default:
        return false;
    }
}

// Whether the click is kept from the control.
bool BarcodeEntry::takeBeforeClick(QWidget &clicked)
{
    const Taken taken = finish();
    if (taken == Taken::Label)
        return true;
    // After a file name has been taken, the focus is set again so that it ends on the clicked
    // control.
    if (taken == Taken::FileName)
        giveKeyboardTo(&clicked);
    if (isForCodes(clicked))
        noteClick(qobject_cast<QLineEdit *>(&clicked)); // or a list's arrow, which leads to a choice
    return false;
}

// Marking what stands there would show that a code replaces it, but one Backspace would clear it.
void BarcodeEntry::noteClick(QLineEdit *field)
{
    // The field, its text and the cleared modified flag are what present() compares later. The
    // click counts until the text changes. Null forgets an earlier click.
    m_clicked = field;
    if (!field)
        return;
    m_clickedText = field->text();
    field->setModified(false);
}

void BarcodeEntry::leaveDialog()
{
    const bool isBurst = isScanned();
    const Burst burst = isBurst ? collected() : Burst();
    // Keys that are not scanned, or belong where they are, are not removed. They are only
    // forgotten once the keyboard has gone.
    if (!isBurst || isTyped(burst)) {
        m_isBehindNotice = isBurst;
        return widgets::onceKeyboardIsAway(m_dialog, [this] {
            m_keys.clear();
            m_isAtOnce = m_isBehindNotice = false;
        });
    }
    // The time is moved ahead by quietMs - slowKeyMs, so a code counts as ended after a shorter
    // pause than the timer would wait for.
    const quint32 soon = platform::tick32() + m_keys.quietMs - m_keys.slowKeyMs;
    const bool hasEnded = m_keys.hasEnded(soon);
    m_keys.clear();
    if (hasEnded)
        ProcessBarcode(burst);
    else // the other half of the code goes elsewhere
        RemoveScannedText(burst);
}

// Whether the key is kept from the control that has the focus.
bool BarcodeEntry::take(const QKeyEvent &key)
{
    // Finishing a code can move the focus. A key meant for this control must then not reach the
    // one that has it next, so the two are compared below.
    const QWidget *receiver = m_dialog.focusWidget();
    if (widgets::isEnterKey(key))
        return takeEnter(key);
    if (key.key() == Qt::Key_Backspace) {
        const qsizetype collected = m_keys.text().size();
        m_keys.takeBack(key);
        // One press goes with the key taken back, so that presses and keys stay in step. If
        // nothing was taken back, none may go.
        if (m_keys.text().size() < collected)
            m_presses.removeLast();
        return false;
    }
    if (isForCorrecting(key.key())) {
        const bool isLabel = finish() == Taken::Label;
        m_keys.clear(); // what is typed next may stand elsewhere
        return isLabel || m_dialog.focusWidget() != receiver;
    }
    // Shift and other keys without text neither end a code nor belong to it.
    if (key.text().isEmpty())
        return false;
    if (key.text().front() < u' ') { // Tab or Escape
        m_isAtOnce = false;
        return finish() == Taken::Label;
    }
    collect(key);
    // A blank within a code would press the focused button. The first key passes, because a person
    // may mean it.
    const bool pressesButton = key.key() == Qt::Key_Space && qobject_cast<const QAbstractButton *>(receiver);
    return (pressesButton && m_keys.text().size() > 1) || m_dialog.focusWidget() != receiver;
}

// That of a scanner would enter the code in the field that it is about to leave.
bool BarcodeEntry::takeEnter(const QKeyEvent &enter)
{
    const auto stamp = quint32(enter.timestamp());
    // The unsigned difference stays right when the clock wraps. With an Enter taken at 5000, one
    // at 5040 is 40 ms behind and is swallowed, one at 5100 is not.
    const bool isLineFeed = m_lastEnter && stamp - *m_lastEnter < lineFeedMs;
    m_isAtOnce = false;
    // The short code is tried only if nothing longer was found. An Enter that ends no code goes on
    // to the control, unless it is such a line feed.
    if (finish() == Taken::Nothing && takeShortCode(enter) == Taken::Nothing)
        return isLineFeed;
    m_lastEnter = stamp;
    return true;
}

BarcodeEntry::Taken BarcodeEntry::takeShortCode(const QKeyEvent &enter)
{
    const Burst burst = collected();
    const std::optional<QString> keys = m_keys.takeShortCode(enter);
    // If 5 letters were collected and the short code has 3, the first 2 were typed before it and
    // stay. A negative difference is raised to 0 on the next line.
    const qsizetype before = keys ? burst.keys.size() - keys->size() : 0;
    Burst code = burst.from(std::max<qsizetype>(before, 0)); // a key may write two letters
    if (keys && keys->size() == code.keys.size())
        code.keys = *keys;
    return keys && !mayEndText(code) ? ProcessBarcode(code) : Taken::Nothing;
}

void BarcodeEntry::collect(const QKeyEvent &key)
{
    // Events without a time of their own get the current tick.
    const quint32 stamp = key.timestamp() ? quint32(key.timestamp()) : platform::tick32();
    const quint32 gap = stamp - std::exchange(m_lastKey, stamp);
    // The earlier keys are finished before this one is added, or two codes would run together.
    if (gap > pauseMs)
        finish();
    // What was typed into another field is no part of this code.
    if (std::exchange(m_focus, m_dialog.focusWidget()) != m_dialog.focusWidget()) {
        // Reached when the focus has changed since the last key.
        m_keys.clear();
        m_isAtOnce = false;
    }
    m_field = textFieldOf(m_focus);
    // The key has not reached the field yet, so this is the state to which a removal returns.
    KeyPress press = present();
    press.gap = gap;
    // Without a field the text is empty, so the size test also keeps the null pointer from being
    // used.
    const bool isSecond = press.text.size() == 1 && m_field->isModified();
    // The press learns whether the one before it was at once, and leaves its own answer for the
    // next.
    press.isBehindText = std::exchange(m_isAtOnce, press.isAtOnce()) || isSecond;
    press.isBehindNotice = std::exchange(m_isBehindNotice, false);
    m_keys.add(key);
    // The key may have begun a new run, whose first press must stand at index 0.
    if (m_keys.isAtFirstKey())
        m_presses.clear();
    m_presses << press;
}

KeyPress BarcodeEntry::present() const
{
    KeyPress press{.procedure = m_procedures.chosen()};
    if (!m_field)
        return press;
    press.text = m_field->text();
    press.marked = m_field->selectionLength();
    // Marked text is replaced from its start, wherever the cursor stands in it.
    press.cursor = press.marked ? m_field->selectionStart() : m_field->cursorPosition();
    press.isClicked = m_field == m_clicked && press.text == m_clickedText && !m_field->isModified();
    press.awaitsNumber = !press.text.isEmpty() || m_field->isModified() || m_commands.numbersBeginEmpty;
    return press;
}

// The keys so far with one press for each letter. In a number field, a number typed before the
// code is split off and only the code is returned.
Burst BarcodeEntry::collected() const
{
    const QString keys = m_keys.text();
    Burst burst{fieldWithFocus(), keys, m_keys.keys().written(),
                m_presses.last(std::min(keys.size(), m_presses.size()))};
    // With three letters and the presses a, b this gives a, a, b. Without any press, default ones
    // fill the burst.
    while (burst.presses.size() < burst.keys.size()) // a key may have more than one letter
        burst.presses.prepend(m_presses.value(0));
    const bool isForNumber = burst.field == Burst::Number || burst.field == Burst::Current;
    Burst typed = burst;
    // Positions found in the written letters hold for the keys only if both have the same length.
    if (burst.written.size() == burst.keys.size())
        typed.keys = burst.written; // a Russian "." has the place of "/"
    const qsizetype before = isForNumber ? numberBeforeCode(typed) : 0;
    if (before == 0)
        return burst;
    Burst code = burst.from(before);
    // By itself it is read as scanned, whatever the slow keys of the number make of the whole.
    const QString scanned = m_keys.textOfLast(m_keys.keys().size() - before);
    // A different length would put the letters out of step with their presses.
    if (scanned.size() == code.keys.size())
        code.keys = scanned;
    return code;
}

Burst::Field BarcodeEntry::fieldWithFocus() const
{
    if (!m_field)
        return Burst::None;
    if (isDateBox(m_focus))
        return Burst::Date;
    const bool isNumber = m_field->inputMethodHints() & (Qt::ImhDigitsOnly | Qt::ImhFormattedNumbersOnly);
    // Fields outside the page count as numbers even without a numeric hint. CrateEdit is told
    // apart because a code behind a current has a test of its own.
    if (isNumber || !m_commands.page->isAncestorOf(m_field))
        return m_field->objectName() == u"CrateEdit" ? Burst::Current : Burst::Number;
    return isForCodes(*m_field) ? Burst::Name : Burst::Text;
}

bool BarcodeEntry::isScanned() const
{
    const Burst burst = collected();
    // Slow keys of a current can spoil the timing of the whole run, so the code behind it is
    // looked for separately.
    if (!m_keys.isBurst())
        return isCodeBehindCurrent(burst);
    // If collected() has split off a number, the rest is a code already. Otherwise the run must
    // also be fast enough for its field.
    return burst.keys != m_keys.text() || m_keys.isBurst(slowestCode(burst));
}

// The longest time per key at which the burst still counts as scanned. In a clicked field, or one
// that holds a number, gaps of up to 60 ms give the limit of 65, while a single gap of 70 gives
// textFieldMs.
quint32 BarcodeEntry::slowestCode(const Burst &burst) const
{
    if (!m_field || labelAtEnd(burst.keys))
        return m_keys.quietMs;
    const bool mayBeSlow = burst.start().isClicked || widgets::typedNumber(burst.start().text);
    return mayBeSlow && m_keys.longestGap() <= steadyMs ? steadyMs : m_keys.textFieldMs;
}

// Ends the run of keys now, without waiting for the timer. If it was not scanned, the keys stay
// collected and Nothing is returned.
BarcodeEntry::Taken BarcodeEntry::finish()
{
    m_procedures.finishSearch();
    if (!isScanned())
        return Taken::Nothing;
    // takeText() empties the keys from which the burst is made, so the burst comes first.
    const Burst burst = collected();
    m_keys.takeText();
    return ProcessBarcode(burst);
}

BarcodeEntry::Taken BarcodeEntry::ProcessBarcode(const Burst &burst)
{
    // A label is a command in whatever field it lands, so it is looked for before the field is
    // considered.
    if (const std::optional<Label> label = labelAtEnd(burst.keys))
        return takeLabel(burst, *label);
    const bool stays = isTyped(burst);
    // What was typed into a number, a date or a list is already in place and needs no correction.
    if (stays && burst.field != Burst::Text && burst.field != Burst::Name)
        return Taken::Nothing;
    const QString shown = withoutDoubles(burst.keys);
    mainWindow().showStatus("Barcode: " + shown);
    if (!stays) {
        // The removal puts back the old text and procedure. Done after use(), it would undo what
        // the code has just set.
        RemoveScannedText(burst);
        Taken taken = Taken::Code;
        guarded(barcodeTimerPlace, [&] { taken = use(platform::trim(shown)); });
        return taken;
    }
    // A new name replaces the old one. One that goes on from the last text, or text in another
    // field, is only corrected where it stands.
    if (burst.field == Burst::Name && !goesOn(burst, m_lastText))
        keepInField(burst);
    else
        widgets::correctBeforeCursor(m_field, burst.written, burst.keys);
    m_lastText = burst.keys;
    return Taken::Code;
}

// What was typed right before it stays.
BarcodeEntry::Taken BarcodeEntry::takeLabel(const Burst &burst, const Label &label)
{
    // With 14 keys and a label of 9, the first 5 came before it. Only the 9 are removed.
    const Burst before = burst.first(burst.keys.size() - label.keys);
    RemoveScannedText(burst.from(before.keys.size()));
    // A single key has no gap to judge by and counts as typed. So do slow keys, and quick ones
    // that belong to the field.
    const bool isTypedBefore = before.keys.size() < 2 || before.averageGap() > m_keys.textFieldMs
                               || (before.isAtOnce() && isTyped(before));
    if (!isTypedBefore && before.keys.size() >= shortestCode)
        ProcessBarcode(before);
    // Where another code came with it, the test may not have its name or procedure yet.
    const bool counts = before.keys.isEmpty() || (m_field && isTypedBefore)
                        || label.code.compare(startLabel, Qt::CaseInsensitive) != 0;
    const QString code = counts ? label.code : platform::trim(burst.keys);
    // Queued: a start may wait to be cancelled, and neither a key nor a timer may wait with it.
    QTimer::singleShot(0, this, [=, this] {
        mainWindow().showStatus("Barcode: " + code);
        guarded(barcodeTimerPlace, [&] { carryOut(code.toUpper()); });
    });
    return Taken::Label;
}

BarcodeEntry::Taken BarcodeEntry::use(const QString &code)
{
    const bool isProcedure = isProcedureLabel(code);
    // While the list is locked, a procedure label changes nothing, and it is not tried as a file
    // name either.
    if (isProcedure && !m_procedures.isLocked())
        m_procedures.choose(code);
    const bool isName = !isProcedure && code.size() >= shortestCode;
    return isName && m_commands.takeFileName(code) ? Taken::FileName : Taken::Code;
}

void BarcodeEntry::carryOut(const QString &label)
{
    // The label arrives in capitals, so plain comparison is enough.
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
    // A list counts by itself and by the line edit within it, so a click on either is recognised.
    return std::ranges::any_of(m_commands.page->codeFields(), [&](QWidget *field) {
        return field == &widget || textFieldOf(field) == &widget;
    });
}

// Whether the keys stay where they went.
bool BarcodeEntry::isTyped(const Burst &burst) const
{
    const QString &keys = burst.keys;
    const QString code = platform::trim(withoutDoubles(keys));
    // These are never meant for a field, wherever the focus is. A text that only looks like a
    // procedure label may still be an amount or a sentence, and goes on to the tests below.
    if (labelAtEnd(keys) || m_procedures.lists(code)
        || (isProcedureLabel(code) && !isAmount(keys) && !isSentence(keys)))
        return false;
    if (m_procedures.isAncestorOf(m_focus))
        return m_procedures.isSought(keys);
    const auto *list = qobject_cast<const QComboBox *>(m_focus);
    // Without a text field, the keys can only be choosing from a list, so one of its entries must
    // begin with them.
    return burst.field == Burst::None ? list && offers(*list, keys) : isMeantForField(burst, m_lastText);
}

// Without the doubled keys, and without the blanks that fill up a short label. Ctrl+Z brings back what stood
// there.
void BarcodeEntry::keepInField(const Burst &burst)
{
    const QString shown = withoutDoubles(burst.keys), code = platform::trim(shown);
    // A blank at the end is kept where more words may follow, but two blanks are taken as filling.
    const bool mayGoOn = (burst.isAtOnce() || code.contains(u' ')) && !shown.endsWith(u"  ");
    // Setting the text clears the field's undo history. Inserting over the marked text is then a
    // single step, which one undo takes back.
    m_field->setText(burst.start().text);
    m_field->selectAll();
    m_field->insert(mayGoOn ? shown : code);
    if (!m_commands.passes()) // the next code takes its place
        m_field->selectAll();
}

void BarcodeEntry::RemoveScannedText(const Burst &burst)
{
    const KeyPress &first = burst.start();
    m_isAtOnce = false;
    if (m_field) {
        m_field->setText(first.text);
        // With nothing marked the length is 0, and this just puts the cursor back.
        m_field->setSelection(first.cursor, first.marked);
    }
    // The keys may have moved the choice in the procedure list. If the earlier one cannot be
    // chosen again, none is, so that the code leaves no procedure behind.
    if (m_procedures.chosen() != first.procedure && !m_procedures.choose(first.procedure))
        m_procedures.chooseNone();
}

} // namespace frontend::start
