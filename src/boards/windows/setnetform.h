#pragma once

#include "widgets/windows/dialog.h"

#include <array>

class QLineEdit;
class QTableView;

namespace boards {

// The choice of the adapter for raw Ethernet, which System.ini keeps.
class TSetNetForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TSetNetForm(const QString &SysPath, QWidget *parent = nullptr);

private:
    QTableView *makeGrid();
    void choose(int row);
    bool store();

    const QString m_iniPath;
    const QList<QStringList> m_adapters;
    const std::array<QLineEdit *, 3> m_chosen;
};

} // namespace boards
