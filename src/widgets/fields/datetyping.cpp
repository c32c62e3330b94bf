#include "widgets/fields/datetyping.h"

#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>

namespace widgets {
namespace {

constexpr Qt::KeyboardModifiers commandModifiers = Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;

class WrittenDates final : public QObject
{
public:
    explicit WrittenDates(QDateTimeEdit *field)
        : QObject(field), m_field(*field), m_text(*field->findChild<QLineEdit *>())
    {
        m_field.installEventFilter(this);
        m_text.installEventFilter(this);
    }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress && watched == &m_field)
            return take(*static_cast<QKeyEvent *>(event));
        if (event->type() == QEvent::FocusIn || event->type() == QEvent::MouseButtonPress)
            m_typed.clear();
        return false;
    }

private:
    bool take(const QKeyEvent &key)
    {
        const QString text = key.text();
        if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab)
            leaveParts(key.key() == Qt::Key_Tab && !key.modifiers().testFlag(Qt::ShiftModifier));
        if (key.key() == Qt::Key_Backspace)
            m_typed.chop(1);
        else if (key.modifiers() & commandModifiers || (!text.isEmpty() && !text.front().isPrint())
                 || (key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown))
            m_typed.clear();
        else if (!text.isEmpty())
            return takeText(text);
        return false;
    }

    // The field lets go of the keyboard only behind its last part, or backwards before the first.
    void leaveParts(bool isForwards)
    {
        m_field.setCurrentSectionIndex(isForwards ? m_field.sectionCount() - 1 : 0);
    }

    bool takeText(const QString &text)
    {
        if (m_text.hasSelectedText() && m_text.selectedText() == m_text.text()) {
            m_typed.clear();
            m_field.setSelectedSection(m_field.sectionAt(0));
        }
        if (m_typed.isEmpty())
            m_first = m_field.currentSectionIndex();
        m_typed += text;
        static const QRegularExpression lastSeparator(R"(\W(?!\W))",
                                                      QRegularExpression::UseUnicodePropertiesOption);
        const int part = int(m_typed.count(lastSeparator));
        if (!text.front().isLetterOrNumber()) // by itself the field goes on behind a part that is complete
            return m_field.currentSectionIndex() >= m_first + part;
        return part > 0 && takeDate(part);
    }

    // The parts behind the last one that was typed stay as they are.
    bool takeDate(int part)
    {
        static const QRegularExpression separator(R"(\W+)", QRegularExpression::UseUnicodePropertiesOption);
        const QString rest =
            m_first > 0 ? QString()
                        : m_text.text().section(separator, part + 1, -1, QString::SectionIncludeLeadingSep);
        const QDateTime written = read(m_typed + rest);
        if (!written.isValid())
            return false;
        m_field.setDateTime(written);
        m_field.setSelectedSection(m_field.sectionAt(part));
        return true;
    }

    // What the field doesn't show stays as it is too.
    QDateTime read(const QString &text) const
    {
        const QString format = m_field.displayFormat();
        const QDateTime written = m_field.locale().toDateTime(text, format);
        if (!written.isValid())
            return {};
        QDateTime value = m_field.dateTime();
        if (m_field.displayedSections() & QDateTimeEdit::TimeSections_Mask)
            value.setTime(written.time());
        if (m_field.displayedSections() & QDateTimeEdit::DateSections_Mask) {
            constexpr int century = 100;
            const int centuries =
                format.contains("yyyy") ? 0 : value.date().year() / century - written.date().year() / century;
            value.setDate(written.date().addYears(century * centuries));
        }
        const bool isAllowed = value >= m_field.minimumDateTime() && value <= m_field.maximumDateTime();
        return isAllowed ? value : QDateTime();
    }

    QDateTimeEdit &m_field;
    QLineEdit &m_text;
    QString m_typed;
    int m_first = 0; // the section in which the typing began
};

} // namespace

void takeWrittenDates(QDateTimeEdit *field)
{
    new WrittenDates(field);
}

} // namespace widgets
