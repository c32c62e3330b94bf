#pragma once

#include "procedure_editor/pulses/dialog/pulsedialog.h"
#include "procedure_editor/pulses/pulsetable.h"

#include <QWidget>

class QCheckBox;
class QLineEdit;
class QTableView;

namespace widgets {
struct Column;
class TableModel;
} // namespace widgets

namespace editor {

// The levels of a pulse, and under them the formulas of the first two.
class LevelsView : public QWidget
{
    Q_OBJECT

public:
    LevelsView(PulseTable &table, const PulseOptionsEditor &editOptions);

    QSize minimumSizeHint() const override;
    void refresh();
    // Takes over a cell that is still being typed into.
    void commit();

Q_SIGNALS:
    void changed();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct FormulaRow {
        QCheckBox *box;
        QLineEdit *text;
    };

    std::vector<widgets::Column> columns();
    widgets::Column textColumn(const QString &title, QString PulseLevel::*field);
    QWidget *formulaPanel();
    void enterCell(const QModelIndex &current, const QModelIndex &previous);
    void chooseOptions(const QModelIndex &index);
    void chooseFormula(int level);
    bool hasOptions(int level) const;

    PulseTable &m_table;
    const PulseOptionsEditor &m_editOptions;
    widgets::TableModel *m_model;
    QTableView *m_grid;
    std::array<FormulaRow, twoLevels> m_formulas{};
    QWidget *m_formulaPanel;
};

} // namespace editor
