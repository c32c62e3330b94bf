#pragma once

#include "testing/windows/windows.h"

#include <QComboBox>

namespace test {

// Chooses the entry as an operator does; it has to be there.
inline void pick(QComboBox &list, const QString &entry)
{
    ASSERT_TRUE(list.isEnabled() && list.findText(entry) >= 0) << entry.toStdString();
    list.setCurrentText(entry);
    Q_EMIT list.activated(list.currentIndex());
}

inline void pick(const QWidget &window, const QString &list, const QString &entry)
{
    pick(child<QComboBox>(window, list), entry);
}

} // namespace test
