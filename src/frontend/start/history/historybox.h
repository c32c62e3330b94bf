#pragma once

#include <QComboBox>

namespace frontend::start {

enum class HistoryOrder { Appended, Alphabetical, ByValue };

// A field that offers what was entered before. It never completes or otherwise changes what is typed.
class HistoryBox : public QComboBox
{
public:
    HistoryBox(const QString &name, HistoryOrder order);

    QStringList entries() const;
    // Empties the field. A list that goes by value stays as it is given until the field is left.
    void setEntries(QStringList entries);

    // For when the field is left.
    void AddToHistory();

private:
    void offer(const QStringList &entries, const QString &text);

    HistoryOrder m_order;
};

} // namespace frontend::start
