/*
 * Shows the files of the archive folder in a sortable table and deletes the rows the user selects.
 * The model holds the list and its order; listing and sorting both go through fill(), which builds
 * a new list as long work and swaps it in only when there is a result. A new list clears the
 * selection, so sorting remembers the chosen files and selects them again by name. Deleting works
 * on a copy of the selected entries and then reads the folder again. One slot serves both exports.
 */
#include "engine/dialogs/archive/delarchiveform.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/archive/archivelist.h"
#include "engine/dialogs/places.h"
#include "engine/start/files/channelfiles.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/time/datetime.h"
#include "records/system.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/longwork.h"
#include "widgets/windows/windowslot.h"

#include <QDateTime>
#include <QHeaderView>
#include <QSet>
#include <QTimer>

namespace engine::dialogs {
namespace {

using namespace widgets;
using Files = std::vector<TFileData>;

constinit UnitOf<WindowSlot> slot;

struct Heading {
    const char *title;
    int characters;
};
constexpr Heading headings[] = {{"Name", 40}, {"Channel", 14}, {"Time", 22}, {"Size", 14}}; // by SortType

struct Order {
    SortType key = SortType::Name;
    bool ascending = true;
};

// Formats on demand: an archive may hold 100,000 files.
class ArchiveModel : public QAbstractTableModel
{
public:
    const Files &files() const { return m_files; }
    Order order() const { return m_order; }

    // Replaces list and order inside one model reset, so the view can't pair the rows of one list
    // with the header of another.
    void show(Files files, Order order)
    {
        beginResetModel();
        m_files = std::move(files);
        m_order = order;
        endResetModel();
    }

    int rowCount(const QModelIndex &parent) const override
    {
        // The table is flat: a valid parent is a cell, and cells have no rows below them.
        return parent.isValid() ? 0 : int(m_files.size());
    }
    int columnCount(const QModelIndex &parent) const override
    {
        return parent.isValid() ? 0 : int(std::size(headings));
    }

    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role != Qt::DisplayRole || !index.isValid())
            return {};
        const TFileData &entry = m_files[index.row()];
        // The column number is the SortType value, so the enum, the headings and the columns must
        // keep the same order.
        switch (SortType(index.column())) {
        case SortType::Name:
            return entry.Name;
        case SortType::Channel:
            return entry.Extension;
        case SortType::Time:
            return platform::dateTimeText(
                platform::fromQDateTime(QDateTime::fromMSecsSinceEpoch(entry.file.writtenMs)));
        case SortType::Size:
            return QString::number(entry.file.size);
        }
        return {};
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        // The widest text is a run of zeros, 22 of them for Time, so no entry has to be measured.
        if (orientation == Qt::Horizontal && role == TableModel::WidestRole)
            return QString(headings[section].characters, u'0');
        if (orientation == Qt::Vertical || role != Qt::DisplayRole)
            return {};
        const char *direction = m_order.ascending ? " (Asc)" : " (Desc)";
        return QString(headings[section].title).append(SortType(section) == m_order.key ? direction : "");
    }

private:
    Files m_files;
    Order m_order;
};

class TDelArchiveForm : public Dialog
{
public:
    TDelArchiveForm()
        : Dialog("TDelArchiveForm", "Delete Archive Files"), m_grid(add(tableView("Grid", m_model), 1))
    {
        m_grid->setSelectionMode(QAbstractItemView::ContiguousSelection);
        m_grid->setSelectionBehavior(QAbstractItemView::SelectRows);
        m_grid->setToolTip("Click on column header to sort. Click -> shift click to select multiple files");
        showAllColumns(*m_grid, 18);
        connect(m_grid->horizontalHeader(), &QHeaderView::sectionClicked, this,
                [this](int column) { sortBy(SortType(column)); });
        addButton("DeleteBtn", "&Delete", [this] { deleteSelected(); });
        setEscapeButton(addButton(
            "CloseBtn", "&Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
        // Waits for the event loop, so the constructor has returned before the long work starts on
        // this window.
        QTimer::singleShot(0, this, [this] { list(); });
    }

private:
    // Runs the source and the sort as one piece of long work. Without a result the model keeps its
    // old list and order, so the header still matches the rows.
    void fill(const QString &caption, Order order, const std::function<Files()> &source)
    {
        std::optional<Files> sorted = runLongWork(this, caption, [&](Progress &) {
            Files files = source();
            SortFileData(files, order.key, order.ascending);
            return files;
        });
        if (sorted)
            m_model->show(std::move(*sorted), order); // which selects none
    }

    void list()
    {
        fill("Reading the archive", m_model->order(), [this] { return ReadArchiveList(m_archive); });
    }

    // A click on the current key reverses the direction, a click on another key keeps it: from
    // Name ascending, Name gives Name descending, and Size after that gives Size descending.
    // Sorting starts from the present order, so files of equal size then stay in descending order
    // of name.
    void sortBy(SortType key)
    {
        const Order before = m_model->order();
        const Files chosen = selected();
        fill("Sorting", {key, key == before.key ? !before.ascending : before.ascending},
             [this] { return m_model->files(); });
        select(chosen);
    }

    // Copies the entries rather than the row numbers, which lose their meaning once fill()
    // replaces the list.
    Files selected() const
    {
        Files files;
        for (const QItemSelectionRange &range : m_grid->selectionModel()->selection())
            std::copy_n(m_model->files().begin() + range.top(), range.height(), std::back_inserter(files));
        return files;
    }

    // Unless there are others between them.
    void select(const Files &chosen)
    {
        // These names include the extension, so files that differ only in their extension are told
        // apart.
        QSet<QString> names;
        for (const TFileData &data : chosen)
            names << data.file.name;
        const auto isChosen = [&](const TFileData &data) { return names.contains(data.file.name); };
        const Files &files = m_model->files();
        const auto first = std::ranges::find_if(files, isChosen);
        const auto end = std::find_if_not(first, files.end(), isChosen);
        // Three chosen files in rows 4 to 6 give a run from 4 to 7, and 7 - 4 = 3 matches. In rows
        // 4, 5 and 9 the run is only 2 long, so nothing is selected. With no chosen files both
        // ends are files.end().
        if (first == end || end - first != std::ssize(chosen))
            return;
        const QModelIndex top = m_model->index(int(first - files.begin()), 0),
                          bottom = m_model->index(int(end - files.begin()) - 1, 0);
        // Moves the current cell without touching the selection, which the next call sets as whole
        // rows.
        m_grid->selectionModel()->setCurrentIndex(top, QItemSelectionModel::NoUpdate);
        m_grid->selectionModel()->select({top, bottom},
                                         QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    }

    void deleteSelected()
    {
        // Taken before the question: the rows may hold other files by the time it is answered.
        const Files doomed = selected();
        const QString question =
            QString("You are about to delete %1 archived file(s). Do you want to proceed?")
                .arg(doomed.size());
        if (doomed.empty() || !platform::confirmCarefully(question))
            return;

        std::optional<int> channelOffset;
        // For these two system types the offset stays empty, and deleteArchived() then leaves the
        // procedure copies alone.
        if (!platform::isOneOf(base::settings().SystemType, 1, 3))
            channelOffset = int(base::settings().ChannelNumberOffset);
        // The work uses doomed and channelOffset by reference, so it must be over before this
        // method returns.
        runInBackground(this, "Deleting", [&](Progress &progress) {
            // Cancelling takes effect between two files, and those already deleted stay deleted.
            // After the second of eight files, done is 2 / 8 = 0.25.
            for (std::size_t index = 0; index < doomed.size() && !progress.cancelled; ++index) {
                deleteArchived(m_archive, doomed[index], channelOffset);
                progress.done = double(index + 1) / double(doomed.size());
            }
        });
        // Reads the folder again instead of dropping rows, so a file that could not be deleted is
        // listed again.
        list();
    }

    const QString m_archive = start::archiveFolder();
    // Must stay declared before m_grid, whose initializer in the constructor uses it.
    ArchiveModel *m_model = new ArchiveModel;
    QTableView *m_grid;
};

} // namespace

Unit &delArchiveUnit()
{
    return slot;
}

extern "C" void DelArchive()
{
    base::guarded(Place::DelArchive, [] { slot->open([] { return new TDelArchiveForm; }, Qt::NonModal); });
}

extern "C" qint16 DelArchiveVisible()
{
    return records::wordBool(slot.isLoaded() && slot->isVisible());
}

} // namespace engine::dialogs
