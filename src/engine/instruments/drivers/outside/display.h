#pragma once

#include "engine/instruments/drivers/outside/sweepfile.h"
#include "engine/instruments/scheduler/driver.h"
#include "records/devices/fra.h"
#include "widgets/windows/windowslot.h"

#include <QHash>

namespace engine::instruments {

struct InstrumentPoint {
    records::TFRADataPoint stored{};
    // As the window shows them.
    double stepSeconds = 0, volts = 0, amperes = 0;
    QString range;
};

// A time as TFRADataPoint holds it.
qint32 wholeTime(double time);
QString ampereText(double amperes);

// In what the analyzers' windows differ.
struct WindowLook {
    struct Box {
        const char *name, *caption;
    };

    QString name, title, activeCaption;
    std::vector<Box> setup, advanced;
    QString noteName, note; // a line at the bottom
    QColor noteColor;
    bool isNoteFixedPitch = false;
    bool captionsHaveUnits = true;
};

// The boxes from "File Name" to "Mode", and after them those of one analyzer.
std::vector<WindowLook::Box> setupBoxes(std::initializer_list<WindowLook::Box> own);

using BoxTexts = QHash<QString, QString>; // by the names of boxes and labels

// What the ParSTAT and the 1260 show alike of their file.
BoxTexts sweepTexts(const SweepFile &file);

struct DisplayState {
    QList<int> units;
    int FRANum = -1; // the one that is selected
    BoxTexts texts;
    std::optional<InstrumentPoint> point;
    bool showsAdvanced = false, isNoteWarning = false, isOverloaded = false;
};

// What the window of one unit type shows; it is kept while the window is closed. On the UI thread.
class InstrumentDisplay
{
public:
    explicit InstrumentDisplay(WindowLook look) : m_look(std::move(look)) {}

    void addUnit(int FRANum);
    void Show();

    void change(const std::function<void(DisplayState &)> &edit);
    void setTexts(const BoxTexts &texts);
    void select(int FRANum);
    void ClearDataPoint(); // and shows the window
    // Only that of the selected unit.
    void ShowDataPoint(const Measurement &measurement, const InstrumentPoint &point);

    // One window at a time; `make` is given the bounds of this one, which are empty while it is closed.
    void showError(const std::function<QWidget *(QRect bounds)> &make);

private:
    WindowLook m_look;
    DisplayState m_state;
    widgets::WindowSlot m_window, m_errorWindow;
};

} // namespace engine::instruments
