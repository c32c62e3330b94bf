/*
 * Lists the files of the archive folder and lets one be picked. The folder is searched in the
 * background before the dialog opens, and the finished list of names then fills a view that can be
 * searched by typing. Cancelling and closing without a selection both give an empty name.
 */
#include "frontend/start/archive/selectarchtestform.h"

#include "frontend/start/rules/folders.h"
#include "platform/files/files.h"
#include "widgets/fields/lettersearch.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/longwork.h"

#include <QListView>
#include <QStringListModel>

namespace frontend::start {
namespace {

class FileList final : public QListView
{
public:
    explicit FileList(const QStringList &names) : m_names(names)
    {
        setObjectName("FileList");
        // Equal heights and layout in batches spare the view from measuring each name at once,
        // which counts in a large archive.
        setUniformItemSizes(true);
        setLayoutMode(Batched);
        setEditTriggers(NoEditTriggers);
        setModel(new QStringListModel(names, this));
        widgets::searchByTyping(*this);
    }

    QString selectedName() const
    {
        // A view can have a current row without a selection, so the selection is asked first.
        return selectionModel()->hasSelection() ? m_names.value(currentIndex().row()) : QString();
    }

    QSize sizeHint() const override
    {
        constexpr int characters = 55, lines = 24;
        return {characters * fontMetrics().averageCharWidth(), lines * fontMetrics().height()};
    }

private:
    const QStringList m_names;
};

} // namespace

QStringList searchArchive(QWidget *parent, const QString &mask)
{
    QStringList names;
    // The folder is determined here, in the caller's thread, when the lambda is made. The names
    // are filled by reference and read right after the call.
    widgets::runInBackground(
        parent, "Reading the archive folder",
        [&, folder = inArchive()](widgets::Progress &) { names = platform::findFiles(folder, mask); });
    return names;
}

QString selectArchivedTest(QWidget *parent)
{
    widgets::Dialog form("SelectArchTestForm", "Select Archived Test", parent);
    const FileList *list = form.add(new FileList(searchArchive(parent, "*.*")), 1);
    QObject::connect(list, &QListView::doubleClicked, &form, &QDialog::accept);
    form.setEnterButton(form.addButton(
        "SelectBtn", "&Select", [&] { form.accept(); }, QDialogButtonBox::AcceptRole));
    form.setEscapeButton(form.addButton(
        "CancelBtn", "&Cancel", [&] { form.reject(); }, QDialogButtonBox::RejectRole));
    // The list is read while the form, a local object, still exists.
    return widgets::runModal(form) ? list->selectedName() : QString();
}

} // namespace frontend::start
