/*
 * Shows a start screen with a list of procedures above a form of common data about the cell. Start
 * and Cancel do no more than accept or reject the window. One slot holds it, which ShowInit9 opens
 * and Init9Visible asks about its state.
 */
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
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

#include <QCalendarWidget>
#include <QTableView>

namespace engine::dialogs {
namespace {

using namespace widgets;

constinit UnitOf<WindowSlot> slot;

class TInit9Form : public Dialog
{
public:
    TInit9Form() : Dialog("TInit9Form", "Start test setup type 9")
    {
        setWindowFlag(Qt::WindowStaysOnTopHint);
        auto *form = new Form;
        form->add("SystemID", readOnlyField("SystemIDEdit", base::shared().paths.SystemID));
        QLineEdit *picked = form->add("Selected procedure", readOnlyField("ProcEdit"));
        // The grid writes the picked file name into `picked`, so that field has to be made first,
        // although its form is added to the window after the grid.
        QTableView *grid =
            add(procedureGrid(procedureFiles(Qt::CaseSensitive), start::ProcFileDescription, picked), 1);
        add(form);
        add(group("Common data", makeCommonData()));
        addButton(
            "StartBtn", "&Start", [this] { accept(); }, QDialogButtonBox::AcceptRole);
        setEscapeButton(addButton(
            "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
        // Lets the arrow keys choose a procedure as soon as the window opens.
        grid->setFocus();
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

    // The calendar is a popup, so a click outside closes it without a change to the date. It
    // deletes itself on closing, and each press of the button makes a new one.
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
        // An empty QPoint is the top left corner of the date field, so the calendar opens over the
        // field.
        calendar->move(date->mapToGlobal(QPoint()));
        calendar->show();
    }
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
    // The slot is reached only once the unit is known to be loaded; otherwise the answer is false
    // straight away.
    return records::wordBool(slot.isLoaded() && slot->isVisible());
}

} // namespace engine::dialogs
