#include "utilities/problemreport/windows/reportproblemform.h"

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/filedialogs.h"

#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QWindow>

namespace problemreport {
namespace {

using platform::Button;
using platform::Severity;

enum FileColumn { NameColumn, RecordColumn, NoteColumn };

// Takes only some keys. What is pasted is checked with the whole report.
class TypedField : public QLineEdit
{
public:
    TypedField(const QString &name, std::function<bool(QChar)> takes) : m_takes(std::move(takes))
    {
        setObjectName(name);
    }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        const QString typed = event->text();
        if (typed.isEmpty() || !typed[0].isPrint() || m_takes(typed[0]))
            QLineEdit::keyPressEvent(event);
    }

private:
    const std::function<bool(QChar)> m_takes;
};

bool isDigit(QChar typed)
{
    return typed >= u'0' && typed <= u'9';
}

QLineEdit *withHint(QLineEdit *field, const QString &hint)
{
    field->setPlaceholderText(hint);
    return field;
}

QString sizeText(const std::vector<DataFile> &files)
{
    constexpr double kilobyte = 1000, megabyte = 1'000'000;
    double bytes = 0;
    for (const DataFile &file : files)
        bytes += double(file.size);
    const bool isLarge = bytes >= megabyte;
    return QString("File(s): %1/%2, Size: %3 %4")
        .arg(files.size())
        .arg(maxDataFiles)
        .arg(platform::shownNumber(u"0.0# ", bytes / (isLarge ? megabyte : kilobyte)), isLarge ? "MB" : "KB");
}

} // namespace

TReportProblemForm::TReportProblemForm(TesterSystem system)
    : Dialog("ReportProblemForm", "Report Problem"),
      m_system(std::move(system)),
      m_startFolder(m_system.root.systemFolder())
{
    DescMemo = new QPlainTextEdit;
    DescMemo->setObjectName("DescMemo");
    DescMemo->setTabChangesFocus(true);
    add(widgets::group("Detailed problem description", DescMemo), 1);
    auto *contact = add(new widgets::Form);
    TvkContactEdit = contact->add("Trevik personnel previously contacted about this issue",
                                  withHint(widgets::textField("TvkContactEdit"), "Trevik personnel"));
    add(widgets::group("Data file(s) showing problem", makeFileTable()), 1);
    add(makePeople());
    StatLbl = add(widgets::label("StatLbl"));
    StatLbl->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    Progress = add(new QProgressBar);
    Progress->setObjectName("Progress");
    QSizePolicy keepsRoom = Progress->sizePolicy();
    keepsRoom.setRetainSizeWhenHidden(true);
    Progress->setSizePolicy(keepsRoom);
    Progress->hide();

    addButton("ClrBtn", "Clear", [this] { ClearForm(); });
    RptBtn = addButton("RptBtn", "Create Report", [this] { createReport(); });
    LocFileBtn = addButton("LocFileBtn", "Locate Report", [this] { locateReport(); });
    CloseBtn = addButton(
        "CloseBtn", "Close", [this] { close(); }, QDialogButtonBox::RejectRole);

    constexpr QSize usualSize(720, 700);
    resize(usualSize);
    ClearForm();
    bringUp();
}

TReportProblemForm::~TReportProblemForm()
{
    Cancel = true;
}

QWidget *TReportProblemForm::makeFileTable()
{
    const auto isFile = [this](int row) { return size_t(row) < m_files.size(); };
    const auto cell = [=, this](auto content) {
        return [=, this](int row) { return isFile(row) ? content(m_files[size_t(row)]) : widgets::Cell(); };
    };
    m_table = new widgets::TableModel(
        {{.title = "Filename",
          .cell = cell([](const DataFile &file) {
              return widgets::Cell(platform::fileNameOf(file.path), {}, {}, file.path);
          }),
          .widest = "Laboratory cell 0123.001"},
         {.title = "Record Number",
          .cell = cell([](const DataFile &file) {
              return widgets::Cell(file.record, {}, {},
                                   file.record.isEmpty() ? "Add Record Number of problem"
                                                         : "Record number: " + file.record);
          }),
          .store =
              [this](int row, const QString &text) {
                  QString digits = text;
                  m_files[size_t(row)].record = digits.removeIf([](QChar each) { return !isDigit(each); });
                  return true;
              },
          .isEditable = isFile},
         {.title = "Note",
          .cell = cell([](const DataFile &file) {
              return widgets::Cell(file.note, {}, {}, file.note.isEmpty() ? "Add a note" : file.note);
          }),
          .store =
              [this](int row, const QString &text) {
                  m_files[size_t(row)].note = text;
                  return true;
              },
          .isEditable = isFile}});
    Grid = widgets::tableView("Grid", m_table);
    widgets::showAllColumns(*Grid, maxDataFiles);
    connect(Grid->selectionModel(), &QItemSelectionModel::currentChanged, this,
            &TReportProblemForm::showRemovable);
    SizeLbl = widgets::label("SizeLbl");
    RemoveBtn = widgets::button("RemoveBtn", "Remove", [this] { removeFile(); });
    return widgets::column(
        {Grid, widgets::row({SizeLbl, widgets::stretch,
                             widgets::button("AddFileBtn", "Add File", [this] { addFile(); }), RemoveBtn})});
}

QWidget *TReportProblemForm::makePeople()
{
    const formats::TesterIdentity known = m_system.identity.value_or(formats::TesterIdentity());
    auto *customer = new widgets::Form;
    CustNameEdit = new TypedField("CustNameEdit",
                                  [](QChar typed) { return !QStringView(u"\"*./:<>\\|").contains(typed); });
    CustNameEdit->setText(known.customer);
    customer->add("Customer name", withHint(CustNameEdit, "Customer Name"));
    SerialNumEdit = customer->add("Serial Number",
                                  withHint(widgets::textField("SerialNumEdit", known.serial), "Serial #"));
    JobNumEdit = customer->add("Job Number", withHint(widgets::textField("JobNumEdit", known.job), "Job #"));
    auto *reporter = new widgets::Form;
    RptNameEdit = reporter->add("Name", withHint(widgets::textField("RptNameEdit"), "Reporter's name"));
    RptPhoneEdit = new TypedField(
        "RptPhoneEdit", [](QChar typed) { return isDigit(typed) || QStringView(u"()+-").contains(typed); });
    RptPhoneEdit->setToolTip("With its area code: at least 10 characters");
    reporter->add("Telephone", withHint(RptPhoneEdit, "Phone number"));
    RptEmailEdit = reporter->add("Email", withHint(widgets::textField("RptEmailEdit"), "e-mail"));
    return widgets::row(
        {widgets::group("Customer Information", customer), widgets::group("Reporter Information", reporter)});
}

void TReportProblemForm::bringUp()
{
    using namespace std::chrono_literals;
    // By then the tester, which has just closed its own box, has come to the front.
    QTimer::singleShot(250ms, this, [this] {
        if (!isVisible())
            return;
        setWindowState(windowState() & ~Qt::WindowMinimized);
        windowHandle()->setFlag(Qt::WindowStaysOnTopHint, !underMouse());
        raise();
        activateWindow();
    });
}

void TReportProblemForm::enterEvent(QEnterEvent *event)
{
    if (windowHandle()->flags() & Qt::WindowStaysOnTopHint) {
        windowHandle()->setFlag(Qt::WindowStaysOnTopHint, false);
        raise(); // or some window managers put it behind the others now
    }
    Dialog::enterEvent(event);
}

void TReportProblemForm::addFile()
{
    if (m_files.size() == maxDataFiles)
        return platform::tell("Attachment limit reached!", Severity::Information);
    const auto path = widgets::chooseFileToOpen(this, {.title = "Add File", .start = m_startFolder});
    if (!path)
        return;
    const Result<qint64> size = platform::fileSize(*path);
    if (!size)
        return;
    const auto isSame = [&](const DataFile &file) {
        return file.path.compare(*path, Qt::CaseInsensitive) == 0;
    };
    if (std::ranges::any_of(m_files, isSame))
        return platform::tell("File already added", Severity::Warning);
    int slot = 0;
    while (std::ranges::find(m_files, slot, &DataFile::slot) != m_files.end())
        ++slot;
    m_files.push_back({.path = *path, .size = *size, .slot = slot, .record = {}, .note = {}});
    m_startFolder = platform::folderOf(*path);
    showFiles();
    Grid->setCurrentIndex(m_table->index(int(m_files.size()) - 1, NameColumn));
}

void TReportProblemForm::removeFile()
{
    m_files.erase(m_files.begin() + Grid->currentIndex().row());
    showFiles();
}

void TReportProblemForm::showFiles()
{
    m_table->refresh(std::max(1, int(m_files.size())));
    SizeLbl->setText(sizeText(m_files));
    showRemovable();
}

void TReportProblemForm::showRemovable()
{
    const QModelIndex current = Grid->currentIndex();
    RemoveBtn->setEnabled(current.isValid() && size_t(current.row()) < m_files.size());
}

void TReportProblemForm::ClearForm()
{
    m_files.clear();
    showFiles();
    SizeLbl->clear();
    Grid->setCurrentIndex(m_table->index(0, NameColumn));
    DescMemo->clear();
    DescMemo->setFocus();
    TvkContactEdit->clear();
    ReportFileName.clear();
    LocFileBtn->setEnabled(false);
}

Problem TReportProblemForm::enteredProblem() const
{
    return {.description = DescMemo->toPlainText(),
            .contact = TvkContactEdit->text(),
            .files = m_files,
            .customer = CustNameEdit->text(),
            .job = JobNumEdit->text(),
            .serial = SerialNumEdit->text(),
            .reporter = RptNameEdit->text(),
            .phone = RptPhoneEdit->text(),
            .email = RptEmailEdit->text()};
}

bool TReportProblemForm::ValidateUserInputs(const Problem &problem)
{
    if (const std::optional<Fault> fault = findFaultInProblem(problem)) {
        refuse(*fault);
        return false;
    }
    if (problem.files.empty()
        && platform::ask({.text = "This report will be created with no data file(s) attached.\r\nContinue?",
                          .severity = Severity::Question,
                          .buttons = {Button::Yes, Button::Cancel}})
               != Button::Yes)
        return false;
    if (const std::optional<Fault> fault = findFaultInPeople(problem)) {
        refuse(*fault);
        return false;
    }
    return true;
}

void TReportProblemForm::refuse(const Fault &fault)
{
    platform::tell(fault.sentence, Severity::Warning);
    const std::map<Field, QWidget *> fields = {
        {Field::Description, DescMemo},  {Field::Contact, TvkContactEdit},
        {Field::Record, Grid},           {Field::Note, Grid},
        {Field::Customer, CustNameEdit}, {Field::Job, JobNumEdit},
        {Field::Serial, SerialNumEdit},  {Field::Reporter, RptNameEdit},
        {Field::Phone, RptPhoneEdit},    {Field::Email, RptEmailEdit}};
    QWidget *field = fields.at(fault.field);
    field->setFocus();
    if (field == Grid)
        Grid->setCurrentIndex(
            m_table->index(fault.row, fault.field == Field::Record ? RecordColumn : NoteColumn));
}

void TReportProblemForm::createReport()
{
    const Problem problem = enteredProblem();
    if (!ValidateUserInputs(problem))
        return;
    ReportFileName.clear();
    Cancel = false;
    showBuilding(true);
    // What is posted to the window is dropped with it.
    const auto post = [this](auto call) { QMetaObject::invokeMethod(this, call, Qt::QueuedConnection); };
    m_worker = std::jthread([this, problem, post] {
        int shownPercent = -1;
        const ReportWatch watch{
            .showStatus = [&](const QString &status) { post([=, this] { StatLbl->setText(status); }); },
            .showProgress =
                [&](double done) {
                    const int percent = int(done * 100);
                    if (std::exchange(shownPercent, percent) != percent)
                        post([=, this] { Progress->setValue(percent); });
                },
            .isCancelled = [this] { return Cancel.load(); }};
        const auto outcome = problemreport::createReport(m_system, problem, watch);
        post([=, this] { finishReport(outcome, problem.contact); });
    });
}

void TReportProblemForm::finishReport(const Result<std::optional<QString>> &outcome, const QString &contact)
{
    showBuilding(false);
    if (!outcome)
        return platform::tell("Creating report failed!\r\n" + outcome.error(), Severity::Error);
    if (!*outcome)
        return platform::tell("Report Creation Cancelled!", Severity::Information);
    ReportFileName = **outcome;
    LocFileBtn->setEnabled(true);
    platform::tell(sendingAdvice(m_system, contact, ReportFileName), Severity::Information);
}

void TReportProblemForm::showBuilding(bool building)
{
    m_isBuilding = building;
    RptBtn->setEnabled(!building);
    LocFileBtn->setEnabled(false);
    CloseBtn->setText(building ? "Cancel" : "Close");
    StatLbl->clear();
    Progress->setValue(0);
    Progress->setVisible(building);
}

void TReportProblemForm::locateReport()
{
    if (const Result<void> shown = platform::showInFileManager(ReportFileName); !shown)
        platform::tell(shown.error(), Severity::Error);
}

void TReportProblemForm::close()
{
    if (!m_isBuilding)
        return reject();
    CloseBtn->setText("Close");
    Cancel = true;
}

void TReportProblemForm::reject()
{
    if (!m_isBuilding)
        Dialog::reject();
}

} // namespace problemreport
