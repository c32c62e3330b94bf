/*
 * Connects the menu items of a chart window to the dialogs that edit its settings, its data files
 * and their cell sizes, and to the table of a file's plotted numbers. A handler first lets the
 * user pick a file where it needs one and returns without a change when nothing is picked or the
 * form is cancelled. Accepted edits go into the window's content, after which the window is marked
 * unsaved and the view is told and reloaded. The table is different: it changes nothing and waits
 * until the chart has loaded.
 */
#include "datamgmt/chart/dialogs/settingscommands.h"

#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/chart/dialogs/chartoptionsdlg.h"
#include "datamgmt/chart/dialogs/clicks.h"
#include "datamgmt/chart/dialogs/datafilesettingsdlg.h"
#include "datamgmt/chart/dialogs/styleforms.h"
#include "datamgmt/core/content/shownpart.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/table/datascopec.h"
#include "datawindows/massform.h"
#include "formats/datafile/headerdata.h"
#include "platform/files/paths.h"

#include <QMenu>

namespace datamgmt {
namespace {

void Datafilesettings1Click(ChartWindow &window)
{
    const std::optional<int> first = window.pickFile("Select a data file");
    if (!first)
        return;
    ChartContent &content = window.content();
    // The dialog edits these copies of the files and the colours, so Cancel only has to drop them.
    std::vector<TDataFileRec> files = content.files;
    AutoColors colors = window.colors();
    TDataFileSettingsDlg dialog(window.chartKind(), content.settings, files, colors, &window);
    switch (dialog.run(*first)) {
    case TDataFileSettingsDlg::Outcome::Cancel:
        return;
    case TDataFileSettingsDlg::Outcome::Remove:
        // The index is applied to the window's own list and the copies are dropped, so other edits
        // made in the dialog before the removal are not taken over.
        content.files.erase(content.files.begin() + dialog.shownFile());
        break;
    case TDataFileSettingsDlg::Outcome::Ok:
        // The colours are taken over together with the files, because the dialog worked on both
        // copies.
        content.files = std::move(files);
        window.colors() = colors;
        window.setUnsaved();
        window.reload();
    }
    window.view().contentChanged();
}

void EditMassAreaVolume1Click(ChartWindow &window)
{
    const std::optional<int> picked = window.pickFile("Select a data file");
    if (!picked)
        return;
    // This reference is used again after the form closes, so the list of files must not change
    // while the form is open.
    TDataFileRec &file = window.content().files[*picked];
    datastore::CellSize size{file.Spec_Cap, file.Area, file.Volume};
    if (!runForm<datawindows::TEditMassForm>(
            size, datastore::CellSize{file.E0Mass, file.E0Area, file.E0Volume}, &window))
        return;
    // tuple_cat turns the CellSize into a std::tuple, which can be assigned to the tied fields.
    // The order mass, area, volume must match the one used to fill size above.
    std::tie(file.Spec_Cap, file.Area, file.Volume) = std::tuple_cat(size);
    window.setUnsaved();
    window.view().contentChanged();
    window.reload();
}

// Takes the id of a file and not its index, because the call may come later, when the list has
// changed and an index could point to another file.
void showTable(ChartWindow &window, int id)
{
    const std::vector<TDataFileRec> &files = window.content().files;
    const auto found = std::ranges::find(files, id, &TDataFileRec::id);
    if (found == files.end())
        return; // removed while the chart was loading
    const TDataFileRec &file = *found;
    const Result<QString> path = window.locateFile(int(found - files.begin()));
    // A chart that isn't limited shows all points, whatever the last digit of its axis.
    const ShownRange X = neededPart(window.content().settings.X, window.view().shownRanges(), 0);
    const ChartTable numbers = window.chartKind().tableOf(window.content(), window.view().plot(), file, X);
    formats::THeaderData header;
    // When the file can't be located, the name in the record is tried instead. The header serves
    // the table's heading and the cell size; the numbers come from the chart.
    formats::TReadDataFile(path.value_or(file.DataFileName)).GetHeaderData(header);
    DataTable table{.DFName = file.DataFileName,
                    .header = tableHeaderOf(file.DataFileName, header,
                                            datastore::sizeInUse({file.Spec_Cap, file.Area, file.Volume},
                                                                 datastore::sizeOf(header))),
                    .names = numbers.names,
                    .units = numbers.units,
                    .rowCount = numbers.rowCount,
                    .cell = numbers.cell,
                    .PlotDateTime = {}};
    // The text about the selection goes before the comment that the header brought. This has to
    // happen before the table is moved into the form.
    table.header.comment.prepend(numbers.selection);
    runForm<TDataScopeC>(std::move(table), window.shell().GeneralSettings.ChartsPath, &window);
}

void DataScopefromChart1Click(ChartWindow &window)
{
    // The id is copied into the callback, since the picked index is gone by the time that loading
    // ends.
    if (const std::optional<int> file = window.pickFile("Select a data file"))
        window.whenComplete("The table",
                            [&window, id = window.content().files[*file].id] { showTable(window, id); });
}

// What specific values are divided by, as its place in a CellSize.
std::optional<size_t> basisOf(const TChartSettings &settings)
{
    // The order must be that of CellSize and of the quantity names in tellWithoutSize. If only
    // PlotSpecificArea is set, the place found is 1, which reads as "area" there.
    const std::array chosen{settings.PlotSpecificMass, settings.PlotSpecificArea,
                            settings.PlotSpecificVolume};
    // The first flag that is set wins. Without one, or with PlotSpecific off, there is no basis.
    const auto found = std::ranges::find(chosen, true);
    return settings.PlotSpecific && found != chosen.end() ? std::optional(size_t(found - chosen.begin()))
                                                          : std::nullopt;
}

// The values of such a test are divided by 1.
void tellWithoutSize(const std::vector<TDataFileRec> &files, size_t basis)
{
    QStringList names;
    for (const TDataFileRec &file : files) {
        const datastore::CellSize size = datastore::sizeInUse({file.Spec_Cap, file.Area, file.Volume},
                                                              {file.E0Mass, file.E0Area, file.E0Volume});
        // Files marked as missing are left out of the message, even if their size is 0.
        if (size.at(basis) == 0 && !file.isMissing)
            names << platform::fileNameOf(file.DataFileName);
    }
    const QString quantity = std::array{"mass", "area", "volume"}.at(basis);
    if (!names.isEmpty())
        tell("These tests have no " + quantity + ", so their plain values are shown. Enter it with \"Edit "
             + "Mass/Area/Volume\".\n\n" + listedLines(names));
}

} // namespace

void Yaxis1Click(ChartWindow &window)
{
    Shell &shell = window.shell();
    // Must be read before the form runs, because the form is given the settings themselves and not
    // a copy.
    const std::optional<size_t> basisBefore = basisOf(window.content().settings);
    if (!runForm<TChartOptionsDlg>(window.chartKind(), window.content().settings,
                                   shell.GeneralSettings.FRAmode, &window))
        return;
    window.setUnsaved();
    // The form was also given the shell's FRAmode, which belongs to the general settings and not
    // to the chart.
    shell.storeSettings();
    window.view().contentChanged();
    window.view().undoZoom(); // which reloads
    // Tells only about a basis that is new: going from mass to area checks the files, while
    // staying with area or turning specific values off does not.
    if (const std::optional<size_t> basis = basisOf(window.content().settings); basis && basis != basisBefore)
        tellWithoutSize(window.content().files, *basis);
}

// Only offered where a file may have them.
void addScopeTraceItem(ChartWindow &window, QMenu *menu)
{
    QAction *item = window.addItem(menu, "mnuAllowScopeTrace", "Allow Scope Trace", [&window] {
        // The setting is what gets flipped, not the tick of the item; the tick is read from the
        // setting when the menu opens.
        bool &isAllowed = window.content().settings.AllowScopeTrace;
        isAllowed = !isAllowed;
        window.reload();
    });
    item->setCheckable(true);
    // Files and settings can change between two openings of the menu, so visibility and tick are
    // worked out anew each time. With the item as context, the connection ends when the item is
    // deleted.
    QObject::connect(menu, &QMenu::aboutToShow, item, [&window, item] {
        item->setVisible(std::ranges::any_of(window.content().files, &TDataFileRec::hasScopeTraces));
        item->setChecked(window.content().settings.AllowScopeTrace);
    });
}

void addSettingsItems(ChartWindow &window, QMenu *menu)
{
    window.addItem(menu, "Yaxis1", "A&xes and titles", [&window] { Yaxis1Click(window); });
    window.addItem(menu, "Datafilesettings1", "Data file &settings",
                   [&window] { Datafilesettings1Click(window); });
    if (window.chartKind().type == PlotType::Time)
        addScopeTraceItem(window, menu);
    followClicks(window);
}

void addMassItem(ChartWindow &window, QMenu *menu)
{
    if (window.chartKind().type != PlotType::Impedance)
        window.addItem(menu, "EditMassAreaVolume1", "Edit Mass/Area/Volume",
                       [&window] { EditMassAreaVolume1Click(window); });
}

void addTableItem(ChartWindow &window, QMenu *menu)
{
    // Only the caption and its shortcut letter depend on the kind of chart, "a" for time charts
    // and "o" for the others; the object name stays the same.
    window.addItem(menu, "DataScopefromChart1",
                   window.chartKind().type == PlotType::Time ? "D&ata Scope from Chart"
                                                             : "Data Sc&ope from Chart",
                   [&window] { DataScopefromChart1Click(window); });
}

} // namespace datamgmt
