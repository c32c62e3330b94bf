/*
 * Tells scanned codes from typed keys, for one window or for the whole program. A ScanInput gets
 * the keys of its window in take, collects them in m_keys and passes a code to hand on Enter, at a
 * key after a pause, or when look finds it complete. The one Guard sees the key presses of all
 * windows, keeps scans from pressing buttons or choosing menu commands, and gives letters to
 * ProgramCodes while somebody hears those. A textBegins handler stands for a window with text
 * fields, whose letters are let through.
 */
#include "widgets/fields/scans/scaninput.h"

#include "platform/time/clock.h"
#include "widgets/fields/scans/keyedfield.h"
#include "widgets/fields/scans/menuletters.h"
#include "widgets/fields/scans/programcodes.h"
#include "widgets/input/keyboardaway.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>

namespace widgets {
namespace {

constexpr quint32 slowKeyMs = 65, quietMs = 100, lookMs = 100;
// Keys may be held up behind other work, and half a code must not pass for a whole one.
constexpr quint32 patientMs = 300;

// A shortcut may carry a character too, but with Ctrl, Alt or Meta held it is no part of a code.
bool isText(const QKeyEvent &key)
{
    return writes(key) && !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

bool takesText(const QObject *control)
{
    return !control->property("readOnly").toBool()
           && (qobject_cast<const QLineEdit *>(control) || qobject_cast<const QAbstractSpinBox *>(control)
               || control->inherits("QPlainTextEdit") || control->inherits("QTextEdit"));
}

// Such a box takes a letter alone for the button that has it underlined.
bool isMessageBox(const QWidget *window)
{
    return qobject_cast<const QMessageBox *>(window);
}

// On a question for Yes or No the kit takes Escape for No. Here it belongs to the scanner.
bool hasNoWayOut(const QWidget *window)
{
    const auto *box = qobject_cast<const QMessageBox *>(window);
    return box && box->escapeButton() && box->standardButton(box->escapeButton()) == QMessageBox::No;
}

// Dynamic properties of a window, set by leaveCodesTo and leaveEnterTo and read by the Guard with
// each key.
constexpr char takesItsCodes[] = "takesItsCodes", takesItsEnter[] = "takesItsEnter";

bool takesScans(const QWidget *window)
{
    // The constructor makes each ScanInput a direct child of its window, so that is where to look.
    return window->findChild<ScanInput *>(QString(), Qt::FindDirectChildrenOnly);
}

// A box may open in the middle of a code or a text, so it hears the keys of all windows.
class Guard final : public QObject
{
public:
    using QObject::QObject;

    void guardAllWindows()
    {
        m_guardsAll = true;
        // Replaces the patient times of message boxes by those of the windows that take scans.
        // What was collected until then is dropped.
        m_keys = ScannerKeys({.slowKeyMs = slowKeyMs, .quietMs = quietMs, .forgetMs = patientMs});
    }

    void tell(QObject *hearer, ScanInput::Lost lost) { m_hearers.emplace_back(hearer, std::move(lost)); }
    void takeEverywhere(QObject *hearer, ScanInput::Codes codes)
    {
        // Puts the new hearer in place of an earlier one: there is one at a time.
        m_codes.emplace(hearer, std::move(codes));
    }

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        // Keys that the program sends itself aren't spontaneous. So the letter that MenuLetters
        // passes on to its menu, or the Escape from KeyedField, isn't counted again here.
        if (event->type() != QEvent::KeyPress || !event->spontaneous() || !receiver->isWidgetType())
            return false;
        auto *control = static_cast<QWidget *>(receiver);
        const QWidget *window = control->window();
        if (control->focusProxy()) // the list under a field that completes what is typed
            control = control->focusProxy();
        const auto &key = *static_cast<QKeyEvent *>(event);
        auto *menu = m_guardsAll || takesCodes() ? qobject_cast<QMenu *>(receiver) : nullptr;
        if (isEnterKey(key))
            return menu ? m_menu.take(*menu, key) : takeEnter(*control, *window, key);
        if (isText(key)) {
            // Has to come before m_codes->take, which asks m_keys about a burst that includes this
            // letter.
            const bool goesOn = addText(key);
            const bool isTaken = takesCodes() && !window->property(takesItsCodes).toBool()
                                 && m_codes->take(*control, key, m_keys);
            // A letter that completed a code goes no further, so it can't choose a menu command or
            // be told as lost.
            return isTaken || (menu ? m_menu.take(*menu, key) : takeText(*control, *window, key, goesOn));
        }
        // Both records follow the correction, but the Backspace itself still reaches its control.
        if (key.key() == Qt::Key_Backspace) {
            m_keys.takeBack(key);
            if (takesCodes())
                m_codes->takeBackspace();
        }
        return menu ? m_menu.take(*menu, key)
                    : key.key() == Qt::Key_Escape && m_guardsAll && hasNoWayOut(window);
    }

private:
    bool takesCodes() const { return m_codes && m_codes->isHeard(); }

    bool isGuarded(const QWidget &window) const
    {
        // Message boxes are guarded as soon as there is a Guard. Other windows are guarded if all
        // are and they take no scans themselves, or if codes are taken everywhere and the window
        // doesn't preview its keys.
        return isMessageBox(&window) || (m_guardsAll && !takesScans(&window))
               || (takesCodes() && !previewsKeys(window));
    }

    bool takeEnter(const QWidget &control, const QWidget &window, const QKeyEvent &enter)
    {
        // Runs whatever becomes of the Enter, as it also clears the keys for the next text.
        const bool isScanned = takeCodeEnd(enter);
        if (takesCodes() && !window.property(takesItsCodes).toBool() && m_codes->takeEnter(enter))
            return !window.property(takesItsEnter).toBool();
        return isScanned && isGuarded(window) && !takesText(&control); // a password may be typed fast
    }

    bool takeText(const QWidget &control, const QWidget &window, const QKeyEvent &letter, bool goesOn)
    {
        if (!isGuarded(window))
            return false;
        // A scan into a text field isn't lost, since its letters arrive there.
        const bool isLost = m_keys.isBurst() && !takesText(&control), isBlank = letter.key() == Qt::Key_Space;
        if (isLost)
            lose(m_keys.text());
        // A message box gets no letter, and a Space only if it doesn't go on from a text, so that
        // a lone Space still presses the button. In other windows just the keys of a lost scan are
        // held back: all of them if all windows are guarded, or else the Spaces.
        return isMessageBox(&window) ? !isBlank || goesOn : isLost && (m_guardsAll || isBlank);
    }

    bool takeCodeEnd(const QKeyEvent &enter)
    {
        m_keys.takeCodeBefore(enter, patientMs); // that one ended without Enter
        // An Enter close behind any text counts as well, even if the keys are no burst: with the
        // last letter at 5000 and the Enter at 5080, 80 < 100.
        const bool isScanned = m_keys.isBurst() || platform::tick32() - m_lastText < quietMs;
        m_keys.clear();
        m_typed = {};
        return isScanned;
    }

    // Whether the key belongs to the text before it.
    bool addText(const QKeyEvent &key)
    {
        constexpr quint32 slowTypistMs = 1000;
        // Asks for the burst before this key is added below. After a scan the text goes on for 300
        // ms, after slow typing for a second.
        const bool goesOn = m_typed.take(key, m_keys.isBurst() ? patientMs : slowTypistMs);
        if (m_guardsAll)
            m_keys.takeCodeBefore(key, quietMs); // as the windows that take scans do
        m_keys.add(key);
        m_lastText = platform::tick32();
        return goesOn;
    }

    void lose(const QString &code)
    {
        std::erase_if(m_hearers, [](const auto &each) { return !each.first; });
        // Goes through a copy, as a hearer may add another one while it is called.
        for (const auto &[hearer, lost] : std::vector(m_hearers))
            lost(code);
    }

    bool m_guardsAll = false;
    std::optional<ProgramCodes> m_codes;
    MenuLetters m_menu{this};
    std::vector<std::pair<QPointer<QObject>, ScanInput::Lost>> m_hearers;
    ScannerKeys m_keys{{.forgetMs = patientMs}}; // as slow as the program's own windows take them
    ScannedKeys m_typed;
    // By the program's clock when the letter was handled, not by the key's own stamp.
    quint32 m_lastText = 0;
};

Guard &guard()
{
    // Belongs to the application and goes with it; the pointer is null then, and the next call
    // makes a new one.
    static QPointer<Guard> instance;
    if (!instance) {
        instance = new Guard(qApp);
        previewKeysFirst(instance);
    }
    return *instance;
}

} // namespace

ScanInput::ScanInput(QWidget &window, quint32 forgetMs, Handlers handlers)
    : QObject(&window),
      m_handlers(std::move(handlers)),
      m_keys({.slowKeyMs = slowKeyMs,
              .quietMs = m_handlers.textBegins ? quietMs : patientMs,
              .forgetMs = forgetMs,
              .pauseMs = patientMs},
             {.isLabel = m_handlers.isLabel ? m_handlers.isLabel : m_handlers.isCode,
              .namesAreTyped = bool(m_handlers.textBegins)})
{
    constexpr std::chrono::milliseconds interval(lookMs);
    window.installEventFilter(this);
    previewKeys(window, [this](const QKeyEvent &key) { return take(key); });
    m_timer.callOnTimeout(this, &ScanInput::look);
    m_timer.start(interval);
}

void ScanInput::awaitPause()
{
    m_awaitsPause = true;
    // Counts as if a key had come just now, so that at least one whole pause has to pass.
    m_noisyUntil = platform::tick32();
}

void ScanInput::look()
{
    const quint32 now = platform::tick32();
    // Looks are due every 100 ms. After more than 200 the program was busy, and keys may still
    // wait behind this timer, so neither a pause nor the end of a code can be told from it.
    const bool wasHeldUp = now - std::exchange(m_lastLook, now) > 2 * lookMs; // and so were keys
    if (m_awaitsPause) {
        // An inactive window sees no keys, so silence there proves no pause.
        if (wasHeldUp || !static_cast<QWidget *>(parent())->isActiveWindow())
            m_noisyUntil = now;
        // With the last key at 1000, a look at 1300 still waits and one at 1400 ends it.
        m_awaitsPause = now - m_noisyUntil <= patientMs;
    } else if (!wasHeldUp) {
        // Has to be read before the code is taken from the keys, to find the same letters in the
        // field.
        const QString written = m_keys.keys().written();
        if (const std::optional<QString> code = m_keys.takeCode(averageGap())) {
            correctField(written, *code);
            hand(*code, m_beforeCode);
        }
    }
}

void ScanInput::guardMessageBoxes(QObject *hearer, Lost lost)
{
    // Making the Guard is enough to guard the boxes. A hearer is needed just to learn what was
    // lost.
    Guard &only = guard();
    if (lost)
        only.tell(hearer, std::move(lost));
}

void ScanInput::guardAllWindows()
{
    guard().guardAllWindows();
}

void ScanInput::takeEverywhere(QObject *hearer, Codes codes)
{
    guard().takeEverywhere(hearer, std::move(codes));
}

void ScanInput::leaveCodesTo(QWidget &window)
{
    // Has to be a top-level window: the Guard reads the property from the window() of the control.
    window.setProperty(takesItsCodes, true);
}

void ScanInput::leaveEnterTo(QWidget &window)
{
    window.setProperty(takesItsEnter, true);
}

bool ScanInput::eventFilter(QObject *, QEvent *event)
{
    const bool isLeft = event->type() == QEvent::WindowDeactivate;
    // The other half of a code goes elsewhere, but who types comes back.
    if (event->type() == QEvent::Hide || (isLeft && m_keys.isBurst(averageGap())))
        clear();
    else if (isLeft)
        onceKeyboardIsAway(static_cast<QWidget &>(*parent()), [this] { clear(); });
    return false;
}

void ScanInput::clear()
{
    m_keys.clear();
    m_handlers.collected({});
}

bool ScanInput::take(const QKeyEvent &key)
{
    if (m_awaitsPause) {
        // Each key, even Enter or Escape, is kept back and starts the pause anew.
        m_noisyUntil = platform::tick32();
        return true;
    }
    if (isEnterKey(key))
        return takeEnter(key);
    if (key.key() == Qt::Key_Escape)
        clear();
    if (key.key() == Qt::Key_Backspace) {
        // A code that ended before this Backspace has to go out whole, or the key would take its
        // last letter.
        if (!m_handlers.textBegins)
            handCodeBefore(key);
        m_keys.takeBack(key);
    }
    const bool isTaken = isText(key) && takeText(key);
    m_handlers.collected(m_keys.text());
    return isTaken;
}

bool ScanInput::takeText(const QKeyEvent &key)
{
    if (m_handlers.textBegins) {
        // m_beforeCode is renewed whenever add returns true, m_beforeText just at the first key of
        // the whole text. takeEnter can so undo a scan alone, or all that was typed by hand.
        if (m_keys.add(key))
            m_beforeCode = m_handlers.textBegins();
        if (m_keys.isAtFirstKey())
            m_beforeText = m_beforeCode;
        // The field gets its letters while they are collected, and a code is taken out afterwards.
        return false;
    }
    handCodeBefore(key);
    m_keys.add(key);
    // With nothing collected before it, a Space is left to the focused button and must not begin a
    // code. Within a text it is kept like other letters.
    const bool pressesButton = m_keys.isAtFirstKey() && key.key() == Qt::Key_Space;
    if (pressesButton)
        m_keys.clear();
    return !pressesButton;
}

void ScanInput::handCodeBefore(const QKeyEvent &key)
{
    // After a pause of quietMs this key belongs to the next code, so the collected one is handed
    // over before the key is added.
    if (const std::optional<QString> code = m_keys.takeCodeBefore(key, quietMs))
        hand(*code);
}

quint32 ScanInput::averageGap() const
{
    // Has to fit the window: look, takeEnter and eventFilter all judge a burst by it.
    return m_handlers.textBegins ? m_keys.textFieldMs : slowKeyMs;
}

bool ScanInput::takeEnter(const QKeyEvent &enter)
{
    const QString written = m_keys.keys().written();
    const std::optional<QString> shortCode = m_takesShortCodes ? m_keys.takeShortCode(enter) : std::nullopt;
    // Has to be asked before takeText below takes the keys away.
    const bool isScanned = shortCode || m_keys.isBurst(averageGap());
    const QString text = shortCode ? *shortCode : m_keys.takeText();
    // Typed text counts just if isCode accepts it, which isn't asked about a scan.
    if (!text.isEmpty() && (isScanned || m_handlers.isCode(text))) {
        correctField(written.right(text.size()), text); // others may have been typed before a short code
        // A scan goes back to the state before its own first key, typed text to the one before the
        // whole text.
        hand(text, isScanned ? m_beforeCode : m_beforeText);
        return true;
    }
    // The line feed behind an Enter.
    return !m_handlers.textBegins || platform::tick32() - m_lastCode < quietMs;
}

void ScanInput::correctField(const QString &written, const QString &scanned) const
{
    if (m_handlers.textBegins)
        correctBeforeCursor(static_cast<QWidget *>(parent())->focusWidget(), written, scanned);
}

// Queued: a handler may open a dialog and wait in it, and neither a key nor a timer may wait with it.
void ScanInput::hand(const QString &code, const std::function<void()> &takeOut)
{
    // Set at once and not in the queued call, since the line feed may come before that runs.
    m_lastCode = platform::tick32();
    m_handlers.collected({});
    QMetaObject::invokeMethod(
        this,
        [this, code, takeOut] {
            // Set as the handler's turn comes: a second code may be handed over while the first
            // still waits, and each needs its own.
            m_takeOut = takeOut;
            m_handlers.scanned(code);
        },
        Qt::QueuedConnection);
}

} // namespace widgets
