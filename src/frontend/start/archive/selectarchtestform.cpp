#include "frontend/start/archive/selectarchtestform.h"

#include "frontend/start/rules/folders.h"
#include "frontend/start/rules/lettersearch.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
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
        setUniformItemSizes(true);
        setLayoutMode(Batched);
        setEditTriggers(NoEditTriggers);
        setModel(new QStringListModel(names, this));
    }

    QString selectedName() const
    {
        return selectionModel()->hasSelection() ? m_names.value(currentIndex().row()) : QString();
    }

    void keyboardSearch(const QString &letter) override
    {
        const int current = selectionModel()->hasSelection() ? currentIndex().row() : -1;
        m_letters.add(letter.front(), platform::tick32());
        if (const std::optional<int> row = rowForTyped(m_names, current, m_letters.text()))
            setCurrentIndex(model()->index(*row, 0));
    }

    QSize sizeHint() const override
    {
        constexpr int characters = 55, lines = 24;
        return {characters * fontMetrics().averageCharWidth(), lines * fontMetrics().height()};
    }

private:
    const QStringList m_names;
    widgets::TypedLetters m_letters;
};

} // namespace

QStringList searchArchive(QWidget *parent, const QString &mask)
{
    QStringList names;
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
    return widgets::runModal(form) ? list->selectedName() : QString();
}

} // namespace frontend::start
