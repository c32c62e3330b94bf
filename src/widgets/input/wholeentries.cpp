#include "widgets/input/wholeentries.h"

#include "platform/oneof.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>

namespace widgets {
namespace {

constexpr char takesWholeEntries[] = "takesWholeEntries";

// Hands press two neighbouring keys 40 to 60 ms apart.
constexpr quint64 atOnceMs = 30, pauseMs = 300;

// People press Shift and its letter almost together.
bool isPartOfNext(const QKeyEvent &key)
{
    return platform::isOneOf(key.key(), Qt::Key_Shift, Qt::Key_Control, Qt::Key_Alt, Qt::Key_AltGr);
}

class EntryGuard final : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto &key = static_cast<const QKeyEvent &>(*event);
        if (receiver->isWindowType()) {
            // What the program hands on from one window to another has been counted.
            const bool isCounted = !event->spontaneous() && key.timestamp() == m_lastStamp;
            if (!isCounted && !isPartOfNext(key))
                m_gap = key.timestamp() - std::exchange(m_lastStamp, key.timestamp());
            return false;
        }
        auto *field = qobject_cast<QLineEdit *>(receiver);
        return field && field->property(takesWholeEntries).toBool() && key.timestamp() == m_lastStamp
               && noteWhetherRest(*field);
    }

private:
    enum class Entry { Begun, Whole, Rest };

    bool noteWhetherRest(QLineEdit &field)
    {
        const bool isAtOnce = m_gap < atOnceMs, isFirst = m_field != &field;
        if (isFirst) {
            m_field = &field;
            m_proposal = field.text();
        }
        if (m_gap >= pauseMs)
            m_entry = Entry::Whole;
        else if (isFirst)
            m_entry = isAtOnce ? Entry::Rest : Entry::Begun;
        else if (m_entry == Entry::Begun && isAtOnce)
            takeBack();
        else if (m_entry == Entry::Begun)
            m_entry = Entry::Whole;
        return m_entry == Entry::Rest;
    }

    // More keys were lost than one, so that this one came late.
    void takeBack()
    {
        m_entry = Entry::Rest;
        m_field->setText(m_proposal);
        m_field->selectAll();
    }

    quint64 m_lastStamp = 0, m_gap = pauseMs; // by the window system's clock
    QPointer<QLineEdit> m_field;              // where the last key went that counts here
    QString m_proposal;
    Entry m_entry = Entry::Whole;
};

} // namespace

void takeWholeEntries(QLineEdit &field)
{
    field.setProperty(takesWholeEntries, true);
}

void guardWholeEntries()
{
    qApp->installEventFilter(new EntryGuard(qApp));
}

} // namespace widgets
