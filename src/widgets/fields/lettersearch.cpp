/*
 * Turns keys typed over a list into the row to mark. Each key goes first to add(), which extends
 * or shortens the collected text and decides whether a pause has ended it, and then to rowFrom(),
 * which looks that text up among the entries. For an open list an event filter makes both calls
 * and moves the mark; it drops the text when the list is shown, gets the focus, or has its mark
 * moved by other means than typing.
 */
#include "widgets/fields/lettersearch.h"

#include "platform/time/clock.h"

#include <QAbstractItemView>
#include <QKeyEvent>

namespace widgets {
namespace {

constexpr quint32 pauseMs = 1000;

// A number leads only to itself: 1 is not 10.
bool leadsTo(const QString &text, const QString &entry)
{
    // The text must not be empty, since its last character is read. "1" leads to "1 mm" but not to
    // "10", where another digit follows.
    const QString name = entry.simplified();
    return name.startsWith(text, Qt::CaseInsensitive)
           && !(text.back().isDigit() && text.size() < name.size() && name[text.size()].isDigit());
}

bool isWholeName(const QString &text, const QString &entry)
{
    constexpr qsizetype extension = 4;
    const QString name = entry.simplified(), typed = text.trimmed();
    // An ending of a dot and three characters may be left out: "part" is the whole name of
    // "part.txt", as 8 is 4 + 4 and a dot stands at index 4.
    const bool isFile = name.size() == typed.size() + extension && name[typed.size()] == u'.';
    return (isFile || name.size() == typed.size()) && name.startsWith(typed, Qt::CaseInsensitive);
}

// Goes round once, so a start just behind the last entry begins at the top: with 3 entries, start
// 3 looks at 0, 1, 2. An empty list gives -1 before anything is divided by its size.
int findFrom(int start, const QStringList &entries, const std::function<bool(const QString &)> &matches)
{
    const auto count = int(entries.size());
    for (int step = 0; step < count; ++step) {
        if (matches(entries[(start + step) % count]))
            return (start + step) % count;
    }
    return -1;
}

// A whole name wins over an earlier entry that only begins so: "AB" leads to the second of "ABC",
// "AB".
int rowOf(const QString &name, const QStringList &entries)
{
    const int whole = findFrom(0, entries, [&](const QString &entry) { return isWholeName(name, entry); });
    return whole >= 0 ? whole
                      : findFrom(0, entries, [&](const QString &entry) { return leadsTo(name, entry); });
}

// "=>" is meant for ">=".
QString soughtText(const QString &typed)
{
    const bool isTurned = typed.startsWith(u"=>") || typed.startsWith(u"=<");
    return isTurned ? typed[1] + QString(u'=') + typed.sliced(2) : typed;
}

// Which leads on.
bool isLetterTypedAgain(const QString &typed)
{
    return typed.size() > 1 && !typed.front().isDigit()
           && typed.count(typed.front(), Qt::CaseInsensitive) == typed.size();
}

// The view owns this filter. Shared letters are held by reference and must live as long as the
// filter gets events.
class OpenListSearch final : public QObject
{
public:
    OpenListSearch(QAbstractItemView &view, LetterSearch *shared, std::function<void(QChar)> missed)
        : QObject(&view), m_view(view), m_missed(std::move(missed)), m_letters(shared ? *shared : m_own)
    {
        view.installEventFilter(this);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::FocusIn || event->type() == QEvent::Show)
            m_letters.clear();
        return event->type() == QEvent::KeyPress && take(*static_cast<QKeyEvent *>(event));
    }

private:
    bool take(const QKeyEvent &key)
    {
        const QStringList entries = firstColumn();
        const QModelIndex current = m_view.currentIndex();
        const int marked = m_view.selectionModel()->isSelected(current) ? current.row() : -1;
        // Somebody has moved the mark by mouse or arrow keys, so the old text no longer belongs to
        // it.
        if (marked != m_typed)
            m_letters.clear();
        if (!m_letters.add(key, entries))
            return false;
        const int row = m_typed = m_letters.rowFrom(marked, entries);
        if (row < 0)
            m_view.selectionModel()->clear();
        else if (row != marked)
            m_view.setCurrentIndex(m_view.model()->index(row, 0, m_view.rootIndex()));
        if (!m_letters.fits() && m_letters.text().size() == 1 && m_missed)
            m_missed(m_letters.text().front());
        return true;
    }

    QStringList firstColumn() const
    {
        const QAbstractItemModel &model = *m_view.model();
        QStringList texts;
        for (int row = 0; row < model.rowCount(m_view.rootIndex()); ++row)
            texts << model.index(row, 0, m_view.rootIndex()).data().toString();
        return texts;
    }

    QAbstractItemView &m_view;
    const std::function<void(QChar)> m_missed;
    LetterSearch m_own;
    LetterSearch &m_letters;
    int m_typed = -1; // the row that typing has led to
};

} // namespace

bool LetterSearch::add(const QKeyEvent &key, const QStringList &entries)
{
    if (key.key() == Qt::Key_Backspace) {
        m_tookBack = !m_text.isEmpty();
        m_text.chop(1);
        return m_tookBack;
    }
    const QString typed = key.text();
    if (typed.isEmpty() || !typed.front().isPrint()
        || key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
        return false;
    // The unsigned difference stays right when the clock wraps: from 4294967290 to 10 it is 16 ms.
    const quint32 now = key.timestamp() ? quint32(key.timestamp()) : platform::tick32();
    if (now - std::exchange(m_lastKey, now) > pauseMs && beginsAnew(typed, entries))
        clear();
    // Entries are compared with single blanks, so a second one in a row is taken but not added. A
    // leading one is refused and keeps its usual effect.
    if (typed == u" " && (m_text.isEmpty() || m_text.endsWith(u' ')))
        return !m_text.isEmpty();
    m_text += typed;
    m_keys.add(key);
    m_tookBack = false;
    return true;
}

bool LetterSearch::beginsAnew(const QString &typed, const QStringList &entries) const
{
    // In a cell "a", a pause and "b" begin anew unless an entry begins with "ab"; "a" and "a" stay
    // together, to lead on.
    const bool isSingleLetter = m_text.size() == 1 && !m_text.front().isDigit();
    const bool mayBegin = m_place == List || (isSingleLetter && !isLetterTypedAgain(m_text + typed));
    const QString longer = soughtText(m_text + typed);
    return mayBegin && std::ranges::none_of(entries, [&](const QString &entry) {
               return entry.simplified().startsWith(longer, Qt::CaseInsensitive);
           });
}

int LetterSearch::rowFrom(int marked, const QStringList &entries)
{
    m_fits = true;
    if (m_text.isEmpty())
        return marked;
    const bool isRepeated = isLetterTypedAgain(m_text);
    if (m_text.size() > 1) {
        const int row = rowOf(soughtText(m_text), entries);
        m_fits = row >= 0;
        if (m_fits || !isRepeated)
            return row;
        // "aa" was sought as a name first. Cut back to "a", it now steps to the next entry with
        // that letter, and one more "a" makes "aa" again.
        m_text.truncate(1);
    }
    const auto leads = [&](const QString &entry) { return leadsTo(m_text, entry); };
    const bool goesOn =
        (m_place == List || isRepeated) && marked >= 0 && marked < entries.size() && leads(entries[marked]);
    // With "a" typed in a list and row 2 beginning so, the search starts at row 3. After a
    // Backspace it starts at row 2 itself, so the mark stays.
    const int row = findFrom(goesOn ? marked + int(!m_tookBack) : 0, entries, leads);
    m_fits = row >= 0;
    return m_fits ? row : marked;
}

void LetterSearch::clear()
{
    m_text.clear();
    m_keys.clear();
    m_fits = true;
}

void searchByTyping(QAbstractItemView &view, std::function<void(QChar)> missed)
{
    new OpenListSearch(view, nullptr, std::move(missed));
}

void searchByTyping(QAbstractItemView &view, LetterSearch &letters)
{
    new OpenListSearch(view, &letters, {});
}

} // namespace widgets
