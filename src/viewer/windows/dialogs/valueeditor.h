#pragma once

#include <QStackedWidget>

class QComboBox;
class QLineEdit;

namespace viewer {

// The value of a filter's or a search's condition: a text, a time or a mode, as the field asks.
class ValueEditor : public QStackedWidget
{
    Q_OBJECT

public:
    ValueEditor(const QString &textName, const QString &timeName, QComboBox *modes);

    void setField(int field);
    // Of the editor that is shown. Empty if that holds no time where one is asked.
    QString value() const;
    const char *complaint() const;       // of such a text; null if there is none
    void setValue(const QString &value); // into all three; what is no time leaves that one empty

private:
    QLineEdit *m_text, *m_time;
    QComboBox *m_modes;
};

} // namespace viewer
