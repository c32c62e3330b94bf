/*
 * Edits the settings of several data files with a single set of fields, which show one file and
 * one of its curves at a time. m_file and LastCurveIndex tell whose values the fields hold.
 * Whenever the selection moves, storeFile() or storeCurve() first writes the fields back to the
 * former entry, and only then are the indices changed and the fields refilled. Entries that were
 * left are thus already changed in m_files before OK, which stores just the last one. run() starts
 * this by choosing a file and reports how the dialog ended.
 */
#include "datamgmt/chart/dialogs/datafilesettingsdlg.h"

#include "datamgmt/chart/dialogs/curveforms.h"
#include "datamgmt/chart/dialogs/impcolorsdlg.h"
#include "datamgmt/chart/dialogs/styleforms.h"
#include "datamgmt/core/content/timeoffset.h"
#include "datamgmt/frame/boxes.h"
#include "widgets/fields/colorbutton.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/fieldchecks.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

#include <QListWidget>

namespace datamgmt {

using namespace widgets;

namespace {

// A derivative is listed with the legend and the colour of the cell's line.
std::pair<QString &, TColor &> listedLook(const ChartKind &kind, TCurveSettings &curve)
{
    // The pair holds references into the curve, so assigning to them changes the curve itself. A
    // derivative must have at least one part, or at() throws.
    const CurveExtras extras = kind.extrasOf(curve);
    if (extras == CurveExtras::DifferentialCapacity || extras == CurveExtras::DifferentialVoltage)
        return {curve.parts.at(0).Legend, curve.parts.at(0).CurveColor};
    return {curve.Legend, curve.CurveColor};
}

} // namespace

TDataFileSettingsDlg::TDataFileSettingsDlg(const ChartKind &kind, const TChartSettings &settings,
                                           std::vector<TDataFileRec> &files, AutoColors &colors,
                                           QWidget *parent)
    : Dialog("DataFileSettingsDlg", "Data File Settings", parent),
      m_kind(kind),
      m_settings(settings),
      m_files(files),
      m_colors(colors),
      m_checks(new FieldChecks(*this, [](const QString &sentence) { tell(sentence); }))
{
    m_checks->setParent(this);
    QStringList names;
    for (const TDataFileRec &file : files)
        names << file.DataFileName;
    // Starts without a choice, so that run() causes a change of index, and with it showFile(),
    // even for file 0.
    DataFileComboBox = add(choice("DataFileComboBox", names, -1));
    CurvesCheckListBox = new QListWidget;
    CurvesCheckListBox->setObjectName("CurvesCheckListBox");
    CurvesCheckListBox->setMinimumWidth(30 * fontMetrics().averageCharWidth());
    m_curveFields = makeCurveFields();
    QWidget *times = makeTimeFields(), *cycles = makeCycleFields();
    // Hidden groups are still filled by showFile() and read by storeFile(), so all of them must
    // exist for each kind of chart.
    times->setVisible(kind.type == PlotType::Time);
    cycles->setVisible(kind.type == PlotType::Cycle);
    add(row({CurvesCheckListBox, column({m_curveFields, cycles, stretch}), times}), 1);

    addButton(
        "RemoveButton", "Remove data file", [this] { RemoveButtonClick(); }, QDialogButtonBox::ResetRole);
    // Fields are checked first, since storeFile() takes them as they are. Only the file on display
    // is left to store; the others were stored when the choice moved on.
    addOkCancel([this] {
        if (!m_checks->leaveField())
            return false;
        storeFile();
        return true;
    });
    m_checks->exempt(findChild<QPushButton *>("CancelBtn"));
    connect(DataFileComboBox, &QComboBox::currentIndexChanged, this, &TDataFileSettingsDlg::showFile);
    // A click on a check mark alone doesn't choose its line.
    connect(CurvesCheckListBox, &QListWidget::itemChanged, CurvesCheckListBox,
            [this](QListWidgetItem *line) { CurvesCheckListBox->setCurrentItem(line); });
    // storeCurve() must come first: it writes to the row in LastCurveIndex, which showCurve() then
    // changes. The other way round, the old fields would end up in the new curve.
    connect(CurvesCheckListBox, &QListWidget::currentRowChanged, this, [this](int index) {
        storeCurve();
        showCurve(index);
    });
    CurvesCheckListBox->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(CurvesCheckListBox, &QWidget::customContextMenuRequested, this,
            &TDataFileSettingsDlg::editExtras);
}

QWidget *TDataFileSettingsDlg::makeCurveFields()
{
    const bool isTimeChart = m_kind.type == PlotType::Time;
    const auto axis = [&](const QString &title, int number) {
        return title + m_kind.YDataNames.value(m_settings.Y[number].Data);
    };
    // A button's place is the number of its axis: storeCurve() uses it as index into Y and stores
    // it in Yaxis. The quantity behind each title shows which curves may go there.
    m_axis = new RadioGroup("YAxis", "Axis",
                            {axis("Left Y-axis:  ", LeftAxis), axis("Right Y-axis: ", RightAxis),
                             axis(isTimeChart ? "Add Left Y-axis:  " : "Add left Y-axis:  ", AddLeftAxis),
                             axis(isTimeChart ? "Add Right Y-axis: " : "Add right Y-axis: ", AddRightAxis)},
                            -1);
    LegendEdit = textField("LegendEdit");
    LegendEdit->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    // Entries are converted to TPenStyle by their index, and those of the data markers to
    // PointerStyle, so both lists must keep the order of their enumerations.
    StyleComboBox = choice("StyleComboBox", {"Solid", "Dash", "Dot", "DashDot", "DashDotDot"}, -1);
    DataMarkCheckBox = checkBox("DataMarkCheckBox", "Data markers");
    DataMarkComboBox = choice("DataMarkComboBox",
                              {"Rectangle", "Circle", "Triangle", "DownTriangle", "Cross", "DiagCross",
                               "Star", "Diamond", "SmallDot"},
                              -1);
    ColorPanel = new ColorButton("ColorPanel", printing::toQColor(noColor));
    ColorPanel->setDisabled(m_kind.type == PlotType::Impedance); // it has one for each spectrum
    WidthSpinEdit = spinBox("WidthSpinEdit", 1, 25, 1);
    PlotNegCheckBox = checkBox("PlotNegCheckBox", "Plot negative");
    PlotNegCheckBox->setVisible(isTimeChart);

    auto *form = new Form;
    form->add("Legend", LegendEdit);
    form->add("Line style", StyleComboBox);
    form->add("Width", WidthSpinEdit);
    form->add({}, row({button("ColorButton", "Color", [this] { chooseColor(); }), ColorPanel, stretch}));
    form->add({}, row({DataMarkCheckBox, DataMarkComboBox, stretch}));
    form->add({}, PlotNegCheckBox);
    return column({m_axis, form});
}

QWidget *TDataFileSettingsDlg::makeTimeFields()
{
    // The place of the chosen button is stored as MultiLevelData.Option, so the order of the texts
    // is part of the stored settings.
    MLRadioGroup =
        new RadioGroup("MLRadioGroup", "Multi-level pulsing",
                       {"Connect all points", "Automatic split up curve", "Manual split up curve"}, -1);
    MLPEdit = textField("MLPEdit");
    MLPEdit->setToolTip("Enter steps to split up curve (max. 16)");
    MLRadioGroup->layout()->addWidget(MLPEdit);
    LastDPonlyCheckBox = checkBox("LastDPonlyCheckBox", "Only show last data point");
    MLRadioGroup->layout()->addWidget(LastDPonlyCheckBox);
    PulseRadioGroup =
        new RadioGroup("PulseRadioGroup", "Pulse plotting", {"High and low", "High only", "Low only"}, -1);
    auto *form = new Form;
    XoffsetEdit = form->add("Time offset", textField("XoffsetEdit"));
    // The first function refuses text that can't be read as an offset; the second rewrites it in
    // the standard form. The second dereferences the result without a test, so it may only run on
    // text that the first has accepted.
    m_checks->add(
        XoffsetEdit,
        {.check = [this]() -> Result<void> {
             if (!readTimeOffset(XoffsetEdit->text()))
                 return failure("Not a legal entry.");
             return {};
         },
         .left = [this] { XoffsetEdit->setText(timeOffsetText(*readTimeOffset(XoffsetEdit->text()))); }});
    return column({MLRadioGroup, PulseRadioGroup, form, stretch});
}

QWidget *TDataFileSettingsDlg::makeCycleFields()
{
    auto *form = new Form;
    // Both spin boxes begin at 1 and limit what they are given: a 0 from the file is shown as 1,
    // and storeFile() then writes 1.
    FadeRateInitSpinEdit = form->add("Fade rate init cycle", spinBox("FadeRateInitSpinEdit", 1, 32'000, 1));
    FadeRateInitSpinEdit->setToolTip("Cycle to which the capacity is referenced to");
    DCResStepSpinEdit = form->add("DC resistance step", spinBox("DCResStepSpinEdit", 1, 127, 1));
    DCResStepSpinEdit->setToolTip("The DC resistance is calculated as dV/dI between this and the following "
                                  "step.");
    return group("Additional info", form);
}

// Choosing the file fires showFile(), which fills the fields. Removal also ends the dialog with
// accept(), so m_isToRemove has to tell it from OK. Nothing here resets that flag, so use a new
// dialog for each run.
TDataFileSettingsDlg::Outcome TDataFileSettingsDlg::run(int file)
{
    DataFileComboBox->setCurrentIndex(file);
    if (!runModal(*this))
        return Outcome::Cancel;
    return m_isToRemove ? Outcome::Remove : Outcome::Ok;
}

void TDataFileSettingsDlg::showFile(int index)
{
    // Has to run while m_file still names the former file. With a negative m_file, when no file
    // has been shown yet, it does nothing.
    storeFile();
    m_file = index;
    const TDataFileRec &file = m_files[index];
    MLRadioGroup->setCurrent(file.MultiLevelData.Option);
    MLPEdit->setText(file.MultiLevelData.ManStr);
    LastDPonlyCheckBox->setChecked(file.MultiLevelData.LastDPonly);
    PulseRadioGroup->setCurrent(file.PulseHiLoPlot);
    XoffsetEdit->setText(timeOffsetText(file.TimeOffset));
    FadeRateInitSpinEdit->setValue(file.FadeRateInitCyc);
    DCResStepSpinEdit->setValue(file.DCResStep);
    listCurves();
}

// The curve that was chosen in one file is chosen in the next too.
void TDataFileSettingsDlg::listCurves()
{
    const TDataFileRec &file = m_files[m_file];
    const int chosen = LastCurveIndex;
    // Without this, filling the list would fire the handlers that call storeCurve(). As m_file is
    // already the new file, the former file's fields would be written into it.
    const QSignalBlocker quiet(CurvesCheckListBox);
    CurvesCheckListBox->clear();
    // A row in the list is used as index into the file's curves, so the listed curves must be the
    // first ones, in the same order.
    for (size_t i = 0; i < m_kind.listedCurves(file); ++i) {
        auto *line = new QListWidgetItem(m_kind.listText(file, i), CurvesCheckListBox);
        line->setCheckState(file.curves[i].Plotted ? Qt::Checked : Qt::Unchecked);
    }
    // With row 5 chosen before and only 4 lines now, nothing is chosen. Since signals are blocked,
    // showCurve() is called by hand; it also sets LastCurveIndex to the row that really is
    // current.
    CurvesCheckListBox->setCurrentRow(chosen < CurvesCheckListBox->count() ? chosen : -1);
    showCurve(CurvesCheckListBox->currentRow());
}

void TDataFileSettingsDlg::showCurve(int index)
{
    // Set even for -1, which makes storeCurve() do nothing. The fields then still show the former
    // curve, but those values go nowhere.
    LastCurveIndex = index;
    if (index < 0)
        return;
    TCurveSettings &curve = m_files[m_file].curves[index];
    const auto &[Legend, Color] = listedLook(m_kind, curve);
    m_axis->setCurrent(curve.Yaxis);
    LegendEdit->setText(Legend);
    StyleComboBox->setCurrentIndex(curve.Style);
    DataMarkCheckBox->setChecked(curve.DataMarksON);
    DataMarkComboBox->setCurrentIndex(int(curve.PointerStyle));
    PlotNegCheckBox->setChecked(curve.PlotNeg);
    ColorPanel->setColor(printing::toQColor(Color));
    WidthSpinEdit->setValue(curve.Width);
}

void TDataFileSettingsDlg::storeFile()
{
    if (m_file < 0)
        return;
    // The curve belongs to the same file, so it is stored along with it, before m_file can change.
    storeCurve();
    TDataFileRec &file = m_files[m_file];
    file.MultiLevelData = {.Option = quint8(std::max(MLRadioGroup->current(), 0)),
                           .ManStr = MLPEdit->text(),
                           .LastDPonly = LastDPonlyCheckBox->isChecked()};
    file.PulseHiLoPlot = quint8(std::max(PulseRadioGroup->current(), 0));
    // Untouched, it keeps what its text has rounded.
    if (XoffsetEdit->text() != timeOffsetText(file.TimeOffset))
        file.TimeOffset = readTimeOffset(XoffsetEdit->text()).value_or(file.TimeOffset);
    file.FadeRateInitCyc = FadeRateInitSpinEdit->value();
    file.DCResStep = DCResStepSpinEdit->value();
}

void TDataFileSettingsDlg::storeCurve()
{
    if (LastCurveIndex < 0)
        return;
    QListWidgetItem &line = *CurvesCheckListBox->item(LastCurveIndex);
    TCurveSettings &curve = m_files[m_file].curves[LastCurveIndex];
    const int axis = m_axis->current();
    // The axis is taken only if the curve suits the quantity plotted there; otherwise the curve
    // keeps its former axis. The test for a negative index comes first, as it can't be used on Y.
    if (axis >= 0 && m_kind.fits(curve, m_settings.Y[axis].Data)) {
        curve.Yaxis = quint8(axis);
    } else {
        tell("Data and axis must be of the same type");
        // Unchecking emits itemChanged, whose handler would make this line the current one again,
        // in the middle of a move to another line.
        const QSignalBlocker quiet(CurvesCheckListBox);
        if (m_kind.type != PlotType::Time)
            line.setCheckState(Qt::Unchecked);
    }
    // Read after the possible unchecking above, so a curve that doesn't suit its axis isn't
    // plotted. In a time chart the check mark stays as it is.
    curve.Plotted = line.checkState() == Qt::Checked;
    // The const applies to the pair, not to what its references point to, so the assignments below
    // do reach the curve.
    const auto &[Legend, Color] = listedLook(m_kind, curve);
    Legend = LegendEdit->text();
    curve.Style = TPenStyle(std::max(StyleComboBox->currentIndex(), 0));
    curve.DataMarksON = DataMarkCheckBox->isChecked();
    curve.PointerStyle = PointerStyle(std::max(DataMarkComboBox->currentIndex(), 0));
    curve.PlotNeg = PlotNegCheckBox->isChecked();
    curve.Width = WidthSpinEdit->value();
    Color = printing::toColor(ColorPanel->color());
    // A curve that isn't plotted needs no colour, so none is drawn from the automatic ones.
    if (!curve.Plotted)
        return;
    if (Color == noColor)
        Color = m_colors.next();
    // Plotted parts without a colour get one too: the curve's own in an impedance chart, otherwise
    // the next automatic one. For a derivative, Color is that of parts[0], which is therefore
    // already set here.
    for (TCurvePart &part : curve.parts) {
        if (part.Plotted && part.CurveColor == noColor)
            part.CurveColor = m_kind.type == PlotType::Impedance ? Color : m_colors.next();
    }
}

bool TDataFileSettingsDlg::isVoltageInput(int AuxNum) const
{
    constexpr int voltage = 0; // in YDataNames
    // Input 0 never counts. Any other number needs a curve of this file that bears it and suits
    // the voltage quantity.
    return std::ranges::any_of(m_files[m_file].curves, [&](const TCurveSettings &input) {
        return AuxNum > 0 && input.Number == AuxNum && m_kind.fits(input, voltage);
    });
}

void TDataFileSettingsDlg::editExtras(QPoint place)
{
    const QListWidgetItem *line = CurvesCheckListBox->itemAt(place);
    if (!line)
        return;
    constexpr int otherLines = 7; // fewer inputs than the list has lines
    constexpr char wrongInput[] = "The AUX selected must be a Voltage input";
    // The upper limit for the input number: a list of 10 lines allows 0 to 3.
    const int lastInput = CurvesCheckListBox->count() - otherLines;
    TCurveSettings &curve = m_files[m_file].curves[CurvesCheckListBox->row(line)];
    // The forms work on a copy, so a cancelled form or a refused input leaves the curve untouched.
    TCurveSettings edited = curve;
    const CurveExtras extras = m_kind.extrasOf(curve);
    switch (extras) {
    case CurveExtras::None:
        return;
    case CurveExtras::DifferentialCapacity:
    case CurveExtras::DifferentialVoltage:
        if (!(extras == CurveExtras::DifferentialCapacity
                  ? runForm<TRefSetForm>(edited, lastInput, this)
                  : runForm<TDiffVolSetForm>(edited, lastInput, this)))
            return;
        // Only the anode and cathode lines are switched off for an unsuitable input; the cell's
        // line and the other entries are still taken over.
        if (!isVoltageInput(edited.AuxNum)) {
            edited.parts[1].Plotted = edited.parts[2].Plotted = false;
            tell(wrongInput);
        }
        break;
    case CurveExtras::Reference:
        if (!runForm<TRefSet2Form>(edited, lastInput, this))
            return;
        // Here an unsuitable input discards the whole edit, unlike the derivatives above.
        if (!isVoltageInput(edited.AuxNum))
            return tell(wrongInput);
        break;
    case CurveExtras::Bits:
        if (edited.CurveColor == noColor)
            edited.CurveColor = m_colors.next();
        if (!runForm<TSMBbitsForm>(edited, edited.AddDesignation, this))
            return;
        break;
    }
    curve = std::move(edited);
    // storeCurve() later writes these two fields back into the curve, so they must show the new
    // values or the form's legend and colour would be overwritten.
    const auto &[Legend, Color] = listedLook(m_kind, curve);
    LegendEdit->setText(Legend);
    ColorPanel->setColor(printing::toQColor(Color));
}

void TDataFileSettingsDlg::chooseColor()
{
    if (LastCurveIndex < 0)
        return tell("You must select a curve before you can set its color.");
    // In an impedance chart the colour field is disabled and the colours have a form of their own.
    // That form works on the curve directly, and the field is updated so that storeCurve() doesn't
    // bring back the old colour. In other charts the colour stays in the field until storeCurve().
    if (m_kind.type != PlotType::Impedance)
        return ColorPanel->click();
    TCurveSettings &curve = m_files[m_file].curves[LastCurveIndex];
    if (runForm<TImpColorsDlg>(curve, this))
        ColorPanel->setColor(printing::toQColor(curve.CurveColor));
}

void TDataFileSettingsDlg::RemoveButtonClick()
{
    if (!confirm(QString("Remove %1?").arg(DataFileComboBox->currentText())))
        return;
    // Set before accept() ends the dialog, because run() reads it afterwards. The file itself
    // stays in the list here; run() only reports Outcome::Remove.
    m_isToRemove = true;
    accept();
}

} // namespace datamgmt
