/*
 * Creates a control from its identifier text. createControl walks a fixed table that pairs each
 * identifier with a function building that class, and returns a failure when none matches.
 */
#include "controls/library.h"

#include "controls/advancedstripchart.h"
#include "controls/button.h"
#include "controls/combobox.h"
#include "controls/datetimepicker.h"
#include "controls/declarations.h"
#include "controls/detailstripchart.h"
#include "controls/floatedit.h"
#include "controls/groupbox.h"
#include "controls/progressbar.h"
#include "controls/spinbutton.h"
#include "controls/spinedit.h"

namespace controls {
namespace {

struct ControlClass {
    const char *identifier;
    QWidget *(*make)(const QString &name, QWidget *parent);
};

// Gives each class a plain function of one signature, whose address fits the table; a class listed
// there needs a constructor that takes a name and a parent.
template<typename Control>
QWidget *make(const QString &name, QWidget *parent)
{
    return new Control(name, parent);
}

constexpr ControlClass controlClasses[] = {
    {"TvkTest32.DetailStripChart", make<DetailStripChart>},
    {"TvkTest32.AdvancedStripChartX", make<AdvancedStripChartX>},
    {"TvkTest32.ComboBoxX", make<ComboBoxX>},
    {"TvkTest32.ButtonX", make<ButtonX>},
    {"TvkTest32.ProgressBarX", make<ProgressBarX>},
    {"TvkTest32.SpinButtonX", make<SpinButtonX>},
    {"TvkTest32.SpinEditX", make<SpinEditX>},
    {"TvkTest32.FloatEditX", make<FloatEditX>},
    {"TvkTest32.DateTimePickerX", make<DateTimePickerX>},
    {"TvkTest32.DeclarationsX", make<DeclarationsX>},
    {"TvkTest32.GroupBoxX", make<GroupBoxX>},
};

} // namespace

Result<QWidget *> createControl(const QString &identifier, const QString &name, QWidget *parent)
{
    for (const ControlClass &candidate : controlClasses) {
        // The match is exact, upper and lower case included. With a null parent, the caller owns
        // the new control.
        if (identifier == QLatin1String(candidate.identifier))
            return candidate.make(name, parent);
    }
    return failure("The controls library has no control " + identifier + ".");
}

} // namespace controls
