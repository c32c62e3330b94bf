/*
 * Edits a chart's settings on three tabs, working on a copy of them. The font and legend buttons
 * change the copy at once, while check boxes, sliders and text fields are read by store() when OK
 * is pressed. OK runs the field checks, then the check for reversed limits, then store(), and only
 * after that overwrites the caller's settings, so Cancel leaves those as they were. A new quantity
 * on an axis leads to followX(), which hands the X quantity to the Y groups and the X part.
 */
#include "datamgmt/chart/dialogs/chartoptionsdlg.h"

#include "datamgmt/chart/dialogs/axisgroup.h"
#include "datamgmt/chart/dialogs/styleforms.h"
#include "datamgmt/chart/dialogs/xaxispart.h"
#include "datamgmt/frame/boxes.h"
#include "printing/canvas/typeface.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/fieldchecks.h"
#include "widgets/fields/form.h"

#include <QGridLayout>
#include <QTabWidget>

namespace datamgmt {
namespace {

using namespace widgets;

// In the order of the axes' numbers, X behind them.
constexpr struct {
    // `inQuestion` goes into the question of checkLimits(). An entry's place is also the axis's
    // index in m_axes, so both must keep the same order.
    const char *prefix, *title, *inQuestion;
} axisNames[] = {{"Y1", "Left Y-axis", "Left Y-axis "},
                 {"Y2", "Right Y-axis", "Right Y-axis "},
                 {"Y3", "Additional left Y-axis", "Add Left Y-axis "},
                 {"Y4", "Additional right Y-axis", "Add Right Y-axis "},
                 {"X", "X-axis", "X-axis"}};

} // namespace

// `kind` is kept by reference, and the OK handler writes to `settings` and `FRAmode`, so all three
// must outlive the dialog.
TChartOptionsDlg::TChartOptionsDlg(const ChartKind &kind, TChartSettings &settings, bool &FRAmode,
                                   QWidget *parent)
    : Dialog("ChartOptionsDlg", "Chart Options", parent),
      m_kind(kind),
      m_edited(settings),
      m_checks(new FieldChecks(*this, [](const QString &sentence) { tell(sentence); }))
{
    m_checks->setParent(this);
    auto *pages = add(new QTabWidget, 1);
    pages->setObjectName("PageControl");
    pages->addTab(makeAxisPage(), "Axis");
    pages->addTab(makeTitlePage(), "Titles");
    auto *onlyFRA = checkBox("FRAOnlyCheckBox", "FRA only", FRAmode);
    pages->addTab(column({onlyFRA, stretch}), "General");
    for (int page = 0; page < pages->count(); ++page)
        pages->widget(page)->layout()->setContentsMargins(contentsMargins() + layout()->contentsMargins());
    // The order matters: checkLimits() may exchange limits in the fields, which store() then
    // reads. Returning false before store() leaves both the copy's fields and the caller's
    // settings unwritten.
    addOkCancel([this, onlyFRA, &settings, &FRAmode] {
        if (!m_checks->leaveField() || !checkLimits())
            return false;
        store();
        settings = m_edited;
        FRAmode = onlyFRA->isChecked();
        return true;
    });
    // The button is looked up by name, so this must follow addOkCancel(), which makes it.
    m_checks->exempt(findChild<QPushButton *>("CancelBtn"));
    // Brings the groups in line with the initial X quantity. It needs m_axes and m_XPart, which
    // makeAxisPage() fills.
    followX();
}

QWidget *TChartOptionsDlg::makeAxisPage()
{
    // Each group keeps a reference to its axis inside m_edited and writes there directly, so
    // m_edited must stay in place while the groups exist.
    for (size_t i = 0; i < m_axes.size(); ++i) {
        m_axes[i] = new AxisGroup(axisNames[i].prefix, axisNames[i].title, m_kind, m_edited.axis(int(i)));
        connect(m_axes[i], &AxisGroup::quantityChanged, this, &TChartOptionsDlg::followX);
    }
    AxisGroup *X = m_axes.back();
    m_XPart = makeXAxisPart(m_kind, m_edited, *X->limits(), *m_checks);
    // The cast is unchecked: it relies on an AxisGroup having a box layout. Index 1 puts the part
    // behind the layout's first item.
    static_cast<QBoxLayout *>(X->layout())->insertWidget(1, m_XPart);

    auto *page = new QWidget;
    auto *layout = new QGridLayout(page);
    layout->addWidget(m_axes[LeftAxis], 0, 0);
    layout->addWidget(m_axes[RightAxis], 0, 1);
    layout->addWidget(m_axes[AddLeftAxis], 1, 0);
    layout->addWidget(m_axes[AddRightAxis], 1, 1);
    layout->addWidget(X, 0, 2, 2, 1);
    layout->addWidget(makeAxisGeneral(), 2, 0, 1, 2);
    layout->addWidget(makeAxisPositions(), 2, 2);
    return page;
}

QWidget *TChartOptionsDlg::makeAxisGeneral()
{
    NegDisCheckBox = checkBox("NegDisCheckBox", "Discharge plotted negative", m_edited.NegDis);
    PlotSpecCheckBox = checkBox("PlotSpecCheckBox", "Plot specific values", m_edited.PlotSpecific);
    const bool byArea = m_edited.PlotSpecificArea, byVolume = m_edited.PlotSpecificVolume;
    // One base has to be on: if a chart has none of the three flags set, Mass is checked, and
    // store() then writes PlotSpecificMass as true.
    m_bases = {radioButton("MassRadioButton", "Mass", m_edited.PlotSpecificMass || !(byArea || byVolume)),
               radioButton("AreaRadioButton", "Area", byArea),
               radioButton("VolumeRadioButton", "Volume", byVolume)};
    InclProcNameCB = checkBox("InclProcNameCB", "Incl. proc. name", m_edited.ProcNameInLegend);
    InclProcDescCB = checkBox("InclProcDescCB", "Incl. proc. description", m_edited.ProcDescInLegend);
    QWidget *bases = row({m_bases[0], m_bases[1], m_bases[2], stretch});
    // toggled() reports changes only, so the initial visibility is set by hand.
    bases->setVisible(m_edited.PlotSpecific);
    PlotSpecCheckBox->setHidden(m_kind.type == PlotType::Impedance);
    connect(PlotSpecCheckBox, &QCheckBox::toggled, bases, &QWidget::setVisible);
    // The legend's font follows only if the font form was accepted and the question is answered
    // with yes. Both fonts change in m_edited, so Cancel of the whole dialog still drops them.
    QPushButton *font = button("AxisFontButton", "Font", [this] {
        if (runForm<FontForm>(m_edited.AxisFont, this) && confirm("Apply to Legend also?"))
            m_edited.LegendFont = m_edited.AxisFont;
    });
    QPushButton *legend =
        button("LegendButton", "Legend", [this] { runForm<TLegendSetForm>(m_edited, this); });
    return group("Axis general", row({column({NegDisCheckBox, PlotSpecCheckBox, bases, stretch}),
                                      column({InclProcNameCB, InclProcDescCB, stretch}),
                                      column({font, legend, stretch}), stretch}));
}

QWidget *TChartOptionsDlg::makeAxisPositions()
{
    constexpr const char *names[] = {"LeftTrackBar", "RightTrackBar", "AddLeftTrackBar", "AddRightTrackBar"};
    constexpr const char *captions[] = {"Left", "Right", "Add. left", "Add. right"};
    auto *form = new Form;
    for (size_t i = 0; i < m_positions.size(); ++i)
        m_positions[i] = form->add(captions[i], slider(names[i], 20, m_edited.Y[i].AxisPos));
    // Moves the sliders only; the positions reach m_edited in store().
    QPushButton *standard = button("DefaultButton", "Default", [this] {
        for (size_t i = 0; i < m_positions.size(); ++i)
            m_positions[i]->setValue(standardPositionOf(int(i)));
    });
    AxisUseCusPosCB = checkBox("AxisUseCusPosCB", "Use custom position", m_edited.AxisUseCusPos);
    // A custom position locks the sliders and the Default button. It is called once directly,
    // because toggled() isn't emitted for the initial state. Locked sliders keep their values, and
    // store() still reads them.
    const auto follow = [form, standard](bool isCustom) {
        form->setDisabled(isCustom);
        standard->setDisabled(isCustom);
    };
    follow(m_edited.AxisUseCusPos);
    connect(AxisUseCusPosCB, &QCheckBox::toggled, this, follow);
    return group("Y-axes position", column({form, row({AxisUseCusPosCB, stretch, standard})}));
}

QWidget *TChartOptionsDlg::makeTitlePage()
{
    TitleEdit = textField("TitleEdit", m_edited.Title);
    FootEdit = textField("FootEdit", m_edited.Foot);
    auto *form = new Form;
    form->add("Title", makeTitle("TitleFontButton", TitleEdit, m_edited.TitleFont));
    form->add("Footer", makeTitle("FootFontButton", FootEdit, m_edited.FootFont));
    return column({form, stretch});
}

// `font` must be a member of m_edited or live as long, since the button's handler keeps the
// reference. The font is changed there at once and shown in the field, whereas the text waits for
// store().
QWidget *TChartOptionsDlg::makeTitle(const QString &name, QLineEdit *edit, printing::TFont &font)
{
    edit->setFont(toQFont(font));
    return row({edit, button(name, "Font", [this, edit, &font] {
                    if (runForm<FontForm>(font, this))
                        edit->setFont(toQFont(font));
                })});
}

// Runs after a change on any axis, not just X, because all groups are connected to it.
void TChartOptionsDlg::followX()
{
    const QString XQuantity = m_axes.back()->quantity();
    for (int i = 0; i < YAxisCount; ++i)
        m_axes[i]->followX(XQuantity);
    m_XPart->follow(XQuantity);
}

// Takes the first axis, in the order Y1 to Y4 and then X, whose fixed limits are the wrong way
// round. A minimum of 5 and a maximum of 2 become 2 and 5 after a yes; a no returns false and so
// stops OK for new input.
bool TChartOptionsDlg::checkLimits()
{
    const auto reversed = std::ranges::find_if(m_axes, &AxisGroup::isReversed);
    if (reversed == m_axes.end())
        return true;
    if (!confirm(QString("Looks like Minimum and Maximum of %1 are reversed.\n"
                         "Click Yes to auto correct or No to re-input.")
                     .arg(axisNames[reversed - m_axes.begin()].inQuestion)))
        return false;
    (*reversed)->exchangeLimits();
    return true;
}

void TChartOptionsDlg::store()
{
    // Read before the groups store, since the X group may replace this number. If it did, the new
    // quantity's scale is looked up, or 1 is taken where the kind lists none.
    const int formerX = m_edited.X.Data;
    for (AxisGroup *axis : m_axes)
        axis->store();
    // Unless the quantity changes, a chart keeps the scale that its file gave it.
    if (m_edited.X.Data != formerX)
        m_edited.XScale = m_kind.XScales.value(m_edited.X.Data, 1);
    // Comes after the scale is set, so whatever the X part writes has the last word.
    m_XPart->store(m_edited);
    for (size_t i = 0; i < m_positions.size(); ++i)
        m_edited.Y[i].AxisPos = m_positions[i]->value();
    m_edited.AxisUseCusPos = AxisUseCusPosCB->isChecked();
    m_edited.NegDis = NegDisCheckBox->isChecked();
    m_edited.PlotSpecific = PlotSpecCheckBox->isChecked();
    m_edited.PlotSpecificMass = m_bases[0]->isChecked();
    m_edited.PlotSpecificArea = m_bases[1]->isChecked();
    m_edited.PlotSpecificVolume = m_bases[2]->isChecked();
    m_edited.ProcNameInLegend = InclProcNameCB->isChecked();
    m_edited.ProcDescInLegend = InclProcDescCB->isChecked();
    m_edited.Title = TitleEdit->text();
    m_edited.Foot = FootEdit->text();
}

} // namespace datamgmt
