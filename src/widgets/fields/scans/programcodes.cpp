/*
 * Looks after each letter whether the last ones end in a code. take records the letter in m_text
 * and the field's state in m_field, then searches what was written and what the places of the keys
 * say. For a code it queues the call to the hearer and takes the letters out of the field, and
 * m_lastKey lets the Spaces and the Enter behind it be kept back too. Fast text without a code
 * waits in m_unread until a new text, an Enter or the timer gives it up.
 */
#include "widgets/fields/scans/programcodes.h"

#include "platform/time/clock.h"

#include <QKeyEvent>

namespace widgets {
namespace {

constexpr qsizetype mostLetters = 100;
constexpr quint32 typistsEnterMs = 1000;

quint32 stampOf(const QKeyEvent &key)
{
    return key.timestamp() ? quint32(key.timestamp()) : platform::tick32();
}

// Of a text whose end was sent by a scanner that types each letter twice.
QString singleEndOf(const QString &text)
{
    QString end;
    // Goes back in pairs until two letters differ: "xAABB" gives "AB".
    for (qsizetype at = text.size(); at >= 2 && text[at - 1] == text[at - 2]; at -= 2)
        end.prepend(text[at - 1]);
    return end;
}

} // namespace

ProgramCodes::ProgramCodes(QObject *hearer, ScanInput::Codes codes)
    : m_hearer(hearer), m_codes(std::move(codes))
{
    m_unreadEnds.setSingleShot(true);
    m_unreadEnds.setInterval(int(ScannerTimes().quietMs));
    m_unreadEnds.callOnTimeout([this] { giveUp(); });
}

std::optional<ProgramCodes::Found> ProgramCodes::codeAtEnd(const KeyedText &text,
                                                           const QRegularExpression &ending)
{
    const auto find = [&](const QString &read) -> std::optional<Found> {
        if (const auto found = ending.match(read); found.hasMatch())
            return Found{found.captured(), found.capturedLength()};
        // Each letter took two keys, so "AB" counts as four to take out.
        if (const auto found = ending.match(singleEndOf(read)); found.hasMatch())
            return Found{found.captured(), 2 * found.capturedLength()};
        return std::nullopt;
    };
    if (const auto found = find(text.written()))
        return found;
    const auto found = find(text.placed());
    // Latin keyboards differ from the US one as well, so the places count only if these keys wrote
    // other letters.
    return found && text.last(found->keys).hasOtherLetters() ? found : std::nullopt;
}

void ProgramCodes::takeBackspace()
{
    m_text.takeBack();
    m_field.takeBack();
}

bool ProgramCodes::take(QWidget &control, const QKeyEvent &letter, const ScannerKeys &keys)
{
    if (letter.key() == Qt::Key_Space && takeKeyBehindCode(letter)) // short labels are filled up
        return true;
    if (keys.isAtFirstKey())
        giveUp();
    const bool isScanned = keys.isBurst();
    m_lastKey.reset();
    m_field.note(control);
    m_text.add(KeyedText::Key(letter));
    m_text = m_text.last(mostLetters);
    const std::optional<Found> typed = codeAtEnd(m_text, m_codes.typed);
    // If the last 3 keys of a typed code of 8 came fast, the burst has 3 < 8 keys and the code
    // still counts as typed.
    const bool isTyped = // its end may come as fast as from a scanner
        typed && (!isScanned || keys.keys().size() < typed->keys);
    const bool counts = isScanned || isTyped;
    const std::optional<Found> found =
        isTyped ? typed : codeAtEnd(isScanned && m_codes.isWhole ? keys.keys() : m_text, m_codes.ending);
    m_unread = !found && keys.isBurst(keys.textFieldMs) ? keys.text() : QString();
    m_unread.isEmpty() ? m_unreadEnds.stop() : m_unreadEnds.start();
    if (!found)
        return false;
    // The letters of this code can't become part of the next one.
    m_text.clear();
    // Queued: whoever hears it may open a dialog and wait in it.
    QMetaObject::invokeMethod(
        m_hearer,
        [codes = m_codes, code = found->code, counts, window = QPointer(control.window())] {
            counts ? codes.scanned(code, window) : codes.unread(code);
        },
        Qt::QueuedConnection);
    if (!counts)
        return false;
    m_lastKey = stampOf(letter);
    m_enterMs = isTyped ? typistsEnterMs : ScannerTimes().quietMs;
    // The state before this letter is noted, but the field hasn't got the letter yet. If nothing
    // can be put back, the letter goes on to its control.
    return m_field.takeOut(found->keys);
}

// Some scanners take their time with the Enter.
bool ProgramCodes::takeKeyBehindCode(const QKeyEvent &key)
{
    const quint32 stamp = stampOf(key);
    if (!m_lastKey || stamp - *m_lastKey > m_enterMs)
        return false;
    // Counting anew from each key lets several Spaces, the Enter and its line feed follow one
    // another.
    m_lastKey = stamp;
    return true;
}

bool ProgramCodes::takeEnter(const QKeyEvent &enter)
{
    giveUp();
    return takeKeyBehindCode(enter);
}

void ProgramCodes::giveUp()
{
    m_unreadEnds.stop();
    // The timer can fire after the hearer has gone, hence the check.
    if (const QString text = std::exchange(m_unread, {}); !text.isEmpty() && m_hearer)
        QMetaObject::invokeMethod(
            m_hearer, [codes = m_codes, text] { codes.unread(text); }, Qt::QueuedConnection);
}

} // namespace widgets
