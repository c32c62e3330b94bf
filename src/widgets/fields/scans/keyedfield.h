#pragma once

#include <QPointer>
#include <QVariant>
#include <QWidget>

#include <deque>

namespace widgets {

// The field that keys go into, with what stood there before each of the last ones: a code that was scanned
// into it can be taken out again.
class KeyedField
{
public:
    // Call it before the key reaches the control.
    void note(QWidget &control);
    void takeBack() // the last key, by Backspace
    {
        if (!m_before.empty())
            m_before.pop_back();
    }
    // As it was before the last `keys`, also what was marked in it. False where they go into no field.
    bool takeOut(qsizetype keys);

private:
    struct State {
        QVariant value;
        int cursor = 0; // or where the marked letters begin
        int marked = 0;
    };

    QPointer<QWidget> m_field;
    const char *m_property = nullptr; // that holds its text, or its choice
    bool m_isOpenedCell = false;      // of a table, by the key before those noted
    std::deque<State> m_before;
};

// Where a text that came as other letters stays in the field, it becomes what was scanned.
void correctBeforeCursor(QWidget *field, const QString &written, const QString &scanned);

} // namespace widgets
