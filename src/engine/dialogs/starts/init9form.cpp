#include "engine/dialogs/starts/init9form.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/starts/procedurelist.h"
#include "engine/start/files/channelfiles.h"
#include "platform/time/localdates.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/scanner.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

#include <QCalendarWidget>
#include <QKeyEvent>
#include <QTableView>

namespace engine::dialogs {
namespace {

using namespace widgets;

constinit UnitOf<WindowSlot> slot;

int rowForTypedKey(const QStringList &files, int current, const QString &key)
{
    const auto matches = [&](const QString &file) { return file.startsWith(key, Qt::CaseInsensitive); };
    if (matches(files.value(current)) && matches(files.value(current + 1)))
        return current + 1;
    const auto first = std::ranges::find_if(files, matches);
    return first == files.end() ? current : int(first - files.begin());
}

class TInit9Form : public Dialog
{
public:
    TInit9Form() : Dialog("TInit9Form", "Start test setup type 9")
    {
        setWindowFlag(Qt::WindowStaysOnTopHint);
        auto *form = new Form;
        form->add("SystemID", readOnlyField("SystemIDEdit", base::shared().paths.SystemID));
        QLineEdit *picked = form->add("Selected procedure", readOnlyField("ProcEdit"));
        m_grid = add(procedureGrid(m_files, start::ProcFileDescription, picked), 1);
        add(form);
        add(group("Common data", makeCommonData()));
        addButton(
            "StartBtn", "&Start", [this] { accept(); }, QDialogButtonBox::AcceptRole);
        setEscapeButton(addButton(
            "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
        previewKeys(*this, [this](const QKeyEvent &key) { return ProcGridKeyPress(key); });
        m_grid->setFocus();
    }

private:
    QWidget *makeCommonData()
    {
        auto *form = new Form;
        form->add("Cell/Battery Pack", choice("CellCombo", {"D", "C", "AA", "AAA"}, -1));
        form->add("Chemistry", textField("ChemistryEdit"));
        form->add("Sponsor part", textField("SponsorPartEdit"));
        form->add("Manufacturer", textField("ManufacturerEdit"));
        QLineEdit *date = textField("DateEdit");
        form->add("Date of Manufacture",
                  row({date, button("DateBtn", "...", [date] { showCalendar(date); })}));
        return form;
    }

    static void showCalendar(QLineEdit *date)
    {
        auto *calendar = new QCalendarWidget(date);
        calendar->setObjectName("MonthCalendar");
        calendar->setWindowFlags(Qt::Popup);
        calendar->setAttribute(Qt::WA_DeleteOnClose);
        connect(calendar, &QCalendarWidget::clicked, date, [=](QDate day) {
            date->setText(platform::dateText(day));
            calendar->close();
        });
        calendar->move(date->mapToGlobal(QPoint()));
        calendar->show();
    }

    bool ProcGridKeyPress(const QKeyEvent &key)
    {
        if (focusWidget() != m_grid || key.text().isEmpty() || !key.text().front().isPrint()
            || key.modifiers().testFlag(Qt::AltModifier))
            return false;
        const int next = rowForTypedKey(m_files, m_grid->currentIndex().row(), key.text());
        m_grid->setCurrentIndex(m_grid->model()->index(next, 0));
        return true;
    }

    const QStringList m_files = procedureFiles(Qt::CaseSensitive);
    QTableView *m_grid = nullptr;
};

} // namespace

Unit &init9Unit()
{
    return slot;
}

extern "C" void ShowInit9()
{
    base::guarded(Place::ShowInit9, [] { slot->open([] { return new TInit9Form; }, Qt::NonModal); });
}

extern "C" qint16 Init9Visible()
{
    return records::wordBool(slot.isLoaded() && slot->isVisible());
}

} // namespace engine::dialogs
