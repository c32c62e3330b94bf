/*
 * Fills a form and a table from the loaded record and writes the operator's entries back into it
 * before printing. takeFiles loads m_data, UpdateDisplay copies it to the widgets, takeEntries
 * copies the entries back, and print hands m_data to the page. The pairs in m_labels and m_texts,
 * filled by makeHeader, tie header widgets to the record. The table's cells read m_data directly,
 * so the record has to be in place before showTable refreshes them.
 */
#include "datamgmt/reports/endoftest/endoftestpart.h"

#include "datamgmt/reports/endoftest/endoftestreport.h"
#include "datamgmt/reports/endoftest/page.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"

#include <QHeaderView>
#include <QVBoxLayout>

namespace datamgmt {
namespace {

constexpr char reportName[] = "KVEL Report 001";
// Sets the number of cell columns in the table as well as the number given in endOfTestReport, so
// that the two agree.
constexpr int mostFiles = 10;

} // namespace

EndOfTestPart::EndOfTestPart(Shell &shell) : ReportPart(shell)
{
    auto *content = new QVBoxLayout(this);
    content->setContentsMargins({});
    content->addWidget(makeHeader());
    m_table = makeTable();
    content->addWidget(m_table, 1);
    // No record is there yet; takeFiles enables the part once one was read.
    setEnabled(false);
}

QWidget *EndOfTestPart::makeHeader()
{
    auto *left = new widgets::Form, *right = new widgets::Form;
    const auto shown = [this](widgets::Form *form, const QString &name, const QString &caption,
                              std::function<QString()> text) {
        QLabel *label = form->add(caption, widgets::label(name));
        label->setMinimumHeight(QLineEdit().sizeHint().height()); // the rows of both forms stay in line
        // Kept as a function rather than a text, so that UpdateDisplay can ask again after m_data
        // was replaced.
        m_labels.emplace_back(label, std::move(text));
    };
    const auto edited = [this](widgets::Form *form, const QString &name, const QString &caption,
                               QString TReportData::*text) {
        // A pointer to member serves both ways: UpdateDisplay reads through it, takeEntries writes
        // through it.
        m_texts.emplace_back(form->add(caption, widgets::textField(name)), text);
    };
    const auto number = [](int value) { return QString::number(value); };

    // `number` is captured by value, since the stored functions outlive this method.
    shown(left, "RackNr", "RACK NUMBER", [=, this] { return number(m_data.RackNr); });
    shown(left, "CellsInGroup", "CELLS IN GROUP", [=, this] { return number(int(m_data.Readings.size())); });
    shown(left, "SystemID", "SYSTEM ID", [this] { return m_data.SystemID; });
    edited(left, "LoadStr", "LOAD", &TReportData::LoadStr);
    m_testEndV = left->add("TEST END VOLTAGE", new widgets::NumberField("TestEndV"), "volt");
    edited(left, "LOTno", "LOT NUMBER", &TReportData::LOTno);
    edited(left, "Storage", "STORAGE", &TReportData::Storage);
    shown(left, "StartDate", "START DATE", [this] { return platform::dateTimeText(m_data.StartDate); });

    shown(right, "BlockNr", "BLOCK NUMBER", [=, this] { return number(m_data.BlockNr); });
    // The choices follow the order of ReportType, because the index is cast to it and back: index
    // 2 is Hours.
    m_reportType =
        right->add("REPORT TYPE", widgets::choice("cbReportType", {"Minutes", "Cycles", "Hours", "Days"}));
    edited(right, "TypeCode", "TYPE CODE", &TReportData::TypeCode);
    edited(right, "DisChSch", "SCHEDULE", &TReportData::DisChSch);
    m_testTemp = right->add("TEST TEMPERATURE", new widgets::NumberField("TestTemp"));
    shown(right, "TestCode", "TEST CODE", [this] { return m_data.TestCode; });
    edited(right, "Factory", "FACTORY", &TReportData::Factory);
    shown(right, "EndDate", "END DATE", [this] { return platform::dateTimeText(m_data.EndDate); });

    auto *comment = new widgets::Form;
    edited(comment, "Comment", "COMMENT", &TReportData::Comment);
    widgets::Form::alignFields({left, comment});
    // `activated` comes only from the operator's choice, so the index set in UpdateDisplay doesn't
    // cause a second refresh.
    connect(m_reportType, &QComboBox::activated, this, [this] { showTable(); });
    return widgets::column({widgets::row({left, right}), comment});
}

QTableView *EndOfTestPart::makeTable()
{
    // Refers to the member of m_data, not to a copy: the functions below run long after this
    // method and must see the type that showTable sets.
    const ReportType &type = m_data.ReportType;
    std::vector<widgets::Column> columns{
        {.title = "",
         .cell = [&](int row) { return levelText(m_data.ladder[size_t(row)], type); },
         .widest = levelText(99.99, ReportType::Minutes)}};
    // All columns are made once; showTable hides those without a reading.
    for (size_t cell = 0; cell < mostFiles; ++cell)
        columns.push_back({.title = "",
                           .cell =
                               [&, cell](int row) {
                                   // With 4 readings, the columns of cells 4 to 9 have nothing to
                                   // index and give an empty text.
                                   return cell < m_data.Readings.size() ? levelValueText(
                                              m_data.Readings[cell].levels[size_t(row)], type)
                                                                        : QString();
                               },
                           .alignment = Qt::AlignRight,
                           .widest = "99999.9"});
    m_model = new widgets::TableModel(std::move(columns));
    QTableView *table = widgets::tableView("sgData", m_model);
    widgets::showAllColumns(*table);
    table->horizontalHeader()->setStretchLastSection(false);
    return table;
}

std::optional<TReportData> EndOfTestPart::load(std::optional<double> TestEndV)
{
    // Without a TestEndV the one recorded in the files stands.
    return loadRecord<TReportData>(this, files(),
                                   [=](ReportReading &reading) { return loadEndOfTest(reading, TestEndV); });
}

bool EndOfTestPart::takeFiles(const QStringList &files)
{
    // Goes before load, which reads what files() gives.
    ReportPart::takeFiles(files);
    std::optional<TReportData> data = load();
    // After a failure an empty record takes over, so that no values of the earlier files stay on
    // show.
    m_data = data.value_or(TReportData());
    // Has to precede UpdateDisplay, which asks isEnabled whether the labels get their texts.
    setEnabled(data.has_value());
    UpdateDisplay();
    return data.has_value();
}

void EndOfTestPart::UpdateDisplay()
{
    for (const auto &[label, text] : m_labels)
        label->setText(isEnabled() ? text() : QString());
    for (const auto &[field, text] : m_texts)
        field->setText(m_data.*text);
    m_testEndV->setText(platform::shownNumber(m_data.TestEndV, 2));
    m_testTemp->setText(platform::shownNumber(m_data.TestTemp, 2));
    // Has to precede showTable, which reads the type back from this box and would otherwise
    // overwrite the loaded one with the old choice.
    m_reportType->setCurrentIndex(int(m_data.ReportType));
    showTable();
}

void EndOfTestPart::showTable()
{
    m_data.ReportType = ReportType(m_reportType->currentIndex());
    for (int cell = 0; cell < mostFiles; ++cell) {
        const bool isThere = cell < int(m_data.Readings.size());
        // Column 0 holds the voltages of the ladder, so cell 0 stands in column 1.
        m_table->setColumnHidden(cell + 1, !isThere);
        m_model->setTitle(cell + 1,
                          isThere ? QString::number(m_data.Readings[size_t(cell)].slot) : QString());
    }
    m_model->refresh(m_data.Readings.empty() ? 0 : int(m_data.shownLevels()));
}

bool EndOfTestPart::takeEntries()
{
    const std::optional<double> TestEndV = m_testEndV->required("TEST END VOLTAGE");
    // The temperature is asked for only once there is a voltage; if either is missing, m_data
    // stays as it was.
    const std::optional<double> TestTemp = TestEndV ? m_testTemp->required("TEST TEMPERATURE") : std::nullopt;
    if (!TestTemp)
        return false;
    // Compared as the field shows it, with two decimals: a recorded 0.904 appears as 0.90, and
    // leaving that untouched must not count as a change. A real change moves the end points, so
    // the files have to be read again.
    if (platform::formatFixed(*TestEndV, 2) != platform::formatFixed(m_data.TestEndV, 2)) {
        std::optional<TReportData> data = load(TestEndV);
        if (!data)
            return false;
        // The new record brings the texts of the files along, so the entries are laid over it only
        // afterwards.
        m_data = std::move(*data);
    }
    m_data.TestTemp = *TestTemp;
    m_data.ReportType = ReportType(m_reportType->currentIndex());
    for (const auto &[field, text] : m_texts)
        m_data.*text = field->text();
    return true;
}

void EndOfTestPart::print(bool preview, QWidget *parent)
{
    // Prints m_data as it stands; what was typed since counts only after takeEntries.
    printReport({.title = reportName, .preview = preview, .parent = parent},
                [this](printing::TMWPrintObject &Prn) -> Result<void> {
                    PrintEndOfTestReport(m_data, Prn);
                    return {};
                });
}

ReportKind endOfTestReport()
{
    return {reportName, mostFiles, [](Shell &shell) { return new EndOfTestPart(shell); }, false};
}

} // namespace datamgmt
