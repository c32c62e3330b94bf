/*
 * Lists the kinds of window that can be opened, each with two texts and a function that creates
 * the window for a shell. Plain charts share one window class and differ in the kind object they
 * are given, while impedance and the statistics have classes of their own.
 */
#include "datamgmt/program/windowkinds.h"

#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/cyclechart/cyclechart.h"
#include "datamgmt/impedancechart/impedancewindow.h"
#include "datamgmt/statistics/cyclestats/statsform.h"
#include "datamgmt/statistics/endvoltages/database1form.h"
#include "datamgmt/statistics/endvoltages/statsprimform.h"
#include "datamgmt/timechart/timechart.h"

namespace datamgmt {

std::vector<WindowKind> windowKinds()
{
    // The empty tag argument carries the type, as a lambda's template parameter can't be named in
    // a plain call.
    const auto chart = []<typename Kind>(std::type_identity<Kind>) {
        return [](Shell &shell) -> ChildWindow * { return new ChartWindow(shell, std::make_unique<Kind>()); };
    };
    const auto timeChart = [](Shell &shell) -> ChildWindow * {
        // The setting is read when a window is created, so a change applies to the windows opened
        // after it.
        return new ChartWindow(shell, std::make_unique<TimeChartKind>(shell.GeneralSettings.UseTimeStamp));
    };
    return {{"Time chart", "Time Chart", timeChart},
            {"Cycle chart", "Cycle Chart", chart(std::type_identity<CycleChartKind>())},
            {"Impedance chart", "Impedance Chart",
             [](Shell &shell) -> ChildWindow * { return new ImpedanceWindow(shell); }},
            {"Primary statistics", "Primary Statistics Chart",
             [](Shell &shell) -> ChildWindow * { return new TStatsPrimForm(shell); }},
            {"Secondary statistics", "Cycle Statistics Chart",
             [](Shell &shell) -> ChildWindow * { return new TStatsForm(shell); }},
            {"Database type 1", "Database Type 1 Chart",
             [](Shell &shell) -> ChildWindow * { return new TDatabase1Form(shell); }}};
}

} // namespace datamgmt
