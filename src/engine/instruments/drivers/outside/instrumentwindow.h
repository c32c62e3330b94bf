/*
 * Declares the window that an InstrumentDisplay opens and refreshes: the look fixes its boxes
 * once, and each DisplayState fills them through present().
 */
#pragma once

#include "engine/devices/fra/analyzerwindow.h"
#include "engine/instruments/drivers/outside/display.h"

#include <QTimer>

class QComboBox;

namespace engine::instruments {

// The window of the ParSTATs, the 1260s, the 1470s or the ModuLabs of a tester.
class InstrumentWindow : public widgets::Dialog
{
public:
    InstrumentWindow(const WindowLook &look, const DisplayState &state,
                     std::function<void(int FRANum)> selected, std::function<bool(int FRANum)> isActive);

    void present(const DisplayState &state);

private:
    QWidget *unitRow(const QList<int> &units);
    QWidget *setupGroup();
    QWidget *pointGroup();
    void addNote();
    void presentPoint(const std::optional<InstrumentPoint> &point);

    // A copy, since present() still needs the captions and colours after construction.
    const WindowLook m_look;
    QComboBox *FRANumCombo = nullptr;
    QLabel *ActiveLabel = nullptr, *m_note = nullptr;
    // Null if the look has no advanced options.
    widgets::Form *AdvOptionPanel = nullptr;
    QLineEdit *StepTimeEdit = nullptr, *OCPEdit = nullptr, *CurrentEdit = nullptr, *IRangeEdit = nullptr;
    // Empty until pointGroup() has made the form on which its fields are placed.
    std::optional<devices::fra::PointFields> m_point;
    QTimer FlashTimer;
};

} // namespace engine::instruments
