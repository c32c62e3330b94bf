#include "engine/dialogs/diagnostics/debugform.h"

#include "engine/api/dialogs.h"
#include "engine/dialogs/diagnostics/debuggroups.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/windowunit.h"
#include "widgets/fields/controls.h"
#include "widgets/views/coloredlog.h"
#include "widgets/windows/dialog.h"

namespace engine::dialogs {
namespace {

constexpr int mostDumpLines = 2000;
constexpr int dumpColumns = 62;

constinit WindowUnit slot;

class TDebugForm : public widgets::Dialog
{
public:
    TDebugForm() : Dialog("TDebugForm", "DebugForm")
    {
        using namespace widgets;
        using namespace debuggroup;
        setWindowFlags(Qt::Window | Qt::CustomizeWindowHint
                       | Qt::WindowTitleHint); // with a place in the task bar
        auto *memo = new ColoredLog("Memo", mostDumpLines);
        memo->setMinimumWidth(memo->fontMetrics().horizontalAdvance(QString(dumpColumns, u'0')));
        QWidget *buttons = row({button("SetNetBtn", "Set net", [] { SetNetAdapter(""); }), readMemoryButton(),
                                stretch, button("ClearBtn", "Clear", [memo] { memo->clear(); })});
        add(row({column({autoReset(), blankRF1(), sendBin(), smbValueWrite(), smbGenericWrite(), stretch}),
                 column({activePulse(), forceJumpReport(), fastSegment(), r950Calibration(), labCalibration(),
                         stretch}),
                 column({uploadMemory(*memo), memo, buttons})}),
            1);
    }
};

} // namespace

Unit &debugFormUnit()
{
    return slot;
}

void ShowDebugForm()
{
    showWindow<TDebugForm>(slot, Place::DebugPanel);
}

} // namespace engine::dialogs
