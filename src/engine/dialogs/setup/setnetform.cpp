#include "engine/dialogs/setup/setnetform.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/places.h"
#include "engine/link/wire/adapters.h"
#include "platform/files.h"
#include "platform/inifile.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

namespace engine::dialogs {
namespace {

using namespace widgets;
using platform::IniFile;

enum Field { Id, Description, Name };
constexpr QStringView section = u"System_Settings", key = u"Net_Adapter_Name";

constinit UnitOf<WindowSlot> slot;

QList<QStringList> listAdapters()
{
    QList<QStringList> adapters;
    for (const QString &id : link::ListCaptureAdapters().split(u',', Qt::SkipEmptyParts))
        adapters << QStringList{id} + link::GetAdapterDescription(id, true).split(u'\t');
    return adapters;
}

Result<void> storeAdapter(const QString &iniPath, const QString &id)
{
    if (platform::isMissing(iniPath))
        return {};
    return IniFile::load(iniPath).and_then([&](IniFile ini) {
        ini.writeString(section, key, id);
        return ini.save(iniPath);
    });
}

class TSetNetForm : public Dialog
{
public:
    explicit TSetNetForm(const QString &SysPath)
        : Dialog("TSetNetForm", "Trevik Network Adapter"), m_iniPath(SysPath + "\\System.ini")
    {
        QTableView *grid = makeGrid();
        auto *form = new Form;
        form->add("Adapter ID:", m_chosen[Id])->setReadOnly(true);
        form->add("Description:", m_chosen[Description])->setReadOnly(true);
        form->add("Name:", m_chosen[Name])->setReadOnly(true);
        add(group("Select Trevik Network Adapter", grid), 1);
        add(group("Selected adapter", form));
        addOkCancel([this] { return store(); });
        connect(grid, &QTableView::doubleClicked, this, [this](QModelIndex cell) { choose(cell.row()); });

        const QString configured = IniFile::load(m_iniPath).value_or(IniFile()).readString(section, key);
        for (int row = 0; row < m_adapters.size(); ++row) {
            if (m_adapters[row][Id] == configured) {
                choose(row);
                grid->selectRow(row);
            }
        }
    }

private:
    QTableView *makeGrid()
    {
        std::vector<Column> columns;
        for (const char *title :
             {"Adapter ID", "Adapter Description", "Adapter Name", "IP address", "Net mask"}) {
            columns.push_back(
                {title, [this, field = columns.size()](int row) { return m_adapters[row].value(field); }});
        }
        auto *model = new TableModel(columns);
        model->refresh(int(m_adapters.size()));
        QTableView *grid = tableView("AdapterGrid", model);
        grid->setSelectionBehavior(QAbstractItemView::SelectRows);
        grid->setToolTip("Double click to select adapter");
        showAllColumns(*grid, 5);
        return grid;
    }

    void choose(int row)
    {
        for (const Field field : {Id, Description, Name})
            m_chosen[field]->setText(m_adapters[row].value(field));
    }

    // The window stays until the message is read: a start-up that waits for it may end the program.
    bool store()
    {
        const Result<void> stored = storeAdapter(m_iniPath, m_chosen[Id]->text());
        if (stored)
            platform::ask({"The modifications may not be activated before the program is restarted."});
        else
            platform::notify({.text = stored.error(), .severity = platform::Severity::Error});
        return stored.has_value();
    }

    const QString m_iniPath;
    const QList<QStringList> m_adapters = listAdapters();
    const std::array<QLineEdit *, 3> m_chosen{textField("AdapterEdit"), textField("NameEdit"),
                                              textField("ANameEdit")};
};

} // namespace

Unit &setNetUnit()
{
    return slot;
}

extern "C" void SetNetAdapter(const char *systemFolder)
{
    base::guarded(Place::SetNetAdapter, [&] {
        const QString folder = platform::fromAnsi(&base::required(systemFolder));
        slot->open([&] { return new TSetNetForm(folder.isEmpty() ? base::shared().paths.SysPath : folder); },
                   Qt::NonModal);
    });
}

extern "C" qint16 SetNetAdapterVisible()
{
    return records::wordBool(slot.isLoaded() && slot->isVisible());
}

} // namespace engine::dialogs
