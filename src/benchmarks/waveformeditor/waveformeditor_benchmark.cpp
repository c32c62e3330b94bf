/*
 * Imports a million samples into the waveform editor through its own buttons and dialogs, then
 * times a change of one level, a change of view, and merging switched off and on. The steps share
 * one window and must keep their order, as each works on the levels that the import left behind.
 */
#include "benchmarks/figures.h"
#include "editors/waveform/windows/mainform.h"
#include "testing/windows/lists.h"
#include "widgets/program.h"

#include <QTabWidget>

// All figures end when the window has been painted.
TEST(WaveformEditor, WorksWithAMillionSamples)
{
    constexpr int samples = 1'000'000;
    constexpr double quick = 300;
    widgets::applyLook();
    test::Operator person;
    // Must be set before the window is made, so that the question finds its answer.
    person.willAnswer(platform::Button::No); // no tester is installed
    waveform::TMainForm window;
    window.resize(1600, 900);
    window.show();

    QByteArray file;
    // One line for each sample: time in steps of 0.05, a tab, and a sine of height 3. Sample 1
    // gives 0.05 and 0.003.
    for (int sample = 0; sample < samples; ++sample)
        file += QByteArray::number(sample * 0.05, 'f', 2) + '\t'
                + QByteArray::number(3 * std::sin(sample * 0.001), 'f', 3) + '\n';
    const test::FileAnswers answer({test::putFile("C:\\Samples.txt", file)});
    // Gives milliseconds. grab() renders the window within the timed work, so drawing counts even
    // if its paint event would come later.
    const auto timeOf = [&](const auto &work) {
        return 1000
               * bench::secondsOf(
                   [&] {
                       work();
                       QApplication::processEvents();
                       window.grab();
                   },
                   1);
    };
    // Clicking the import button opens this dialog, so its answer has to be waiting by then.
    test::onceOpen("ImportForm", [](QWidget &dialog) { test::click(dialog, "ImportBtn"); });
    bench::report("a million samples imported, merged and drawn",
                  timeOf([&] { test::click(window, "ImportWFBtn"); }), 3000, "ms");
    // Picks a single level in the middle of the million, so the figure shows what a small edit
    // costs in a large waveform.
    test::click(window, "SingleLevelCB");
    test::type(window, "FromEdit", "500000");
    test::type(window, "DurEdit", "1");
    bench::report("one level of a million changed", timeOf([&] { test::click(window, "ApplyDurBtn"); }),
                  quick, "ms");
    bench::report("the view changed", timeOf([&] { test::pick(window, "ViewCB", "Time"); }), quick, "ms");
    test::child<QTabWidget>(window, "PageControl").setCurrentIndex(0);
    bench::report("a million levels no longer merged",
                  timeOf([&] { test::pick(window, "CompressionCB", "No compression"); }), quick, "ms");
    bench::report("a million levels merged again",
                  timeOf([&] { test::pick(window, "CompressionCB", "Merge close levels"); }), quick, "ms");
    // Only one message may have appeared in the whole test. A failure prints all of them.
    EXPECT_EQ(person.seen().size(), 1) << person.seen().join(u'\n').toStdString();
}
