#include "editors/waveform/windows/specpanel.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"

#include <QApplication>
#include <QHeaderView>

namespace waveform {
namespace {

widgets::Column sideColumn(SpecTexts &texts, SpecTexts::Column side, const std::function<void()> &edited)
{
    return {.title = side == SpecTexts::Charge ? "Charge" : "Discharge",
            .cell = [&texts, side](int row) { return texts.cells.at(row)[side]; },
            .store =
                [&texts, side, edited](int row, const QString &text) {
                    texts.cells.at(row)[side] = text.trimmed();
                    edited();
                    return true;
                },
            .widest = "0.000150000"};
}

} // namespace

SpecPanel::SpecPanel(SpecTexts &texts) : m_texts(texts)
{
    const auto edited = [this] {
        m_isUnchecked = true;
        Q_EMIT specEdited();
    };
    const auto rowTitle = [](int row) {
        return row == 0 ? QString("Voltage") : QString("Range %1").arg(5 - row);
    };
    m_table = new widgets::TableModel({{.cell = rowTitle, .widest = "Range 4  "},
                                       sideColumn(m_texts, SpecTexts::Charge, edited),
                                       sideColumn(m_texts, SpecTexts::Discharge, edited)});
    m_grid = widgets::tableView("SpecGrid", m_table);
    m_table->refresh(int(m_texts.cells.size()));
    widgets::showAllColumns(*m_grid, int(m_texts.cells.size()));
    m_grid->setFixedSize(m_grid->minimumSize());
    connect(qApp, &QApplication::focusChanged, this, &SpecPanel::followFocus);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_grid, 0, Qt::AlignTop);
    layout->addWidget(mergingControls());
}

QWidget *SpecPanel::mergingControls()
{
    using widgets::button;
    m_ignoreSpec = widgets::checkBox("IgnoreSpecCB", "Ignore Chan Spec on Save");
    m_merging =
        widgets::choice("CompressionCB", {"No compression", "Merge identical levels", "Merge close levels"});
    m_deviation = widgets::textField("DeviationEdit", m_texts.deviation);
    connect(m_merging, &QComboBox::activated, this, [this](int index) {
        setMerging(Merging(index));
        Q_EMIT mergingChosen(index);
    });
    connect(m_deviation, &QLineEdit::editingFinished, this, [this] {
        if (std::exchange(m_texts.deviation, m_deviation->text()) != m_deviation->text()) {
            Q_EMIT specEdited();
            Q_EMIT specLeft();
        }
    });

    auto *rules = new QVBoxLayout;
    rules->setContentsMargins({});
    struct Rule {
        const char *caption, *hint;
    };
    for (const Rule &rule :
         {Rule{"1st level", "Use the value of first level for merged close levels."},
          {"Median level", "Use the median value of the merged close levels."},
          {"Average level", "Use the average value of the merged close levels."},
          {"Weighted average level", "Use the weighted average value of the merged close levels."}}) {
        const QString name = QString("Rule%1RB").arg(m_ruleButtons.size());
        QRadioButton *each = widgets::radioButton(name, rule.caption, m_ruleButtons.empty());
        each->setToolTip(rule.hint);
        connect(each, &QRadioButton::clicked, this, &SpecPanel::ruleChosen);
        m_ruleButtons.push_back(each);
        rules->addWidget(each);
    }
    m_rules = new QWidget;
    m_rules->setLayout(rules);
    QSizePolicy keepsItsPlace = m_rules->sizePolicy();
    keepsItsPlace.setRetainSizeWhenHidden(true);
    m_rules->setSizePolicy(keepsItsPlace);
    m_rules->hide();

    auto *form = new widgets::Form;
    form->add("Deviation in % of FS", m_deviation);
    QWidget *left =
        widgets::column({button("GetSpecBtn", "Get channel spec.", [this] { Q_EMIT channelWanted(); }),
                         m_ignoreSpec, m_merging, form, widgets::stretch});
    return widgets::row({left, widgets::column({m_rules, widgets::stretch})});
}

void SpecPanel::followFocus(const QWidget *left, const QWidget *entered)
{
    const auto isInGrid = [this](const QWidget *widget) {
        return widget == m_grid || m_grid->isAncestorOf(widget);
    };
    if (!left || !entered || !isInGrid(left) || isInGrid(entered) || !std::exchange(m_isUnchecked, false))
        return;
    // Once the focus has moved: the answer may be a message.
    QMetaObject::invokeMethod(this, &SpecPanel::specLeft, Qt::QueuedConnection);
}

void SpecPanel::refreshSpec(std::optional<int> channelNumber)
{
    if (channelNumber)
        m_table->setTitle(0, QString("Ch: %1").arg(*channelNumber));
    m_table->refresh(int(m_texts.cells.size()));
}

void SpecPanel::focusEntry(bool deviation)
{
    (deviation ? static_cast<QWidget *>(m_deviation) : m_grid)->setFocus();
}

Merging SpecPanel::merging() const
{
    return Merging(m_merging->currentIndex());
}

void SpecPanel::setMerging(Merging merging)
{
    m_merging->setCurrentIndex(int(merging));
    m_rules->setVisible(merging == Merging::Close);
}

void SpecPanel::focusMerging()
{
    m_merging->setFocus();
}

ValueRule SpecPanel::valueRule() const
{
    const auto chosen =
        std::ranges::find_if(m_ruleButtons, [](const auto *each) { return each->isChecked(); });
    return ValueRule(chosen - m_ruleButtons.begin());
}

bool SpecPanel::ignoresSpecOnSave() const
{
    return m_ignoreSpec->isChecked();
}

void SpecPanel::ignoreSpecOnSave()
{
    m_ignoreSpec->setChecked(true);
}

} // namespace waveform
