/*
 * Builds the calibration window in three columns and adapts it to the mode and the kind of system.
 * The constructor creates the controls, connects them, and then calls showModeControls() and
 * setUpReadings(), which need all of them. Afterwards a timer-like cycle of readings feeds the
 * tables: processor data arrives through m_processor, its constants become texts in m_adjustTexts,
 * and refresh() redraws. Systems with auxiliary processors get more modes, rows and buttons.
 */
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/channel/boardkinds.h"
#include "engine/calibration/check/livevalues.h"
#include "engine/calibration/runs/servicecode.h"
#include "engine/calibration/windows/calibrationform.h"
#include "engine/link/wire/boardtable.h"
#include "platform/bytes.h"
#include "platform/oneof.h"
#include "records/devices/auxiliary.h"
#include "records/system.h"

// The controls of the calibration window, and what they show.
namespace engine::calibration {
namespace {

using namespace widgets;

// The names follow the order of the words: first those of ETHERDATA_STRUCT_T, then the adjustable
// constants. A name moved here would label another word.
constexpr std::array processorNames{"DAC1_5608",     "DAC2_5608",     "Battery_Vsense", "HS_Vsense",
                                    "LS_Vsense",     "LEM1_Isense",   "LEM2_Isense",    "PWM_Duty",
                                    "Status_Flags",  "Vsense_Scalar", "Vsense_Offset",  "Other_Scalar1",
                                    "Other_Offset1", "Other_Scalar2", "Other_Offset2"};
constexpr int processorWords = sizeof(records::ETHERDATA_STRUCT_T) / sizeof(quint16);

QComboBox *modeList(int channel)
{
    const int external = base::shared().extParams[channel].mode;
    const std::tuple<CalMode, const char *, bool> modes[] = {
        {CalMode::Current, "Current", true},
        {CalMode::Voltage, "Voltage", true},
        {CalMode::ECC, "ECC", external & HasECC},
        {CalMode::ELC, "ELC", external & HasELC},
        {CalMode::dsPIC, "dsPIC", hasAuxProcessors()},
        {CalMode::dsPICVerify, "dsPIC verify", hasAuxProcessors()}};
    QComboBox *list = choice("CalModeCB", {});
    // Each entry carries its CalMode as data, so mode() stays right although entries may be left
    // out and positions shift.
    for (const auto &[mode, caption, isOffered] : modes) {
        if (isOffered)
            list->addItem(caption, int(mode));
    }
    return list;
}

QPushButton *currentModeToggle()
{
    QPushButton *toggle = button("CurrModeToggle", "C.O.");
    toggle->setCheckable(true);
    toggle->setToolTip("For normal current calibration only");
    QObject::connect(toggle, &QPushButton::toggled, toggle,
                     [toggle](bool on) { toggle->setText(on ? "C.C." : "C.O."); });
    return toggle;
}

} // namespace

TZiraziVuzForm::TZiraziVuzForm(int CalChan, UncertaintyEntries &entries)
    : RunWindow("TZiraziVuzForm", "Simple Calibration", CalChan, "Stop calibration"),
      m_sheet{CalChan},
      m_processor(CalChan),
      m_uncertainties(CalChan, entries, this)
{
    // Comes first because it creates m_mode, which the cells of the readings column ask for
    // through mode().
    m_settings = settingsColumn();
    m_grid = new CalGrid(m_sheet, m_processor);
    add(row({m_settings, m_grid, readingsColumn()}), 1);
    // Controls in m_idleOnly are locked during a run. Close is not among them, so the operator can
    // always try to leave.
    m_calDac = addButton("CalDACBtn", "Cal DAC", [this] { calibrateDac(); });
    m_idleOnly << m_settings << m_calDac << addButton("StartBtn", "Start", [this] { start(); })
               << addButton("SaveBtn", "Save", [this] { save(); });
    addButton(
        "CloseBtn", "&Close", [this] { reject(); }, QDialogButtonBox::RejectRole);

    // Connected only now, so that filling the lists sets nothing off; the first update is the
    // explicit call below.
    connect(m_mode, &QComboBox::currentIndexChanged, this, [this] { showModeControls(); });
    connect(m_range, &QComboBox::currentIndexChanged, this, [this] { setDefaultPoints(); });
    connect(m_direction, &RadioGroup::changed, this, [this] { changeDirection(); });
    connect(m_verify, &QLineEdit::returnPressed, this, [this] { enterServiceCode(); });
    showModeControls();
    setUpReadings();
}

QWidget *TZiraziVuzForm::settingsColumn()
{
    m_form = new Form;
    m_form->add({}, display("ChanEdit", 12, channelText()));
    m_mode = m_form->add("Mode", modeList(m_sheet.channel));
    m_range = m_form->add("Range", rangeList(calibratedRangesOf(m_sheet.channel)));
    m_direction = m_form->add({}, directionGroup("DirectionRG", "Direction"));
    m_constantCurrent = m_form->add("Output", currentModeToggle());
    m_shunt = new Field("ShuntEdit", 12, "1");
    m_shuntRow = m_form->add({}, column({label("ShuntLabel", "Shunt in Ohm. Enter 1 to ignore."), m_shunt}));
    m_meterGroup = m_form->add({}, meterGroup());
    auto *points = new Form;
    m_high = points->add("High", spinBox("CalHiSE", 1, 100, 50));
    m_low = points->add("Low", spinBox("CalLoSE", 1, 100, 25));
    m_form->add({}, group("Calibration points (%)", points));
    m_averageTime = m_form->add("Average time (s)", spinBox("AvgTimeSE", 1, 10, hasAuxProcessors() ? 2 : 5));
    m_form->setRowVisible(m_averageTime, hasAuxProcessors());
    m_verify = m_form->add({}, new Field("VerifyEdit", 12));
    return m_form;
}

QWidget *TZiraziVuzForm::meterGroup()
{
    // The third button is not kept, since it is the remaining case: a meter is used when Manual is
    // off, and it has a second display only when this one is on.
    m_manual = radioButton("ManualRB", "Manual", true);
    m_agilent = radioButton("MeterRB", "Agilent 34410A");
    m_address = addressField("MeterIPEdit", "192.168.127.200");
    return group("Meter",
                 column({m_manual, m_agilent, radioButton("KeysightRB", "Keysight 34465A"), m_address}));
}

QWidget *TZiraziVuzForm::readingsColumn()
{
    // With seven channel rows and nine processor words the constants start at row 16, and row 17
    // is m_adjustTexts[1], named Vsense_Offset.
    constexpr int firstAdjustRow = channelRows + processorWords;
    m_adjustTexts = QStringList(qsizetype(processorNames.size() - processorWords), "-");
    m_readings = new TableModel(
        {{.title = "Name",
          .cell =
              [](int row) {
                  return row < channelRows ? readingName(row) : QString(processorNames.at(row - channelRows));
              }},
         {.title = "Value",
          .cell =
              [this](int row) {
                  return row < firstAdjustRow ? readingCell(row) : m_adjustTexts[row - firstAdjustRow];
              },
          .store =
              [this](int row, const QString &text) {
                  // isEditable admits only rows from firstAdjustRow on, which keeps this index
                  // from going negative.
                  m_adjustTexts[row - firstAdjustRow] = text;
                  return true;
              },
          .alignment = Qt::AlignRight,
          .widest = "100.000000",
          .isEditable = [](int row) { return row >= firstAdjustRow; }}});
    // Without auxiliary processors only the channel's rows exist, so the cells never reach the
    // processor's words or the constants.
    m_readings->refresh(channelRows + (hasAuxProcessors() ? int(processorNames.size()) : 0));
    QTableView *view = tableView("ReadingsGrid", m_readings);
    showAllColumns(*view, m_readings->rowCount());
    if (!hasAuxProcessors()) {
        view->setMaximumHeight(view->minimumHeight());
        return column({view, stretch});
    }
    QPushButton *get = button("GetBtn", "Get", [this] {
        // Fetching the constants replaces the texts through adjustHeard, so anything typed and not
        // yet set is lost.
        m_processor.fetchAdjust();
        m_processor.fetchReadings();
        refresh();
    });
    QPushButton *set =
        button("SetBtn", "Set", [this] { tellOfProcessor(m_processor.saveAll(m_adjustTexts)); });
    // Where the constants cannot be adjusted the button stays disabled. It must then stay out of
    // m_idleOnly, or refresh() would enable it as soon as no run is busy.
    set->setEnabled(canAdjustAuxProcessors());
    if (canAdjustAuxProcessors())
        m_idleOnly << set;
    return column({view, row({get, set})});
}

QString TZiraziVuzForm::readingCell(int row) const
{
    if (row < channelRows)
        return readingText(row, mode() == CalMode::Current ? &RawWords::Iin : &RawWords::Vin);
    if (!m_processor.readings)
        return "-";
    // The record is read as consecutive 16-bit words. HS_Vsense has index 3 and so starts at byte
    // 6; a value of 4097 appears as 0x1001.
    return "0x"
           + hexWord(platform::valueAt<quint16>(platform::bytesOf(*m_processor.readings),
                                                (row - channelRows) * qsizetype(sizeof(quint16))));
}

void TZiraziVuzForm::setUpReadings()
{
    constexpr int readingsPerSecond = 10, usualSeconds = 5;
    m_station.readings.readingsPerAverage = [this] {
        // The first condition that fits wins. Voltage without a meter averages 10 readings; an
        // average time of 2 seconds gives 20, and the usual 5 seconds give 50.
        const int seconds = mode() == CalMode::Voltage && !usesMeter() ? 1
                            : canAdjustAuxProcessors()                 ? m_averageTime->value()
                                                                       : usualSeconds;
        return seconds * readingsPerSecond;
    };
    // In the processor's modes readings count as steady whatever the channel does. Otherwise it
    // must be driven and, on a high-power system, its STFLAG must be 0.
    m_station.readings.isSteady = [this](bool isDriven) {
        const bool isSwitching =
            link::isHighPowerSystem() && base::arrays().auxBlocks[m_sheet.channel].AsSettings.STFLAG != 0;
        return watchesProcessor() || (isDriven && !isSwitching);
    };
    // Both branches must leave as many texts as there are constants, since the table indexes them
    // by row. fill() keeps the length.
    m_processor.adjustHeard = [this] {
        m_processor.adjust ? m_adjustTexts = AuxProcessor::textsOf(*m_processor.adjust)
                           : m_adjustTexts.fill("-");
    };
    // The processor is asked in each round only in its own modes; elsewhere its readings change
    // only through Get.
    startReadings([this] {
        if (watchesProcessor())
            m_processor.fetchReadings();
    });
}

bool TZiraziVuzForm::watchesProcessor() const
{
    return canAdjustAuxProcessors() && mode() >= CalMode::dsPIC;
}

void TZiraziVuzForm::refresh()
{
    for (QWidget *control : m_idleOnly)
        control->setEnabled(!isBusy());
    // The number of rows stays as it was built; only the contents are renewed.
    m_readings->refresh(m_readings->rowCount());
    m_grid->refresh();
}

void TZiraziVuzForm::showModeControls()
{
    const bool isOfProcessor = mode() >= CalMode::dsPIC, isVoltage = mode() == CalMode::Voltage;
    // The toggle and Cal DAC appear only for current calibration on system types 0 and 7.
    const bool hasDacControls =
        mode() == CalMode::Current && platform::isOneOf(+base::settings().SystemType, 0, 7);
    m_form->setRowVisible(m_range, !isOfProcessor && !isVoltage);
    m_shuntRow->setVisible(!isOfProcessor && !isVoltage);
    m_meterGroup->setVisible(!isOfProcessor);
    m_direction->setVisible(!isOfProcessor && !(isVoltage && hasAuxProcessors()));
    m_form->setRowVisible(m_constantCurrent, hasDacControls);
    m_calDac->setVisible(hasDacControls);
    // With the meter group hidden, Manual ensures that the request carries no meter address. The
    // choice stays Manual after leaving the mode.
    if (isOfProcessor)
        m_manual->setChecked(true);
    // Turns the field back from a shown dsPIC result into a hidden entry for the service code.
    // Without this it would stay read-only and enterServiceCode() would ignore it.
    m_verify->clear();
    m_verify->setReadOnly(false);
    m_verify->setEchoMode(QLineEdit::Password);
    m_verify->setMinimumWidth(0);
    m_verify->setVisible(offersVerification());
    setDefaultPoints();
}

void TZiraziVuzForm::setDefaultPoints()
{
    // The upper point is 50 percent for current in the full range and 75 otherwise. This
    // overwrites points the operator has set, on each change of mode or range.
    m_high->setValue(mode() == CalMode::Current && rangeOf(*m_range) == metrology::fullRange ? 50 : 75);
    m_low->setValue(25);
}

} // namespace engine::calibration
