/*
 * Shows the data of an acceptance test for editing and prints them as a report. While the page is
 * built, each header field is tied to a text of m_data and each label to a function that reads it,
 * so that one loop can fill them all. Loading files replaces m_data and refreshes the page. Edits
 * go back in two ways: a temperature is stored as soon as the table hands it over, the header
 * fields only in takeEntries. Printing looks at m_data alone, so takeEntries has to come first for
 * typed header texts to appear.
 */
#include "datamgmt/reports/acceptance/acceptancepart.h"

#include "datamgmt/reports/acceptance/acceptancereport.h"
#include "datamgmt/reports/acceptance/page.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"

#include <QVBoxLayout>

namespace datamgmt {
namespace {

constexpr char reportName[] = "KVEL Report 007";
constexpr int mostFiles = 300;

// Of the table of results.
struct Row {
    QString label, unit;
    // A pointer to a member fits as well, as for the temperature: std::function applies it to the
    // group and gets the field.
    std::function<QString(const TemperatureGroup &)> text;
};

const std::vector<Row> &resultRows()
{
    // A mean that is missing leaves its cell empty instead of showing 0.
    const auto average = [](std::optional<double> TemperatureGroup::*value) {
        return [value](const TemperatureGroup &group) {
            return group.*value ? platform::shownNumber(u"0.0##", *(group.*value)) : QString();
        };
    };
    // Built once and kept, so the returned reference stays valid. Temperature has to remain the
    // first row, because makeResults lets the user edit row 0.
    static const std::vector<Row> rows = {
        {"Temperature", "°C", &TemperatureGroup::Temperature},
        {"Sample Size", "", [](const TemperatureGroup &group) { return QString::number(group.SampleSize); }},
        {"Average Current", "mA", average(&TemperatureGroup::AverageCurrent)},
        {"Average Load", "Ohms", average(&TemperatureGroup::AverageLoad)},
        {"Average Energy", "mWh", average(&TemperatureGroup::MaxEnergy)},
        {"Average Capacity", "mAh", average(&TemperatureGroup::MaxCapacity)}};
    return rows;
}

} // namespace

AcceptancePart::AcceptancePart(Shell &shell) : ReportPart(shell)
{
    auto *content = new QVBoxLayout(this);
    content->setContentsMargins({});
    content->addWidget(makeHeader());
    content->addWidget(makeResults(), 1);
    // Nothing can be edited before takeFiles has loaded data. The result cells also go by this
    // state.
    setEnabled(false);
}

QWidget *AcceptancePart::makeHeader()
{
    auto *left = new widgets::Form, *right = new widgets::Form;
    // Keeps the field together with the member it shows; the pair is used both to fill the field
    // and to read it back.
    const auto edited = [this](widgets::Form *form, const QString &name, const QString &caption,
                               QString THdrData::*text, const QString &unit = {}) {
        m_texts.emplace_back(form->add(caption, widgets::textField(name), unit), text);
    };
    // For values that can't be edited. The function is kept, not its text, since m_data is still
    // empty here and is replaced at each load.
    const auto shown = [this](widgets::Form *form, const QString &name, const QString &caption,
                              const QString &unit, std::function<QString()> text) {
        QLabel *label = form->add(caption, widgets::label(name), unit);
        label->setMinimumHeight(QLineEdit().sizeHint().height()); // the rows of both forms stay in line
        m_labels.emplace_back(label, std::move(text));
    };
    // At most one of the three load labels shows a number, as loadText gives an empty text for the
    // other kinds.
    const auto load = [this](LoadMode mode) {
        return [this, mode] { return m_data.loadText(mode, "0.0##"); };
    };

    edited(left, "TestType", "Test Type", &THdrData::TestType);
    edited(left, "Manufacturer", "Manufacturer", &THdrData::Manufacturer);
    edited(left, "CellType", "Cell Type", &THdrData::CellType);
    edited(left, "ReceiptDate", "Receipt date", &THdrData::ReceiptDate);
    edited(left, "EndVolts", "End Point", &THdrData::EndVolts, "V");
    edited(left, "RatedCapacity", "Rated Capacity", &THdrData::RatedCapacity, "mAh");
    shown(left, "LastStep", "To % Cap", "", [this] {
        return m_data.UseTo_mA
                   ? QString("To %1% Cap @ %2 mA")
                         .arg(platform::shownNumber(m_data.ToPct, 1), platform::shownNumber(m_data.AtmAh, 2))
                   : QString();
    });

    edited(right, "BatchNum", "Batch Number", &THdrData::BatchNum);
    edited(right, "TestNum", "Test Number", &THdrData::TestNum);
    edited(right, "Engineer", "Engineer", &THdrData::Engineer);
    edited(right, "StartDate", "Start Date", &THdrData::StartDate);
    shown(right, "DischargeCurrent", "Discharge Current", "mA", load(LoadMode::Current));
    shown(right, "DischargeLoad", "Discharge Load", "Ohms", load(LoadMode::Load));
    shown(right, "DischargePower", "Discharge Power", "mW", load(LoadMode::Power));
    return widgets::row({left, right});
}

QWidget *AcceptancePart::makeResults()
{
    std::vector<widgets::Column> columns{{.title = "Test Results",
                                          .cell = [](int row) { return resultRows()[size_t(row)].label; },
                                          .widest = "Average Capacity"}};
    const auto isTemperature = [](int row) { return row == 0; };
    // The index is captured, not a reference to the group, and the array has a fixed size, so the
    // columns stay valid when m_data is replaced.
    for (size_t i = 0; i < m_data.groups.size(); ++i) {
        // In the order of THdrData::Group, which is also that of the groups.
        static constexpr const char *titles[] = {"Cold", "Ambient", "Hot"};
        columns.push_back({.title = titles[i],
                           .cell = [this, i](int row) -> widgets::Cell {
                               const QString text = resultRows()[size_t(row)].text(m_data.groups[i]);
                               // Without this check a page that has no data would show a sample
                               // size of 0.
                               return isEnabled() ? text : QString();
                           },
                           .store =
                               [this, i](int, const QString &text) {
                                   // The row can be ignored because isTemperature makes row 0 the
                                   // only editable one.
                                   m_data.groups[i].Temperature = text;
                                   return true;
                               },
                           .alignment = Qt::AlignRight,
                           .widest = "99999.999",
                           .isEditable = isTemperature});
    }
    columns.push_back(
        {.title = "", .cell = [](int row) { return resultRows()[size_t(row)].unit; }, .widest = "Ohms"});
    m_model = new widgets::TableModel(std::move(columns));
    QTableView *table = widgets::tableView("sgFtr", m_model);
    widgets::showAllColumns(*table, int(resultRows().size()));
    m_model->refresh(int(resultRows().size()));

    auto *verdict = new widgets::Form;
    verdict->add("Acceptance Test", widgets::choice("cbTT", {"Pass", "Fail"}, -1));
    return widgets::column({table, widgets::row({verdict, widgets::stretch})});
}

bool AcceptancePart::takeFiles(const QStringList &files)
{
    ReportPart::takeFiles(files);
    std::optional<THdrData> data = loadRecord<THdrData>(this, files, loadAcceptance);
    // Has to come before UpdateRpt8Data, whose refresh makes the cells ask isEnabled.
    setEnabled(data.has_value());
    // If loading failed, the page falls back to empty data, so nothing of the files before
    // remains.
    m_data = std::move(data).value_or(THdrData());
    UpdateRpt8Data();
    return isEnabled();
}

void AcceptancePart::UpdateRpt8Data()
{
    for (const auto &[field, text] : m_texts)
        field->setText(m_data.*text);
    for (const auto &[label, text] : m_labels)
        label->setText(text());
    // The number of rows never changes; this makes the table show the new data.
    m_model->refresh(int(resultRows().size()));
}

bool AcceptancePart::takeEntries()
{
    // Texts are taken as typed. EndVoltsFloat isn't touched and keeps the value from the file,
    // even if the text of EndVolts was edited.
    for (const auto &[field, text] : m_texts)
        m_data.*text = field->text();
    return true;
}

// Always through the preview.
void AcceptancePart::print(bool, QWidget *parent)
{
    // The drawing reads m_data through this, so it prints what the part holds at that moment,
    // edited temperatures included.
    printReport({.title = reportName, .parent = parent},
                [this](printing::TMWPrintObject &Prn) -> Result<void> {
                    PrintTestDemo(m_data, Prn);
                    return {};
                });
}

ReportKind acceptanceReport()
{
    // The same constant names the report here and titles its printout, so the two can't differ.
    return {reportName, mostFiles, [](Shell &shell) { return new AcceptancePart(shell); }};
}

} // namespace datamgmt
