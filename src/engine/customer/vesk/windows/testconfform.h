#pragma once

#include "engine/customer/vesk/station.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QSpinBox;

namespace engine::customer::vesk {

// Edits a copy of the test configuration. Engineers may only add entries and change those that aren't
// released.
class TVESKTestConfForm : public widgets::Dialog
{
public:
    TVESKTestConfForm(Station &station, QWidget *parent);

private:
    std::vector<widgets::Column> makeColumns();
    widgets::Column textColumn(const QString &title, QString TTestConfig::*text, const QString &widest);
    widgets::Column yesNoColumn(const QString &title, bool TTestConfig::*flag);
    QWidget *makeRowButtons();

    int currentRow() const;
    void showRows(int current);
    void insertRow(int at);
    void deleteRow();
    void moveRow(int by);
    bool store();

    Station &m_station;
    std::vector<TTestConfig> m_entries; // never empty
    const bool m_isEngineer;
    widgets::TableModel *m_model;
    QTableView *m_grid;
    QSpinBox *m_barcodeWait;
    QComboBox *m_outputs;
};

} // namespace engine::customer::vesk
