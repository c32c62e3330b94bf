#include "viewer/windows/dialogs/filterform.h"

#include "platform/files/paths.h"
#include "viewer/core/settings/exchangefiles.h"
#include "viewer/windows/dialogs/exchangedialogs.h"
#include "widgets/fields/controls.h"

namespace viewer {

using namespace widgets;

TFilterForm::TFilterForm(const TFilters &filters, const QString &folder, QWidget *parent)
    : ChoiceDialog("FilterForm", "Filter Parameters", parent), m_folder(folder), FilterFName(filters.FName)
{
    add(makeCondition(0));
    add(makeJoin(0, "(A B) C"));
    add(makeCondition(1));
    add(makeJoin(1, "A (B C)"));
    add(makeCondition(2));
    SaveFiltersCheckBox = checkBox("SaveFiltersCheckBox", "Save filters");
    add(row({SaveFiltersCheckBox, stretch, button("ImportBtn", "Import", [this] { ImportBtnClick(); }),
             button("ExportBtn", "Export", [this] { ExportBtnClick(); })}));
    addButtons("&OK", "&Cancel", [this] {
        if (!checkTimes())
            return false;
        const std::optional<FilterComplaint> complaint = checkFilter(StoreFilters());
        return !complaint || refuse(complaint->text, m_conditions[complaint->condition].value);
    });
    display(filters);
}

QWidget *TFilterForm::makeCondition(int index)
{
    const QString number = QString::number(index + 1);
    QStringList modes = {"C", "D", "R", "EC", "ED", "PC", "PD", "SC", "SD", "FRA", "ACR", "S", "O", "P"};
    if (index == 0)
        modes << "WFC"
              << "WFD";
    Condition &made = m_conditions[index];
    made.field = choice("FilterFieldCombo" + number, fieldNames(), field::None);
    made.op = choice("FilterOpCombo" + number, operatorsOf(field::RecordNumber), op::None);
    made.op->setMinimumContentsLength(int(operatorsOf(field::RecordNumber).last().size()));
    made.modes = choice("MDCombo" + number, modes, -1);
    made.modes->setEditable(true);
    made.modes->setCompleter(nullptr);
    made.modes->setInsertPolicy(QComboBox::NoInsert);
    made.value = new ValueEditor("FilterValueEdit" + number, "TimeMaskEdit" + number, made.modes);
    connect(made.field, &QComboBox::currentIndexChanged, this, [this, &made] { followField(made); });
    return group(
        "Filter Parameter " + number,
        row({column({label("Field" + number, "Field"), made.field}),
             column({label("Op" + number, "Op"), made.op}),
             column({label("Value" + number, "Value"), made.value}),
             column({stretch, button("ClearFilter" + number, "Clear", [this, index] { clear(index); })})}));
}

QWidget *TFilterForm::makeJoin(int index, const QString &hint)
{
    const QString pair = index == 0 ? "12" : "23";
    Join &made = m_joins[index];
    made = {radioButton("Or" + pair, "or", true), radioButton("And" + pair, "and"),
            checkBox("Logic" + pair + "CheckBox", "(       )")};
    made.closer->setToolTip(hint);
    connect(made.closer, &QCheckBox::clicked, this,
            [this, index](bool on) { m_joins[1 - index].closer->setChecked(!on); });
    return row({stretch, made.byOr, made.byAnd, made.closer, stretch});
}

void TFilterForm::followField(const Condition &condition)
{
    const int which = condition.field->currentIndex(), before = condition.op->currentIndex();
    condition.value->setField(which);
    condition.op->clear();
    condition.op->addItems(operatorsOf(which));
    condition.op->setCurrentIndex(which == field::Mode ? op::Equal : before);
}

void TFilterForm::clear(int index)
{
    const Condition &condition = m_conditions[index];
    condition.field->setCurrentIndex(field::None);
    condition.op->setCurrentIndex(op::None);
    condition.value->setValue({});
    if (index > 0)
        m_joins[index - 1].byOr->setChecked(true);
    if (index == 2) {
        m_joins[0].closer->setChecked(true);
        m_joins[1].closer->setChecked(false);
    }
}

void TFilterForm::display(const TFilters &filters)
{
    for (size_t index = 0; index < m_conditions.size(); ++index) {
        const Condition &condition = m_conditions[index];
        const TFilterSettings &settings = filters.FilterSettings[index];
        condition.field->setCurrentIndex(settings.FilterField);
        followField(condition);
        condition.op->setCurrentIndex(settings.FilterOp);
        condition.value->setValue(settings.FilterValue);
    }
    (filters.And12 && !filters.Or12 ? m_joins[0].byAnd : m_joins[0].byOr)->setChecked(true);
    (filters.And23 && !filters.Or23 ? m_joins[1].byAnd : m_joins[1].byOr)->setChecked(true);
    m_joins[1].closer->setChecked(filters.Logic23 && !filters.Logic12);
    m_joins[0].closer->setChecked(!m_joins[1].closer->isChecked());
}

bool TFilterForm::checkTimes() const
{
    const auto bad = std::ranges::find_if(
        m_conditions, [](const Condition &condition) { return condition.value->complaint() != nullptr; });
    return bad == m_conditions.end() || refuse(bad->value->complaint(), bad->value);
}

TFilters TFilterForm::StoreFilters() const
{
    const auto &[first, second] = m_joins;
    TFilters filters{.And12 = first.byAnd->isChecked(),
                     .Or12 = first.byOr->isChecked(),
                     .And23 = second.byAnd->isChecked(),
                     .Or23 = second.byOr->isChecked(),
                     .Logic12 = first.closer->isChecked(),
                     .Logic23 = second.closer->isChecked(),
                     .FName = FilterFName};
    for (size_t index = 0; index < m_conditions.size(); ++index) {
        const Condition &condition = m_conditions[index];
        filters.FilterSettings[index] = {condition.field->currentIndex(), condition.op->currentIndex(),
                                         condition.value->value()};
        filters.FilterOn |= condition.field->currentIndex() != field::None;
    }
    filters.Saved = filters.FilterOn && SaveFiltersCheckBox->isChecked();
    return filters;
}

Ending TFilterForm::ask(TFilters &filters)
{
    SaveFiltersCheckBox->setChecked(filters.Saved);
    const Ending ending = run();
    if (ending == Ending::Ok)
        filters = StoreFilters();
    return ending;
}

// A file holds only the modes of the list.
TFilters TFilterForm::withListedModes(TFilters filters) const
{
    for (size_t index = 0; index < m_conditions.size(); ++index) {
        const QComboBox &modes = *m_conditions[index].modes;
        if (TFilterSettings &settings = filters.FilterSettings[index]; settings.FilterField == field::Mode)
            settings.FilterValue = modes.itemText(modes.findText(settings.FilterValue, Qt::MatchFixedString));
    }
    return filters;
}

void TFilterForm::ImportBtnClick()
{
    const std::optional<QString> path = chooseImport(this, m_folder, "Filter");
    if (!path)
        return;
    if (const Result<TFilters> read = importFilter(*path); orComplain(read)) {
        display(withListedModes(*read));
        FilterFName = platform::baseNameOf(*path);
    }
}

void TFilterForm::ExportBtnClick()
{
    if (!checkTimes())
        return;
    const std::optional<QString> path = chooseExport(this, m_folder, "Filter");
    if (path && orComplain(exportFilter(*path, withListedModes(StoreFilters()))))
        FilterFName = platform::baseNameOf(*path);
}

} // namespace viewer
