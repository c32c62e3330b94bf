#include "engine/dialogs/userfunctions/setupdllform.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/notices.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/windowunit.h"
#include "engine/link/supervision/userfunctions.h"
#include "formats/rootconfig.h"
#include "widgets/fields/celllists.h"
#include "widgets/program.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

#include <QShortcut>

namespace engine::dialogs {
namespace {

using namespace widgets;

constexpr char notAssigned[] = "Not assigned";
constexpr int channelsInView = 16;

constinit WindowUnit slot;

QString channelText(int channel)
{
    return QString(base::isAvailable(channel) ? "%1" : "In use (%1)").arg(base::shownNumber(channel));
}

// A remote client may have started a test since the window opened.
Result<void> checkChangedAreIdle(const base::Array<QString> &names)
{
    for (int channel = 0; channel < names.count(); ++channel) {
        if (names[channel] != link::userFunctionNames()[channel] && !base::isAvailable(channel))
            return failure(QString("Channel %1 is not available. The libraries are NOT saved.")
                               .arg(base::shownNumber(channel)));
    }
    return {};
}

class TSetupDLLForm : public Dialog
{
public:
    TSetupDLLForm() : Dialog("TSetupDLLForm", "Setup DLL links")
    {
        auto *model = new TableModel(
            {{.title = "Channel", .cell = channelText, .widest = "In use (000000)"}, libraryColumn()});
        model->refresh(m_names.count());
        QTableView *grid = add(tableView("AssignGrid", model), 1);
        showAllColumns(*grid, channelsInView);
        editOnClick(*grid);
        connect(new QShortcut(Qt::Key_F1, this), &QShortcut::activated, this,
                [] { showHelp(formats::helpFile()); });

        const auto save = [this] {
            if (base::orWarn(checkChangedAreIdle(m_names).and_then(
                    [this] { return link::StoreUserFunctions(m_names); })))
                accept();
        };
        setEnterButton(addButton("SaveBtn", "&Save", save, QDialogButtonBox::AcceptRole));
        setEscapeButton(addButton(
            "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    }

private:
    Column libraryColumn()
    {
        const QStringList libraries = QStringList{notAssigned} + link::installedUserLibraries();
        return {.title = "DLL name",
                .cell =
                    [this](int channel) {
                        return m_names[channel].isEmpty() ? QString(notAssigned) : m_names[channel];
                    },
                .store =
                    [this](int channel, const QString &name) {
                        m_names[channel] = name == notAssigned ? QString() : name.trimmed();
                        return true;
                    },
                .choices = [libraries](int) { return libraries; },
                .widest = "A library with a long name.dll",
                .isEditable = base::isAvailable};
    }

    base::Array<QString> m_names = link::userFunctionNames();
};

} // namespace

Unit &setupDllUnit()
{
    return slot;
}

extern "C" void SetupDLL()
{
    showWindow<TSetupDLLForm>(slot, Place::SetupDLL);
}

extern "C" qint16 SetupDLLVisible()
{
    return records::wordBool(isShown(slot));
}

} // namespace engine::dialogs
