#pragma once

#include "editors/waveform/core/compression.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QTableView;

namespace widgets {
class TableModel;
}

namespace waveform {

// "Compression": the channel's specification, and how levels are merged by it.
class SpecPanel : public QWidget
{
    Q_OBJECT

public:
    explicit SpecPanel(SpecTexts &texts);

    void refreshSpec(std::optional<int> channelNumber = {});
    void focusEntry(bool deviation); // or else the table
    Merging merging() const;
    void setMerging(Merging merging);
    void focusMerging();
    ValueRule valueRule() const;
    bool ignoresSpecOnSave() const;
    void ignoreSpecOnSave();

Q_SIGNALS:
    void specEdited();
    void specLeft(); // after a change
    void channelWanted();
    void mergingChosen(int index); // by the user
    void ruleChosen();

private:
    QWidget *mergingControls();
    void followFocus(const QWidget *left, const QWidget *entered);

    SpecTexts &m_texts;
    widgets::TableModel *m_table;
    QTableView *m_grid;
    bool m_isUnchecked = false; // the grid, since its last change
    QLineEdit *m_deviation = nullptr;
    QCheckBox *m_ignoreSpec = nullptr;
    QComboBox *m_merging = nullptr;
    QWidget *m_rules = nullptr;
    std::vector<class QRadioButton *> m_ruleButtons;
};

} // namespace waveform
