/*
 * Lets a single click open an editable cell, and leaves an editor that is already open alone, so a
 * click can't start it again.
 */
#include "widgets/fields/celllists.h"

#include <QTableView>

namespace widgets {

void editOnClick(QTableView &view)
{
    QObject::connect(&view, &QTableView::clicked, &view, [&view](const QModelIndex &index) {
        if (index.flags().testFlag(Qt::ItemIsEditable) && !isBeingEdited(view))
            view.edit(index);
    });
}

bool isBeingEdited(const QTableView &view)
{
    return view.isPersistentEditorOpen(view.currentIndex()); // true of any editor
}

} // namespace widgets
