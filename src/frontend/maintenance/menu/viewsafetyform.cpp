#include "frontend/maintenance/menu/viewsafetyform.h"

#include "controls/floatedit.h"
#include "frontend/startup/state/state.h"
#include "records/channel.h"
#include "widgets/fields/controls.h"

#include <QGridLayout>

namespace frontend {
namespace {

struct Limit {
    const char *caption, *dischargeHint, *chargeHint;
};

constexpr Limit limits[] = {
    {" I", "Max. discharge current ", "Max. charge current"},
    {" V", "Max discharge voltage", "Max charge voltage"},
    {" Vsafe", "Low safety voltage", "High safety voltage"},
    {" Isafe", "Max safe discharge current.", "Max safe charge current."},
    {" P Bat safe", "Max safe discharge battery power.", "Max safe charge battery power."},
    {" P Ch safe", "Max safe discharge channel  power.", "Max safe charge channel  power."},
    {" PS V", "Discharge power supply voltage.", "Charge power supply voltage."},
};

} // namespace

ViewSafetyForm::ViewSafetyForm(QWidget *parent) : Dialog("ViewSafetyForm", "Safety Settings", parent)
{
    using widgets::label;
    auto *grid = new QGridLayout(add(new QWidget));
    grid->addWidget(label("DischargeLabel", "Discharge"), 0, 1);
    grid->addWidget(label("ChargeLabel", "Charge"), 0, 2);
    for (int index = 0; index < int(m_specs.size()); ++index) {
        const int row = index / 2, side = index % 2;
        if (side == 0)
            grid->addWidget(label(QString("specslbl(%1)").arg(row), limits[row].caption), row + 1, 0);
        auto *field = m_specs[std::size_t(index)] =
            new controls::FloatEditX(QString("ChSpecs(%1)").arg(index));
        field->Edit1->setReadOnly(true);
        widgets::setColors(*field->Edit1, palette().color(QPalette::Text), palette().color(QPalette::Window));
        field->setToolTip(side == 0 ? limits[row].dischargeHint : limits[row].chargeHint);
        grid->addWidget(field, row + 1, side + 1);
    }
    setEscapeButton(addButton(
        "CloseBtn", "&Close", [this] { hide(); }, QDialogButtonBox::RejectRole));
}

void ViewSafetyForm::ShowSafetyData(int channel)
{
    setWindowTitle(QString("Safety Settings for Channel  %1").arg(shownNumber(channel)));
    const records::TVBChParm &limit = state().chParms[channel];
    const records::CdParm dis = limit.dis, chg = limit.chg;
    const std::array<float, 14> values = {-dis.Imax,   chg.Imax,   limit.minV, limit.maxV, dis.Vsafe,
                                          chg.Vsafe,   -dis.Ilim,  chg.Ilim,   -dis.Plim,  chg.Plim,
                                          -dis.PmaxBr, chg.PmaxBr, dis.Vps,    chg.Vps};
    for (std::size_t index = 0; index < values.size(); ++index)
        m_specs[index]->SetValue(values[index]);
}

} // namespace frontend
