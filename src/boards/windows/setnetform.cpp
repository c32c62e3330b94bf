/*
 * Lets the operator pick one of the computer's Ethernet adapters and keeps its name in System.ini.
 * The adapters are listed once, when the window is made, and the table shows that list. Marking a
 * row copies its first three values to the read-only fields, and OK saves what the ID field holds,
 * not the table's selection.
 */
#include "boards/windows/setnetform.h"

#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/messages.h"
#include "platform/network/ethernet.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"

namespace boards {
namespace {

using namespace widgets;
using platform::IniFile;

// Index of m_chosen as well as of the first values in each row of listAdapters, so the two have to
// keep the same order.
enum Field { Id, Description, Name };
constexpr QStringView section = u"System_Settings", key = u"Net_Adapter_Name";

// Empty when the adapters can't be listed. The values stand in the order of the table's columns,
// and the adapter's name serves as both ID and name.
QList<QStringList> listAdapters()
{
    QList<QStringList> adapters;
    for (const platform::Adapter &adapter :
         platform::listAdapters().value_or(std::vector<platform::Adapter>())) {
        // A leased address can change, so it is shown as "-", just like no address.
        const bool isFixed = !adapter.address.isEmpty() && !adapter.isLeased;
        if (adapter.isEthernet)
            adapters << QStringList{adapter.name, adapter.description, adapter.name,
                                    isFixed ? adapter.address : "-", isFixed ? adapter.mask : "-"};
    }
    return adapters;
}

// One that isn't plugged in can't be chosen here, and stays the tester's.
Result<void> storeAdapter(const QString &iniPath, const QString &id)
{
    // Nothing to write counts as success. A missing System.ini is not created.
    if (id.isEmpty() || platform::isMissing(iniPath))
        return {};
    return platform::changeIni(iniPath, [&](IniFile &ini) { ini.writeString(section, key, id); });
}

} // namespace

TSetNetForm::TSetNetForm(const QString &SysPath, QWidget *parent)
    : Dialog("TSetNetForm", "Trevik Network Adapter", parent),
      m_iniPath(SysPath + "\\System.ini"),
      m_adapters(listAdapters()),
      m_chosen{readOnlyField("AdapterEdit"), readOnlyField("NameEdit"), readOnlyField("ANameEdit")}
{
    QTableView *grid = makeGrid();
    auto *form = new Form;
    form->add("Adapter ID:", m_chosen[Id]);
    form->add("Description:", m_chosen[Description]);
    form->add("Name:", m_chosen[Name]);
    add(group("Select Trevik Network Adapter", grid), 1);
    add(group("Selected adapter", form));
    addOkCancel([this] { return store(); });
    // Not the current row: the first one is that as soon as the table has the focus.
    connect(grid->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this, grid] {
        // Clearing the selection yields no rows, and the fields then keep the last choice.
        for (const QModelIndex &marked : grid->selectionModel()->selectedRows())
            choose(marked.row());
    });

    // Comes after the connection above, since selecting the row is what fills the fields. If the
    // configured adapter isn't in the list, they stay empty and OK leaves the entry alone.
    const QString configured = IniFile::load(m_iniPath).value_or(IniFile()).readString(section, key);
    for (int row = 0; row < m_adapters.size(); ++row) {
        if (m_adapters[row][Id] == configured)
            grid->selectRow(row);
    }
}

QTableView *TSetNetForm::makeGrid()
{
    std::vector<Column> columns;
    for (const char *title :
         {"Adapter ID", "Adapter Description", "Adapter Name", "IP address", "Net mask"}) {
        // The size is taken before the column is added, so the first title gets field 0, the
        // second field 1 and so on. The titles must follow the order of listAdapters.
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

// The table's rows are indexes of m_adapters, which doesn't change while the window lives.
void TSetNetForm::choose(int row)
{
    for (const Field field : {Id, Description, Name})
        m_chosen[field]->setText(m_adapters[row].value(field));
}

// The window stays until the message is read: a start-up that waits for it may end the program.
bool TSetNetForm::store()
{
    // Success is reported with a question box, failure with the error text. The result goes back
    // to the OK button's handler.
    const Result<void> stored = storeAdapter(m_iniPath, m_chosen[Id]->text());
    if (stored)
        platform::ask({"The modifications may not be activated before the program is restarted."});
    else
        platform::notify({.text = stored.error(), .severity = platform::Severity::Error});
    return stored.has_value();
}

} // namespace boards
