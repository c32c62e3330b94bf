#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/core/content/knownfiles.h"
#include "datamgmt/tests/clientfixture.h"
#include "datamgmt/timechart/timechart.h"

#include <QLabel>

#include <future>

using namespace datamgmt;
using namespace test;

namespace {

// On a drive that delivers a quarter of the file, and the rest later.
class SlowReader : public ChartReader
{
public:
    explicit SlowReader(std::shared_future<void> rest) : m_rest(std::move(rest)) {}

    LoadOutcome load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress) override
    {
        progress.goOn(25);
        m_rest.wait();
        return m_reader->load(content, shown, progress);
    }

private:
    const std::shared_future<void> m_rest;
    const std::unique_ptr<ChartReader> m_reader = TimeChartKind().makeReader();
};

struct SlowChartKind : TimeChartKind {
    explicit SlowChartKind(std::shared_future<void> rest) : rest(std::move(rest)) {}
    std::unique_ptr<ChartReader> makeReader() const override { return std::make_unique<SlowReader>(rest); }

    std::shared_future<void> rest;
};

TEST_F(Client, SaysHowMuchOfAChartIsReadAndWhatWaitsForTheRest)
{
    std::promise<void> rest;
    const auto make = [delivered = rest.get_future().share()](Shell &shell) -> ChildWindow * {
        return new ChartWindow(shell, std::make_unique<SlowChartKind>(delivered));
    };
    window.emplace(std::vector<WindowKind>{{"Time chart", "Time Chart", make}});
    window->start({putCell("Cell1.001")});
    auto &chart = dynamic_cast<ChartWindow &>(*activeChild());
    const auto &note = child<QLabel>(chart, "LoadingNote"), &waiting = child<QLabel>(*window, "WaitingNote");
    EXPECT_TRUE(eventually([&] { return note.isVisible() && note.text().contains("25 %"); }));
    EXPECT_NE(chart.view().childAt(note.geometry().center()), &note); // the mouse reaches the chart

    const QString picture = charts + "Chart.wmf";
    {
        FileAnswers answers({picture});
        click(chart, "SavethischartasMetafile1");
    }
    EXPECT_EQ(waiting.text(), "The picture waits until all data files are read.");
    EXPECT_TRUE(platform::isMissing(picture));
    lookAt(*window, "LoadingChart");

    rest.set_value();
    EXPECT_TRUE(eventually([&] { return !platform::isMissing(picture); }));
    EXPECT_FALSE(note.isVisible());
    EXPECT_EQ(waiting.text(), QString());
}

TEST(SharedProgress, IsThatOfAllFiles)
{
    std::vector<int> told;
    SharedProgress progress(2, [&](int percent) {
        told.push_back(percent);
        return true;
    });
    progress.of(0)(100);
    progress.of(1)(50);
    progress.of(1)(100);
    EXPECT_EQ(told, (std::vector{50, 75, 100}));
}

} // namespace
