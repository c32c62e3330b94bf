/*
 * Lets the operator choose between base and milli units for voltage, current and power, and switch
 * scientific notation. The dialog starts from the shared settings, and OK passes the choices to
 * storeUnits, which writes System.ini before it changes the settings in memory.
 */
#include "frontend/maintenance/menu/displayform.h"

#include "frontend/startup/config/systemini.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

namespace frontend {
namespace {

using namespace widgets;

// A pair of radio buttons in a titled box: "Volts" gives the choices Volts and mVolts. A flag
// other than 0 selects the base unit, and 0 the milli unit.
struct UnitChoice {
    UnitChoice(const QString &title, const QString &unit, int flag)
        : base(radioButton(unit + "Option", unit, flag != 0)),
          box(group(title, column({base, radioButton("m" + unit + "Option", "m" + unit, flag == 0)})))
    {}

    // Must stay declared before `box`, whose initialiser already uses it.
    QRadioButton *base;
    QWidget *box;
};

Result<void> storeUnits(int scientific, int volts, int amps, int watts)
{
    // The settings in memory change only after the file has been written, so a failure leaves them
    // as they were.
    return changeSystemIni([&](platform::IniFile &ini) {
               ini.writeInt(u"Misc_Options", u"ScientificAnnotation", scientific);
               ini.writeInt(u"Misc_Options", u"VoltFlag", volts);
               ini.writeInt(u"Misc_Options", u"AmpFlag", amps);
               ini.writeInt(u"Misc_Options", u"WattFlag", watts);
           })
        .map([&] {
            settings().ScientificAnnotation = scientific;
            settings().VoltFlag = volts;
            settings().AmpFlag = amps;
            settings().WattFlag = watts;
        });
}

} // namespace

void editDisplayUnits(QWidget *parent)
{
    Dialog dialog("DisplayForm", "Set display", parent);
    const UnitChoice volts("Voltage", "Volts", settings().VoltFlag);
    const UnitChoice amps("Current", "Amps", settings().AmpFlag);
    const UnitChoice watts("Power", "Watts", settings().WattFlag);
    dialog.add(row({volts.box, amps.box, watts.box}));
    const QCheckBox *scientific =
        dialog.add(checkBox("SciNoteCk", "Scientific notation", settings().ScientificAnnotation != 0));
    // The handler refers to local variables, which is sound because runModal returns only after
    // the dialog has closed. Each checked state is stored as 1 or 0.
    dialog.addOkCancel([&] {
        const Result<void> stored = storeUnits(scientific->isChecked(), volts.base->isChecked(),
                                               amps.base->isChecked(), watts.base->isChecked());
        if (!stored)
            alert(stored.error());
        return stored.has_value();
    });
    runModal(dialog);
}

} // namespace frontend
