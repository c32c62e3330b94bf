#include "engine/calibration/windows/verificationform.h"

#include "engine/base/events/notices.h"
#include "engine/calibration/channel/boardkinds.h"
#include "engine/calibration/runs/servicecode.h"
#include "engine/link/wire/boardtable.h"
#include "platform/oneof.h"

#include <QPointer>
#include <QProgressBar>

namespace engine::calibration {
namespace {

using namespace widgets;

constexpr std::array pointNames{"Low", "Mid", "High"};
constexpr std::array resultNames{"Meter Avg.", "Meter SDev.", "Tester Avg.", "Tester SDev.", "CmbExpUnc."};
constexpr std::array acalTexts{"ACAL has not been performed.",
                               "Temp. compensating meter to ambient conditions...", "Meter ACAL performed"};

QTableView *wholeTable(const QString &name, TableModel *model, int rows)
{
    model->refresh(rows);
    QTableView *view = tableView(name, model);
    showAllColumns(*view, rows);
    view->setMaximumHeight(view->minimumHeight());
    return view;
}

// For the operator's own record; nothing reads them.
QWidget *recordNotes()
{
    auto *form = new Form;
    form->add({},
              new RadioGroup("PrePostRG", "Pre / Post Verify", {"As Found", "As Left"}, 0, Qt::Horizontal));
    form->add("% Rel. hum.", new Field("HumEdit", 6));
    form->add("Average time (s)", spinBox("AvgTimeSE", 1, 10, 5));
    return form;
}

} // namespace

TSimpleVerForm::TSimpleVerForm(int VerChan, TUncertaintyForm &uncertainties, QWidget *parent)
    : RunWindow("TSimpleVerForm", "ISO Verify", VerChan, "Stop verification", parent),
      m_uncertainties(uncertainties)
{
    add(row({settingsColumn(), meterColumn(), resultsColumn()}), 1);
    m_idleOnly << addButton("StartBtn", "Start", [this] { start(); })
               << addButton("RecVoltageUncBtn", "Record As Found", [this] { recordAsFound(); });
    addButton("RecAsLeftBtn", "Record As Left", {})->setEnabled(false);
    addButton("GetBtn", "Get", {})->setEnabled(false);
    addButton(
        "CloseBtn", "&Close", [this] { reject(); }, QDialogButtonBox::RejectRole);

    connect(m_mode, &QComboBox::currentIndexChanged, this, [this] { ShowModeControls(); });
    connect(m_range, &QComboBox::currentIndexChanged, this, [this] { SetDefaultPoints(); });
    connect(m_direction, &RadioGroup::changed, this, [this] { ClearResultGrid(); });
    m_shunt->clicked = [this] { m_uncertainties.ask(TUncertaintyForm::ShuntValue); };
    m_station.readings.readingsPerAverage = [this] { return m_readCount->value(); };
    ShowModeControls();
    startReadings();
}

QWidget *TSimpleVerForm::settingsColumn()
{
    const bool isMultirange =
        platform::isOneOf(link::boardOf(m_station.channel).brdType, MultirangeBoard, FastMultirangeBoard);
    m_form = new Form;
    m_form->add({}, display("ChanEdit", 12, channelText()));
    m_mode = m_form->add("Verification mode", choice("VerModeCB", {"Current", "Voltage"}));
    m_direction = m_form->add({}, directionGroup("DirectionRG", "Direction"));
    m_range = m_form->add("Range", rangeList(isMultirange ? std::vector{4, 3, 2, 1} : std::vector{4}));
    m_shunt = m_form->add("Shunt in Ohms:", new Field("ShuntEdit", 12, "1"));
    auto *points = new Form;
    for (std::size_t index = 0; index < pointNames.size(); ++index) {
        const QString name = pointNames[index];
        m_percents[index] =
            points->add(name + " %", new NumberField("Ver" + name + "Edit", {.min = 0, .max = 100}));
    }
    m_form->add({}, group("Calibration points (%)", points));
    m_readCount = m_form->add("Num. Reads", spinBox("MeasCountSE", 4, 50, 10));
    m_idleOnly << m_form;
    return m_form;
}

QWidget *TSimpleVerForm::meterColumn()
{
    auto *meter = new Form;
    m_keysight70 = meter->add({}, radioButton("Keysight70RB", "Keysight 34470A", true));
    meter->add({}, radioButton("Keysight65RB", "Keysight 34465A"));
    m_address =
        meter->add("IP", addressField("MeterIPEdit", isLabAsR950() ? "192.168.127.215" : "192.168.127.200"));
    m_NPLC = meter->add("NPLC", new Field("NPLCedit", 4, "10"));
    const auto adjust = [this] { begin(std::make_unique<AcalRun>(m_station, m_acal, m_address->text())); };
    const auto local = [this] {
        m_station.meter.SendMeterCommand("SYST:LOC");
        m_station.meter.close();
    };
    meter->add({}, row({button("ACALBtn", "ACAL Meter", adjust), button("LocalButton", "Local", local)}));
    m_idleOnly << meter;

    auto *acal = new Form;
    m_acalLabel = acal->add({}, label("Label3"));
    m_acalLabel->setMinimumWidth(fontMetrics().horizontalAdvance(acalTexts[Acal::UnderWay]));
    m_acalProgress = acal->add({}, new QProgressBar);
    m_acalProgress->setObjectName("ProgressBar");
    m_acalProgress->setMaximum(Acal::expectedSeconds);
    m_temperature = acal->add("Temp. deg.C", display("TempEdit", 6));
    return column({group("Meter", meter), group("ACAL", acal), recordNotes(), stretch});
}

QWidget *TSimpleVerForm::resultsColumn()
{
    constexpr int editablePoint = 1;
    std::vector<Column> columns{{.cell = [](int row) { return QString(resultNames.at(row)); }}};
    for (int point = 0; point < std::ssize(pointNames); ++point) {
        columns.push_back(
            {.title = pointNames[point],
             .cell = [=, this](
                         int row) { return directedCell(m_results[point][row], directionOf(*m_direction)); },
             .alignment = Qt::AlignRight,
             .widest = "0.000E+00"});
    }
    columns[1 + editablePoint].store = [this](int row, const QString &text) {
        m_results[editablePoint][row] = text;
        return true;
    };
    m_resultModel = new TableModel(std::move(columns));
    m_readings = new TableModel(
        {{.title = "Name", .cell = readingName},
         {.title = "Value",
          .cell = [this](int row) { return readingText(row, isVoltage() ? &RawWords::Vin : &RawWords::Iin); },
          .alignment = Qt::AlignRight}});
    return column({wholeTable("VerGrid", m_resultModel, int(resultNames.size())),
                   wholeTable("ReadingsGrid", m_readings, channelRows), stretch});
}

void TSimpleVerForm::refresh()
{
    for (QWidget *control : m_idleOnly)
        control->setEnabled(!isBusy());
    m_acalLabel->setText(acalTexts.at(m_acal.state));
    m_acalProgress->setValue(m_acal.seconds);
    m_temperature->setText(m_acal.temperature);
    m_resultModel->refresh(m_resultModel->rowCount());
    m_readings->refresh(channelRows);
}

void TSimpleVerForm::ShowModeControls()
{
    m_form->setRowVisible(m_range, !isVoltage());
    m_form->setRowVisible(m_shunt, !isVoltage());
    SetDefaultPoints();
}

void TSimpleVerForm::SetDefaultPoints()
{
    constexpr std::array defaults{12.5, 37.5, 75.0};
    for (std::size_t index = 0; index < defaults.size(); ++index)
        m_percents[index]->setValue(defaults[index]);
}

void TSimpleVerForm::recordAsFound()
{
    const QPointer stillThere(this);
    const bool isEmpty = std::ranges::all_of(
        m_results, [](const auto &point) { return std::ranges::all_of(point, &QString::isEmpty); });
    if ((isEmpty
         || platform::confirmCarefully("The results are not stored anywhere, and will be cleared. Continue?"))
        && stillThere)
        ClearResultGrid();
}

void TSimpleVerForm::ClearResultGrid()
{
    m_results = {};
    refresh();
}

bool TSimpleVerForm::LoadUncertainties(VerRequest &request)
{
    const auto refuse = [this](TUncertaintyForm::Focus focus, const QString &sentence) {
        m_uncertainties.ask(focus);
        if (!sentence.isEmpty())
            platform::notify({sentence});
        return false;
    };
    const Result<metrology::TFMrange> ofMeter = m_uncertainties.entries().FetchMeterCalUncValues();
    const Result<double> ofShunt = m_uncertainties.entries().FetchShuntUncPPM();
    if (!ofMeter || !ofShunt || *ofShunt == 0)
        return refuse(TUncertaintyForm::MissingValues, !ofMeter   ? ofMeter.error()
                                                       : !ofShunt ? ofShunt.error()
                                                                  : QString());
    request.shunt = {typedNumber(m_shunt->text()).value_or(0), *ofShunt};
    if (request.shunt.ohms <= 0)
        return refuse(TUncertaintyForm::ShuntValue, "Illegal shunt value");
    if (request.shunt.uncertaintyPpm < 0)
        return refuse(TUncertaintyForm::ShuntUncertainty, "Illegal shunt uncertainty");

    if (!QStringList{"1", "10", "100"}.contains(m_NPLC->text()))
        m_NPLC->setText("10");
    request.budget.FMeterUnc = {.RelUnc = m_keysight70->isChecked() ? metrology::accuracyOf34470A
                                                                    : metrology::accuracyOf34465A,
                                .CalUnc = *ofMeter,
                                .NPLC = m_NPLC->text().toInt()};
    return true;
}

void TSimpleVerForm::start()
{
    VerRequest request{.isVoltage = isVoltage(),
                       .range = rangeOf(*m_range),
                       .direction = directionOf(*m_direction),
                       .meterAddress = m_address->text()};
    if (!LoadUncertainties(request))
        return;
    for (std::size_t index = 0; index < m_percents.size(); ++index) {
        const std::optional<double> percent =
            m_percents[index]->required(QString("%1 %").arg(pointNames[index]));
        if (!percent)
            return;
        request.percents[index] = *percent;
    }
    if (base::orWarn(checkCanTake(m_station.channel)))
        begin(std::make_unique<VerificationRun>(m_station, m_acal, m_results, std::move(request)));
}

} // namespace engine::calibration
