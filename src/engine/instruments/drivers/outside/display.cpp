/*
 * Holds what the window of one unit type shows, and passes each change on to the window if it is
 * open. The state is edited first and presented afterwards, so texts that arrive while the window
 * is closed are there when Show() builds it. Points are taken only from the selected unit. The
 * free functions prepare texts and boxes that several analyzers share.
 */
#include "engine/instruments/drivers/outside/display.h"
#include "engine/base/state/channelnumbers.h"

#include "engine/instruments/drivers/outside/instrumentwindow.h"
#include "engine/instruments/scheduler/scheduler.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

namespace engine::instruments {

using platform::formatMask;

qint32 wholeTime(double time)
{
    // A time that doesn't fit a qint32 becomes 0.
    return platform::roundTo<qint32>(time).value_or(0);
}

QString ampereText(double amperes)
{
    return formatMask(u"0.0000", amperes) + " A";
}

std::vector<WindowLook::Box> setupBoxes(std::initializer_list<WindowLook::Box> own)
{
    std::vector<WindowLook::Box> boxes{{"FileNameEdit", "File Name"},
                                       {"CommentEdit", "Comment"},
                                       {"AmplEdit", "Amplitude"},
                                       {"InitFEdit", "Initial Frequency"},
                                       {"FinalFEdit", "Final Frequency"},
                                       {"StepSizeEdit", "Steps per Decade"},
                                       {"RangeEdit", "Range"},
                                       {"ModeEdit", "Mode"}};
    std::ranges::copy(own, std::back_inserter(boxes));
    return boxes;
}

// The amplitude is scaled by 1000, so 0.01 shows as 10.0. RangeEdit is not among the texts, so
// setTexts() leaves that box as it was.
BoxTexts sweepTexts(const SweepFile &file)
{
    return {{"FileNameEdit", platform::baseNameOf(file.path)},
            {"CommentEdit", "No Comment"},
            {"AmplEdit", formatMask(u"0.0", file.values.Amplitude * 1000)},
            {"InitFEdit", formatMask(u"0.#", file.values.InitFreq) + "  Hz"},
            {"FinalFEdit", formatMask(u"0.#", file.values.EndFreq) + " Hz"},
            {"StepSizeEdit", QString::number(file.StepPerDec)},
            {"ModeEdit", file.galvanostatic ? "Galvanostatic" : "Potentiostatic"},
            {"DCBiasEDit", formatMask(u"0.####", file.dcLevel)}};
}

void InstrumentDisplay::addUnit(int FRANum)
{
    m_state.units << FRANum;
    // The unit that was added first is the one selected, however many follow.
    m_state.FRANum = m_state.units.first();
}

void InstrumentDisplay::Show()
{
    m_window.open(
        [this] {
            return new InstrumentWindow(
                m_look, m_state, [this](int FRANum) { select(FRANum); },
                [](int FRANum) { return scheduler().unit(FRANum).hasActiveEntry(); });
        },
        Qt::NonModal);
}

void InstrumentDisplay::change(const std::function<void(DisplayState &)> &edit)
{
    edit(m_state);
    if (auto *window = m_window.window<InstrumentWindow>())
        window->present(m_state);
}

void InstrumentDisplay::setTexts(const BoxTexts &texts)
{
    // Merges by name: boxes that aren't mentioned keep their texts, and only an empty text clears
    // one.
    change([&](DisplayState &state) { state.texts.insert(texts); });
}

void InstrumentDisplay::select(int FRANum)
{
    // The channel numbers belong to the unit shown before, so they go when another is chosen;
    // choosing the same one again keeps them.
    if (std::exchange(m_state.FRANum, FRANum) != FRANum)
        setTexts({{"MuxChanEdit", {}}, {"TestChanEdit", {}}});
}

void InstrumentDisplay::ClearDataPoint()
{
    change([](DisplayState &state) { state.point.reset(); });
    Show();
}

void InstrumentDisplay::ShowDataPoint(const Measurement &measurement, const InstrumentPoint &point)
{
    if (measurement.FRANum != m_state.FRANum)
        return;
    // Set without change(), because setTexts() presents the whole state right after it, and the
    // window is refreshed only once.
    m_state.point = point;
    setTexts({{"MuxChanEdit", QString::number(measurement.MuxChan + 1)},
              {"TestChanEdit", QString::number(base::shownNumber(measurement.TestChan))}});
}

void InstrumentDisplay::showError(const std::function<QWidget *(QRect bounds)> &make)
{
    if (m_errorWindow.isVisible())
        return;
    // Taken before the error window is made; an empty rectangle tells `make` that there is no
    // window to go by.
    const QRect bounds = m_window.isVisible() ? m_window.window()->frameGeometry() : QRect();
    m_errorWindow.open([&] { return make(bounds); }, Qt::NonModal);
}

} // namespace engine::instruments
