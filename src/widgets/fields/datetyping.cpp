#include "widgets/fields/datetyping.h"

#include "platform/notices.h"
#include "widgets/fields/typeddate.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QSignalBlocker>

namespace widgets {
namespace {

constexpr Qt::KeyboardModifiers commandModifiers = Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;

void tellOfUnread(const QString &typed, const QDateTimeEdit &field)
{
    // Never destroyed: the field may go, and its window start a test, before anybody has read it.
    static auto *notices = new platform::Notices;
    const bool isTime = !(field.displayedSections() & QDateTimeEdit::DateSections_Mask);
    const QString sentence = QString("\"%1\" can't be read as a %2, so %3 stays.")
                                 .arg(typed, isTime ? "time" : "date", field.text());
    notices->tell([sentence, stands = field.dateTime(), field = QPointer(&field)] {
        return field && field->dateTime() != stands ? QString() : sentence;
    });
}

// By itself the field reads each part as it is typed. Here all that is typed is read anew with each key.
class DateTyping final : public QObject
{
public:
    explicit DateTyping(QDateTimeEdit *field)
        : QObject(field), m_field(*field), m_text(*field->findChild<QLineEdit *>())
    {
        m_field.installEventFilter(this);
        m_text.installEventFilter(this);
        m_text.setValidator(nullptr); // it would refuse what isn't a date yet
        disconnect(&m_text, &QLineEdit::textChanged, &m_field, nullptr); // and this correct it
        connect(&m_text, &QLineEdit::textEdited, this, &DateTyping::takeWhole);
        connect(&m_text, &QLineEdit::textChanged, this, &DateTyping::takeBack);
    }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        const bool isOfField = watched == &m_field && !m_field.isReadOnly();
        switch (event->type()) {
        case QEvent::KeyPress:
            return isOfField && take(*static_cast<QKeyEvent *>(event));
        case QEvent::InputMethod: // which brings accents, too
            return isOfField && takeText(static_cast<QInputMethodEvent *>(event)->commitString());
        case QEvent::FocusIn:
            return isOfField && enterForwards(static_cast<QFocusEvent *>(event)->reason());
        case QEvent::FocusOut:
        case QEvent::MouseButtonPress:
        case QEvent::Wheel:
            finish();
            return false;
        default:
            return false;
        }
    }

private:
    // Whether the key is kept from the field.
    bool take(const QKeyEvent &key)
    {
        if (key.matches(QKeySequence::Paste))
            return takeText(QGuiApplication::clipboard()->text().trimmed());
        if (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) // for the next one
            return false;
        if (key.modifiers() & commandModifiers) {
            finish();
            return false;
        }
        if (!key.text().isEmpty() && key.text().front().isPrint())
            return takeText(key.text());
        switch (key.key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return !finish(); // or it might start a test with another date
        case Qt::Key_Backspace:
            return takeBackspace();
        case Qt::Key_Delete:
            return isTyping() || markPart(0);
        case Qt::Key_Right:
            return isTyping() ? takeText(" ") : markPart(1);
        case Qt::Key_Left:
            finish();
            return markPart(-1);
        case Qt::Key_Tab:
        case Qt::Key_Backtab:
            finish();
            leave(key.key() == Qt::Key_Tab && !key.modifiers().testFlag(Qt::ShiftModifier));
            return false;
        case Qt::Key_Escape:
            forget();
            return false;
        default:
            if (key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown)
                finish();
            return false;
        }
    }

    // Others may have set the field since.
    bool isTyping() const { return !m_typed.isEmpty() && m_text.text() == m_shown; }

    void begin()
    {
        const QString marked = m_text.selectedText();
        if (marked == m_text.text())
            m_field.setCurrentSectionIndex(0);
        m_before = {.value = m_field.dateTime(),
                    .format = m_field.displayFormat(),
                    .parts = {},
                    .part = m_field.currentSection(),
                    .isPartMarked = !marked.isEmpty() && marked != m_text.text(),
                    .locale = m_field.locale()};
        for (int part = 0; part < m_field.sectionCount(); ++part)
            m_before.parts << m_field.sectionAt(part);
        m_untyped = m_text.text();
        m_typed.clear();
    }

    bool takeText(const QString &text)
    {
        if (text.isEmpty())
            return true;
        if (!isTyping())
            begin();
        if (m_typed.isEmpty() && !text.front().isLetterOrNumber())
            return markPart(1);
        m_typed += text;
        show();
        return true;
    }

    bool takeBackspace()
    {
        if (!isTyping()) {
            const bool isMarked = m_text.hasSelectedText();
            begin();
            markPart(0);
            if (isMarked) // what is typed next takes its place
                return true;
            m_typed = m_text.selectedText();
        }
        m_typed.chop(1);
        show();
        return true;
    }

    // Cut or pasted into by the menu.
    void takeWhole(const QString &text)
    {
        begin();
        m_untyped.clear(); // the text is already the new one
        m_typed = text;
        show();
    }

    // A scanned code is taken out again, maybe only when the keyboard has left, but not what was typed before
    // it.
    void takeBack()
    {
        const QString before = m_text.text();
        if (before == m_untyped) { // which the code's first digit may show as well
            m_typed.clear();
            m_field.setDateTime(m_before.value);
        }
        while (!m_typed.isEmpty() && m_shown != before) {
            m_typed.chop(1);
            show();
        }
    }

    void show()
    {
        const std::optional<TypedDate> read = readTypedDate(m_typed, m_before);
        m_isRead =
            read && read->value >= m_field.minimumDateTime() && read->value <= m_field.maximumDateTime();
        m_field.setDateTime(m_isRead ? read->value : m_before.value);
        m_field.setSelectedSection(m_isRead ? read->part : m_before.part);
        if (!m_isRead)
            showUnread();
        m_shown = m_text.text();
    }

    void showUnread()
    {
        const QSignalBlocker silent(m_text);
        const bool isPart = std::ranges::all_of(m_typed, [](QChar c) { return c.isLetterOrNumber(); });
        if (!isPart)
            m_text.selectAll();
        m_text.insert(m_typed);
    }

    // Whether what was typed could be read, or there was nothing.
    bool finish()
    {
        const QString typed = m_text.text();
        const bool isUnread = isTyping() && !m_isRead;
        forget();
        if (isUnread)
            tellOfUnread(typed, m_field);
        return !isUnread;
    }

    void forget()
    {
        if (isTyping() && !m_isRead) {
            m_field.setDateTime(m_before.value);
            m_field.setSelectedSection(m_before.part);
        }
        m_typed.clear();
    }

    bool markPart(int step)
    {
        const int part = std::clamp(m_field.currentSectionIndex() + step, 0, m_field.sectionCount() - 1);
        m_field.setCurrentSectionIndex(part);
        m_field.setSelectedSection(m_field.sectionAt(part));
        return true;
    }

    // Tab goes on to another field only from the last part, or backwards from the first.
    void leave(bool isForwards)
    {
        m_field.setCurrentSectionIndex(isForwards ? m_field.sectionCount() - 1 : 0);
    }

    // Else the last part would be marked, and a day alone become the year.
    bool enterForwards(Qt::FocusReason reason)
    {
        if (reason != Qt::BacktabFocusReason)
            return false;
        QFocusEvent forwards(QEvent::FocusIn, Qt::TabFocusReason);
        QCoreApplication::sendEvent(&m_field, &forwards);
        return true;
    }

    QDateTimeEdit &m_field;
    QLineEdit &m_text;
    ShownDate m_before;
    QString m_untyped; // as it was shown
    QString m_typed;   // since then
    QString m_shown;   // for it
    bool m_isRead = false;
};

} // namespace

void takeWrittenDates(QDateTimeEdit *field)
{
    new DateTyping(field);
}

} // namespace widgets
