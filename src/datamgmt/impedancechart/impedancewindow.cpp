/*
 * Extends the general chart window with what impedance spectra need: two entries in the options
 * menu and the plus and minus keys. The constructor adds them once, and from then on their
 * handlers work on the chart's current settings and view, so no state of its own is kept here. The
 * keys rewrite the text that picks a spectrum and reload the chart, the adjust command fixes
 * limits of the vertical axes, and the data command reads a file anew and opens a table of one
 * spectrum.
 */
#include "datamgmt/impedancechart/impedancewindow.h"

#include "datamgmt/chart/dialogs/styleforms.h"
#include "datamgmt/cycles/files/filespectra.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/table/datascopec.h"
#include "datamgmt/impedancechart/impedancechart.h"
#include "datamgmt/impedancechart/spectrumtable.h"
#include "datawindows/pickerdialog.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "widgets/windows/longwork.h"

#include <QMenu>

namespace datamgmt {
namespace {

bool isOhmic(const TAxisSettings &Yaxis)
{
    return Yaxis.Data <= 2 || (Yaxis.Data >= 15 && Yaxis.Data <= 17);
}

// One with the impedance, real or imaginary, on both axes.
bool isNyquistPlot(const TChartSettings &settings)
{
    return settings.X.Data <= 2 && (isOhmic(settings.Y[LeftAxis]) || isOhmic(settings.Y[RightAxis]));
}

} // namespace

ImpedanceWindow::ImpedanceWindow(Shell &shell) : ChartWindow(shell, std::make_unique<ImpedanceChartKind>())
{
    addSpectrumItems();
    if (shell.GeneralSettings.FRAmode) {
        // The base constructor has run by now. Menus and actions are looked up by object name, so
        // the names here must stay equal to those given there.
        findChild<QMenu *>("File1")->removeAction(shell.command(ShellCommand::PrintCustomReport));
        findChild<QAction *>("DataScopefromFile1")->setVisible(false);
    }
}

void ImpedanceWindow::addSpectrumItems()
{
    auto *options = findChild<QMenu *>("Options1");
    const auto add = [&](const QString &before, const QString &name, const QString &caption, auto chosen) {
        QAction *item = addItem(options, name, caption, std::move(chosen));
        // Puts the item directly before the named entry; Qt appends it at the end if there is no
        // such entry.
        options->insertAction(findChild<QAction *>(before), item);
        return item;
    };
    QAction *adjust =
        add("Sortfiles1", "NyquistAdjust1", "Ny&quist Adjust", [this] { NyquistAdjust1Click(); });
    add("ShowTestProcedure1", "ViewImpedanceData1", "Vi&ew Impedance Data",
        [this] { ViewImpedanceData1Click(); });
    // The quantities on the axes can change while the window is open, so this is checked each time
    // the menu opens.
    const auto showItems = [this, adjust] { adjust->setVisible(isNyquistPlot(content().settings)); };
    connect(options, &QMenu::aboutToShow, this, showItems);
    showItems();

    for (const auto &[key, step] : {std::pair("+", 1), {"-", -1}}) {
        auto *item = new QAction(this);
        item->setShortcut(QKeySequence(key));
        connect(item, &QAction::triggered, this, [this, step] { stepThroughSpectra(step); });
        // Qt fires a shortcut only for an action that belongs to a widget, and this one is in no
        // menu.
        addAction(item);
    }
}

void ImpedanceWindow::stepThroughSpectra(int step)
{
    QString &chosen = content().settings.XAddRangeStr;
    const std::optional<int> number = platform::parseInt(chosen);
    // A text that isn't one number stays as it is. Stepping down ends at 1: from 2 it gives 1,
    // from 1 it does nothing.
    if (!number || (step < 0 && *number <= 1))
        return;
    // Added in 64 bits, so that the largest int doesn't overflow. The reference writes into the
    // settings themselves, which reload then uses.
    chosen = QString::number(qint64(*number) + step);
    reload();
}

// A semicircle looks like one: as many ohms to a pixel on the vertical axes as on the other.
void ImpedanceWindow::NyquistAdjust1Click()
{
    const ShownRanges shown = view().shownRanges();
    const QSize size = view().plotSize();
    const double across = shown.X.max - shown.X.min;
    // Written as a negation so that NaN is turned away too; an empty plot would mean a division by
    // zero.
    if (!(across > 0) || size.isEmpty())
        return;
    for (const int axis : {LeftAxis, RightAxis}) {
        const double min = shown.Y[axis].min;
        // The lower limit stays. With 0.4 ohms across a plot of 800 by 600 pixels and a minimum of
        // 0.1, the height covers 600 / 800 * 0.4 = 0.3, so the maximum becomes 0.4.
        if (isOhmic(content().settings.Y[axis]))
            view().fixLimits(axis, {min, min + double(size.height()) / size.width() * across});
    }
}

void ImpedanceWindow::ViewImpedanceData1Click()
{
    const std::optional<int> file = pickFile("Select a data file.");
    if (!file)
        return;
    const Result<QString> path = locateFile(*file);
    if (!orComplain(path))
        return;
    FileSpectraReader reader(*path);
    const auto isRead = widgets::runLongWork(this, "Reading " + platform::fileNameOf(*path),
                                             [&](widgets::Progress &progress) {
                                                 return reader.readOn([&](int percent) {
                                                     progress.done = percent / 100.0;
                                                     return !progress.cancelled;
                                                 });
                                             });
    if (!isRead || !orComplain(*isRead))
        return;
    QStringList lines;
    for (const formats::TImpedData &spectrum : reader.spectra())
        lines << spectrumLine(spectrum);
    const auto chosen = datawindows::TDataFilePickerDlg(lines, "Select an impedance spectrum", this).pick();
    if (!chosen)
        return;
    // A negative choice passes no spectrum, which gives a table with only the header. The pointer
    // reaches into reader, which lives until this method ends.
    runForm<TDataScopeC>(tableOf(*path, *chosen < 0 ? nullptr : &reader.spectra()[size_t(*chosen)]),
                         shell().GeneralSettings.ChartsPath, this);
}

} // namespace datamgmt
